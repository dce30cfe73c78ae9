import type { Clock } from "./clock";
import type { DeviceHandle } from "./handle";
import type { SimulatedDevice } from "./hid/device";
import type { Unit } from "./unit";

/** Whom to pick: a model, or the very device; null closes the chooser. */
export type Answer = string | DeviceHandle | null;

export type Passes = (device: SimulatedDevice) => boolean;

/** Shows a person what passes. The signal closes it again. */
export type OpenChooser = (passes: Passes, closed: AbortSignal) => Promise<Unit | null>;

/** How long someone who was told what to choose waits for it to appear in the list. */
const PATIENCE = 5000;

interface Desk {
  clock: Clock;
  units(): readonly Unit[];
  handle(unit: Unit): DeviceHandle;
  /** Calls the listener whenever something is plugged or unplugged, until the returned function is called. */
  watch(listener: () => void): () => void;
  /** Without it a chooser stays open until it is answered. */
  open?: OpenChooser | undefined;
}

/** The device chooser, answered beforehand, while it is open, or by a person. */
export class Chooser {
  readonly #desk: Desk;
  readonly #answers: Answer[] = [];
  #answerOpen: ((answer: Answer) => void) | null = null;

  constructor(desk: Desk) {
    this.#desk = desk;
  }

  /** Answers the chooser that is open, else the next one. */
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
    const told = new Promise<Answer>((resolve) => {
      this.#answerOpen = resolve;
    });
    const { open } = this.#desk;
    const picked = told.then((answer) => this.#pick(answer, passes));
    const mine = this.#answerOpen;
    try {
      return await Promise.race(open ? [picked, open(passes, closed.signal)] : [picked]);
    } finally {
      closed.abort();
      if (this.#answerOpen === mine) this.#answerOpen = null;
    }
  }

  /** Waits for the device to be listed: it may be on its way back under another identity. */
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
