import type { RawLayout } from "../renderer/registry/key-records";

/** A table in a keyboard's memory, by the key code of each slot. */
export type ByKey = Record<string, number[]>;

/** Returns the key code of each slot. A slot without a key is named by its number. */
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

/** Returns the four bytes of each key's factory action. Each family has its own type for keys. */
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

/** Returns random bytes, for those that have no meaning. */
export function noise(length: number): Uint8Array {
  return Uint8Array.from({ length }, () => {
    seed = (seed * 48271) % 0x7fffffff;
    return seed & 0xff;
  });
}
