/*
 * Runs the mechanical keyboard page together with the profile feature on simulated keyboards, and
 * checks that keyboard, page and stored profile agree after connections, profile switches and
 * faults. `openStudio` builds the page; its `connect` plugs in a board, `bring` takes a changed
 * profile to it and saves it, and `unplug` waits until the page has noticed. Several tests record
 * the factory memory and the wanted one, then connect a board with factory memory again: if it
 * ends up with the wanted one, the settings must have come from the saved profile.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { PlugOptions } from "../../../simulator/firmware";
import type { DeviceHandle } from "../../../simulator/handle";
import type { Studio } from "../../core/page";
import type { ProfileRecord } from "../../core/state/profiles";
import type { KeyboardViewer } from "../../core/state/view";
import { nextTask } from "../../devices/hid/next-task";
import { encodeRSeriesMacros } from "../../devices/mechanical-keyboard/r-series-macros";
import type { MechanicalManager } from "../../devices/mechanical-manager";
import { encodeProSeriesMacros } from "../../devices/pro-keyboard/pro-series-macros";
import { encodeVo61ViaMacros } from "../../devices/pro-keyboard/vo61-via-macros";
import { encodeRProMacros } from "../../devices/r-pro-keyboard/r-pro-macros";
import { openTestBench } from "../../studio/test/bench";
import { passTimeAtOnce } from "../../studio/test/time";
import { wireMechanicalKeyboard } from "../../studio/wiring/mechanical-keyboard";
import { createProfileController } from "../profiles";
import type { ProfileParts } from "../profiles/context";
import { createMechanicalKeyboardController } from ".";
import { buttonIn } from "./test/connected-keyboard";

passTimeAtOnce();

// Profiles that one test has stored must not reach the next.
beforeEach(() => localStorage.clear());
afterEach(() => vi.restoreAllMocks());

async function openStudio() {
  const desk = await openTestBench((studio) => ({
    profiles: createProfileController(studio),
    mechanical: createMechanicalKeyboardController(wireMechanicalKeyboard(studio)),
  }));
  const { bench, page, state } = desk;
  const profiles = page.profiles as unknown as ProfileParts;
  await profiles.loadStoredProfiles();
  state.auth.localProfilesReady = true;
  return {
    ...desk,
    profiles,
    async connect(
      modelKey: string,
      memory?: object,
      prepare: (keyboard: DeviceHandle) => void = () => {},
      options?: PlugOptions,
    ) {
      const keyboard = await bench.plug(modelKey, options);
      // Memory and faults are set up before connecting, so that the page's first read already
      // meets them. Without `memory`, the board keeps what it has, also from an earlier `connect`
      // of the same model.
      if (memory) keyboard.firmware.restore(memory);
      prepare(keyboard);
      bench.choose(modelKey);
      const connected = await page.connection.connectDevice();
      // The keyboard's page does this when it opens.
      if (connected) state.deviceLibrary.profileModelKey = modelKey;
      return { keyboard, connected };
    },
    /** Writes a changed profile to the keyboard, like switching profiles. */
    async bring(name: string, change: (saved: Saved) => Saved) {
      const data = profiles.snapshotProfileState();
      const wanted = { ...data, mechanical: change(data.mechanical as Saved) };
      // The page takes over the profile first, then the keyboard gets it. The snapshot afterwards
      // must equal the wanted one, so writing may not alter a value on the page.
      await profiles.applyProfileSnapshot(wanted);
      expect(await profiles.syncProfileToHardware({ name, data: wanted }), state.log[0]?.detail).toBe(true);
      expect(profiles.snapshotProfileState().mechanical).toEqual(wanted.mechanical);
      // Stores the change in the active profile, which later connections compare with the keyboard
      // and write to it.
      profiles.saveActiveProfile();
    },
    async unplug() {
      for (const keyboard of bench.devices()) keyboard.unplug();
      // The page may notice a pulled cable a little later. A connection made before that would
      // overlap with the old one.
      await expect.poll(() => state.connected).toBe(false);
    },
  };
}

/**
 * One tap of the key with code 4: a press, then a release.
 */
const KEY = [
  { type: 2, action: 1, code: 4, delay: 20 },
  { type: 2, action: 2, code: 4, delay: 50 },
];
/**
 * The size of an R-Pro image depends on the board, so its encoder needs the number of bytes.
 */
