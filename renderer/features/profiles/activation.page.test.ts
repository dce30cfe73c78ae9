/*
 * Tests how profiles and a simulated keyboard stay consistent when switching, reading or
 * reconnecting is disturbed. The tests compare the signature of a saved profile, the memory of the
 * keyboard and the state of the page before and after the disturbance. Time is faked, so work that
 * waits for timers has to be driven with passing or until, or by advancing the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { HeKeyboard } from "../../../simulator/he-keyboard/firmware";
import type { ProfileData } from "../../core/state/profiles";
import type { HeSdkManager } from "../../devices/he-keyboard/sdk-types";
import { passing, until } from "../../studio/test/time";
import { profileSettingsSignature } from "./records";
import { OV75, openKeyboardDesk, PLASTIC, PLASTIC_FIRMWARE } from "./test/keyboard-desk";

beforeEach(() => void vi.useFakeTimers());
// Restoring the mocks matters beyond one test: a spy on the HeKeyboard prototype would otherwise
// stay in place for every keyboard created later.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Opens a page with two profiles. One has its own key colors under an effect, the other has different key
 * maps.
 */
async function openDesk() {
  const desk = await openKeyboardDesk();
  const { profiles, state, indexOf, keyboard } = desk;
  const index = indexOf("KeyQ");
  const remap = {
    name: "F13",
    code: "F13",
    code1: "0",
    hidCode: "68",
    code3: "0",
    code4: "0",
    groupName: "Expand",
  };
  // Both profiles start from the same snapshot, so they differ only in the fields that are set
  // here. This makes any mixing of the two visible in their signatures.
  const data = { ...profiles.snapshotProfileState(), keyColors: [[index, "#102030"]] };
  const add = (id: string, data: ProfileData) => state.profiles.push({ id, name: id, data });
  add("colors", data);
  add("remaps", { ...data, keyMaps: { default: [[index, remap]], fn: [[index, remap]] }, socdPower: true });
  expect(await passing(profiles.selectLocalProfile("colors"))).toBe(true);
  // Computes the signature at the time of the call. The value in before is taken once, after
  // "colors" has become active, and serves as the reference for the tests.
  const saved = (name = "colors") => {
    const profile = state.profiles.find(({ id }) => id === name);
    return profile && profileSettingsSignature(profile.data);
  };
  return { ...desk, keyboard, saved, before: saved() };
}

test("if the keyboard accepts only a part of a new profile, the previous profile stays as it was", async () => {
  const { profiles, state, page, saved, before, memory } = await openDesk();
  const held = memory();
  const manager = state.manager as HeSdkManager;
  // Keeps the real method before the spy replaces it, so that the first two calls can still reach
  // the keyboard.
  const setKey = manager.setKey.bind(manager);
  const [keys, power] = [vi.spyOn(manager, "setKey"), vi.spyOn(manager, "setSocdPower")];
  for (const refuses of [keys.mockRejectedValue(new Error("Not now")), power])
    refuses.mockRejectedValue(new Error("Not now"));
  // Accept the Main layer and the Fn layer, then refuse to restore them.
  for (let layer = 0; layer < 2; layer += 1) keys.mockImplementationOnce(setKey);
  expect(await passing(profiles.selectLocalProfile("remaps"))).toBe(false);
  // Proves that the keyboard was really left with a part of the new profile. Without this, the
  // checks below would also pass if nothing had been written.
  expect(memory().keys.KeyQ).not.toEqual(held.keys.KeyQ);
  for (const refuses of [keys, power]) refuses.mockRestore();
  expect(await passing(page.readIn.readDevice())).toBe(true);
  expect(saved()).toBe(before);
  // 0x14 is the HID usage of Q, so the key has its own function again instead of the F13 (0x68) of
  // the refused profile.
  expect(memory().keys.KeyQ?.base).toEqual([0, 0x14, 0, 0]);
});

test("Clean up mode doesn't change any profile", async () => {
  const { page, profiles, saved, before, memory } = await openDesk();
  const held = memory();
  await passing(Promise.resolve(page.cleanup?.toggleCleanupMode()));
  expect(await passing(profiles.selectLocalProfile("remaps"))).toBe(false);
  await passing(Promise.resolve(page.cleanup?.toggleCleanupMode()));
  // Saves after the mode has ended, so that anything the mode had left on the page would show up
  // in the signature.
  profiles.saveActiveProfile();
  expect(saved()).toBe(before);
  expect(memory()).toEqual(held);
});

test("reading the keyboard while it gets another profile doesn't mix the two profiles", async () => {
  const { page, profiles, state, saved, before } = await openDesk();
  const chosen = saved("remaps");
  const switched = profiles.selectLocalProfile("remaps");
  // Reading must start while the switch is under way. The promise of the switch is therefore not
  // awaited until both run together.
  await until(() => state.profileBusy);
  expect(await passing(Promise.all([switched, page.readIn.readDevice()]))).toEqual([true, true]);
  expect([saved("remaps"), saved()]).toEqual([chosen, before]);
});

