import { type Box3, type Matrix4, Vector3 } from "three";
import { clamp } from "./curves";
import type { Underglow } from "./models/model-config";
import type { KeycapRecord } from "./viewer-state";

type Footprint = Pick<KeycapRecord, "rgbPosition" | "rgbScaleX" | "rgbScaleY">;

const SMALLEST_WIDTH = 0.018;
const SMALLEST_DEPTH = 0.72 * SMALLEST_WIDTH;

/** Returns the area of a key's light: slightly wider than its keycap, but within the case. */
export function underglowFootprint(
  keycap: Box3,
  {
    scaleX = 1,
    scaleY = 1,
    heightRatio = 0.58,
    lift = 0.0006,
    clipInset = 0,
    clipBelowTop = 0,
  }: Underglow = {},
  clip: Box3 | null = null,
): Footprint {
  const size = keycap.getSize(new Vector3());
  const center = keycap.getCenter(new Vector3());
  const height = keycap.min.y + size.y * heightRatio + lift;
  const width = Math.max(SMALLEST_WIDTH, 1.38 * size.x * scaleX);
  const depth = Math.max(SMALLEST_DEPTH, 1.2 * size.z * scaleY);
  if (!clip) return { rgbPosition: center.setY(height), rgbScaleX: width, rgbScaleY: depth };

  const x = clippedSpan(center.x, width, clip.min.x + clipInset, clip.max.x - clipInset);
  const z = clippedSpan(center.z, depth, clip.min.z + clipInset, clip.max.z - clipInset);
  return {
    rgbPosition: center.set(x.center, Math.min(height, clip.max.y - clipBelowTop), z.center),
    rgbScaleX: x.length,
    rgbScaleY: z.length,
  };
}

function clippedSpan(center: number, length: number, min: number, max: number) {
  const from = clamp(center - length / 2, min, max);
  const to = clamp(center + length / 2, min, max);
  return { center: (from + to) / 2, length: Math.max(0.001, to - from) };
}

/** Places the unit square flat at the key. Wider lights also end at the case. */
export function layUnderglow(
  matrix: Matrix4,
  { rgbPosition: { x, y, z }, rgbScaleX, rgbScaleY }: Footprint,
  { scaleX = 1, scaleY = 1, clipInset = 0 }: { scaleX?: number; scaleY?: number; clipInset?: number },
  clip: Box3 | null,
): Matrix4 {
  const room = (at: number, min: number, max: number) =>
    Math.max(0.001, 2 * (Math.min(at - min, max - at) - clipInset));
  const width = Math.min(
    rgbScaleX * scaleX,
    clip ? room(x, clip.min.x, clip.max.x) : Number.POSITIVE_INFINITY,
  );
  const depth = Math.min(
    rgbScaleY * scaleY,
    clip ? room(z, clip.min.z, clip.max.z) : Number.POSITIVE_INFINITY,
  );
  // A quarter turn about x: the square's upper edge becomes the board's rear, and its front faces up.
  return matrix.set(width, 0, 0, x, 0, 0, 1, y, 0, -depth, 0, z, 0, 0, 0, 1);
}
