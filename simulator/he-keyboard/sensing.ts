/*
 * Turns the depths of the switches into steps of the running program and derives three things from
 * them: the press of Win with Fn, the progress of a calibration, and the stream of depth reports.
 * `Switches` calls `#scan` once a millisecond while something moves, or for as long as `#scan`
 * returns true. Results leave through the callbacks of `Sensed`, but a completed calibration is
 * also written straight into its settings.
 */
import type { Board } from "../firmware";
import { word } from "./frames";
import { COLUMNS, type Program, SLOT_COUNT } from "./programs";
import { FN_SELECTOR, type Settings } from "./settings";
import { Switches } from "./switches";

const SAMPLES_A_REPORT = 14;

export interface Sensed {
  readonly program: Program;
  readonly settings: Settings;
  /** Reports depths: row, column and travel of up to 14 keys. */
  depths(data: readonly number[]): void;
  /** Reports a calibrated key: the number of complete slots, and one bit for each. */
  calibrated(data: readonly number[]): void;
  /** Called when Win is pressed while Fn is held. */
  latch(): void;
}

/** Reads the keys and reports their depth, calibration and Game Lock. */
export class Sensing {
  readonly #keyboard: Sensed;
  readonly #switches: Switches;
  /** Keys beyond their actuation point. */
  #down = new Set<string>();
  /** Slots whose last reported depth wasn't 0. */
  #reported = new Set<number>();
  #interval = 0;
  #untilReport = 0;
  /** During a calibration: keys that were fully pressed, and slots that are complete. */
  #calibration: { grounded: Set<string>; complete: Set<number> } | null = null;

  constructor(after: Board["after"], keyboard: Sensed) {
    this.#keyboard = keyboard;
    this.#switches = new Switches(after, () => this.#scan());
  }

  move(code: string, millimeters: number): void {
    this.#switches.move(code, millimeters);
  }

  /**
   * Starts reports every `interval` scans, or stops them with 0. Keys that are held still cause no
   * scans by themselves, so `watch` has to start them.
   */
  stream(interval: number): void {
    this.#interval = interval;
    this.#untilReport = 0;
    this.#reported.clear();
    if (interval) this.#switches.watch();
  }

  calibrate(starts: boolean): void {
    this.#calibration = starts ? { grounded: new Set(), complete: new Set() } : null;
  }

  /**
   * Without a stream, scans end when the keys stop moving. With one, they go on until every
   * released key has been reported with 0.
   */
  #scan(): boolean {
    const steps = new Map([...this.#switches.depths].map(([code, depth]) => [code, this.#steps(depth)]));
    this.#noticeLatch(steps);
    this.#noticeCalibrated(steps);
    if (!this.#interval) return false;
    this.#report(steps);
    return steps.size > 0 || this.#reported.size > 0;
  }

  /**
   * A depth of 1.5 mm is 15 steps of 0.1 mm, or 150 steps of 0.01 mm. Anything deeper than the
   * full travel counts as the full travel.
   */
  #steps(millimeters: number): number {
    const { step, travel } = this.#keyboard.program;
    return Math.min(travel, Math.round((millimeters * 100) / step));
  }

  /**
   * Fn is found by its base action, so it also works on another key. The latch fires only in the
   * scan in which Win goes down, so holding Win doesn't repeat it, and pressing Fn after Win does
   * nothing.
   */
  #noticeLatch(steps: ReadonlyMap<string, number>): void {
    const { program, settings } = this.#keyboard;
    const keyOf = (code: string) => settings.keys[program.slots.get(code) ?? 0];
    const before = this.#down;
    this.#down = new Set(
      [...steps].flatMap(([code, step]) => (step >= (keyOf(code)?.trigger.actuation ?? 0) ? [code] : [])),
    );
    const holdsFn = [...this.#down].some((code) =>
      FN_SELECTOR.every((byte, index) => keyOf(code)?.base[index] === byte),
    );
    if (holdsFn && this.#down.has("MetaLeft") && !before.has("MetaLeft")) this.#keyboard.latch();
  }

  #noticeCalibrated(steps: ReadonlyMap<string, number>): void {
    if (!this.#calibration) return;
    const { grounded, complete } = this.#calibration;
    for (const [code, step] of steps) if (step === this.#keyboard.program.travel) grounded.add(code);
    for (const code of grounded) {
      // A key counts only after it was fully pressed and has come back to rest, which removes it
      // from the depths.
      if (steps.has(code)) continue;
      grounded.delete(code);
      for (const slot of this.#sensors(code)) {
        complete.add(slot);
        const key = this.#keyboard.settings.keys[slot];
        if (key) key.calibrated = true;
      }
      const bits = Array<number>(Math.ceil(SLOT_COUNT / 8)).fill(0);
      // Slot 114, for example, is bit 2 of byte 14.
      for (const slot of complete) bits[slot >> 3] = (bits[slot >> 3] ?? 0) | (1 << (slot & 7));
      this.#keyboard.calibrated([complete.size, ...bits]);
    }
  }

  #report(steps: ReadonlyMap<string, number>): void {
    this.#untilReport -= 1;
    if (this.#untilReport > 0) return;
    this.#untilReport = this.#interval;
    // Starts with 0 for all slots of the last report, then overwrites those still pressed. A
    // released key is thus sent once more with 0 and then left out.
    const travels = new Map([...this.#reported].map((slot) => [slot, 0]));
    for (const [code, step] of steps) for (const slot of this.#sensors(code)) travels.set(slot, step);
    this.#reported = new Set([...travels].flatMap(([slot, travel]) => (travel > 0 ? [slot] : [])));
    const samples = [...travels].map(([slot, travel]) => [
      Math.floor(slot / COLUMNS),
      slot % COLUMNS,
      ...word(travel),
    ]);
    while (samples.length) this.#keyboard.depths(samples.splice(0, SAMPLES_A_REPORT).flat());
  }

  #sensors(code: string): number[] {
    const { slots, spaceSensors } = this.#keyboard.program;
    const slot = slots.get(code);
    if (slot === undefined) return [];
    return code === "Space" ? [slot, ...spaceSensors] : [slot];
  }
}
