const BRIGHTNESS = 1.75;
/** Below it light stays as it is, above it bends towards white without reaching it. */
const KNEE = 0.4;

/** Light to bytes: colours are freed from the empty ground that shines through half-covered pixels. */
export function developed(light: Float32Array, exposure = 1): Uint8Array {
  const bytes = new Uint8Array(light.length);
  for (let at = 0; at < light.length; at += 4) {
    const alpha = Math.min(1, light[at + 3] ?? 0);
    if (alpha < 0.002) continue;
    for (let channel = 0; channel < 3; channel++) {
      const own = ((light[at + channel] ?? 0) / alpha) * BRIGHTNESS * exposure;
      bytes[at + channel] = Math.round(255 * toScreen(rolledOff(own)));
    }
    bytes[at + 3] = Math.round(255 * alpha);
  }
  return bytes;
}

function rolledOff(light: number): number {
  if (light <= KNEE) return light;
  return KNEE + (1 - KNEE) * (1 - Math.exp((KNEE - light) / (1 - KNEE)));
}

/** The sRGB curve. */
function toScreen(light: number): number {
  return light <= 0.0031308 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055;
}
