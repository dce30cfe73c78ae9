/** Faults that can occur with any device. */
export const FAULTS = [
  "lose-request",
  "lose-reply",
  "late-reply",
  "double-reply",
  "cut-reply",
  "ignore-write",
  "refuse-write",
  "refuse-open",
  "unplug",
] as const;

export type Fault = (typeof FAULTS)[number];

export interface FaultOptions {
  /** Number of exchanges that work first. */
  after?: number;
  /** Number of exchanges that the fault affects. */
  times?: number;
  /** Delay of a late reply in milliseconds. */
  delay?: number;
}

export interface DueFault {
  name: string;
  delay: number;
}

/** Faults that are set for a later exchange. */
export class ArmedFaults {
  #armed: (DueFault & { after: number; times: number })[] = [];

  arm(name: string, { after = 0, times = 1, delay = 100 }: FaultOptions = {}): void {
    this.#armed.push({ name, after, times, delay });
  }

  /** Returns the faults for what is happening now: opening a device or an exchange. */
  due(event: "open" | "exchange"): DueFault[] {
    const due: DueFault[] = [];
    for (const fault of this.#armed) {
      if ((fault.name === "refuse-open") !== (event === "open")) continue;
      if (fault.after > 0) fault.after -= 1;
      else {
        fault.times -= 1;
        due.push(fault);
      }
    }
    this.#armed = this.#armed.filter((fault) => fault.times > 0);
    return due;
  }
}
