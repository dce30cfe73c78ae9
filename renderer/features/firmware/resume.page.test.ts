import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { passing, until } from "../../studio/test-time";
import { ALUMINIUM, OLD, OV75, openFirmwareDesk } from "./test/firmware-desk";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** An update that was prepared, and a page that was loaded again since. */
async function openReloaded(damage: (image: Uint8Array) => void = () => {}) {
  const desk = await openFirmwareDesk();
  const { state, dom, firmware, phase, stage } = desk;
  const keyboard = await desk.connect(OV75, { firmware: OLD });
  dom.firmwareUpdateButton.click();
  await until(() => phase() === "confirm");
  await desk.press();
  await until(() => stage() === "awaiting-bootloader");
  keyboard.unplug();
  const { session } = state.firmwareUpdate;
  if (!session) throw new Error("Nothing was prepared.");
  damage(new Uint8Array(session.firmwareBytes));
  await passing(firmware.persistFirmwareSession(session));
  firmware.clearFirmwareReconnectTimer();
  Object.assign(state.firmwareUpdate, { session: null, phase: "", mode: "" });
  await passing(desk.page.setLayout(ALUMINIUM));
  return { ...desk, resume: () => passing(firmware.restorePendingFirmwareSession()) };
}

test("an interrupted update shows its keyboard's model, and where it goes on", async () => {
  const { resume, phase, state, dom } = await openReloaded();
  expect([await resume(), phase(), state.layoutName]).toEqual([true, "awaiting-bootloader", OV75]);
  expect(dom.firmwareUpdateOverlay.hidden).toBe(false);
});

test("a saved image that was damaged is never sent: the person gets a fresh one", async () => {
  const { resume, phase, state, logged } = await openReloaded((image) => void image.fill(0, 1000, 1010));
  expect([await resume(), phase(), state.firmwareUpdate.session]).toEqual([false, "recovery-select", null]);
  expect(logged("Firmware recovery session failed")).toMatch(/SHA-256 mismatch/);
});
