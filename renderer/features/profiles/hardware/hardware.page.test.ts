/*
 * Brings whole profiles to a simulated keyboard and compares the keyboard's complete memory with
 * what those profiles should leave there. One helper builds a profile that differs from the page's
 * current settings, and its counterpart applies the same differences to a copy of the memory, so
 * the two have to be edited together. The tests open a desk, record the memory before any write,
 * bring profiles through the page and then look at the memory, the log and the stored signatures.
 * Faults, an unplugged cable, controller modes, macros and older profiles are laid over that same
 * path. Time is fake, so device work has to be driven by the timing helpers or by advancing the
 * timers.
 */
import { afterEach, beforeEach, expect, inject, test, vi } from "vitest";
import type { Memory } from "../../../../simulator/he-keyboard/memory";
import type { Rgb } from "../../../../simulator/he-keyboard/settings";
import type { KeyMapUpdate } from "../../../core/state/keys";
import type { ProfileData } from "../../../core/state/profiles";
import type { GamepadMode } from "../../../devices/he-keyboard/controller-modes";
import type { HeSdkManager } from "../../../devices/he-keyboard/sdk-types";
import { passing, until } from "../../../studio/test/time";
import { profileSettingsSignature } from "../records";
import {
  ALUMINIUM,
  ALUMINIUM_FIRMWARE,
  OV75,
  openKeyboardDesk,
  PLASTIC,
  PLASTIC_FIRMWARE,
} from "../test/keyboard-desk";

beforeEach(() => void vi.useFakeTimers());
// Restoring the mocks here also undoes the spy on the SDK manager when its test fails halfway.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

type Desk = Awaited<ReturnType<typeof openKeyboardDesk>>;

/**
 * The same action appears in the keyboard's memory as a list of four: action(0x68) is expected
 * there as [0, 0x68, 0, 0].
 */
const action = (usage: number) => ({ code1: 0, hidCode: usage, code3: 0, code4: 0 });
/**
 * This and the next three values are HID keyboard usages.
 */
const F13 = 0x68;
const F14 = 0x69;
const Q = 0x14;
const ALT_RIGHT = 0xe6;

/** Returns the settings on the page with a change in every part. */
function otherSettings({ profiles, page, indexOf }: Desk): ProfileData {
  const data = profiles.snapshotProfileState();
  // A map lets one key's entry be replaced while the entries of the other keys stay in the
  // profile.
  const triggers = new Map(data.triggers as [number, object][]);
  // The page converts millimetres to the steps of the connected keyboard. The expected memory uses
  // the same conversion, so the same settings suit models whose steps differ.
  const distances = { interval1: page.trigger.triggerRaw(0.3), interval2: page.trigger.triggerRaw(0.3) };
  triggers.set(indexOf("ShiftRight"), { mode: 13, travel: page.trigger.triggerRaw(0.8), ...distances });
  const deadband = data.deadband as { index: number }[];
  return {
    ...data,
    keyMaps: {
      default: [
        [indexOf("KeyQ"), action(F13)],
        [indexOf("AltRight"), action(F14)],
      ],
      fn: [[indexOf("KeyQ"), action(F14)]],
    },
    triggers: [...triggers],
    lighting: { ...(data.lighting as object), mode: 10, brightness: 1, fullColor: 0 },
    customLightLayer: 1,
    keyColors: [[indexOf("ShiftRight"), "#102030"]],
    deadband: deadband.map((entry) =>
      entry.index === indexOf("KeyA") ? { ...entry, deadbandTop: page.trigger.triggerRaw(0.2) } : entry,
    ),
    socdPower: true,
    socdList: [{ index: 12, model: 2, keyCode1: 4, keyCode2: 7 }],
    keyAxis: [{ index: indexOf("ShiftRight"), switch: 2 }],
    winLock: { lockWin: true, lockAltTab: true, is6Key: true },
  };
}