const MACROS = {
  r: () => encodeRSeriesMacros([KEY]),
  pro: () => encodeProSeriesMacros([KEY]),
  via: () => encodeVo61ViaMacros([KEY]),
  "r-pro": (bytes: number) => encodeRProMacros([KEY], bytes),
};

/**
 * The fields of a profile's `mechanical` part that the tests read or change. `knobLighting` can be
 * missing.
 */
interface Saved {
  keyMaps: Record<string, { index: number; type: number; code1: number; code2: number }[]>;
  keyColors: { r: number; g: number; b: number }[];
  lighting: Record<string, number>;
  knobLighting?: Record<string, number>;
  macroData: number[];
  settings: Record<string, unknown>;
}

/** Memory of a VIA board: 3 is the backlight, and 2 in it is its effect. */
interface Lights {
  lights: { 3: Record<number, number[]> };
}

/** Changes every part of a profile. */
function changed(saved: Saved, codec: keyof typeof MACROS): Saved {
  // The clone leaves the given profile as it was, since tests still compare with it or return to
  // it.
  const next = structuredClone(saved);
  // In each layer, the entry at position 3 takes over the action of the one at position 7 but
  // keeps its own `index`, which says what key it belongs to.
  for (const entries of Object.values(next.keyMaps))
    Object.assign(entries[3] ?? {}, { ...entries[7], index: entries[3]?.index });
  // `slice` copies the list but not the colors in it, so this changes colors 4 to 8 of the clone.
  for (const color of next.keyColors.slice(4, 9)) Object.assign(color, { r: 10, g: 200, b: 30 });
  Object.assign(next.lighting, { mode: 2, brightness: 2, speed: 1, colorMode: 0 });
  if (next.knobLighting) Object.assign(next.knobLighting, { mode: 4, colorMode: 0, brightness: 40, hue: 90 });
  // Only the R-Pro encoder uses the length, so that the new image is as long as the old one.
  next.macroData = Array.from(MACROS[codec](saved.macroData.length));
  for (const [name, value] of Object.entries(next.settings)) {
    // Flips switches and gives numbers a fixed value: 2 for `scanDelay` and 600 for others, such
    // as `autoSleepTime`.
    next.settings[name] = typeof value === "boolean" ? !value : name === "scanDelay" ? 2 : 600;
  }
  return next;
}

test.each([
  ["OVR61", "r"],
  ["OVR87", "r"],
  ["OVR100", "r"],
  ["OV75PROV2", "pro"],
  ["VO61PROFACTORY", "pro"],
  ["VO61PRO", "via"],
  ["VO61RPRO", "r-pro"],
  ["OV87RPRO", "r-pro"],
  ["OV100RPRO", "r-pro"],
] as const)(
  "%s gets all settings of its profile, and those that it already has aren't sent",
  async (modelKey, codec) => {
    const studio = await openStudio();
    const { page, state } = studio;
    // In the background, the page sends no requests of its own.
    page.mechanical?.setBackgrounded(true);
    const first = await studio.connect(modelKey);
    expect(first.connected).toBe(true);
    const factory = structuredClone(first.keyboard.memory());
    // Exchanges of a connection that just reads. The second connection below must need exactly as
    // many, which shows that it wrote nothing.
    const reading = first.keyboard.exchanges;

    await studio.bring("Games", (saved) => changed(saved, codec));
    const wanted = structuredClone(first.keyboard.memory());
    // Guards the comparisons below: if `changed` had no effect, they would hold without any write.
    expect(wanted).not.toEqual(factory);

    await studio.unplug();
    const again = await studio.connect(modelKey);
    expect(again.keyboard.exchanges).toBe(reading);
    expect(again.keyboard.memory()).toEqual(wanted);
    expect(state.log[0]?.message).toBe("Profile hardware synchronized");

    await studio.unplug();
    // With its factory memory back, the board differs from the profile, so this connection has to
    // write the changes again.
    const other = await studio.connect(modelKey, factory);
    expect(other.keyboard.memory()).toEqual(wanted);
    expect(other.keyboard.violations()).toEqual([]);
  },
);

