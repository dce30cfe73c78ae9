/*
 * Runs the whole start on a test bench with simulated devices, mostly through `startStudio`. Each
 * test opens the bench unstarted, prepares devices, stored memory or controllers, and then starts
 * it, because the order of these events is what is tested. Several tests hold back a promise to
 * act in the middle of the start.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { ProfileController } from "../../core/controllers";
import { CONNECTED_DEVICE_MEMORY_KEY } from "../discovery/device-memory";
import { connectFromLanding, deviceListIsOpen } from "../hub/device-hub";
import { openTestBench } from "../test/bench";
import { createLateFirmware } from "./late-firmware";
import { startStudio } from "./start-up";

// The remembered devices are in `localStorage` and influence which keyboard the start connects, so
// they mustn't reach the next test.
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  localStorage.clear();
});

/**
 * Opens a bench whose start hasn't run. Given profiles replace the profile controller. They may be
 * partial, so a test has to supply each method that its path calls.
 */
const openUnstarted = (profiles?: Partial<ProfileController>) =>
  openTestBench(() => (profiles ? { profiles: profiles as ProfileController } : {}), { started: false });

test("of several keyboards the start connects the one that was used last", async () => {
  const aluminium = { family: "he-keyboard", modelKey: "DT61USQMHMHEARGB", skin: "pellam" };
  localStorage.setItem(CONNECTED_DEVICE_MEMORY_KEY, JSON.stringify([aluminium]));
  const studio = await openUnstarted();
  // The remembered keyboard is plugged in second, so simply taking the first granted one would
  // connect VE75VIRADU and fail the test.
  await studio.bench.plug("VE75VIRADU", { granted: true });
  await studio.bench.plug("DT61USQMHMHEARGB", { granted: true });
  await startStudio(studio, studio.start, studio.readJson);
  expect([studio.state.connected, studio.state.layoutName]).toEqual([true, "DT61USQMHMHEARGB"]);
});

test("if the keyboard that was used last is off, its receiver doesn't prevent the start from connecting another one", async () => {
  const wireless = { family: "r-pro-keyboard", modelKey: "OV87RPRO", skin: "black" };
  localStorage.setItem(CONNECTED_DEVICE_MEMORY_KEY, JSON.stringify([wireless]));
  const studio = await openUnstarted();
  // Only the receiver is present here, and it belongs to the remembered model. The start therefore
  // has to give up its preferred choice and go on to the second device.
  await studio.bench.plug("OV87RPRO", { granted: true, link: "receiver" });
  await studio.bench.plug("VE75VIRADU", { granted: true });
  await startStudio(studio, studio.start, studio.readJson);
  expect([studio.state.connected, studio.state.layoutName]).toEqual([true, "VE75VIRADU"]);
});

test("a keyboard that is chosen early waits for the saved profiles, and connects even if they fail to load", async () => {
  // Does nothing until `loadStoredProfiles` has run and put its `reject` here.
  let failLoading = (_error: Error) => {};
  const loadStoredProfiles = vi.fn(
    () =>
      new Promise((_resolve, reject) => {
        failLoading = reject;
      }),
  );
  const profiles = {
    prefetchPublicAuthConfig: async () => {},
    initializeProfileAuth: async () => {},
    loadStoredProfiles,
    syncProfileAuthPlacement: () => {},
    rememberConnectedPeripheral: async () => true,
    activateProfileForLayout: async () => ({}),
    reconcileActiveProfileAfterHydration: async () => {},
    rememberVerifiedHardwareProfile: () => {},
    saveActiveProfile: vi.fn(),
  } as unknown as ProfileController;
  const studio = await openUnstarted(profiles);
  const start = startStudio(studio, studio.start, studio.readJson);
  // Makes sure that loading is under way. Before that, `failLoading` would have no effect and the
  // start would wait forever.
  await vi.waitFor(() => expect(loadStoredProfiles).toHaveBeenCalled());
  const keyboard = await studio.bench.plug("VE75VIRADU");
  studio.bench.choose("VE75VIRADU");
  // Not awaited yet, since the connection can't finish before the profiles are settled. The status
  // polled next proves that it is waiting.
  const connection = studio.page.connection.connectDevice();
  await expect.poll(studio.status).toBe("Loading your saved profiles");

  failLoading(new Error("damaged"));
  await start;
  expect(
    studio.state.log.some(({ message, detail }) => message === "Startup failed" && detail === "damaged"),
  ).toBe(true);
  // The gate for the profiles answers false after a failed start instead of rejecting, so the
  // waiting connection can continue.
  expect(await connection).toBe(true);
  expect(studio.status()).toBe("Keyboard connected");
  keyboard.unplug();
  await expect.poll(() => studio.state.connected).toBe(false);
  // The stored profiles were never loaded, so unplugging the keyboard mustn't save anything over
  // them.
  expect(profiles.saveActiveProfile).not.toHaveBeenCalled();
});

