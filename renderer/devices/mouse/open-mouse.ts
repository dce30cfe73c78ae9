import type { HeldDevice } from "../hid/held-device";
import type { InputReport } from "../hid/hid-device";
import type { DisconnectOptions } from "./mouse-session";

interface OpeningSession {
  disconnect(options?: DisconnectOptions): Promise<void>;
  handleInput(report: InputReport): void;
}

/**
 * Opens a mouse for its session, which then hears its reports and its removal. After a failure nothing is held.
 * `failure` puts the cause into words.
 */
export async function openMouse(
  session: OpeningSession,
  held: HeldDevice,
  hid: HID,
  device: HIDDevice,
  failure: (cause: unknown) => Error,
): Promise<void> {
  if (held.device !== device) await session.disconnect();
  try {
    await held.open(hid, device, {
      report: (report) => session.handleInput(report),
      removed: () => void session.disconnect({ close: false, reason: "removed" }),
    });
  } catch (cause) {
    held.release();
    throw failure(cause);
  }
}

/** Lets go of the mouse, and closes it unless it is gone. Returns whether one was held. */
export async function closeMouse(held: HeldDevice, { close = true }: DisconnectOptions): Promise<boolean> {
  const device = held.release();
  // A device that can't be closed is gone or will be.
  if (close && device?.opened) await device.close().catch(() => {});
  return device !== null;
}
