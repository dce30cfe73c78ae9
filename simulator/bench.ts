import { type Answer, Chooser, type OpenChooser } from "./chooser";
import { type Clock, steadyClock } from "./clock";
import type { Models, PlugOptions } from "./firmware";
import { createHandle, type DeviceHandle } from "./handle";
import type { SimulatedDevice } from "./hid/device";
import { SimulatedHid } from "./hid/host";
import { memoryStore, type Store } from "./store";
import { type Bus, Unit } from "./unit";

export interface BenchOptions {
  /** Models that can be plugged in: `MODELS` or one family's own table. */
  models: Models;
  /** Use `timerClock()` in tests that replace the timers. */
  clock?: Clock;
  store?: Store;
  /** Returns true if the page may open a device chooser. Without this function, it always may. */
  hasGesture?: () => boolean;
  openChooser?: OpenChooser;
}

/** Differences between platforms. They can be changed at any time. */
export interface PlatformTraits {
  /** True if feature reports begin with their report id when the page reads them. */
  keepsFeatureId: boolean;
  /** True if a closed chooser is a "NotFoundError" instead of an empty list. */
  closedChooserFails: boolean;
  /** True if the page may use every device without asking. */
  grantsAll: boolean;
}

interface SavedUnit {
  id: string;
  modelKey: string;
  options: PlugOptions;
}

/**
 * Simulated devices with their own `navigator.hid`. Fires "change" when something is plugged in or unplugged.
 */
export class Bench extends EventTarget {
  /** Replaces `navigator.hid`. */
  readonly hid: HID;
  readonly traits: PlatformTraits = { keepsFeatureId: true, closedChooserFails: false, grantsAll: false };
  readonly #models: Models;
  readonly #clock: Clock;
  readonly #store: Store;
  readonly #host: SimulatedHid;
  readonly #chooser: Chooser;
  readonly #bus: Bus;
  readonly #grants: Set<string>;
  readonly #handles = new WeakMap<Unit, DeviceHandle>();
  #units: readonly Unit[] = [];
  #restoring = false;

  constructor(options: BenchOptions) {
    super();
    this.#models = options.models;
    this.#clock = options.clock ?? steadyClock();
    this.#store = options.store ?? memoryStore();
    this.#grants = new Set(this.#store.read("grants") as string[] | undefined);
    this.#chooser = new Chooser({
      clock: this.#clock,
      units: () => this.#units,
      handle: (unit) => this.#handle(unit),
      watch: (listener) => {
        this.addEventListener("change", listener);
        return () => this.removeEventListener("change", listener);
      },
      open: options.openChooser,
    });
    this.#host = new SimulatedHid({
      plugged: () => this.#units,
      choose: (passes) => this.#chooser.choose(passes),
      hasGesture: options.hasGesture ?? (() => true),
      closedChooserFails: () => this.traits.closedChooserFails,
    });
    this.hid = this.#host as unknown as HID;
    this.#bus = {
      clock: this.#clock,
      arrived: (unit) => this.#announce("connect", unit, unit.devices),
      left: (unit, devices) => this.#left(unit, devices),
      isAllowed: (identity) => this.traits.grantsAll || this.#grants.has(identity),
      allow: (identity, allowed) => this.#allow(identity, allowed),
      keepsFeatureId: () => this.traits.keepsFeatureId,
    };
  }

  /** Returns the model keys that can be plugged in. */
  models(): string[] {
    return Object.keys(this.#models);
  }

  devices(): DeviceHandle[] {
    return this.#units.map((unit) => this.#handle(unit));
  }

  plugged(): readonly Unit[] {
    return this.#units;
  }

  /** Plugs in a device. Resolves when the page has been notified. */
  async plug(modelKey: string, options: PlugOptions = {}): Promise<DeviceHandle> {
    const unit = this.#connect({ id: this.#freeId(modelKey), modelKey, options });
    await this.#settled();
    return this.#handle(unit);
  }

  /** Answers the open device chooser, or else the next one. */
  choose(answer: Answer): void {
    this.#chooser.answer(answer);
  }

  /** Unplugs everything, restores the factory state and removes all permissions. */
  async reset(): Promise<void> {
    for (const unit of this.#units) unit.unplug();
    this.#chooser.forgetAnswers();
    this.#grants.clear();
    this.#store.clear();
    this.#savePlugged();
    await this.#settled();
  }

  /**
   * Plugs in the devices that were plugged in when the store was last used. Returns false if there were never
   * any.
   */
  restore(): boolean {
    const saved = this.#store.read("plugged") as SavedUnit[] | undefined;
    this.#restoring = true;
    for (const unit of saved ?? []) if (Object.hasOwn(this.#models, unit.modelKey)) this.#connect(unit);
    this.#restoring = false;
    return saved !== undefined;
  }

  /** Saves the memory of all devices, or only of those that may have changed since the last save. */
  save(which: "all" | "changed" = "all"): void {
    for (const unit of this.#units) if (which === "all" || unit.dirty) this.#saveMemory(unit);
  }

  #connect({ id, modelKey, options }: SavedUnit): Unit {
    const model = Object.hasOwn(this.#models, modelKey) ? this.#models[modelKey] : undefined;
    if (!model) throw new Error(`No simulated device is called "${modelKey}".`);
    const { granted = false, ...kept } = options;
    const unit = new Unit(id, modelKey, model, kept, this.#bus);
    const memory = this.#store.read(`memory:${id}`);
    if (memory) unit.firmware.restore(memory);
    this.#units = [...this.#units, unit];
    unit.arrive(granted);
    this.#savePlugged();
    return unit;
  }

  /**
   * Returns the device's id. A model that is plugged in again gets the same id and memory. A second device of
   * that model gets its own.
   */
  #freeId(modelKey: string): string {
    for (let number = 1; ; number += 1) {
      const id = `${modelKey}:${number}`;
      if (!this.#units.some((unit) => unit.id === id)) return id;
    }
  }

  #left(unit: Unit, devices: readonly SimulatedDevice[]): void {
    this.#saveMemory(unit);
    if (!unit.powered) {
      this.#units = this.#units.filter((other) => other !== unit);
      this.#savePlugged();
    }
    this.#announce("disconnect", unit, devices);
  }

  #announce(type: "connect" | "disconnect", unit: Unit, devices: readonly SimulatedDevice[]): void {
    // A page isn't notified of devices that were plugged in before it opened.
    const heard = this.#restoring ? [] : devices.filter((each) => unit.isAllowed(each));
    for (const device of heard) {
      this.#clock.after(0, () => this.#host.announce(type, device));
    }
    this.dispatchEvent(new Event("change"));
  }

  /** Resolves when the page has received all notifications. */
  #settled(): Promise<void> {
    return new Promise((resolve) => void this.#clock.after(0, resolve));
  }

  #allow(identity: string, allowed: boolean): void {
    if (allowed) this.#grants.add(identity);
    else this.#grants.delete(identity);
    this.#store.write("grants", [...this.#grants]);
  }

  #savePlugged(): void {
    const saved = this.#units.map(({ id, modelKey, options }): SavedUnit => ({ id, modelKey, options }));
    this.#store.write("plugged", saved);
  }

  #saveMemory(unit: Unit): void {
    unit.dirty = false;
    this.#store.write(`memory:${unit.id}`, unit.firmware.memory());
  }

  #handle(unit: Unit): DeviceHandle {
    const handle = this.#handles.get(unit) ?? createHandle(unit);
    this.#handles.set(unit, handle);
    return handle;
  }
}
