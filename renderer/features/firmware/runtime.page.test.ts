/*
 * Checks the rules of the update's state without a keyboard or a page: which fields change
 * together, when the dialog may close, and where the model and version come from. openRuntime
 * combines a real studio state with three mocked parts, and the tests read the results from that
 * state.
 */
import { expect, test, vi } from "vitest";
import { createStudioState } from "../../core/state";
import type { FirmwareContext } from "./context";
import { createFirmwareRuntime } from "./runtime";

function openRuntime() {
  const state = createStudioState();
  const parts = {
    renderFirmwarePanel: vi.fn(),
    renderFirmwareOverlay: vi.fn(),
    clearFirmwareReconnectTimer: vi.fn(),
  };
  // The context has no page. Closing the dialog works only because there is no session; with one,
  // it would try to connect a keyboard.
  const runtime = createFirmwareRuntime({ state, parts } as unknown as FirmwareContext);
  return { ...runtime, state, update: state.firmwareUpdate };
}

test("an error disappears together with its explanation", () => {
  const { setFirmwareRuntime, update } = openRuntime();
  setFirmwareRuntime({ error: "Stopped.", diagnostic: "ack-timeout" });
  setFirmwareRuntime({ message: "Wait." });
  expect(update).toMatchObject({ error: "Stopped.", diagnostic: "ack-timeout", message: "Wait." });
  setFirmwareRuntime({ error: "" });
  expect(update).toMatchObject({ error: "", diagnostic: "" });
});

// "rebooting" is busy by its entry in PHASES even if the flag is false, while
// "awaiting-bootloader" depends on the flag.
test.each([
  ["rebooting", false, true],
  ["awaiting-bootloader", false, false],
  ["awaiting-bootloader", true, true],
  ["done", false, false],
] as const)("phase %s, busy %s: the dialog stays open: %s", (phase, busy, stays) => {
  const { setFirmwareRuntime, closeFirmwareOverlay, update } = openRuntime();
  setFirmwareRuntime({ phase, busy });
  expect(document.body.classList.contains("is-firmware-updating")).toBe(stays);
  closeFirmwareOverlay();
  expect(update.phase).toBe(stays ? phase : "");
});

test("the keyboard's own identity is used before the one from its SDK", () => {
  const { firmwareAppModel, installedFirmwareVersion, state } = openRuntime();
  expect([firmwareAppModel(), installedFirmwareVersion()]).toEqual(["", ""]);
  // The entries get the keys 0 to 5, and the runtime reads the model from 4 and the version from
  // 5.
  state.deviceData = { infos: new Map(["", "", "", "", "ve75viradu", "3.21.8"].entries()) };
  expect([firmwareAppModel(), installedFirmwareVersion()]).toEqual(["VE75VIRADU", "3.21.08"]);
  // The empty version falls back to the SDK's, so only the model changes.
  state.firmwareProtocolIdentity = { bModel: "DT61USQMHMHEARGB", version: "" };
  expect([firmwareAppModel(), installedFirmwareVersion()]).toEqual(["DT61USQMHMHEARGB", "3.21.08"]);
});
