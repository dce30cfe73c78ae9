import { layoutFile } from "../../layouts/layout-file";
import { LAYOUT_MODELS } from "../../layouts/models";

/** A key of a board, in millimeters from the center of all keys. */
export interface PlannedKey {
  readonly code: string;
  readonly left: number;
  readonly far: number;
  readonly width: number;
  readonly depth: number;
  /** Number of its row, counted from the far edge. */
  readonly row: number;
}

export interface Plan {
  readonly keys: readonly PlannedKey[];
  readonly width: number;
  readonly depth: number;
}

/** Millimeters per layout pixel. The distance of 38 pixels between two keys becomes 19 mm. */
const PIXEL = 0.5;
export const UNIT = 38 * PIXEL;
export const KNOB_CODES = ["RotaryKnob", "AudioVolumeMute"];

/** Returns the center of the volume knob. */
export function knobPlace({ keys }: Plan): readonly [x: number, z: number] {
  const key = keys.find(({ code }) => KNOB_CODES.includes(code));
  if (!key) throw new Error("The layout has no knob.");
  return [key.left + key.width / 2, key.far + key.depth / 2 + 1];
}

/** Returns the center of the free space above the arrow keys. */
export function aboveArrows({ keys }: Plan): readonly [x: number, z: number] {
  const up = keys.find(({ code }) => code === "ArrowUp");
  if (!up) throw new Error("The layout has no arrow keys.");
  return [up.left + up.width / 2, up.far - 11];
}

/** Returns the positions of a board's keys, from the same table as the layout that the studio draws. */
export function boardPlan(modelKey: string): Plan {
  const model = LAYOUT_MODELS.find(({ key }) => key === modelKey);
  if (!model) throw new Error(`No layout is called "${modelKey}".`);
  const keys = layoutFile(model).keys.map(({ code, x, y, width, height }) => ({
    code,
    left: Number(x) * PIXEL,
    far: Number(y) * PIXEL,
    width: Number(width) * PIXEL,
    depth: Number(height) * PIXEL,
  }));
  const caps = keys.filter(({ code }) => !KNOB_CODES.includes(code));
  const left = Math.min(...caps.map((key) => key.left));
  const far = Math.min(...caps.map((key) => key.far));
  const width = Math.max(...caps.map((key) => key.left + key.width)) - left;
  const depth = Math.max(...caps.map((key) => key.far + key.depth)) - far;
  const rows = [...new Set(caps.map((key) => key.far))].toSorted((one, other) => one - other);
  return {
    width,
    depth,
    keys: keys.map((key) => ({
      ...key,
      left: key.left - left - width / 2,
      far: key.far - far - depth / 2,
      row: rows.findLastIndex((row) => row <= key.far + 1),
    })),
  };
}
