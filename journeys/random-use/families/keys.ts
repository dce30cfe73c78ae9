/** Keyboards' keys, by the letters that steps use. */

interface Layout {
  keys: { code: string; index: string }[];
}
const LAYOUTS = import.meta.glob<Layout>("../../../renderer/public/data/layouts/*.json", {
  eager: true,
  import: "default",
});

/** Returns a keyboard's keys by the numbers that page and profiles give them. */
export function keysOf(model: string): ReadonlyMap<number, string> {
  const layout = Object.entries(LAYOUTS).find(([file]) => file.endsWith(`/${model}.json`))?.[1];
  return new Map(layout?.keys.map(({ code, index }) => [Number(index), code]));
}

/** Returns the number of a letter's key. */
export function numberOf(model: string, letter: string): number {
  return [...keysOf(model)].find(([, code]) => code === `Key${letter}`)?.[0] ?? Number.NaN;
}

/** Returns a short text that differs if any of the values does. */
export function digest(values: readonly unknown[]): string {
  const sum = [...JSON.stringify(values)].reduce(
    (sum, character) => (Math.imul(sum, 31) + character.charCodeAt(0)) | 0,
    0,
  );
  return `#${sum >>> 0}`;
}

export const hex = (bytes: number[] = []) =>
  `#${bytes.map((byte) => byte.toString(16).padStart(2, "0")).join("")}`;
