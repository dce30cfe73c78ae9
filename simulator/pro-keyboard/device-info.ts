import { noise } from "../key-slots";

export interface InfoFacts {
  productId: number;
  /** Major and minor number. */
  firmware: readonly [number, number];
  protocol: number;
  keyboardId?: number;
  /** Byte 13: number of macro slots, or macro memory in units of 256 bytes. */
  macros: number;
  brightness: number;
  speed: number;
  colorBanks?: number;
  accent?: { brightness: number; speed: number };
  signature?: readonly [number, number];
}

/** Returns the 47 bytes of information that a board reports about itself. */
export function infoBlock(facts: InfoFacts): Uint8Array {
  const { productId, firmware, protocol, keyboardId = 0, macros, brightness, speed, accent } = facts;
  const bytes = noise(47);
  bytes.set(facts.signature ?? []);
  bytes.set([0xb0, 0x36, productId & 0xff, productId >> 8, firmware[1], firmware[0], protocol, 1], 2);
  bytes.set([keyboardId, 0, 128, macros, 1, 22, brightness, speed, facts.colorBanks ?? 0], 10);
  const maxima = [accent?.brightness ?? 0, accent?.speed ?? 0];
  bytes.set(protocol === 1 ? [accent ? 1 : 0, 4, ...maxima] : [accent ? 1 : 0, 4, 0, ...maxima], 19);
  return bytes;
}

/** Returns the function block of a lit board with factory settings. */
export function functionBlock({ brightness, accent }: Pick<InfoFacts, "brightness" | "accent">): Uint8Array {
  const block = noise(64);
  block.set([0, 0, 1, brightness, 2, 1, 0, 255, 90, 31, 0]);
  block.set([0, 1, accent?.brightness ?? 0, 2, 1, 0, 255, 0, 0], 11);
  block.set([1, 0, 0, 7, 3, 0, 7, 7, 180, 0, 0, 0x08, 0x07, 0], 38);
  return block;
}
