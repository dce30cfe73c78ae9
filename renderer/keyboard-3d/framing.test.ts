/*
 * Checks the framing by projecting corners of simple boxes through a real orthographic camera. The
 * viewer is a stub with just the fields that frameModel and resize use, called in that order
 * because resize needs the measured size and target.
 */
import { BoxGeometry, Group, Mesh, OrthographicCamera, Vector3 } from "three";
import { expect, test } from "vitest";
import { frameModel, resize } from "./framing";
import type { ViewerState } from "./viewer-state";

function block(name: string, [left, right]: readonly [number, number], depth: number): Mesh {
  const mesh = new Mesh(new BoxGeometry(right - left, 0.03, depth).translate((left + right) / 2, 0.015, 0));
  mesh.name = name;
  return mesh;
}

/** Returns where a point is drawn: 0 is the left or upper edge of the view, 1 the opposite one. */
function drawnAt(camera: OrthographicCamera, x: number, y: number, z: number): [number, number] {
  // Projection gives -1 to 1 with up positive, so the vertical axis is flipped.
  const { x: right, y: up } = new Vector3(x, y, z).project(camera);
  return [(right + 1) / 2, (1 - up) / 2];
}

test.each([
  ["wide", 1600, 440, 0.32, 0],
  ["usual", 952, 456, 0.32, 0.02],
  ["narrow", 600, 456, 0.32, 0.02],
  ["filled by a long keyboard", 952, 456, 0.44, 0],
])("a view that is %s shows the whole keyboard with its strap", (_name, width, height, size, strap) => {
  const camera = new OrthographicCamera();
  const half = size / 2;
  const viewer = {
    model: new Group().add(
      block("Case", [-half, half], 0.13),
      ...(strap ? [block("Strap_Band", [-half - strap, -half], 0.02)] : []),
    ),
    camera,
    canvasHost: { clientWidth: width, clientHeight: height },
    renderer: { setSize() {}, getPixelRatio: () => 1 },
    modelSize: new Vector3(),
    viewTarget: new Vector3(),
    modelConfig: null,
    labelLayer: null,
  } as unknown as ViewerState;
  frameModel(viewer);
  resize(viewer);
  camera.updateMatrixWorld();
  // Seen from above and the front, the far upper edge is drawn highest and the near lower edge
  // lowest.
  const [left, far] = drawnAt(camera, -half - strap, 0.03, -0.065);
  const [right, near] = drawnAt(camera, half, 0, 0.065);
  // Each value is the distance to one side of the view. The tiny tolerance absorbs rounding.
  for (const edge of [left, far, 1 - right, 1 - near]) expect(edge).toBeGreaterThan(-1e-6);
  // The model fills the width or the height, and isn't stretched.
  expect(Math.max(right - left, near - far)).toBeGreaterThan(0.8);
  // A length of 0.1 along x must cover the same share of the height as it would vertically.
  const [from, to] = [drawnAt(camera, 0, 0, 0), drawnAt(camera, 0.1, 0, 0)];
  expect(((to[0] - from[0]) * width) / height).toBeCloseTo(0.1 / (camera.top - camera.bottom));
});
