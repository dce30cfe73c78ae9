import { FAULTS, type Fault, type FaultOptions } from "./faults";
import type { Firmware } from "./firmware";
import type { Unit } from "./unit";

/** A plugged-in device, with everything that a user can do with it. */
export interface DeviceHandle {
  readonly modelKey: string;
  readonly name: string;
  /** Tells devices of the same model apart. */
  readonly id: string;
  /** True if the page has opened it. */
  readonly opened: boolean;
  /** Number of its interfaces that the page has opened. On some keyboards that aren't in use, the page opens one. */
  readonly openInterfaces: number;
  /** For features that only its family has, like turning a wheel or waking a mouse. */
  readonly firmware: Firmware;
  /** Number of reports and feature reports that the page has sent to it. */
  readonly exchanges: number;
  unplug(): void;
  /** Holds the key down, completely unless a depth is given. */
  press(code: string, millimeters?: number): void;
  release(code: string): void;
  /** Returns a copy of what the device stores. */
  memory(): object;
  violations(): string[];
  fail(fault: Fault | (string & {}), options?: FaultOptions): void;
}

const ALL_THE_WAY = 4;

export function createHandle(unit: Unit): DeviceHandle {
  const { firmware, id, modelKey, name } = unit;
  return {
    id,
    modelKey,
    name,
    get opened() {
      return this.openInterfaces > 0;
    },
    get openInterfaces() {
      return unit.devices.filter(({ opened }) => opened).length;
    },
    firmware,
    get exchanges() {
      return unit.exchanges;
    },
    unplug: () => unit.unplug(),
    press(code, millimeters = ALL_THE_WAY) {
      if (!firmware.press) throw new Error(`${name} has nothing to press.`);
      unit.dirty = true;
      firmware.press(code, millimeters);
    },
    release: (code) => firmware.release?.(code),
    memory: () => structuredClone(firmware.memory()),
    violations: () => [...unit.violations],
    fail(fault, options) {
      if (!(FAULTS as readonly string[]).includes(fault) && !firmware.faults?.includes(fault)) {
        throw new Error(`${name} has no fault "${fault}".`);
      }
      unit.faults.arm(fault, options);
    },
  };
}
