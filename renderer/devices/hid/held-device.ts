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

/** The one device that a session holds. */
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
   * Holds the device, opens it unless it is open, and hears it from then on, once however often it is opened. A device
   * that fails to open stays held; one that was let go meanwhile is closed again.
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
      throw new Error("The device was let go while it was being opened.");
    }
    hold.stop();
    hold.stop = followDevice(hid, device, follower);
  }

  /** Lets go without closing, and gives what was held. */
  release(): HIDDevice | null {
    const { device } = this;
    this.#hold?.stop();
    this.#hold = null;
    return device;
  }

  /**
   * For whatever takes longer than a moment: gives the device that is held right now, and null once it was let go or
   * closed, whatever is held by then. So nothing that was meant for one device reaches the next.
   */
  lease(): () => HIDDevice | null {
    const hold = this.#hold;
    return () => (hold && hold === this.#hold && hold.device.opened ? hold.device : null);
  }
}

/** Runs whole operations one after another, each with the device that was held when it was asked for. */
export class DeviceTasks {
  readonly #held: HeldDevice;
  readonly #queue = new SerialQueue();
  #running: (() => HIDDevice | null) | null = null;

  constructor(held: HeldDevice) {
    this.#held = held;
  }

  /** The device of the running task, or the one held; null once that was let go. */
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