/** Returns the expected memory of the keyboard with these settings. */
function withOtherSettings(before: Memory, { page }: Desk): Memory {
  // The clone keeps the caller's earlier memory intact, because tests still compare with it after
  // this function has run.
  const memory = structuredClone(before);
  const { KeyQ, AltRight, ShiftRight, KeyA } = memory.keys;
  // Without this check, a layout that lacks one of the keys would weaken the comparison instead of
  // stopping the test.
  if (!KeyQ || !AltRight || !ShiftRight || !KeyA) throw new Error("The keyboard lacks keys.");
  KeyQ.base = [0, F13, 0, 0];
  KeyQ.fn = [0, F14, 0, 0];
  AltRight.base = [0, F14, 0, 0];
  const distance = page.trigger.triggerRaw(0.3);
  ShiftRight.trigger = { mode: 13, actuation: page.trigger.triggerRaw(0.8), distances: [distance, distance] };
  ShiftRight.switchType = 2;
  KeyA.deadband.top = page.trigger.triggerRaw(0.2);
  // The profile colors a single key, so the others are expected to be black on layer 1. This has
  // to come before ShiftRight gets its color, or the loop would erase it.
  for (const key of Object.values(memory.keys)) key.colors[1] = [0, 0, 0];
  // "#102030" splits into the channels 0x10, 0x20 and 0x30, which are 16, 32 and 48.
  ShiftRight.colors[1] = [0x10, 0x20, 0x30] satisfies Rgb;
  Object.assign(memory.lighting, { effect: 10, brightness: 1, layer: 1 });
  memory.socd.on = true;
  // The index of the rule is its slot in memory: index 12 with key codes 4 and 7 fills slot 12
  // with keys [4, 7].
  memory.socd.rules[12] = { mode: 2, keys: [4, 7] };
  // The profile names only three of the five locks. The two it leaves out are expected to be off.
  memory.gameLock = { win: true, shiftTab: false, altF4: false, altTab: true, sixKeys: true };
  return memory;
}

// The two models are also run with each other's firmware, so the result can't depend on model and
// firmware matching.
test.each([
  [OV75, ""],
  [ALUMINIUM, ALUMINIUM_FIRMWARE],
  [ALUMINIUM, PLASTIC_FIRMWARE],
  [PLASTIC, PLASTIC_FIRMWARE],
  [PLASTIC, ALUMINIUM_FIRMWARE],
])("%s with firmware %s gets a profile, and nothing else is changed", async (modelKey, firmware) => {
  const desk = await openKeyboardDesk(modelKey, { firmware });
  const { profiles, memory, bring, keyboard } = desk;
  // Both are taken before the first write: the memory is the baseline for the comparisons, and the
  // snapshot is the profile to return to.
  const [before, former] = [memory(), profiles.snapshotProfileState()];
  const data = otherSettings(desk);
  // Array elements are evaluated in order, so the log is read after the sync has finished. The
  // pattern ends right after Game Lock, so a part that was skipped as unchanged would add text and
  // fail the match.
  expect([await bring(data), desk.logged("Profile hardware synchronized")]).toEqual([
    true,
    expect.stringMatching(
      /^Test · \d+ms · key mappings, trigger tuning, lighting, deadband, SOCD, switch axis, Game Lock$/,
    ),
  ]);
  expect(memory()).toEqual(withOtherSettings(before, desk));

  const { exchanges } = keyboard;
  // The signatures remembered from the first sync match every part, so the second one finishes
  // without a single exchange. The difference is computed after the awaited call.
  expect([await bring(profiles.snapshotProfileState()), keyboard.exchanges - exchanges]).toEqual([true, 0]);

  // Keys that were read and already had the right action aren't written.
  Object.assign(desk.state.hardwareProfile.signatures ?? {}, { keyMaps: "" });
  // The sync before this one had nothing to write either, so an old "Profile ready" entry could
  // otherwise satisfy the check below.
  desk.state.log = [];
  expect(await bring(profiles.snapshotProfileState())).toBe(true);
  expect(desk.logged("Profile ready")).toMatch(/already on the keyboard/);

  expect(await bring(former)).toBe(true);
  // The former profile doesn't restore everything, so the expectation starts from the changed
  // memory, whose layer 1 colors remain.
  const expected = withOtherSettings(before, desk);
  for (const [code, key] of Object.entries(expected.keys)) {
    // The previous profile shows an effect, so the colors don't change.
    expected.keys[code] = { ...(before.keys[code] ?? key), colors: key.colors };
  }
  // The loop has put new objects into the expected keys, so these assignments don't reach the
  // earlier memory. Both keys return to their own usages, Q on both layers.
  Object.assign(expected.keys.KeyQ ?? {}, { base: [0, Q, 0, 0], fn: [0, Q, 0, 0] });
  Object.assign(expected.keys.AltRight ?? {}, { base: [0, ALT_RIGHT, 0, 0] });
  // The layer of key colors stays at 1, while the other lighting fields return to their earlier
  // values.
  const lighting = { ...before.lighting, layer: 1 };
  expect(memory()).toEqual({ ...before, lighting, keys: expected.keys });
  expect(keyboard.violations()).toEqual([]);
});

