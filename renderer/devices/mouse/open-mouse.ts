import type { HeldDevice } from "../hid/held-device";
import type { InputReport } from "../hid/hid-device";
import type { DisconnectOptions } from "./mouse-session";

interface OpeningSession {
  disconnect(options?: DisconnectOptions): Promise<void>;
  handleInput(report: InputReport): void;
}

/**
 * Opens a mouse for its session, which then receives its reports and its removal. After an error, no device stays open.
 * `failure` turns the cause into a message.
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

/** Releases the mouse, and closes it unless it was unplugged. Returns whether one was connected. */
export async function closeMouse(held: HeldDevice, { close = true }: DisconnectOptions): Promise<boolean> {
  const device = held.release();
  // A device that can't be closed has been or will be disconnected.
  if (close && device?.opened) await device.close().catch(() => {});
  return device !== null;
}