// The numbers let connections break at different points, for OVR61 after 10 and after 95 answers.
test.each([
  ["OVR61", "r", "unplug", 10],
  ["OVR61", "r", "unplug", 95],
  ["OVR87", "r", "lose-reply", 40],
  ["OV75PROV2", "pro", "unplug", 60],
  ["VO61PRO", "via", "unplug", 30],
] as const)(
  "%s (%s): a connection that ends with %s after %i answers doesn't change the profile",
  async (modelKey, codec, fault, after) => {
    const studio = await openStudio();
    const { keyboard } = await studio.connect(modelKey);
    const factory = structuredClone(keyboard.memory());
    await studio.bring("Games", (saved) => changed(saved, codec));
    const wanted = structuredClone(keyboard.memory());
    await studio.unplug();
    // The page then has another board's settings.
    await studio.connect("OVR100");
    await studio.unplug();

    // The fault is set before the page connects, so that it strikes during this connection and not
    // after it.
    const failing = await studio.connect(modelKey, factory, (again) =>
      again.fail(fault, { after, times: 5 }),
    );
    expect(failing.connected).toBe(false);
    // If the failed connection had left half-read settings on the page, this would put them into
    // the profile.
    studio.profiles.saveActiveProfile();
    for (const each of studio.bench.devices()) each.unplug();

    // The board has factory settings again, so it can reach `wanted` only through the saved
    // profile.
    const last = await studio.connect(modelKey, factory);
    expect(last.keyboard.memory()).toEqual(wanted);
  },
);

test.each([
  ["OVR61", "r", 60],
  ["OV75PROV2", "pro", 40],
] as const)(
  "%s (%s): if writing a profile fails after %i answers, the keyboard gets the previous one back",
  async (modelKey, codec, after) => {
    const studio = await openStudio();
    const { keyboard } = await studio.connect(modelKey);
    const { profiles } = studio;
    studio.page.mechanical?.setBackgrounded(true);
    const before = profiles.snapshotProfileState();
    const memory = () => {
      const copy = keyboard.memory() as { functions?: Uint8Array };
      // Each write of the function block clears the bytes after its settings.
      copy.functions?.fill(0, 59);
      return copy;
    };
    const held = memory();
    const data = { ...before, mechanical: changed(before.mechanical as Saved, codec) };

    await profiles.applyProfileSnapshot(data);
    // Set after the page has taken over the profile, so that the fault strikes while the keyboard
    // is being written.
    keyboard.fail("lose-request", { after, times: 4 });
    expect(await profiles.syncProfileToHardware({ name: "Games", data })).toBe(false);
    expect(studio.state.log[0]?.message).toBe("Profile hardware sync incomplete");
    // Something of the new profile must have arrived, or getting the old memory back would prove
    // nothing.
    expect(memory()).not.toEqual(held);
    // The poll calls the restore again until it succeeds, so an attempt may still run into the
    // fault.
    await expect.poll(() => profiles.restoreProfileHardwareSnapshot("Default", before)).toBe(true);
    expect(memory()).toEqual(held);
  },
);

test("a VIA board that was dark when it connected can be lit, and its profile can be written again", async () => {
  const studio = await openStudio();
  const { page, state, dom } = studio;
  // Sets the effect to 0 before the page connects, so that the page has not seen this board lit.
  const { keyboard } = await studio.connect("VO61PRO", undefined, ({ memory, firmware }) => {
    const dark = memory() as Lights;
    dark.lights[3][2] = [0];
    firmware.restore(dark);
  });
  page.mechanical?.setTab("lighting");
  dom.mechanicalLightingPower.click();
  await expect.poll(() => state.log[0]?.message).toBe("Lighting applied");
  // The keyboard's own effect was 0, so switching the light on has to choose another one, here 1.
  expect((keyboard.memory() as Lights).lights[3][2]).toEqual([1]);
  await studio.unplug();
  await studio.connect("VO61PRO");
  expect(state.log[0]?.message).toBe("Profile hardware synchronized");
});

