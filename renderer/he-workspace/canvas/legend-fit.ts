import { legendLines } from "./key-button";

/** Space for the dot next to the legend of a remapped key, in pixels of the layout. */
const DOT = 6;
/** Smallest size of a legend, in pixels of the layout. Longer words are broken. */
const SMALLEST_LEGEND = 6;

interface LegendCap {
  readonly width: number;
  readonly remapped: boolean;
}

/**
 * Returns a function that finds the largest font size at which a legend fits a cap: its longest word fits the width,
 * and all its words fit below each other.
 */
export function legendFitter(font: string): (label: string, cap: LegendCap) => number {
  const pen = document.createElement("canvas").getContext("2d");
  if (pen) pen.font = `500 100px ${font}`;
  const sizeOf = (words: readonly string[], width: number) => {
    // All digits are as wide as a zero.
    const widths = words.map((word) => pen?.measureText(word.replace(/\d/g, "0")).width ?? 0);
    const longest = Math.max(...widths) / 100;
    return Math.max(SMALLEST_LEGEND, Math.min((width - 7) / longest, 28 / (1.2 * words.length)));
  };
  return (label, { width, remapped }) => {
    const room = width - (remapped ? DOT : 0);
    return Math.max(sizeOf([label], room), sizeOf(legendLines(label), room));
  };
}
