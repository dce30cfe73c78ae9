import type { Clock } from "./clock";
import type { DeviceHandle } from "./handle";
import type { SimulatedDevice } from "./hid/device";
import type { Unit } from "./unit";

/** The device to pick, by model or handle. Null closes the chooser. */
export type Answer = string | DeviceHandle | null;

export type Passes = (device: SimulatedDevice) => boolean;

/** Shows the matching devices to the user. The signal closes the list. */
export type OpenChooser = (passes: Passes, closed: AbortSignal) => Promise<Unit | null>;

/** Time limit for a chosen device to appear in the list. */
const PATIENCE = 5000;

interface Desk {
  clock: Clock;
  units(): readonly Unit[];
  handle(unit: Unit): DeviceHandle;
  /** Calls the listener whenever something is plugged or unplugged, until the returned function is called. */
  watch(listener: () => void): () => void;
  /** Shows the chooser. Without this function, it stays open until a test answers it. */
  open?: OpenChooser | undefined;
}

/**
 * The device chooser. Tests can answer it before it opens or while it is open, and users can pick a device.
 */
export class Chooser {
  readonly #desk: Desk;
  readonly #answers: Answer[] = [];
  #answerOpen: ((answer: Answer) => void) | null = null;

  constructor(desk: Desk) {
    this.#desk = desk;
  }

  /** Answers the open chooser, or else the next one. */
  answer(answer: Answer): void {
    if (this.#answerOpen) this.#answerOpen(answer);
    else this.#answers.push(answer);
  }

  forgetAnswers(): void {
    this.#answers.length = 0;
  }

  async choose(passes: Passes): Promise<Unit | null> {
    const prepared = this.#answers.shift();
    if (prepared !== undefined) return this.#pick(prepared, passes);
    this.#answerOpen?.(null);
    const closed = new AbortController();
    const answered = new Promise<Answer>((resolve) => {
      this.#answerOpen = resolve;
    });
    const { open } = this.#desk;
    const picked = answered.then((answer) => this.#pick(answer, passes));
    const mine = this.#answerOpen;
    try {
      return await Promise.race(open ? [picked, open(passes, closed.signal)] : [picked]);
    } finally {
      closed.abort();
      if (this.#answerOpen === mine) this.#answerOpen = null;
    }
  }

  /** Waits until the device is listed, because it may still be restarting with another identity. */
  #pick(answer: Answer, passes: Passes): Promise<Unit | null> {
    if (answer === null) return Promise.resolve(null);
    const { clock, units, handle, watch } = this.#desk;
    const isMeant = (unit: Unit) =>
      unit.devices.some(passes) && (unit.modelKey === answer || handle(unit) === answer);
    return new Promise((resolve) => {
      const end = (unit: Unit | null) => {
        unwatch();
        cancel();
        resolve(unit);
      };
      const look = () => {
        const unit = units().find(isMeant);
        if (unit) end(unit);
      };
      const unwatch = watch(look);
      const cancel = clock.after(PATIENCE, () => {
        console.warn(
          `The device chooser never listed "${typeof answer === "string" ? answer : answer.name}".`,
        );
        end(null);
      });
      look();
    });
  }
}