test.each(["lose-reply", "busy", "ignore-write", "missing-page"])(
  "despite occasional faults (%s), the keyboard gets the whole profile",
  async (fault) => {
    const desk = await openKeyboardDesk();
    // The expectation has to be computed before the sync, because it builds on the memory as it
    // was.
    const wanted = withOtherSettings(desk.memory(), desk);
    // Plans five faults, with after at 1, 14, 27, 40 and 53, so they are spread over the sync
    // instead of hitting one part.
    for (let after = 1; after < 60; after += 13) desk.keyboard.fail(fault, { after });
    expect(await desk.bring(otherSettings(desk))).toBe(true);
    expect(desk.memory()).toEqual(wanted);
  },
);

test("a keyboard that only accepts the triggers of all keys at once gets them all", async () => {
  const desk = await openKeyboardDesk();
  const wanted = withOtherSettings(desk.memory(), desk);
  // The high count keeps the fault in place, so merely repeating a partial write can't make the
  // test pass.
  desk.keyboard.fail("partial-triggers", { times: 99 });
  expect(await desk.bring(otherSettings(desk))).toBe(true);
  expect(desk.memory()).toEqual(wanted);
});

test("triggers that were reset in a profile are reset again after another profile has changed them", async () => {
  const desk = await openKeyboardDesk();
  const { dom, press, profiles, memory } = desk;
  const factory = memory().keys;
  await passing(press(dom.resetAllTriggerButton, dom.resetAllTriggerButton));
  const reset = profiles.snapshotProfileState();
  expect(await desk.bring(otherSettings(desk))).toBe(true);
  // Proves that the other profile really changed the trigger. Otherwise the last comparison would
  // pass even if the reset had done nothing.
  expect(memory().keys.ShiftRight?.trigger).not.toEqual(factory.ShiftRight?.trigger);
  expect(await desk.bring(reset)).toBe(true);
  expect(memory().keys.ShiftRight?.trigger).toEqual(factory.ShiftRight?.trigger);
});

test("a part that the keyboard refuses is reported, and the others are written", async () => {
  const desk = await openKeyboardDesk();
  const { state, memory, bring } = desk;
  const before = memory();
  // Only this call fails. The sync catches errors part by part, so the parts after SOCD still get
  // their turn.
  vi.spyOn(state.manager as HeSdkManager, "setSocdPower").mockRejectedValue(new Error("Not now"));
  expect(await bring(otherSettings(desk))).toBe(false);
  expect(desk.logged("Profile hardware sync incomplete")).toBe(
    "Test · SOCD: SOCD settings did not pass firmware read-back. Not now",
  );
  // The later socd property replaces the expected one, so neither the switch nor the rule in slot
  // 12 may have changed.
  expect(memory()).toEqual({ ...withOtherSettings(before, desk), socd: before.socd });
  // After a partial failure no signature is kept, so the next sync can't skip a part by relying on
  // what was known before.
  expect(state.hardwareProfile.signatures).toBeNull();
});

