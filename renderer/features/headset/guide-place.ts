interface Size {
  readonly width: number;
  readonly height: number;
}

interface Place {
  readonly left: number;
  readonly top: number;
}

const GAP = 16;
const EDGE = 14;

/** Returns the card's place on the stage: right of the point if it fits there, otherwise left of it. */
export function guidePlace(stage: Size, card: Size, point: { x: number; y: number }): Place {
  const right = point.x + GAP;
  const fitsRight = right + card.width <= stage.width - EDGE;
  return {
    left: within(fitsRight ? right : point.x - card.width - GAP, stage.width - card.width),
    top: within(point.y - card.height / 2, stage.height - card.height),
  };
}

function within(wanted: number, room: number): number {
  return Math.max(EDGE, Math.min(wanted, room - EDGE));
}
