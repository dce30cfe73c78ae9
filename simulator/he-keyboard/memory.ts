import type { UsbMode } from "./commands/command";
import type { Program } from "./programs";
import { factorySettings, type KeySettings, type Settings } from "./settings";

/** Everything that the keyboard stores. Settings of keys are stored by key code. */
export interface Memory extends Omit<Settings, "keys"> {
  keys: Record<string, KeySettings>;
  model: string;
  version: string;
  usbMode: UsbMode;
  /** True if an update was started but not completed, so that only the bootloader can start. */
  erased: boolean;
  /** The firmware that it was plugged in with. With another one, it has factory settings. */
  asked: string;
  /** Lost when the keyboard is unplugged, but not when only the page is reloaded. */
  powered?: Powered;
}

export interface Powered {
  inBootloader: boolean;
  /** The mode of the next restart. */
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