// Each row holds the end of the test's title, whether the layout file is missing, and the status
// that is expected at the end.
test.each([
  ["opens its keyboard", false, "Keyboard connected"],
  ["says that its layout is missing", true, "The layout of VO61HE-AL is missing. Reload the page."],
])("a card that is clicked while the start still reads its files %s", async (_outcome, missing, status) => {
  const studio = await openUnstarted();
  await studio.bench.plug("DT61USQMHMHEARGB");
  studio.bench.choose("DT61USQMHMHEARGB");
  let deliver = () => {};
  const delivery = new Promise<void>((resolve) => {
    deliver = resolve;
  });
  // All files wait for the same `delivery`, so the click below surely comes while the start has no
  // layouts yet.
  const start = startStudio(studio, studio.start, async (path) => {
    await delivery;
    // For null, `loadDataFiles` fails when it reads `layout.keys`, and lists the file as missing
    // without stopping the others.
    return missing && path.includes("DT61USQMHMHEARGB") ? null : studio.readJson(path);
  });
  document.querySelector<HTMLElement>("[data-device-model=DT61USQMHMHEARGB]")?.click();
  // Gives the click time to be handled while the files are still held back. Delivering them at
  // once could hide a click that doesn't wait.
  await new Promise((resolve) => setTimeout(resolve, 20));
  deliver();
  await start;
  await expect.poll(studio.status).toBe(status);
});

test("users who open the device list during the start stay there, even if pages have no addresses", async () => {
  vi.stubGlobal("ovDesktop", { getPublicAuthConfig: async () => ({}) });
  const studio = await openTestBench(
    ({ page }) => ({
      navigation: { appRoutePath: () => "/", writeAppRoute: () => {} },
      connection: {
        // Uses the automatic connection as a point in the middle of the start: the user opens the
        // list there, and false then reports that no device was connected.
        autoConnectApprovedDevice: async () => {
          void connectFromLanding({ page });
          return false;
        },
      },
    }),
    { started: false },
  );
  await startStudio(studio, studio.start, studio.readJson);
  expect(deviceListIsOpen(studio.state)).toBe(true);
});

test("devices that connect before the account is known are saved later, each with its latest record", async () => {
  const rememberPeripheral = vi.fn(async () => true);
  const { page, start } = await openUnstarted({ rememberPeripheral });
  const record = (peripheralType: string, modelKey: string) => ({
    peripheralType,
    modelKey,
    displayName: "",
  });
  page.startUp.rememberPeripheralWhenAccountReady(record("headset", "first"));
  page.startUp.rememberPeripheralWhenAccountReady(record("mouse", "SELKA"));
  // Replaces the record of the first headset, because waiting records are kept by device type.
  page.startUp.rememberPeripheralWhenAccountReady(record("headset", "latest"));
  expect(rememberPeripheral).not.toHaveBeenCalled();
  start.settleAccountStartup();
  // The account is settled now, so this record is saved directly instead of waiting.
  page.startUp.rememberPeripheralWhenAccountReady(record("keyboard", "OVR87"));
  // A `Map` keeps the place of a key whose value is replaced, so "latest" takes the place of
  // "first" ahead of "SELKA". "OVR87" comes last, as it was saved after the release.
  expect(rememberPeripheral.mock.calls.flat()).toMatchObject(
    ["latest", "SELKA", "OVR87"].map((modelKey) => ({ modelKey })),
  );
});

test("keyboards connect if firmware updates fail to load, and the user is informed", async () => {
  const studio = await openUnstarted();
  const { loadFirmware } = createLateFirmware(studio, () => Promise.reject(new Error("offline")));
  await studio.bench.plug("VE75VIRADU", { granted: true });
  // Only `loadFirmware` is exchanged. It catches the rejection itself, so the start goes on and
  // connects the keyboard.
  await startStudio(studio, { ...studio.start, loadFirmware }, studio.readJson);
  expect(studio.state.connected).toBe(true);
  expect(studio.dom.firmwareUpdateStatus.textContent).toBe("Firmware updates didn't load");
  expect(studio.dom.gateFirmwareRecoveryButton.disabled).toBe(true);
});