test.each([
  ["OV75PROV2", "pro", "OVR61"],
  ["OVR100", "r", "VO61PRO"],
  ["VO61PRO", "via", "OV87RPRO"],
] as const)("nothing of %s (%s) stays on the page of %s", async (modelKey, codec, next) => {
  const studio = await openStudio();
  const { page, state, dom } = studio;
  const shown = () => {
    // The time of export differs between two snapshots of the same settings, so it is left out.
    const { exportedAt: _, ...settings } = studio.profiles.snapshotProfileState();
    return { settings, selected: [...(page.mechanical?.selectedIndexes() ?? [])] };
  };
  await page.readIn.setLayout(next);
  // What the page shows for the next board before the first one has been connected. The end of the
  // test must look the same.
  const untouched = shown();

  await studio.connect(modelKey);
  await studio.bring("Games", (saved) => changed(saved, codec));
  page.mechanical?.setTab("keymap");
  buttonIn(dom.mechanicalRemapPalette, "Fn").click();
  // This selection is still there when the layout changes. Index 33 may be another key on the next
  // board, or none.
  page.mechanical?.selectKey(33, false);
  const setSelected = vi.fn();
  // Every property of this viewer is a function that does nothing, except for the recorded
  // `setSelected`. The page can thus call any method without a 3D view.
  const in3d = { get: (_: object, name: string) => (name === "setSelected" ? setSelected : () => {}) };
  state.riloViewer = new Proxy({}, in3d) as KeyboardViewer;
  await studio.unplug();

  await page.readIn.setLayout(next);
  // The last call with an empty set shows that the 3D view was told to drop the selection as well.
  expect([shown(), setSelected.mock.lastCall]).toEqual([untouched, [new Set()]]);
  expect((await studio.connect(next)).connected, state.log[0]?.detail).toBe(true);
});

describe("a sleep time that the keyboard never reports", () => {
  test("isn't changed by a profile without one", async () => {
    const studio = await openStudio();
    const { keyboard } = await studio.connect("OVR61", undefined, undefined, { firmware: "older" });
    const { dom, profiles } = studio;
    const sleep = () => (keyboard.memory() as { sleep: number }).sleep;
    const before = profiles.snapshotProfileState();
    const { mechanical } = before as unknown as { mechanical: Saved };
    // This firmware reports no sleep time, so the profile has none either.
    expect(mechanical.settings).toEqual({});
    dom.mechanicalSleepTime.value = "600";
    // Setting `value` in code fires no event, so the test sends `change` itself.
    dom.mechanicalSleepTime.dispatchEvent(new Event("change"));
    await expect.poll(sleep).toBe(600);

    // Earlier versions saved 0.
    for (const settings of [{}, { autoSleepTime: 0 }]) {
      // Neither a missing time nor 0 may be taken for a wish to turn sleep off: the keyboard and
      // the field both stay at 600.
      const data = { ...before, mechanical: { ...mechanical, settings } };
      await profiles.applyProfileSnapshot(data);
      expect(await profiles.syncProfileToHardware({ name: "Other", data })).toBe(true);
      expect([sleep(), dom.mechanicalSleepTime.value]).toEqual([600, "600"]);
    }
  });

  test("stays in the profile, and isn't saved as Off", async () => {
    const studio = await openStudio();
    const first = { firmware: "first" };
    // Takes the six bytes 46 to 51 of the function block, as `subarray` leaves out its end.
    const times = (keyboard: DeviceHandle) => [
      ...(keyboard.memory() as { functions: Uint8Array }).functions.subarray(46, 52),
    ];
    await studio.connect("OV75PROV2", undefined, undefined, first);
    await studio.unplug();
    const { keyboard } = await studio.connect("OV75PROV2");
    const factory = times(keyboard);
    // If the last three were all 0 from the start, the test couldn't tell a kept time from a lost
    // one.
    expect(factory.slice(3)).not.toEqual([0, 0, 0]);

    await studio.bring("Games", (saved) => changed(saved, "pro"));
    const wanted = times(keyboard);
    await studio.unplug();
    await studio.connect("OV75PROV2", undefined, undefined, first);
    // An edit on the firmware that reports no time, which must not overwrite the time in the
    // profile.
    studio.dom.proMacMode.click();
    await expect.poll(() => studio.state.log[0]?.message).toBe("Keyboard setting applied");
    await studio.unplug();
    const again = await studio.connect("OV75PROV2");
    expect(times(again.keyboard)).toEqual(wanted);
  });
});

