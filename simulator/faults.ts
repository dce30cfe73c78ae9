/** Faults that every device can have. */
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
  /** How many exchanges go well before. */
  after?: number;
  /** How many exchanges it spoils. */
  times?: number;
  /** How late a late reply is, in milliseconds. */
  delay?: number;
}

export interface DueFault {
  name: string;
  delay: number;
}

/** Faults that wait for their exchange. */
export class ArmedFaults {
  #armed: (DueFault & { after: number; times: number })[] = [];

  arm(name: string, { after = 0, times = 1, delay = 100 }: FaultOptions = {}): void {
    this.#armed.push({ name, after, times, delay });
  }

  /** Those that spoil what happens now: an opening, or an exchange. */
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
