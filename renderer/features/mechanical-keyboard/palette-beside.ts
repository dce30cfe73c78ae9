import { type Box, GAP, type Size, within } from "../../he-workspace/canvas/palette-place";
import { clamp } from "../../studio/core/texts";

/** Between the notch's middle and a corner */
const NOTCH_INSET = 24;

export interface PlaceBeside {
  readonly left: number;
  readonly top: number;
  readonly isLeft: boolean;
  /** The middle of the notch, from the palette's top. */
  readonly notch: number;
}

/** To the right of the key, or to its left where the palette wouldn't fit. */
export function placeBeside(key: Box, palette: Size, area: Size): PlaceBeside {
  const middle = (key.top + key.bottom) / 2;
  const isLeft = area.width - key.right < palette.width + 2 * GAP;
  const left = isLeft ? key.left - GAP - palette.width : key.right + GAP;
  const top = within(middle - palette.height / 2, palette.height, area.height);
  return {
    left: within(left, palette.width, area.width),
    top,
    isLeft,
    notch: clamp(middle - top, NOTCH_INSET, palette.height - NOTCH_INSET),
  };
}
