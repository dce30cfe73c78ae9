/** Factor that makes the pictures as bright as the viewers. */
const BRIGHTNESS = 1.75;

/** Converts light to bytes, with the same color curve as the 3D views, so that a product looks the same in both. */
export function developed(light: Float32Array, exposure = 1): Uint8Array {
  const bytes = new Uint8Array(light.length);
  for (let at = 0; at < light.length; at += 4) {
    const alpha = Math.min(1, light[at + 3] ?? 0);
    if (alpha < 0.002) continue;
    // Partly covered pixels are mixed with the empty background. Remove that to get the product's own light.
    const scale = (BRIGHTNESS * exposure) / alpha;
    const own = [0, 1, 2].map((channel) => (light[at + channel] ?? 0) * scale);
    bytes.set(
      [...film(own).map(toScreen), alpha].map((value) => Math.round(255 * value)),
      at,
    );
  }
  return bytes;
}

const TO_FILM = [
  [0.59719, 0.35458, 0.04823],
  [0.076, 0.90834, 0.01566],
  [0.0284, 0.13383, 0.83777],
] as const;
const FROM_FILM = [
  [1.60475, -0.53108, -0.07367],
  [-0.10208, 1.10813, -0.00605],
  [-0.00327, -0.07276, 1.07602],
] as const;

/** Applies the short form of the ACES curve, as in three.js: bright colors become pale before they turn white. */
function film(light: readonly number[]): number[] {
  const exposed = mixed(
    TO_FILM,
    light.map((value) => value / 0.6),
  );
  const curved = exposed.map(
    (value) =>
      (value * (value + 0.0245786) - 0.000090537) / (value * (0.983729 * value + 0.432951) + 0.238081),
  );
  return mixed(FROM_FILM, curved).map((value) => Math.min(1, Math.max(0, value)));
}

function mixed(matrix: typeof TO_FILM | typeof FROM_FILM, color: readonly number[]): number[] {
  return matrix.map((row) => row.reduce((sum, share, channel) => sum + share * (color[channel] ?? 0), 0));
}

/** Applies the sRGB curve. */
function toScreen(light: number): number {
  return light <= 0.0031308 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055;
}
