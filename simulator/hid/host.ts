import { checkFilters, matchesFilter } from "./descriptor";
import type { SimulatedDevice } from "./device";
import { hidError } from "./errors";

/** A plugged-in device with its current interfaces. */
export interface Plugged {
  readonly devices: readonly SimulatedDevice[];
  /** Returns true if the page may use the interfaces with this USB identity. */
  isAllowed(device: SimulatedDevice): boolean;
  allow(device: SimulatedDevice): void;
}

/** The parts of the platform that aren't devices. */
export interface Platform {
  /** Returns the connected devices, in the order in which they connected. */
  plugged(): readonly Plugged[];
  /** Lets the user pick one of the matching devices, or none. The list may change during this. */
  choose(passes: (device: SimulatedDevice) => boolean): Promise<Plugged | null>;
  /** Returns true if the user has clicked or pressed a key recently. */
  hasGesture(): boolean;
  /** Returns true if a closed chooser causes an error. Otherwise the page gets an empty list. */
  closedChooserFails(): boolean;
}

export class ConnectionEvent extends Event {
  constructor(
    type: "connect" | "disconnect",
    readonly device: SimulatedDevice,
  ) {
    super(type);
  }
}

/** Replaces `navigator.hid`. */
export class SimulatedHid extends EventTarget {
  onconnect: ((event: ConnectionEvent) => void) | null = null;
  ondisconnect: ((event: ConnectionEvent) => void) | null = null;
  readonly #platform: Platform;

  constructor(platform: Platform) {
    super();
    this.#platform = platform;
  }

  async getDevices(): Promise<SimulatedDevice[]> {
    return this.#platform
      .plugged()
      .flatMap((plugged) => plugged.devices.filter((device) => plugged.isAllowed(device)));
  }

  async requestDevice(options?: HIDDeviceRequestOptions): Promise<SimulatedDevice[]> {
    if (!options?.filters) throw new TypeError("The filters of the device request are missing.");
    if (!this.#platform.hasGesture()) throw hidError("noGesture", "requestDevice");
    const { filters } = options;
    checkFilters(filters);
    const passes = (device: SimulatedDevice) =>
      filters.length === 0 || filters.some((filter) => matchesFilter(device, filter));
    const chosen = await this.#platform.choose(passes);
    if (!chosen) {
      if (this.#platform.closedChooserFails()) throw hidError("chooserClosed", "requestDevice");
      return [];
    }
    const devices = chosen.devices.filter(passes);
    for (const device of devices) chosen.allow(device);
    return devices;
  }

  /** Called by the bench, in a separate task, for interfaces that the page may use. */
  announce(type: "connect" | "disconnect", device: SimulatedDevice): void {
    const event = new ConnectionEvent(type, device);
    if (type === "connect") this.onconnect?.(event);
    else this.ondisconnect?.(event);
    this.dispatchEvent(event);
  }
}
