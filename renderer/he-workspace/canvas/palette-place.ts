import { clamp } from "../../studio/core/texts";

/** Pixels of the stage that palettes float over. */
export interface Box {
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

export interface Size {
  readonly width: number;
  readonly height: number;
}

export type PaletteSide = "right" | "left" | "below" | "above";

export interface PalettePlace {
  readonly side: PaletteSide;
  readonly left: number;
  readonly top: number;
  /** Where the notch begins, along the edge that faces the keys. */
  readonly notch: number;
}

/** Between the keys and the palette */
export const GAP = 14;
/** Between the palette and the edge of the stage */
const INSET = 12;
const NOTCH = 12;
const NOTCH_FROM_CORNER = 20;

/** Beside the keys, where the palette covers the least of them and points at the anchor. */
export function palettePlace(
  palette: Size,
  stage: Size,
  keys: readonly [Box, ...Box[]],
  anchor: Box,
): PalettePlace {
  const target = {
    left: Math.min(...keys.map((key) => key.left)),
    right: Math.max(...keys.map((key) => key.right)),
    top: Math.min(...keys.map((key) => key.top)),
    bottom: Math.max(...keys.map((key) => key.bottom)),
  };
  const { x, y } = centre(anchor);
  const beside = { left: x - palette.width / 2, top: y - palette.height / 2 };
  const wanted: Record<PaletteSide, { left: number; top: number }> = {
    right: { ...beside, left: target.right + GAP },
    left: { ...beside, left: target.left - palette.width - GAP },
    below: { ...beside, top: target.bottom + GAP },
    above: { ...beside, top: target.top - palette.height - GAP },
  };
  const places = sidesInOrder(stage, target).map((side) => {
    const left = within(wanted[side].left, palette.width, stage.width);
    const top = within(wanted[side].top, palette.height, stage.height);
    const area = { left, top, right: left + palette.width, bottom: top + palette.height };
    return { side, left, top, covered: keys.reduce((sum, key) => sum + overlap(key, area), 0) };
  });
  // Of equals, the first: the sides stand in the order in which they are preferred.
  const { side, left, top } = places.reduce((best, place) => (place.covered < best.covered ? place : best));
  const notch =
    side === "above" || side === "below"
      ? notchAt(x - left, palette.width)
      : notchAt(y - top, palette.height);
  return { side, left, top, notch };
}

function sidesInOrder(stage: Size, target: Box): PaletteSide[] {
  const roomBelow = stage.height - target.bottom - INSET;
  const roomAbove = target.top - INSET;
  return [
    ...(centre(target).x < stage.width / 2 ? (["right", "left"] as const) : (["left", "right"] as const)),
    ...(roomBelow >= roomAbove ? (["below", "above"] as const) : (["above", "below"] as const)),
  ];
}

function centre({ left, right, top, bottom }: Box): { x: number; y: number } {
  return { x: (left + right) / 2, y: (top + bottom) / 2 };
}

/** Where a palette of that size begins, so that all of it is in the room. */
export function within(start: number, size: number, room: number): number {
  return clamp(start, INSET, Math.max(INSET, room - size - INSET));
}

function notchAt(middle: number, length: number): number {
  const last = Math.max(NOTCH_FROM_CORNER, length - NOTCH_FROM_CORNER - NOTCH);
  return clamp(middle - NOTCH / 2, NOTCH_FROM_CORNER, last);
}

function overlap(one: Box, other: Box): number {
  const width = Math.min(one.right, other.right) - Math.max(one.left, other.left);
  const height = Math.min(one.bottom, other.bottom) - Math.max(one.top, other.top);
  return Math.max(0, width) * Math.max(0, height);
}