test("edits that are waiting to be written are saved in the profile that was active", async () => {
  const studio = await openStudio();
  const { keyboard } = await studio.connect("OV75PROV2");
  const { page, dom, state, profiles } = studio;
  const key = state.layout?.keys.find(({ code }) => code === "KeyF")?.index ?? -1;
  // This is the record itself and not a copy, so the test can read from it below what the switch
  // has saved.
  const own = profiles.currentProfile() as ProfileRecord;
  const other = { ...structuredClone(own), id: "other", name: "Other" };
  state.profiles.push(other);
  page.mechanical?.setTab("keymap");
  dom.proMacMode.click();
  page.mechanical?.selectKey(key, false);
  // This edit and the mode above are still waiting when the profile is switched in the next step.
  buttonIn(dom.mechanicalKeymapActions, "Mute").click();

  expect(await profiles.selectLocalProfile(other.id)).toBe(true);
  await nextTask();
  const { layers } = keyboard.memory() as { layers: Record<string, number[]>[] };
  const saved = ({ data }: ProfileRecord) =>
    (data.mechanical as Saved).keyMaps.base?.find(({ index }) => index === key);
  // The keyboard and the other profile have the old action of type 16, while the profile that was
  // active got the new one of type 48.
  expect([layers[0]?.KeyF, saved(other)?.type, saved(own)?.type]).toEqual([[16, 0, 9], 16, 48]);
});

// The number says how many answers the keyboard still gives before the cable is pulled.
test.each([
  ["action", 1, ({ dom }) => buttonIn(dom.mechanicalKeymapActions, "Mute").click()],
  ["setting", 3, ({ dom }) => dom.proWinLock.click()],
] satisfies [string, number, (studio: Pick<Studio, "dom">) => void][])(
  "a new %s whose write was interrupted by a pulled cable is written by the next connection",
  async (_what, after, edit) => {
    const studio = await openStudio();
    const { keyboard } = await studio.connect("OV75PROV2");
    studio.page.mechanical?.setTab("keymap");
    studio.page.mechanical?.selectKey(33, false);
    const before = structuredClone(keyboard.memory());
    keyboard.fail("unplug", { after });
    edit(studio);
    await expect.poll(() => studio.state.connected).toBe(false);
    // Nothing of the edit has reached the keyboard, so a difference after the next connection must
    // come from the page.
    expect(keyboard.memory()).toEqual(before);
    const again = await studio.connect("OV75PROV2");
    expect(again.keyboard.memory()).not.toEqual(before);
  },
);

test("a keyboard that is plugged in while another one's profile is chosen keeps its settings", async () => {
  const studio = await openStudio();
  const { state, profiles, bench, page } = studio;
  const { keyboard } = await studio.connect("OV100RPRO");
  const other = { ...structuredClone(profiles.currentProfile() as ProfileRecord), id: "other" };
  state.profiles.push(other);
  keyboard.unplug();
  // Access is already granted, so that the page can connect by itself, without the user choosing a
  // device.
  const next = await bench.plug("OV75PROV2", { granted: true });
  const factory = next.memory();
  const connection = page.connection.autoConnectApprovedDevice();
  // Lets the connection start before the profile is chosen, so that the two overlap.
  await nextTask();
  await Promise.all([connection, profiles.selectLocalProfile(other.id)]);
  expect(state.connected).toBe(true);
  // The chosen profile was made for the OV100RPRO, and nothing of it may be written to this board.
  expect([next.memory(), state.layoutName]).toEqual([factory, "OV75PROV2"]);
});

