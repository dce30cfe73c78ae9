/** In pixels of the layout; longer words are broken. */
const SMALLEST_LEGEND = 7;

/**
 * Gives the largest letters at which the longest word of a legend fits a cap of some width, and its words fit one below
 * the other.
 */
export function legendFitter(font: string): (words: readonly string[], width: number) => number {
  const pen = document.createElement("canvas").getContext("2d");
  if (pen) pen.font = `500 100px ${font}`;
  return (words, width) => {
    // Figures are all as wide as a zero.
    const widths = words.map((word) => pen?.measureText(word.replace(/\d/g, "0")).width ?? 0);
    const longest = Math.max(...widths) / 100;
    return Math.max(SMALLEST_LEGEND, Math.min((width - 7) / longest, 28 / (1.2 * words.length)));
  };
}
