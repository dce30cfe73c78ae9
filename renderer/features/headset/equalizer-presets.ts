/**
 * Holds the built-in equalizer levels and the checks that compare, recognize and clean up band
 * levels. The arrays are frozen because they are shared, so callers that need to change levels
 * must copy them.
 */
export const OV_CORDA_EQ_PRESETS = Object.freeze({
  flat: Object.freeze([0, 0, 0, 0, 0, 0, 0, 0, 0, 0]),
  fps: Object.freeze([4, 2, -2, -3, -1, 1, 4, 6, 5, 3]),
  music: Object.freeze([3, 2, 0, -1, 0, 2, 3, 3, 2, 2]),
  bass: Object.freeze([8, 7, 5, 3, 1, 0, -1, -1, 0, 1]),
  voice: Object.freeze([-2, -1, 0, 2, 4, 5, 4, 2, 1, 0]),
});

export type EqualizerPreset = keyof typeof OV_CORDA_EQ_PRESETS;

export const EQUALIZER_LIMIT = 20;
const BAND_COUNT = OV_CORDA_EQ_PRESETS.flat.length;

export function isEqualizerPreset(name = ""): name is EqualizerPreset {
  // `Object.hasOwn` rejects inherited names such as "toString", and also "custom", which has no
  // levels.
  return Object.hasOwn(OV_CORDA_EQ_PRESETS, name);
}

/** Returns the preset with these levels. */
export function equalizerPreset(bands: readonly number[]): EqualizerPreset | "custom" {
  const names = Object.keys(OV_CORDA_EQ_PRESETS) as EqualizerPreset[];
  return names.find((name) => sameBands(OV_CORDA_EQ_PRESETS[name], bands)) ?? "custom";
}

export function sameBands(one: readonly number[], other: readonly number[]): boolean {
  // The length is compared first, since `every` would accept a shorter list that matches as far as
  // it goes.
  return one.length === other.length && one.every((level, band) => level === other[band]);
}

export function hasAllBands(bands: unknown): bands is readonly unknown[] {
  return Array.isArray(bands) && bands.length === BAND_COUNT;
}

/** Returns ten levels within the limits, or flat ones if the input doesn't have ten. */
export function normalizedBands(bands: unknown): number[] {
  // A copy, so the caller can change it although the preset is frozen.
  if (!hasAllBands(bands)) return [...OV_CORDA_EQ_PRESETS.flat];
  // Adding 0 turns -0 into 0.
  const level = (band: unknown) => Math.round(Number(band)) + 0 || 0;
  // Rounds first, then limits: 2.6 becomes 3, 25 becomes 20, and text that isn't a number becomes
  // 0.
  return bands.map((band) => Math.max(-EQUALIZER_LIMIT, Math.min(EQUALIZER_LIMIT, level(band))));
}