test("if the keyboard refuses everything, one message names all parts", async () => {
  const desk = await openKeyboardDesk();
  desk.keyboard.fail("refuse-write", { times: 10_000 });
  expect(await desk.bring(otherSettings(desk))).toBe(false);
  // Failures are grouped by their reason. All parts fail with the same one, so their labels share
  // a single entry, from key mappings to Game Lock.
  expect(desk.logged("Profile hardware sync incomplete")).toMatch(
    /^Test · key mappings, .*, Game Lock: The connection to the device failed\. Reconnect it and try again\.$/,
  );
});

test("if the cable is pulled in the middle, the log says so, and the keyboard gets the rest when it reconnects", async () => {
  const desk = await openKeyboardDesk();
  const { profiles, state, memory, bring } = desk;
  const data = otherSettings(desk);
  const wanted = withOtherSettings(memory(), desk);
  const former = profiles.snapshotProfileState();
  // Three different moments for the cut, so the sync stops with different amounts already written.
  for (const after of [8, 16, 22]) {
    const profile = profiles.currentProfile();
    // The active profile has to hold these settings, because after the reconnect the test brings
    // nothing itself. The clone keeps later changes to the profile out of the data for the next
    // round.
    if (profile) profile.data = structuredClone(data);
    desk.keyboard.fail("unplug", { after });
    expect(await bring(data)).toBe(false);
    expect(desk.logged("Profile hardware sync incomplete")).toMatch(/Keyboard disconnected/);
    expect(state.hardwareProfile.signatures).toBeNull();
    await desk.plugAgain();
    expect(memory()).toEqual(wanted);
    if (profile) profile.data = former;
    // Returning to the former profile gives the next round something to write. With the settings
    // still in place, the sync could end before the cable is pulled.
    expect(await bring(former)).toBe(true);
  }
});

test("a profile doesn't change when a keyboard with other travel steps and a shorter travel gets it", async () => {
  const { profiles, memory } = await openKeyboardDesk(ALUMINIUM, { firmware: PLASTIC_FIRMWARE });
  const profile = profiles.currentProfile();
  if (!profile) throw new Error("No profile is active.");
  const { triggers, deadband } = profile.data as unknown as { triggers: [number][]; deadband: object[] };
  // In steps of 0.1 mm, travel 40 is 4.0 mm, the intervals of 3 are 0.3 mm and the deadband of 2
  // is 0.2 mm.
  profile.data = {
    ...profile.data,
    travelStepMm: 0.1,
    triggers: triggers.map(([index]) => [index, { mode: 13, travel: 40, interval1: 3, interval2: 3 }]),
    deadband: deadband.map((entry) => ({ ...entry, deadbandTop: 2 })),
  };
  const before = profileSettingsSignature(profile.data);
  expect(await passing(profiles.reconcileActiveProfileAfterHydration(profile))).toBe(true);
  // This keyboard's steps are ten times finer, so 3 becomes 30 and 2 becomes 20. Travel 40 would
  // become 400 but is limited to 340, which is 3.4 mm.
  expect(memory().keys.KeyA).toMatchObject({
    trigger: { mode: 13, actuation: 340, distances: [30, 30] },
    deadband: { top: 20, bottom: 0 },
  });
  // The shortened 340 must not flow back into the profile: there is nothing to save, and the
  // signature still stands for 4.0 mm.
  expect(profiles.saveActiveProfile()).toBe(false);
  expect(profileSettingsSignature(profile.data)).toBe(before);
});

