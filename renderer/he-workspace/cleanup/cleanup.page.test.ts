/*
 * Drives Clean up mode through the studio's page, with simulated keyboards that are plugged,
 * unplugged and made to fail. Each test builds its own studio, then connects a keyboard and
 * toggles the mode in it. The checks compare the studio's state with the keys in the simulator's
 * memory, since the mode may look finished while the keyboard still holds paused keys.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { DeviceHandle } from "../../../simulator/handle";
import type { Memory } from "../../../simulator/he-keyboard/memory";
import { DEVICES_ROUTE } from "../../studio/navigation/routes";
import { openTestBench } from "../../studio/test/bench";
import { createCleanup } from ".";

const OV75 = "VE75VIRADU";
const ALUMINIUM = "DT61USQMHMHEARGB";

beforeEach(() => void vi.spyOn(console, "info").mockImplementation(() => {}));
afterEach(() => {
  vi.restoreAllMocks();
  // A backup that stayed in storage would turn the next test's first toggle into a recovery
  // instead of a pause.
  localStorage.clear();
});

async function openStudio() {
  const studio = await openTestBench((studio) => ({ cleanup: createCleanup(studio) }));
  const connect = async (modelKey: string) => {
    const keyboard = await studio.bench.plug(modelKey);
    studio.bench.choose(modelKey);
    expect(await studio.page.connection.connectDevice(false), studio.state.log[0]?.detail).toBe(true);
    return keyboard;
  };
  return { ...studio, connect, toggle: async () => studio.page.cleanup?.toggleCleanupMode() };
}

test("a click right after the keys were restored pauses them again", async () => {
  const { state, connect, toggle } = await openStudio();
  await connect(OV75);
  await toggle();
  expect(state.cleanupModeActive).toBe(true);
  // Not awaited, because the promise resolves only once the keyboard has been read again. The
  // state turns inactive before that read, and the short polling interval lets the second click
  // land in between. That click has to wait for the read, or paused keys could be read as the
  // keyboard's own.
  const resumed = toggle();
  await vi.waitFor(() => expect(state.cleanupModeActive).toBe(false), { interval: 1 });
  await toggle();
  await resumed;
  expect(state.cleanupModeActive).toBe(true);
});

test("doesn't start if the user has just left the keyboard's page, which has the only way to end it", async () => {
  const { state, page, connect, toggle } = await openStudio();
  await connect(OV75);
  // Left unawaited so that the toggle starts during the switch. It waits for the switch to settle,
  // finds the hub on screen and no keys held, and returns without a backup.
  const left = page.hub.openDeviceHub();
  await toggle();
  expect([await left, state.deviceLibrary.view, state.cleanupModeActive]).toEqual([true, "hub", false]);
});

test("keys that couldn't be restored keep the page on screen, and come back even if the user leaves it then", async () => {
  const { state, page, connect, toggle } = await openStudio();
  const keyboard = await connect(OV75);
  const { keys } = keyboard.memory() as Memory;
  await toggle();
  page.navigation.writeAppRoute(DEVICES_ROUTE);
  await page.navigation.syncAppRoute();
  keyboard.fail("busy");
  await toggle();
  await page.navigation.familySwitchSettled();
  expect([state.cleanupModeRecoveryPending, state.deviceLibrary.view]).toEqual([true, "studio"]);
  // This toggle goes ahead whichever page is showing, because the pending backup belongs to the
  // connected keyboard.
  const restored = toggle();
  await page.hub.openDeviceHub();
  await restored;
  expect([state.cleanupModeRecoveryPending, (keyboard.memory() as Memory).keys]).toEqual([false, keys]);
});

test("while one keyboard's keys are paused, another one can be used, and the first is restored when it reconnects", async () => {
  const { state, dom, page, connect, toggle, indexOf } = await openStudio();
  const keysOf = (keyboard: DeviceHandle) => ({ ...(keyboard.memory() as { keys: object }).keys });
  const leave = async (keyboard: DeviceHandle) => {
    keyboard.unplug();
    await expect.poll(() => state.connected).toBe(false);
  };
  const first = await connect(OV75);
  const keys = keysOf(first);
  await toggle();
  await leave(first);

  const other = await connect(ALUMINIUM);
  expect([state.deviceInfo !== null, dom.cleanupModeStatus.hidden]).toEqual([true, true]);
  const remap = [{ index: indexOf("KeyA"), mapping: { code: "KeyB", hidCode: "0x05" } }];
  expect(await page.keymap.writeKeyMappingsVerified("Key mapping", remap, "default")).toBe(true);
  const confirm = vi.spyOn(window, "confirm").mockReturnValue(false);
  await toggle();
  // Declining returns before the backup is deleted, so the first keyboard can still be restored.
  expect([confirm.mock.calls.length, state.cleanupModeRecoveryPending]).toEqual([1, true]);
  await leave(other);
  expect(state.cleanupModeMessage).toBe("");

  const returned = await connect(OV75);
  expect([state.cleanupModeRecoveryPending, keysOf(returned)]).toEqual([false, keys]);
  await toggle();
  await leave(returned);
  await connect(ALUMINIUM);
  confirm.mockReturnValue(true);
  // Two toggles are needed: the confirmed one only deletes the other keyboard's backup, and the
  // next one pauses this keyboard.
  await toggle();
  await toggle();
  expect(state.cleanupModeActive).toBe(true);
});

test("another keyboard of the same model keeps its keys while the first one's are paused", async () => {
  const { state, page, bench, connect, toggle } = await openStudio();
  const keysOf = (keyboard: DeviceHandle) => (keyboard.memory() as Memory).keys;
  const leave = async (keyboard: DeviceHandle) => {
    keyboard.unplug();
    await expect.poll(() => state.connected).toBe(false);
  };
  const first = await connect(OV75);
  const keys = keysOf(first);
  const other = await bench.plug(OV75);
  await toggle();
  await leave(first);

  const memory = other.memory() as Memory;
  // Differs from the backup, so a restore to the wrong keyboard would show up as a changed KeyA.
  if (memory.keys.KeyA) memory.keys.KeyA.base = [0, 5, 0, 0];
  other.firmware.restore(memory);
  // Connects without the helper, which would plug in a further keyboard. The backup's status is
  // "active", so a keyboard of the same model without paused keys is turned down.
  bench.choose(OV75);
  expect(await page.connection.connectDevice(false)).toBe(true);
  expect([keysOf(other).KeyA?.base, state.deviceInfo !== null, state.cleanupModeRecoveryPending]).toEqual([
    [0, 5, 0, 0],
    true,
    true,
  ]);
  await leave(other);

  const returned = await connect(OV75);
  expect([state.cleanupModeRecoveryPending, keysOf(returned)]).toEqual([false, keys]);
});
