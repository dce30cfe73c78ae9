import { type DeviceFollower, followDevice, openHidDevice } from "./hid-device";
import { SerialQueue } from "./serial-queue";

export interface DeviceDescriptor {
  vendorId: number;
  productId: number;
  productName: string;
  opened: boolean;
}

interface Hold {
  device: HIDDevice;
  stop(): void;
}

/** Keeps the one device that a session uses. */
export class HeldDevice {
  #hold: Hold | null = null;

  get device(): HIDDevice | null {
    return this.#hold?.device ?? null;
  }

  get opened(): boolean {
    return Boolean(this.#hold?.device.opened);
  }

  describe(): DeviceDescriptor | null {
    if (!this.#hold) return null;
    const { vendorId, productId, productName, opened } = this.#hold.device;
    return { vendorId, productId, productName: productName ?? "", opened };
  }

  /**
   * Opens the device if necessary and listens to it, once for any number of calls. If opening fails, the
   * device is kept. If it was released in the meantime, it is closed again.
   */
  async open(hid: HID, device: HIDDevice, follower: DeviceFollower): Promise<void> {
    if (this.device !== device) {
      this.release();
      this.#hold = { device, stop: () => {} };
    }
    const hold = this.#hold;
    await openHidDevice(device);
    if (!hold || this.#hold !== hold) {
      await device.close();
      throw new Error("The device was disconnected while it was being opened.");
    }
    hold.stop();
    hold.stop = followDevice(hid, device, follower);
  }

  /** Releases the device without closing it, and returns it. */
  release(): HIDDevice | null {
    const { device } = this;
    this.#hold?.stop();
    this.#hold = null;
    return device;
  }

  /**
   * Returns a function that returns the current device as long as it is kept and open, and null afterwards, even if
   * there is a new device. Longer tasks need it, so that nothing meant for one device is sent to the next.
   */
  lease(): () => HIDDevice | null {
    const hold = this.#hold;
    return () => (hold && hold === this.#hold && hold.device.opened ? hold.device : null);
  }
}

/** Runs whole operations one after the other, each with the device that was current when it was requested. */
export class DeviceTasks {
  readonly #held: HeldDevice;
  readonly #queue = new SerialQueue();
  #running: (() => HIDDevice | null) | null = null;

  constructor(held: HeldDevice) {
    this.#held = held;
  }

  /** The device of the running task, or else the current one; null once it was released. */
  get device(): HIDDevice | null {
    return (this.#running ?? this.#held.lease())();
  }

  run<Result>(task: () => Promise<Result>): Promise<Result> {
    const device = this.#held.lease();
    return this.#queue.run(async () => {
      this.#running = device;
      try {
        return await task();
      } finally {
        this.#running = null;
      }
    });
  }
}
