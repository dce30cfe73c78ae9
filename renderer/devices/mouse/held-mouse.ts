import { type DeviceDescriptor, HeldDevice } from "../hid/held-device";
import type { InputReport } from "../hid/hid-device";
import { ListenerSet } from "../hid/listeners";
import type { DisconnectOptions, MouseEvent, MouseListener } from "./mouse-session";

/** The mouse that a session has opened, and the listeners to its events. All mouse sessions extend this class. */
export abstract class HeldMouse {
  protected readonly held = new HeldDevice();
  readonly #listeners = new ListenerSet<MouseEvent>();

  abstract disconnect(options?: DisconnectOptions): Promise<void>;
  abstract handleInput(report: InputReport): void;

  get connected(): boolean {
    return this.held.opened;
  }

  descriptor(): DeviceDescriptor | null {
    return this.held.describe();
  }

  /** Adds a listener and returns the function that removes it. Ignores anything that isn't a function. */
  subscribe(listener: unknown): () => void {
    return typeof listener === "function" ? this.#listeners.add(listener as MouseListener) : () => {};
  }

  emit(event: MouseEvent): void {
    this.#listeners.emit(event);
  }

  /**
   * Opens the mouse. The session then receives its reports and its removal. After an error, no device stays open.
   * `failure` turns the cause into a message.
   */
  protected async openDevice(hid: HID, device: HIDDevice, failure: (cause: unknown) => Error): Promise<void> {
    if (this.held.device !== device) await this.disconnect();
    try {
      await this.held.open(hid, device, {
        report: (report) => this.handleInput(report),
        removed: () => void this.disconnect({ close: false, reason: "removed" }),
      });
    } catch (cause) {
      this.held.release();
      throw failure(cause);
    }
  }

  /** Releases the mouse, and closes it unless it was unplugged. Returns whether one was connected. */
  protected async closeDevice({ close = true }: DisconnectOptions): Promise<boolean> {
    const device = this.held.release();
    // A device that can't be closed has been or will be disconnected.
    if (close && device?.opened) await device.close().catch(() => {});
    return device !== null;
  }
}
