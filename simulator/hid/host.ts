import { checkFilters, matchesFilter } from "./descriptor";
import type { SimulatedDevice } from "./device";
import { hidError } from "./errors";

/** Something plugged in, with the interfaces that it shows right now. */
export interface Plugged {
  readonly devices: readonly SimulatedDevice[];
  /** Whether the page may use the interfaces of this USB identity. */
  isAllowed(device: SimulatedDevice): boolean;
  allow(device: SimulatedDevice): void;
}

/** What the page's platform decides beside the devices. */
export interface Platform {
  /** What is on the bus, in the order in which it came. */
  plugged(): readonly Plugged[];
  /** A person picks one of those that pass, or none. The list may change meanwhile. */
  choose(passes: (device: SimulatedDevice) => boolean): Promise<Plugged | null>;
  /** Whether the page handles a click or key press that isn't too long ago. */
  hasGesture(): boolean;
  /** Whether a closed chooser is an error to the page; otherwise it gives an empty list. */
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

/** Stands where `navigator.hid` stands. */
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
    if (!this.#platform.hasGesture()) throw hidError("noGesture");
    const { filters } = options;
    checkFilters(filters);
    const passes = (device: SimulatedDevice) =>
      filters.length === 0 || filters.some((filter) => matchesFilter(device, filter));
    const chosen = await this.#platform.choose(passes);
    if (!chosen) {
      if (this.#platform.closedChooserFails()) throw hidError("chooserClosed");
      return [];
    }
    const devices = chosen.devices.filter(passes);
    for (const device of devices) chosen.allow(device);
    return devices;
  }

  /** Called by the bench, in a task of its own, for interfaces that the page may use. */
  announce(type: "connect" | "disconnect", device: SimulatedDevice): void {
    const event = new ConnectionEvent(type, device);
    if (type === "connect") this.onconnect?.(event);
    else this.ondisconnect?.(event);
    this.dispatchEvent(event);
  }
}
