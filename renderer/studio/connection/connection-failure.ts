import type { Studio } from "../core/page";
import { errorMessage } from "../core/texts";
import { needsLinuxHidSetup } from "../linux/access-rule";

/** Browsers' own words, which don't say what helps. */
const ADVICE: readonly (readonly [error: RegExp, advice: string])[] = [
  [
    /failed to (write (the )?report|open the device)/i,
    "Keyboard interface is busy. Close other Studio tabs or the desktop app, reconnect USB, then try again.",
  ],
  // A chooser opens only soon after a click.
  [/user gesture/i, "That took too long for the device chooser. Click once more."],
  [
    /dynamically imported module|has not been loaded/i,
    "A part of Orvanta Studio is missing. Reload the page.",
  ],
];

/** What the gate says about an error. */
export function connectionFailureMessage(error: unknown): string {
  const text = errorMessage(error);
  return ADVICE.find(([pattern]) => pattern.test(text))?.[1] ?? (text || "Connection failed");
}

/** Tells the person why a connection failed and what helps. `device` was being opened. */
export async function reportConnectionFailure(
  { state, page }: Studio,
  error: unknown,
  device?: HIDDevice,
): Promise<void> {
  const text = errorMessage(error);
  const chooserClosed = (error as Partial<Error> | null)?.name === "NotFoundError";
  const { firmware } = page;
  const { session } = state.firmwareUpdate;

  if (session && firmware?.firmwareUpdateClaims(device) && firmware.firmwareStageNeedsApp(session.stage)) {
    // The update's dialog tells it; behind it the gate can be used again.
    if (document.body.dataset.gatePhase === "connecting") page.gate.setGateState("idle", "Ready to connect");
    if (chooserClosed) {
      firmware.setFirmwareRuntime({
        phase: "awaiting-app",
        busy: false,
        message: "Keyboard chooser closed. Approve the normal keyboard when ready.",
      });
      return;
    }
    try {
      await firmware.updateFirmwareSession({ stage: "verify-error", lastError: text });
    } catch (storageError) {
      page.core.log("Firmware session not saved", errorMessage(storageError));
    }
    firmware.setFirmwareRuntime({ phase: "error", busy: false, error: text, message: "" });
    void firmware.releaseFirmwareWakeLock();
    page.core.log("Firmware verification stopped", text);
  } else if (chooserClosed) {
    page.gate.setGateState("idle", "Chooser closed");
    page.core.log("Chooser closed", "No device selected.");
  } else if (device && !(await navigator.hid.getDevices()).includes(device)) {
    // Its cable was pulled before it was open, which the browser reports like a refusal.
    page.gate.setGateState("idle", "Keyboard disconnected");
    page.core.log("Device disconnected");
  } else if (needsLinuxHidSetup(error, navigator)) {
    page.gate.setGateState("error", "Linux USB access needs one-time setup");
    page.core.log("Linux USB access blocked", text);
    page.linuxSetup.openLinuxSetup();
  } else {
    page.gate.setGateState("error", connectionFailureMessage(error));
    page.core.log("Connection failed", text);
  }
}
