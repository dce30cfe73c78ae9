/**
 * Grays as they look under the viewers' bright lights, with the darker material that is needed for each, from 0 to 255.
 */
const UNDER_LAMPS: readonly (readonly [look: number, material: number])[] = [
  [38, 0],
  [56, 20],
  [71, 35],
  [90, 50],
  [119, 70],
  [154, 95],
  [183, 120],
  [207, 150],
  [223, 180],
  [234, 215],
  [242, 250],
  [255, 255],
];

/**
 * Returns the material that looks like a color (#rrggbb) under the viewers' lights. The channels of strong colors are
 * darkened one by one. Pale colors are darkened as a whole, because their tint would become stronger.
 */
export function material(look: string): number {
  const [red = 0, green = 0, blue = 0] = channels(look);
  const [most, least] = [Math.max(red, green, blue), Math.min(red, green, blue)];
  const strength = most ? (most - least) / most : 0;
  const grey = 0.3 * red + 0.59 * green + 0.11 * blue;
  const share = grey ? underLamps(grey) / grey : 0;
  return [red, green, blue]
    .map((channel) => underLamps(channel) * strength + channel * share * (1 - strength))
    .reduce((sum, channel) => sum * 256 + Math.min(255, Math.round(channel)), 0);
}

/** Look of the maker's orange. The viewers make strong colors paler, so its material must be deeper. */
export const ORANGE = "#e44c04";

/** Returns the material for a look as a color for drawings. */
export function materialInk(look: string): string {
  return `#${material(look).toString(16).padStart(6, "0")}`;
}

/** Returns a color between two others. */
export function blended(from: string, to: string, share: number): string {
  const amount = Math.min(1, Math.max(0, share));
  const ends = channels(to);
  const mixed = channels(from).map((channel, place) => channel + ((ends[place] ?? 0) - channel) * amount);
  return `#${mixed.map((channel) => Math.round(channel).toString(16).padStart(2, "0")).join("")}`;
}

function underLamps(look: number): number {
  const above = UNDER_LAMPS.findIndex(([step]) => step >= look);
  const [high, dark] = [UNDER_LAMPS[above], UNDER_LAMPS[above - 1]];
  if (!high || !dark) return 0;
  return dark[1] + ((high[1] - dark[1]) * (look - dark[0])) / (high[0] - dark[0]);
}

function channels(color: string): number[] {
  return [1, 3, 5].map((start) => Number.parseInt(color.slice(start, start + 2), 16));
}
