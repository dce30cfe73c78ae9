/** Functions that shape the light and the movements of the 3D keyboard. */

export function clamp(value: number, min = 0, max = 1): number {
  return Math.max(min, Math.min(max, value));
}

export function easeOutCubic(value: number): number {
  return 1 - (1 - clamp(value)) ** 3;
}

export function peak(value: number, center: number, width: number): number {
  return clamp(1 - Math.abs(value - center) / Math.max(0.001, width));
}

export function fract(value: number): number {
  return value - Math.floor(value);
}

/** Returns a pulse that is 1 at whole numbers. */
export function smoothPulse(value: number, width = 0.14): number {
  return clamp(1 - Math.abs(fract(value + 0.5) - 0.5) / width);
}

export function ringPulse(distance: number, radius: number, width: number): number {
  return peak(distance, radius, width);
}

export function seededNoise(seed: number): number {
  return fract(Math.sin(seed * 12.9898) * 43758.5453);
}

/** Returns a random number that changes eight times per unit of time. */
export function twinkle(seed: number, time: number): number {
  return fract(Math.sin(seed * 91.739 + Math.floor(time * 8) * 12.9898) * 43758.5453);
}