test("a keyboard that reconnects while the user switches profiles gets the new profile's colors", async () => {
  const studio = await openStudio();
  const { state, profiles, page, dom } = studio;
  const { keyboard } = await studio.connect("OVR61");
  const { connection, mechanical } = page;
  // Copied before the color is edited, so the other profile doesn't have that color.
  state.profiles.push({ ...structuredClone(profiles.currentProfile() as ProfileRecord), id: "other" });
  mechanical?.setTab("lighting");
  buttonIn(dom.mechanicalLightModes, "Per-key").click();
  await expect.poll(() => state.log[0]?.message).toBe("Lighting applied");
  mechanical?.selectKey(33, false);

  // Not awaited, because the color edit and the disconnection have to fall into the switch.
  const choice = profiles.selectLocalProfile("other");
  dom.mechanicalLightingPalette.querySelector<HTMLElement>("[data-swatch]")?.click();
  await connection.disconnectCurrentKeyboard();
  // Waits until the switch is marked as busy, so that the new connection begins in the middle of
  // it.
  while (!state.profileBusy) await nextTask();
  await Promise.all([choice, connection.autoConnectApprovedDevice()]);
  expect([state.connected, state.activeProfileId]).toEqual([true, "other"]);
  const { colors } = keyboard.memory() as { colors: Record<string, number[]>[] };
  // The set has a single entry only if all keys share one color, so one key with the edited color
  // would fail the test.
  expect(new Set(Object.values(colors[0] ?? {}).map(String))).toEqual(new Set(["80,80,80"]));
});

test("macros stay on the page if a profile has fewer of them than the keyboard", async () => {
  const { connect, profiles, page } = await openStudio();
  await connect("VO61RPRO");
  const data = profiles.snapshotProfileState();
  const next = { ...data, mechanical: changed(data.mechanical as Saved, "r-pro") };
  await profiles.applyProfileSnapshot(next);
  // If the page had a wrong idea of the memory's size, `syncMacroMemoryFamily` would empty the
  // macros. The image is therefore compared after the tab has been opened.
  page.mechanical?.setTab("macros");
  expect((profiles.snapshotProfileState().mechanical as Saved).macroData).toEqual(next.mechanical.macroData);
});

test("a profile is shown even if the last key color of the one before can't be written", async () => {
  const studio = await openStudio();
  const { profiles, page, dom, state } = studio;
  const { keyboard } = await studio.connect("VO61RPRO");
  page.mechanical?.setTab("lighting");
  const data = profiles.snapshotProfileState();
  const next = { ...data, mechanical: changed(data.mechanical as Saved, "r-pro") };
  page.mechanical?.selectKey(studio.indexOf("KeyS"), false);
  // This color is still to be written when the cable is pulled right after.
  dom.mechanicalLightingPalette.querySelector<HTMLElement>("[data-swatch]")?.click();
  keyboard.unplug();
  expect(await profiles.applyProfileSnapshot(next)).toBe(true);
  const shown = profiles.snapshotProfileState().mechanical as Saved;
  expect(shown.keyMaps).toEqual(next.mechanical.keyMaps);
  // The lost color doesn't stop the profile, but it has to be reported.
  expect(state.log.map(({ message }) => message)).toContain("VO61R PRO action failed");
});

test("a refused part of a profile is reported, and all others are written", async () => {
  const studio = await openStudio();
  const { keyboard } = await studio.connect("OV75PROV2");
  const { profiles, state, page } = studio;
  page.mechanical?.setBackgrounded(true);
  const before = profiles.snapshotProfileState();
  const data = { ...before, mechanical: changed(before.mechanical as Saved, "pro") };
  await profiles.applyProfileSnapshot(data);
  // Resolves like a successful write but sends nothing, so only a check of the keyboard's lighting
  // can reveal the failure.
  const refused = vi.spyOn(state.manager as MechanicalManager, "writeLighting").mockResolvedValue();
  expect(await profiles.syncProfileToHardware({ name: "Games", data })).toBe(false);
  expect(state.log[0]?.detail).toContain("lighting verification failed: mode");
  const { macros, functions } = keyboard.memory() as { macros: Uint8Array; functions: Uint8Array };
  // Parts other than the lighting have reached the keyboard in spite of the failure.
  expect([macros, functions[42]]).toEqual([Uint8Array.from(data.mechanical.macroData), 2]);

  refused.mockRestore();
  // Differs from the macros that were just written, so the macro memory needs another write.
  const other = { ...data, mechanical: { ...data.mechanical, macroData: [...MACROS.pro().fill(0)] } };
  await profiles.applyProfileSnapshot(other);
  // Ignored writes leave the old bytes in the keyboard, which the check after writing has to find.
  keyboard.fail("ignore-write", { times: 400 });
  expect(await profiles.syncProfileToHardware({ name: "Games", data: other })).toBe(false);
  expect(state.log[0]?.detail).toContain("OV75 Pro V2 macro memory did not verify.");
});
