/*
 * Runs exports, imports and console probes against a simulated keyboard, and judges them by that
 * keyboard's memory, the page's state and the newest log entry. `openWithKeyboard` connects a
 * board and stubs the profile controller, so that `saveDeviceSettings` shows whether an import got
 * as far as the profile. An import has to load the file, read the keyboard again and then save,
 * and the tests stop it at different steps.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { Memory } from "../../../simulator/he-keyboard/memory";
import type { ProfileController } from "../../core/controllers";
import type { HeSdkManager } from "../../devices/he-keyboard/sdk-types";
import { openTestBench } from "../../studio/test/bench";
import { createHardwareProfileFile } from "./profile-file";

const MODEL = "DT61USQMHMHEARGB";

beforeEach(() => {
  vi.spyOn(console, "info").mockImplementation(() => {});
  // Vitest runs the returned function after each test, so spies on shared objects such as `URL`
  // and `HTMLAnchorElement.prototype` don't leak into the next one.
  return () => vi.restoreAllMocks();
});

async function openWithKeyboard() {
  const saveDeviceSettings = vi.fn(() => true);
  const profiles = {
    saveDeviceSettings,
    currentProfile: () => null,
    saveActiveProfile: () => true,
    persistProfiles: () => {},
    activateProfileForLayout: async () => ({}),
    reconcileActiveProfileAfterHydration: async () => {},
    rememberVerifiedHardwareProfile: () => {},
    rememberConnectedPeripheral: async () => true,
    syncProfileAuthPlacement: () => {},
  } as unknown as ProfileController;
  const desk = await openTestBench(() => ({ profiles }));
  const keyboard = await desk.bench.plug(MODEL);
  desk.bench.choose(MODEL);
  expect(await desk.page.connection.connectDevice(false, null, MODEL)).toBe(true);
  const latestEntry = () => desk.state.log.slice(0, 1).map(({ message, detail }) => `${message}: ${detail}`);
  const socd = () => (keyboard.memory() as Memory).socd.on;
  // This file object has its own `unfinished` flag, so an interrupted import through it isn't
  // known to an object created elsewhere. The test of the pulled cable therefore uses the page's
  // file input.
  return { ...desk, ...createHardwareProfileFile(desk), keyboard, saveDeviceSettings, latestEntry, socd };
}

test("a file can be loaded into the keyboard, the page and the profile, but only with its password", async () => {
  const {
    page,
    dom,
    state,
    saveDeviceSettings,
    latestEntry,
    socd,
    exportHardwareProfile,
    importHardwareProfile,
  } = await openWithKeyboard();
  const saved: [name: string, file: Blob][] = [];
  // The blob is caught here with an empty name. The click on the download link comes later and
  // fills in index 0 from its `download` attribute.
  vi.spyOn(URL, "createObjectURL").mockImplementation((file) => {
    saved.push(["", file as Blob]);
    return "blob:";
  });
  vi.spyOn(HTMLAnchorElement.prototype, "click").mockImplementation(function (this: HTMLAnchorElement) {
    Object.assign(saved.at(-1) ?? [], { 0: this.download });
  });
  await page.socd.applySocdPower(true);
  // The spaces are trimmed away, so the options ask for encryption but carry no password.
  dom.profilePassword.value = "  ";
  dom.profileEncryptToggle.checked = true;
  expect([await exportHardwareProfile(), latestEntry()]).toEqual([
    false,
    ["Hardware profile export failed: Enter a password to encrypt the export."],
  ]);
  dom.profilePassword.value = " secret ";
  expect(await exportHardwareProfile()).toBe(true);
  const [[name, content] = ["", new Blob()]] = saved;
  expect(name).toBe("dt61usqmhmheargb-hardware-profile.bin");
  const file = new File([content], name);

  await page.socd.applySocdPower(false);
  // SOCD is now off on the keyboard but on in the file, so it shows whether an import got through.
  // Clearing the mock leaves just the saves made from here on.
  saveDeviceSettings.mockClear();
  dom.profilePassword.value = "guess";
  expect([await importHardwareProfile(file), latestEntry(), socd()]).toEqual([
    false,
    ["Hardware profile import failed: The password is wrong."],
    false,
  ]);
  dom.profilePassword.value = "secret";
  // A validation returns before the keyboard is read again, so it succeeds without changing SOCD
  // or saving.
  expect([await importHardwareProfile(file, true), socd()]).toEqual([true, false]);
  expect(saveDeviceSettings).not.toHaveBeenCalled();

  // Evaluated at the moment of the save: it is true only if SOCD has been read back as on and the
  // settings are no longer mixed. The single `true` below proves this order and that there was one
  // save.
  saveDeviceSettings.mockImplementationOnce(() => state.socdPower && !page.readIn.settingsAreMixed());
  expect([await importHardwareProfile(file), socd()]).toEqual([true, true]);
  expect(saveDeviceSettings.mock.results.map(({ value }) => value)).toEqual([true]);
});

test("if the keyboard is unplugged before it was read again, the profile isn't overwritten", async () => {
  const { importHardwareProfile, keyboard, saveDeviceSettings, state } = await openWithKeyboard();
  const manager = state.manager as HeSdkManager;
  const file = new File([await manager.exportProfile({})], "profile.bin");
  // Bound before the spy takes its place; otherwise the mock would call itself.
  const load = manager.importProfile.bind(manager);
  vi.spyOn(manager, "importProfile").mockImplementation(async (...values) => {
    await load(...values);
    // The load still counts as successful, so it is the read afterwards that fails and keeps the
    // import from reaching the save.
    keyboard.unplug();
    return true;
  });
  expect(await importHardwareProfile(file)).toBe(false);
  await expect.poll(() => state.connected).toBe(false);
  expect(saveDeviceSettings).not.toHaveBeenCalled();
});

test("an import that was interrupted by a pulled cable is reported when the keyboard reconnects", async () => {
  const { dom, page, bench, keyboard, state, latestEntry } = await openWithKeyboard();
  const files = new DataTransfer();
  files.items.add(new File([await (state.manager as HeSdkManager).exportProfile({})], "profile.bin"));
  dom.hardwareImportProfileInput.files = files.files;
  dom.profileResetToggle.checked = true;
  keyboard.fail("unplug", { after: 40 });
  dom.hardwareImportProfileInput.dispatchEvent(new Event("change"));
  await expect.poll(() => state.connected).toBe(false);
  // `unfinished` is set while the settings are mixed, so the keyboard must not come back before
  // that has ended.
  await expect.poll(() => page.readIn.settingsAreMixed()).toBe(false);
  await bench.plug(MODEL, { granted: true });
  expect(await page.connection.connectDevice(true)).toBe(true);
  expect(latestEntry()).toEqual(["Import the .bin file again: Macros and advanced keys may be missing."]);
});

test("a file that is too large never reaches the keyboard", async () => {
  const { importHardwareProfile, keyboard, latestEntry } = await openWithKeyboard();
  const { exchanges } = keyboard;
  // This is one byte above the limit of 1,048,576. The second file is exactly at the limit, so it
  // passes the size check and fails on its contents instead.
  expect(await importHardwareProfile(new File([new Uint8Array(2 ** 20 + 1)], "a.bin"))).toBe(false);
  expect([latestEntry(), keyboard.exchanges]).toEqual([
    ["Hardware profile skipped: File is too large."],
    exchanges,
  ]);
  await importHardwareProfile(new File([new Uint8Array(2 ** 20)], "a.bin"));
  expect(latestEntry()[0]).toMatch(/^Hardware profile import failed: This is not a hardware profile file/);
});

test("the console functions use the board's own slots", async () => {
  const { page, keyboard, state } = await openWithKeyboard();
  page.hardwareProfile.installVo61FieldDiagnostics();
  const probes = globalThis as unknown as Record<string, (...values: unknown[]) => Promise<string>>;
  // R-Shift: 102 in the layout, 100 in this firmware.
  expect(await probes.__ovheProbeRgbSlot?.(100, "#00ff00")).toBe(100);
  const { keys, lighting } = keyboard.memory() as Memory;
  expect([keys.ShiftRight?.colors[0], keys.KeyA?.colors[0], lighting.effect]).toEqual([
    [0, 255, 0],
    [0, 0, 0],
    10,
  ]);
  // The first line lists slot 122 alone, without the empty ones before it. Slot 100 in the custom
  // layer has the color that the probe above wrote.
  expect(await probes.__ovheDumpRightSide?.(100, 122)).toMatch(
    /^raw default 100-122 \(pages end at 122\): 122:\[01 00 00 00\]\nraw fn .*\nraw custom layer 0: 100:#00ff00\n/,
  );
  expect(await probes.__ovheDumpRawPerKey?.(100, 100)).toMatch(
    /^raw triggers: 100:\{"mode":13,.*\nraw deadband: 100/,
  );
  state.connected = false;
  expect(await probes.__ovheClearCustomLayers?.()).toBe("connect a keyboard first");
});
