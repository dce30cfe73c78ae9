import type { Clock } from "./clock";
import { ArmedFaults, type DueFault } from "./faults";
import type { Board, Face, Firmware, Model, PlugOptions } from "./firmware";
import { declares } from "./hid/descriptor";
import { SimulatedDevice, type Wire } from "./hid/device";
import type { Plugged } from "./hid/host";

/** Time in milliseconds for a report in either direction. An exchange of two takes one millisecond. */
const TRANSFER = 0.5;

/** Something that the page sent, with the faults that affect it. */
interface Exchange {
  faults: readonly DueFault[];
  /** True once a feature report was read after it, because faults affect only the first read. */
  read: boolean;
}

export interface Bus {
  clock: Clock;
  arrived(unit: Unit): void;
  left(unit: Unit, devices: readonly SimulatedDevice[]): void;
  isAllowed(identity: string): boolean;
  allow(identity: string, allowed: boolean): void;
  keepsFeatureId(): boolean;
}

/** One physical device with its firmware. */
export class Unit implements Board, Plugged {
  readonly id: string;
  readonly modelKey: string;
  readonly name: string;
  readonly options: PlugOptions;
  readonly firmware: Firmware;
  readonly faults = new ArmedFaults();
  readonly violations: string[] = [];
  devices: readonly SimulatedDevice[] = [];
  /** Number of reports and feature reports that the page has sent. */
  exchanges = 0;
  /** True if the page or a key press may have changed its memory since it was saved. */
  dirty = true;
  readonly #bus: Bus;
  #faces = new Map<SimulatedDevice, Face>();
  powered = true;
  #freeAt = 0;
  /** The exchange that caused what the firmware is doing right now, also through timers. */
  #cause: Exchange | null = null;
  #latest: Exchange | null = null;

  constructor(id: string, modelKey: string, model: Model, options: PlugOptions, bus: Bus) {
    this.id = id;
    this.modelKey = modelKey;
    this.options = options;
    this.#bus = bus;
    const variant = Object.entries(model.variants ?? {}).find(([, { link, firmware }]) => {
      return link === options.link && firmware === options.firmware;
    });
    this.name = variant ? `${model.name} · ${variant[0]}` : model.name;
    this.firmware = model.create(this, options);
  }

  /** Connects its interfaces. With `granted`, the page may use them without asking. */
  arrive(granted = false): void {
    const faces = this.firmware.faces();
    this.#faces = new Map(faces.map((face) => [new SimulatedDevice(this.#wire(face)), face]));
    this.devices = [...this.#faces.keys()];
    if (granted) for (const device of this.devices) this.allow(device);
    this.#bus.arrived(this);
  }

  unplug(): void {
    this.powered = false;
    this.#leave();
  }

  isAllowed(device: SimulatedDevice): boolean {
    return this.#bus.isAllowed(this.#identity(device));
  }

  allow(device: SimulatedDevice): void {
    this.#bus.allow(this.#identity(device), true);
  }

  input(faceId: string, reportId: number, data: Uint8Array): void {
    const entry = [...this.#faces].find(([, face]) => face.id === faceId);
    if (!entry) return;
    const [device, face] = entry;
    if (!declares(face, "inputReports", reportId)) {
      throw new Error(
        `${this.name} sends report ${reportId}, which its interface "${faceId}" doesn't declare.`,
      );
    }
    const faults = this.#cause === this.#latest ? (this.#cause?.faults ?? []) : [];
    if (faults.some(({ name }) => name === "lose-reply")) return;
    const bytes = arriving(data, faults);
    const late = faults.find(({ name }) => name === "late-reply")?.delay ?? 0;
    const times = faults.some(({ name }) => name === "double-reply") ? 2 : 1;
    for (let sent = 0; sent < times; sent += 1) {
      this.#bus.clock.after(TRANSFER + late, () => device.receive(reportId, bytes));
    }
  }

  after(milliseconds: number, task: () => void): void {
    const cause = this.#cause;
    this.#bus.clock.after(milliseconds, () => {
      if (this.powered) this.#run(cause, task);
    });
  }