test("a controller mode covers remaps and macros and doesn't erase them", async () => {
  const desk = await openKeyboardDesk();
  const { bench, state, page, profiles, memory, indexOf } = desk;
  const { gamepad } = page;
  // A function, so that each poll reads the current phase instead of the one at the start.
  const phase = () => state.gamepadOverlay.phase;
  async function switchTo(mode: GamepadMode): Promise<void> {
    await passing(Promise.resolve(gamepad?.setGamepadMode(mode)));
    // The switch either finishes directly or stops for an approval. Only the second case needs the
    // keyboard to be chosen again below.
    await until(() => ["approve", "done"].includes(phase()));
    if (phase() === "done") return;
    await vi.advanceTimersByTimeAsync(1000);
    bench.choose(OV75);
    await passing(Promise.resolve(gamepad?.approveReturnedKeyboard()));
    await until(() => phase() === "done");
  }
  const remaps = ["KeyW", "KeyP"].map((code) => ({ index: indexOf(code), mapping: action(F13) }));
  expect(await passing(page.keymap.writeKeyMappingsVerified("Remap", remaps, "default"))).toBe(true);
  profiles.saveActiveProfile();
  const macro = { index: indexOf("KeyD"), mapping: { code1: 16, hidCode: 1, code3: 0, code4: 0 } };
  expect(await passing(page.keymap.writeKeyMappingsVerified("Macro", [macro], "default"))).toBe(true);
  const actions = () => [memory().keys.KeyW?.base, memory().keys.KeyP?.base];

  await switchTo("xbox");
  // The control covers the remap of KeyW, while KeyP has no control and keeps F13.
  expect(actions()).toEqual([
    [25, 0, 0, 0],
    [0, F13, 0, 0],
  ]);

  // Another profile has a control on another key, and the same remaps.
  const stick = state.gamepadPresets.xbox.get(indexOf("KeyW"));
  const former = profiles.snapshotProfileState();
  // Moves the control from KeyW to KeyP. The F13 remap of KeyW has to reappear, and the one of
  // KeyP gets covered.
  const presets = { xbox: [[indexOf("KeyP"), stick]], classical: [] };
  expect(await desk.bring({ ...former, gamepadPresets: presets })).toBe(true);
  expect(actions()).toEqual([
    [0, F13, 0, 0],
    [25, 0, 0, 0],
  ]);
  expect(await desk.bring(former)).toBe(true);

  profiles.saveActiveProfile();
  // The imported profile remaps only KeyW, and it arrives while the controller mode still covers
  // that key.
  const keyMaps = { default: [[indexOf("KeyW"), action(F14)]], fn: [] };
  await passing(profiles.importProfile(new File([JSON.stringify({ ...former, keyMaps })], "mine.json")));
  await switchTo("disabled");
  // Without the mode, KeyW shows the imported F14, KeyP falls back to its own usage 0x13 because
  // its remap is gone, and the macro on KeyD has survived.
  expect([...actions(), memory().keys.KeyD?.base]).toEqual([
    [0, F14, 0, 0],
    [0, 0x13, 0, 0],
    [16, 1, 0, 0],
  ]);
});

test("settings that a profile doesn't contain stay unchanged on the keyboard, like its macros and advanced keys", async ({
  skip,
}) => {
  // An older profile doesn't say which layer of key colors it means.
  skip(inject("answersLeast"), "The module doesn't report the visible layer.");
  const desk = await openKeyboardDesk();
  const { page, memory, bring, indexOf, state } = desk;
  expect(await bring(otherSettings(desk))).toBe(true);
  const onBoard = { index: indexOf("KeyM"), mapping: { code1: 16, hidCode: 1, code3: 0, code4: 0 } };
  expect(await passing(page.keymap.writeKeyMappingsVerified("Macro", [onBoard], "default"))).toBe(true);
  // Recorded after the macro was written, so the comparisons below cover the macro together with
  // the other settings.
  const before = memory();

  const older = { layout: OV75, keyMaps: { default: [[indexOf("KeyM"), action(F13)]] } };
  const empty = { triggers: [], lighting: {}, keyColors: [], deadband: [], keyAxis: [], winLock: {} };
  // The three cases are parts that are absent, parts that are present but empty, and a version 2
  // profile with no settings at all. The middle one shows that an empty list doesn't mean "clear
  // this".
  for (const data of [
    older,
    { ...older, ...empty, socdList: [], socdPower: false },
    { layout: OV75, version: 2 },
  ]) {
    expect(await bring(data)).toBe(true);
    expect(memory()).toEqual(before);
    // The page's state has to keep its one SOCD rule, its one key color and the lock too, not just
    // the keyboard.
    expect([state.socdList.length, state.keyColors.size, state.winLock.lockWin]).toEqual([1, 1, true]);
  }
});

