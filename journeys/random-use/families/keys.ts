/** Keyboards' keys, by the letters that steps use. */

interface Layout {
  keys: { code: string; index: string }[];
}
const LAYOUTS = import.meta.glob<Layout>("../../../renderer/public/data/layouts/*.json", {
  eager: true,
  import: "default",
});

/** Returns the number that page and profiles give to a letter's key. */
export function numberOf(model: string, letter: string): number {
  const layout = Object.entries(LAYOUTS).find(([file]) => file.endsWith(`/${model}.json`))?.[1];
  return Number(layout?.keys.find(({ code }) => code === `Key${letter}`)?.index);
}

export const hex = (bytes: number[] = []) =>
  `#${bytes.map((byte) => byte.toString(16).padStart(2, "0")).join("")}`;
