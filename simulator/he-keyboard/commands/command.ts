import { type Bytes, Refusal } from "../frames";
import type { Program } from "../programs";
import type { Action, Rgb, Settings } from "../settings";

/** How it shows itself on the bus. In the two controller modes its keys move sticks and buttons. */
export type UsbMode = "keyboard" | "xbox" | "classic";

/** The running keyboard, as its commands see it. */
export interface Running {
  readonly program: Program;
  readonly version: string;
  readonly settings: Settings;
  readonly usbMode: UsbMode;
  readonly latched: boolean;
  factoryReset(): void;
  /** Soon after the answer it leaves the bus, and returns as that. */
  restartAs(next: UsbMode | "bootloader"): void;
  /** Colours that arrive while an effect runs cover it until an effect is written again. */
  show(latest: "effect" | "colors"): void;
  /** Reports depths every so many milliseconds; 0 ends it. */
  stream(interval: number): void;
  calibrate(starts: boolean): void;
}

export interface Command {
  /** Whether it takes so many bytes of data; none when left out. */
  takes?: (length: number) => boolean;
  /** Throws a `Refusal` before it has changed anything. Gives the answer's data, or pages that are fixed. */
  // biome-ignore lint/suspicious/noConfusingVoidType: most commands answer with nothing
  run(keyboard: Running, data: Uint8Array, page: number): Bytes | { pages: Bytes[] } | void;
}

/** By sub-command. Bit 7 reads. */
export type Commands = Readonly<Record<number, Command>>;

export const exactly = (bytes: number) => (length: number) => length === bytes;
export const recordsOf = (bytes: number) => (length: number) => length > 0 && length % bytes === 0;

export function records(data: Uint8Array, bytes: number): Uint8Array[] {
  return Array.from({ length: data.length / bytes }, (_, index) =>
    data.subarray(index * bytes, (index + 1) * bytes),
  );
}

/** Refuses what the keyboard can't keep. */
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

/** Mouse actions have their second and third byte the other way round on the wire. */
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
