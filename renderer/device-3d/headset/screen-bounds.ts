/*
 * Finds the rectangle of window pixels that a control covers, and points inside it. `screenBounds`
 * joins the boxes of the control's meshes and projects the result; `isWithin` and `searchPoints`
 * need only that rectangle. Callers must update the world matrices of the model and camera first.
 */
import { Box3, type Camera, Vector3 } from "three";
import type { Point } from "../device-view";
import type { HeadsetControls } from "./controls";

/** An area of the window, in pixels. */
export interface ScreenBounds {
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
  readonly center: Point;
}

const SEARCH_FRACTIONS = [0.5, 0.35, 0.65, 0.2, 0.8];

/** Returns the control's area in the window, or null if the model doesn't have it. */
export function screenBounds(
  { meshes }: HeadsetControls,
  control: string,
  camera: Camera,
  canvas: HTMLCanvasElement,
): ScreenBounds | null {
  const box = new Box3();
  for (const [mesh, owner] of meshes) if (owner === control) box.expandByObject(mesh);
  // The box stays empty if no mesh belongs to the control, which includes unknown names.
  if (box.isEmpty()) return null;
  const { left, top, width, height } = canvas.getBoundingClientRect();
  const onScreen = (place: Vector3): Point => {
    const { x, y } = place.project(camera);
    // Projected coordinates run from -1 to 1, with y upwards. With left 10 and width 200, x = 0.5
    // gives 160.
    return { x: left + ((x + 1) / 2) * width, y: top + ((1 - y) / 2) * height };
  };
  // Under perspective any corner can be the outermost, so all eight are projected.
  const corners = cornersOf(box).map(onScreen);
  const across = corners.map(({ x }) => x);
  const down = corners.map(({ y }) => y);
  return {
    left: Math.min(...across),
    right: Math.max(...across),
    top: Math.min(...down),
    bottom: Math.max(...down),
    center: onScreen(box.getCenter(new Vector3())),
  };
}

function cornersOf({ min, max }: Box3): Vector3[] {
  return [min.x, max.x].flatMap((x) =>
    [min.y, max.y].flatMap((y) => [min.z, max.z].map((z) => new Vector3(x, y, z))),
  );
}

export function isWithin({ left, right, top, bottom }: ScreenBounds, { x, y }: Point, margin = 0): boolean {
  return x >= left - margin && x <= right + margin && y >= top - margin && y <= bottom + margin;
}

/** Returns points all over the area, beginning near its middle. */
export function searchPoints({ left, right, top, bottom }: ScreenBounds): Point[] {
  return SEARCH_FRACTIONS.flatMap((down) =>
    SEARCH_FRACTIONS.map((across) => ({
      x: left + across * (right - left),
      y: top + down * (bottom - top),
    })),
  );
}
