/** Smallest size of a legend, in pixels of the layout. Longer words are broken. */
const SMALLEST_LEGEND = 7;

/**
 * Returns a function that finds the largest font size at which a legend fits a cap: its longest word fits the width,
 * and all its words fit below each other.
 */
export function legendFitter(font: string): (words: readonly string[], width: number) => number {
  const pen = document.createElement("canvas").getContext("2d");
  if (pen) pen.font = `500 100px ${font}`;
  return (words, width) => {
    // All digits are as wide as a zero.
    const widths = words.map((word) => pen?.measureText(word.replace(/\d/g, "0")).width ?? 0);
    const longest = Math.max(...widths) / 100;
    return Math.max(SMALLEST_LEGEND, Math.min((width - 7) / longest, 28 / (1.2 * words.length)));
  };
}
