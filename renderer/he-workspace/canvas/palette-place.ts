import { clamp } from "../../core/texts";

/** A rectangle in pixels of the stage, the area that palettes float over. */
export interface Box {
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

interface Size {
  readonly width: number;
  readonly height: number;
}

export type PaletteSide = "right" | "left" | "below" | "above";

export interface PalettePlace {
  readonly side: PaletteSide;
  readonly left: number;
  readonly top: number;
  /** Start of the notch, along the edge that faces the keys. */
  readonly notch: number;
}

/** Distance between the keys and the palette. */
const GAP = 14;
/** Distance between the palette and the edge of the stage. */
const INSET = 12;
const NOTCH = 12;
const NOTCH_FROM_CORNER = 20;

/**
 * Returns the position where the palette covers the fewest selected keys. If several are equal, it takes the one that
 * covers the fewest other keys, since the user may want those next. "Above" and "below" are past all selected keys. The
 * notch points at the anchor.
 */
export function palettePlace(
  palette: Size,
  stage: Size,
  keys: readonly [Box, ...Box[]],
  anchor: Box,
  others: readonly Box[] = [],
): PalettePlace {
  const target = around(keys);
  const board = around([...keys, ...others]);
  const { x, y } = center(anchor);
  const beside = { left: x - palette.width / 2, top: y - palette.height / 2 };
  const wanted: Record<PaletteSide, { left: number; top: number }> = {
    right: { ...beside, left: target.right + GAP },
    left: { ...beside, left: target.left - palette.width - GAP },
    below: { ...beside, top: board.bottom + GAP },
    above: { ...beside, top: board.top - palette.height - GAP },
  };
  const places = sidesInOrder(stage, target, board).map((side) => {
    const left = within(wanted[side].left, palette.width, stage.width);
    const top = within(wanted[side].top, palette.height, stage.height);
    const area = { left, top, right: left + palette.width, bottom: top + palette.height };
    const covered = keys.reduce((sum, key) => sum + overlap(key, area), 0);
    return { side, left, top, covered, hidden: others.filter((other) => overlap(other, area) > 0).length };
  });
  // If several places are equal, take the first: they are in order of preference.
  const { side, left, top } = places.reduce((best, place) =>
    (place.covered - best.covered || place.hidden - best.hidden) < 0 ? place : best,
  );
  const notch =
    side === "above" || side === "below"
      ? notchAt(x - left, palette.width)
      : notchAt(y - top, palette.height);
  return { side, left, top, notch };
}

/** Returns whether the palette fits below the box, even if only without the usual gap. */
export function fitsBelow({ bottom }: Box, palette: Size, stage: Size): boolean {
  return bottom + palette.height + INSET <= stage.height;
}

function around(boxes: readonly Box[]): Box {
  return {
    left: Math.min(...boxes.map((box) => box.left)),
    right: Math.max(...boxes.map((box) => box.right)),
    top: Math.min(...boxes.map((box) => box.top)),
    bottom: Math.max(...boxes.map((box) => box.bottom)),
  };
}

function sidesInOrder(stage: Size, target: Box, board: Box): PaletteSide[] {
  const roomBelow = stage.height - board.bottom - INSET;
  const roomAbove = board.top - INSET;
  return [
    ...(center(target).x < stage.width / 2 ? (["right", "left"] as const) : (["left", "right"] as const)),
    ...(roomBelow >= roomAbove ? (["below", "above"] as const) : (["above", "below"] as const)),
  ];
}

function center({ left, right, top, bottom }: Box): { x: number; y: number } {
  return { x: (left + right) / 2, y: (top + bottom) / 2 };
}

/** Returns `start`, moved so that the whole palette is inside the stage. */
function within(start: number, size: number, room: number): number {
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
