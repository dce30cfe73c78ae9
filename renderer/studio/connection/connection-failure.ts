import type { Studio } from "../../core/page";
import { errorMessage, technicalMessage } from "../../core/texts";
import { needsLinuxHidSetup } from "../linux/access-rule";

/** Errors that browsers report, each with advice that helps the user. */
const ADVICE: readonly (readonly [error: RegExp, advice: string])[] = [
  [
    /failed to (write (the )?report|open the device)/i,
    "Keyboard interface is busy. Close other Studio tabs or the desktop app, reconnect USB, then try again.",
  ],
  [
    /did not answer (the HID |VIA )?command/i,
    "The keyboard didn't answer. Press one of its keys to wake it, or reconnect it, then try again.",
  ],
  [/has not been loaded/i, "Part of Orvanta Studio didn't load. Reload the page."],
];

const LINUX_BLOCKS =
  "Linux doesn't let Studio use this keyboard yet. Follow the steps of the one-time setup.";

/** Returns what the gate shows for an error. */
export function connectionFailureMessage(error: unknown): string {
  const text = technicalMessage(error);
  return ADVICE.find(([pattern]) => pattern.test(text))?.[1] ?? (errorMessage(error) || "Connection failed");
}

/** Shows the user why a connection failed and what helps. `device` is the device that was being opened. */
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
    // The update's dialog shows the error. Enable the gate's controls behind it.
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
    const diagnostic = technicalMessage(error);
    firmware.setFirmwareRuntime({ phase: "error", busy: false, error: text, diagnostic, message: "" });
    void firmware.releaseFirmwareWakeLock();
    page.core.log("Firmware verification stopped", text);
  } else if (chooserClosed) {
    page.gate.setGateState("idle", "Chooser closed");
    page.core.log("Chooser closed", "No device selected.");
  } else if (device && !(await navigator.hid.getDevices()).includes(device)) {
    // The keyboard was unplugged before it was open. The browser reports that like a refusal.
    page.gate.setGateState("idle", "Keyboard disconnected");
    page.core.log("Device disconnected");
  } else if (needsLinuxHidSetup(error, navigator)) {
    page.gate.setGateState("error", "Linux USB access needs one-time setup");
    // The browser's own error names another cause.
    page.core.log("Linux USB access blocked", LINUX_BLOCKS);
    page.linuxSetup.openLinuxSetup();
  } else {
    page.gate.setGateState("error", connectionFailureMessage(error));
    page.core.log("Connection failed", text);
  }
}