test("if the cable is pulled while the keyboard is read, its settings aren't saved in the profile", async () => {
  const { keyboard, bench, page, profiles, saved, before, state } = await openDesk();
  const { settings } = keyboard.firmware as HeKeyboard;
  // Another program changes the keyboard, and then the keyboard reconnects.
  settings.socd.on = true;
  // The keyboard now differs from the profile, so a save of settings that were only partly read
  // would change the signature.
  for (const key of settings.keys) key.trigger.actuation = 31;
  // Each round interrupts the connection at a different point, because the page may have read more
  // or less by then.
  for (const after of [8, 14, 20]) {
    for (const each of bench.devices()) each.unplug();
    // Isn't awaited yet: the failure has to be arranged while the device is still connecting.
    const plugged = bench.plug(OV75);
    bench.devices()[0]?.fail("unplug", { after });
    await passing(plugged);
    // Waits until no connection is in flight, so that no late step can change the page after the
    // checks.
    await until(() => bench.devices().length === 0 && page.connection.keyboardConnectionsInFlight() === 0);
    expect(state.connected).toBe(false);
    profiles.saveActiveProfile();
    expect(saved()).toBe(before);
  }
});

/** Commands that don't change anything: device information and depths. */
const HARMLESS = [1, 13, 33];
/**
 * A second byte of 128 or more marks a command that only reads. For example, 5 with 130 is
 * ignored, while 5 with 2 is recorded as "5/2".
 */
const READS = 128;

test.each([
  [OV75, ""],
  [PLASTIC, PLASTIC_FIRMWARE],
])(
  "%s: settings made elsewhere fill the first profile, and nothing is written to the keyboard",
  async (model, firmware) => {
    const writes: string[] = [];
    const { output } = HeKeyboard.prototype;
    // Spies on the prototype, because the keyboard doesn't exist yet. The real method still runs,
    // so the keyboard answers as usual.
    vi.spyOn(HeKeyboard.prototype, "output").mockImplementation(function (this: HeKeyboard, ...given) {
      const [command = 0, sub = 0] = given[2];
      if (sub < READS && !HARMLESS.includes(command)) writes.push(`${command}/${sub}`);
      output.apply(this, given);
    });
    let before = {};
    const desk = await openKeyboardDesk(model, { firmware }, (keyboard) => {
      // Changes the settings directly in the firmware. This doesn't go through output and so
      // doesn't count as a write.
      const { settings, program } = keyboard.firmware as HeKeyboard;
      // If a key has no slot, the index -1 gives undefined, and the assignments below change only
      // a temporary object.
      const [q, w] = ["KeyQ", "KeyW"].map((code) => settings.keys[program.slots.get(code) ?? -1]);
      Object.assign(q ?? {}, { base: [0, 0x68, 0, 0], fn: [16, 1, 0, 0], deadband: { top: 2, bottom: 1 } });
      Object.assign(w ?? {}, { trigger: { mode: 13, actuation: 7, distances: [2, 2] }, switchType: 2 });
      Object.assign(settings.lighting, { effect: 10, layer: 1 });
      settings.socd = { on: true, rules: settings.socd.rules.with(3, { mode: 1, keys: [4, 7] }) };
      settings.gameLock.altTab = true;
      const tap = { press: true, action: [0, 4, 0, 0] as [number, number, number, number], pause: 20 };
      settings.macros[1] = { steps: [tap, { ...tap, press: false }] };
      before = keyboard.memory();
    });
    const profile = desk.profiles.currentProfile();
    const saved = JSON.stringify(profile);
    // The rule placed at index 3 above, with mode 1 and keys 4 and 7, has to arrive in the profile
    // with the same numbers. The seed mark must be gone, since the device has filled the profile.
    expect([profile?.data.needsDeviceSeed, profile?.data.socdList]).toEqual([
      undefined,
      [{ index: 3, model: 1, keyCode1: 4, keyCode2: 7 }],
    ]);

    // Connecting again must neither write nor change the profile. The list of writes also covers
    // the first connection, as it is never emptied.
    desk.keyboard.unplug();
    await desk.plugAgain();
    expect([writes, desk.memory(), JSON.stringify(desk.profiles.currentProfile())]).toEqual([
      [],
      before,
      saved,
    ]);
  },
);

test("a color that was picked just before switching profiles is saved in the previous one", async () => {
  const { profiles, state, dom, page, indexOf } = await openDesk();
  page.navigation.setTab("lighting");
  state.selected = new Set([indexOf("KeyQ")]);
  dom.foregroundColor.value = "#123456";
  // No time passes between this event and the switch, so a delayed save of the color would still
  // be pending.
  dom.foregroundColor.dispatchEvent(new Event("input"));
  expect(await passing(profiles.selectLocalProfile("remaps"))).toBe(true);
  // Lets remaining timers run out, since a late one could put the color into the new profile.
  await vi.advanceTimersByTimeAsync(1000);
  // The last two profiles are "colors" and "remaps", in the order in which openDesk added them.
  const colors = state.profiles.slice(-2).map(({ data }) => JSON.stringify(data.keyColors));
  expect(colors).toEqual([expect.stringContaining("#123456"), expect.not.stringContaining("#123456")]);
});
