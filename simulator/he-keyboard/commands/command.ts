import { type Bytes, Refusal } from "../frames";
import type { Program } from "../programs";
import type { Action, Rgb, Settings } from "../settings";

/** The USB identity of the keyboard. In the two controller modes, its keys move sticks and buttons. */
export type UsbMode = "keyboard" | "xbox" | "classic";

/** The running keyboard, as its commands use it. */
export interface Running {
  readonly program: Program;
  readonly version: string;
  readonly settings: Settings;
  readonly usbMode: UsbMode;
  readonly latched: boolean;
  factoryReset(): void;
  /** Restarts the keyboard shortly after the answer, in this mode. */
  restartAs(next: UsbMode | "bootloader"): void;
  /**
   * Sets what was written last. Colors that arrive during an effect cover it until an effect is written
   * again.
   */
  show(latest: "effect" | "colors"): void;
  /** Reports depths at this interval in milliseconds; 0 ends it. */
  stream(interval: number): void;
  calibrate(starts: boolean): void;
}

export interface Command {
  /**
   * Returns true if the command accepts this number of data bytes. Without this function, it accepts none.
   */
  takes?: (length: number) => boolean;
  /**
   * Runs the command and returns the answer's data or fixed pages. Throws a `Refusal` before it changes
   * anything.
   */
  // biome-ignore lint/suspicious/noConfusingVoidType: most commands answer with nothing
  run(keyboard: Running, data: Uint8Array, page: number): Bytes | { pages: Bytes[] } | void;
}

/** Commands by sub-command. Bit 7 means "read". */
export type Commands = Readonly<Record<number, Command>>;

export const exactly = (bytes: number) => (length: number) => length === bytes;
export const recordsOf = (bytes: number) => (length: number) => length > 0 && length % bytes === 0;

export function records(data: Uint8Array, bytes: number): Uint8Array[] {
  return Array.from({ length: data.length / bytes }, (_, index) =>
    data.subarray(index * bytes, (index + 1) * bytes),
  );
}

/** Returns the value. Throws a `Refusal` if the keyboard can't store it. */
export function within(value: number | undefined, lowest: number, highest: number, what: string): number {
  if (value === undefined || value < lowest || value > highest) {
    throw new Refusal("outOfRange", `${what} ${value}, which isn't ${lowest} to ${highest}`);
  }
  return value;
}

export function oneOf<T>(values: readonly T[], value: T | undefined, what: string): T {
  if (value === undefined || !values.includes(value)) throw new Refusal("outOfRange", `${what} ${value}`);
  return value;
}

const MOUSE = 18;

/** Reads an action. The second and third byte of a mouse action are swapped in reports. */
export function actionAt(bytes: Uint8Array, offset = 0): Action {
  const [type = 0, second = 0, third = 0, fourth = 0] = bytes.subarray(offset, offset + 4);
  return type === MOUSE ? [type, third, second, fourth] : [type, second, third, fourth];
}

export function actionBytes([code1, hidCode, code3, code4]: Action): Action {
  return code1 === MOUSE ? [code1, code3, hidCode, code4] : [code1, hidCode, code3, code4];
}

export function rgbAt(bytes: Uint8Array, offset = 0): Rgb {
  const [red = 0, green = 0, blue = 0] = bytes.subarray(offset, offset + 3);
  return [red, green, blue];
}