  replug(pause: number): void {
    this.#leave();
    this.after(pause, () => {
      if (this.devices.length === 0) this.arrive();
    });
  }

  violation(text: string): void {
    this.violations.push(text);
  }

  #leave(): void {
    const left = this.devices;
    this.devices = [];
    for (const device of left) device.leave();
    this.#bus.left(this, left);
    this.#faces.clear();
  }

  /**
   * Returns the identity for permissions. A device that comes back with another product id needs a new
   * permission.
   */
  #identity({ vendorId, productId }: { vendorId: number; productId: number }): string {
    return `${vendorId.toString(16)}:${productId.toString(16)}:${this.id}`;
  }

  #wire(face: Face): Wire {
    return {
      face,
      open: () => this.#transfer(() => this.faults.due("open").length === 0, false),
      write: (reportId, data) =>
        this.#transfer(() => this.#exchange(() => this.firmware.output(face.id, reportId, data)), false),
      writeFeature: (reportId, data) =>
        this.#transfer(() => this.#exchange(() => this.firmware.setFeature(face.id, reportId, data)), false),
      readFeature: (reportId) => this.#readFeature(face, reportId),
      forget: () => this.#bus.allow(this.#identity(face), false),
    };
  }

  /** Runs transfers one after the other. They fail if the device was disconnected in the meantime. */
  #transfer<T>(task: () => T, failure: T): Promise<T> {
    const { clock } = this.#bus;
    const now = clock.now();
    const { devices } = this;
    this.#freeAt = Math.max(now, this.#freeAt) + TRANSFER;
    return new Promise((resolve) => {
      clock.after(this.#freeAt - now, () => {
        resolve(this.devices === devices ? task() : failure);
      });
    });
  }

  /** Delivers a report from the page. Returns false if the system reports that the write failed. */
  #exchange(deliver: () => void): boolean {
    const faults = this.faults.due("exchange");
    const has = (fault: string) => faults.some(({ name }) => name === fault);
    if (has("refuse-write")) return false;
    if (has("unplug")) {
      this.unplug();
      return false;
    }
    this.exchanges += 1;
    this.dirty = true;
    this.#latest = { faults, read: false };
    if (has("lose-request")) return true;
    for (const { name } of faults) if (this.firmware.faults?.includes(name)) this.firmware.fault?.(name);
    this.#run(this.#latest, deliver);
    return true;
  }

  async #readFeature(face: Face, reportId: number): Promise<Uint8Array | null> {
    const exchange = this.#latest;
    const faults = exchange && !exchange.read ? exchange.faults : [];
    if (exchange) exchange.read = true;
    const late = faults.find(({ name }) => name === "late-reply")?.delay;
    if (late) await new Promise<void>((resolve) => void this.#bus.clock.after(late, resolve));
    const lost = faults.some(({ name }) => name === "lose-reply");
    const bytes = await this.#transfer(
      () => (lost ? null : this.firmware.getFeature(face.id, reportId)),
      null,
    );
    if (!bytes) return null;
    const answer = arriving(bytes, faults);
    return reportId !== 0 && this.#bus.keepsFeatureId() ? Uint8Array.of(reportId, ...answer) : answer;
  }

  /**
   * Runs a part of the firmware and remembers what caused it. An ignored write is answered, but changes
   * nothing.
   */
  #run(cause: Exchange | null, task: () => void): void {
    const ignored = cause === this.#latest && cause?.faults.some(({ name }) => name === "ignore-write");
    const memory = ignored ? structuredClone(this.firmware.memory()) : null;
    const before = this.#cause;
    this.#cause = cause;
    try {
      task();
    } finally {
      this.#cause = before;
      if (memory) this.firmware.restore(memory);
    }
  }
}

/** Returns a copy of the bytes that arrive: all of them, or only the first half. */
function arriving(bytes: Uint8Array, faults: readonly DueFault[]): Uint8Array {
  return bytes.slice(0, faults.some(({ name }) => name === "cut-reply") ? bytes.length / 2 : bytes.length);
}
