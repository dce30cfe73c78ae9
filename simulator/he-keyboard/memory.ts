import type { UsbMode } from "./commands/command";
import type { Program } from "./programs";
import { factorySettings, type KeySettings, type Settings } from "./settings";

/** What the keyboard keeps on board. Settings of the keys stand under their codes. */
export interface Memory extends Omit<Settings, "keys"> {
  keys: Record<string, KeySettings>;
  model: string;
  version: string;
  usbMode: UsbMode;
  /** An update has begun and hasn't ended: there is nothing to start but the bootloader. */
  erased: boolean;
  /** The firmware that it was plugged in with. Another one comes with factory settings. */
  asked: string;
  /** Lost with the cable, but not when only the page is loaded again. */
  powered?: Powered;
}

export interface Powered {
  inBootloader: boolean;
  /** What it is about to restart as. */
  next: UsbMode | "bootloader" | null;
  latched: boolean;
}

export function keysByCode({ names }: Program, keys: readonly KeySettings[]): Memory["keys"] {
  return Object.fromEntries(keys.map((key, slot) => [names[slot], key]));
}

export function keysBySlot(program: Program, keys: Memory["keys"]): KeySettings[] {
  const factory = factorySettings(program).keys;
  return factory.map((key, slot) => keys[program.names[slot] ?? ""] ?? key);
}
