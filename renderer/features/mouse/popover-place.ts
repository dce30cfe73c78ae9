import { clamp } from "../../core/texts";
import type { ScreenPoint } from "./popover";

export interface PopoverPlace {
  /** The popover is next to the model, which moves aside. */
  readonly isDocked: boolean;
  readonly left: number;
  readonly top: number;
  readonly maxHeight: number;
}

interface Size {
  readonly width: number;
  readonly height: number;
}

const DOCKED_POPOVER_MIN_WIDTH = 700;
/** Space for the controls along the stage's lower edge. */
const BOTTOM_RESERVE = 96;
const EDGE = 14;
const GAP = 22;
const DOCKED_TOP = 78;
const LEAST_HEIGHT = 220;
const GREATEST_HEIGHT = 460;

export function greatestHeight({ height }: Size): number {
  return clamp(height - BOTTOM_RESERVE - EDGE, LEAST_HEIGHT, GREATEST_HEIGHT);
}

/** Returns the popover's place on the stage. `anchor` is the button's place in the same coordinates. */
export function popoverPlace(
  stage: Size,
  popover: Size,
  anchor: ScreenPoint = { x: stage.width / 2, y: 90 },
): PopoverPlace {
  const maxHeight = greatestHeight(stage);
  const lowestTop = stage.height - popover.height - BOTTOM_RESERVE;
  if (stage.width >= DOCKED_POPOVER_MIN_WIDTH) {
    const middle = (stage.height - popover.height) / 2 - 20;
    return {
      isDocked: true,
      left: stage.width - popover.width - GAP,
      top: clamp(middle, DOCKED_TOP, lowestTop),
      maxHeight,
    };
  }
  const furthestLeft = stage.width - popover.width - EDGE;
  const right = anchor.x + GAP;
  const left = right > furthestLeft ? anchor.x - popover.width - GAP : right;
  return {
    isDocked: false,
    left: clamp(left, EDGE, furthestLeft),
    top: clamp(anchor.y - 48, EDGE, lowestTop),
    maxHeight,
  };
}
