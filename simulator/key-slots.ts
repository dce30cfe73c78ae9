import type { RawLayout } from "../renderer/registry/key-records";

/** A table of a keyboard's memory, by the code of each slot's key. */
export type ByKey = Record<string, number[]>;

/** The code of the key at each slot; a slot without a key goes by its number. */
export function slotNames({ keys }: RawLayout, count: number): string[] {
  const codes = new Map(keys.map(({ index, code }) => [Number(index), code]));
  return Array.from({ length: count }, (_, slot) => codes.get(slot) ?? `slot ${slot}`);
}

export function byKey(table: Uint8Array, names: readonly string[]): ByKey {
  const size = table.length / names.length;
  return Object.fromEntries(
    names.map((name, slot) => [name, [...table.subarray(slot * size, (slot + 1) * size)]]),
  );
}

export function tableOf(keys: ByKey, names: readonly string[]): Uint8Array {
  return Uint8Array.from(names.flatMap((name) => keys[name] ?? []));
}

/** The four bytes that each key carries when the board leaves the factory. A family has its own type for keys. */
export function factoryActions({ keys }: RawLayout, type = 16): Map<number, readonly number[]> {
  return new Map(
    keys.map(({ index, hidCode, factoryMapping }) => {
      const usage = Number.parseInt(hidCode, 16);
      const modifier = usage >= 0xe0 && usage <= 0xe7;
      const action = modifier ? [type, 1 << (usage - 0xe0), 0, 0] : [type, 0, usage, 0];
      return [Number(index), factoryMapping ?? action];
    }),
  );
}

let seed = 1;

/** What stands in the bytes that have no meaning: something else each time. */
export function noise(length: number): Uint8Array {
  return Uint8Array.from({ length }, () => {
    seed = (seed * 48271) % 0x7fffffff;
    return seed & 0xff;
  });
}