test("a macro hides a key's remap until the key gets another action", async () => {
  const desk = await openKeyboardDesk();
  const { page, profiles, state, memory, indexOf, bring } = desk;
  const index = indexOf("KeyM");
  const give = (mapping: KeyMapUpdate["mapping"]) =>
    passing(page.keymap.writeKeyMappingsVerified("Edit", [{ index, mapping }], "default"));
  // Reads the first code of the action that the page shows: 16 for the macro, 0 for a plain remap.
  const shown = () => Number(state.keyMaps.default.get(index)?.code1);
  await give(action(F13));
  profiles.saveActiveProfile();
  const remapped = profiles.snapshotProfileState();

  const macro = { code1: 16, hidCode: 1, code3: 0, code4: 0 };
  await give(macro);
  profiles.saveActiveProfile();
  // The first snapshot predates the macro and the second includes it. Neither may replace the
  // macro with the F13 remap.
  for (const data of [remapped, profiles.snapshotProfileState()]) {
    expect([await bring(data), memory().keys.KeyM?.base, shown()]).toEqual([true, [16, 1, 0, 0], 16]);
  }
  // Taken while the macro still covers the key. After F14 has replaced the macro, this snapshot
  // brings back F13, the remap that lay beneath it.
  const data = profiles.snapshotProfileState();
  await give(action(F14));
  expect([await bring(data), memory().keys.KeyM?.base]).toEqual([true, [0, F13, 0, 0]]);
});

test("if a profile shows an effect, its key colors appear once the user chooses them", async () => {
  const desk = await openKeyboardDesk();
  const { dom, press, memory, bring } = desk;
  const data = otherSettings(desk);
  expect(await bring({ ...data, lighting: { ...(data.lighting as object), mode: 3 } })).toBe(true);
  await passing(press(dom.lightModes.querySelector('[data-value="10"]')));
  const { lighting, keys } = memory();
  // A key counts as lit if any channel of its layer 1 color isn't zero, so black keys drop out.
  const lit = Object.entries(keys).filter(([, { colors }]) => colors[1].some(Boolean));
  expect([lighting.effect, lighting.layer, lit.map(([code]) => code)]).toEqual([10, 1, ["ShiftRight"]]);
});

test("the keyboard shows the layer of key colors that the profile names, and the page can read both", async () => {
  const desk = await openKeyboardDesk();
  const { dom, state, press, memory, bring, indexOf } = desk;
  const key = indexOf("KeyQ");
  const painted = (customLightLayer: number, color: string) => ({
    ...otherSettings(desk),
    customLightLayer,
    keyColors: [[key, color]],
  });
  const [red, green] = [painted(0, "#ff0000"), painted(1, "#00ff00")];
  // The second red makes the keyboard return to layer 0, and the green stays behind on layer 1 for
  // the check below.
  for (const data of [red, green, red]) {
    expect([await bring(data), memory().lighting.layer]).toEqual([true, data.customLightLayer]);
  }
  await passing(press(dom.lightingLayerGroup.querySelectorAll("button")[1] ?? null));
  // The last profile held only red on layer 0, so this green must come from the other layer.
  expect(state.keyColors.get(key)).toBe("#00ff00");
});
