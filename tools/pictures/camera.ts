/*
 * Turns a shot's camera settings into a three.js camera and a picture size. With an angle, the
 * camera is a perspective one and the picture has the requested size. Without one, it is
 * orthographic, and the size follows from the model's outline and the scale in pixels per unit.
 */
import { Box3, Mesh, type Object3D, OrthographicCamera, PerspectiveCamera, Vector3 } from "three";
import { radians } from "./light";
import type { Shot } from "./shot";

export interface View {
  readonly camera: PerspectiveCamera | OrthographicCamera;
  readonly width: number;
  readonly height: number;
  /** Distance in pixels by which the picture is moved from the camera's center. */
  readonly shift: readonly [x: number, y: number];
}

/** Width in pixels of the empty border around a cropped picture. */
const MARGIN = 2;

export function framed(model: Object3D, { camera, scale = 2000, size = [1000, 600] }: Shot): View {
  const aim = camera.aim
    ? new Vector3(...camera.aim)
    : new Box3().setFromObject(model).getCenter(new Vector3());
  // Tilting before turning keeps the height independent of the turn: at distance 2 and 30 degrees
  // up, the eye is 1 unit above the aim.
  const away = new Vector3(0, 0, camera.distance ?? 2)
    .applyAxisAngle(new Vector3(1, 0, 0), -radians(camera.up))
    .applyAxisAngle(new Vector3(0, 1, 0), radians(camera.right));
  const eye = camera.angle
    ? new PerspectiveCamera(camera.angle, size[0] / size[1], 0.01, 5)
    : new OrthographicCamera(-1, 1, 1, -1, 0.01, 5);
  eye.position.copy(aim).add(away);
  eye.lookAt(aim);
  // The roll must follow lookAt, which overwrites the whole rotation.
  eye.rotateZ(radians(camera.roll ?? 0));
  // outline reads the inverse matrix that this call refreshes.
  eye.updateMatrixWorld(true);
  if (eye instanceof PerspectiveCamera) {
    const [width, height] = size;
    const [x, y] = camera.shift ?? [0, 0];
    // The shift is given as a share of the picture: 0.1 of a width of 1000 is 100 pixels.
    return { camera: eye, width, height, shift: [x * width, y * height] };
  }

  const seen = outline(model, eye);
  // A length of 0.1 at scale 2000 gives 200 pixels, plus 2 on each side: 204.
  const [width, height] = [seen.max.x - seen.min.x, seen.max.y - seen.min.y].map(
    (length) => Math.ceil(length * scale) + 2 * MARGIN,
  ) as [number, number];
  const middle = seen.getCenter(new Vector3());
  // Dividing the rounded pixel size by the scale keeps pixels square: 204 pixels span 0.102 units.
  eye.left = middle.x - width / scale / 2;
  eye.right = middle.x + width / scale / 2;
  eye.bottom = middle.y - height / scale / 2;
  eye.top = middle.y + height / scale / 2;
  eye.updateProjectionMatrix();
  return { camera: eye, width, height, shift: [0, 0] };
}

/** Returns the model's bounds as the camera sees them. */
function outline(model: Object3D, camera: OrthographicCamera): Box3 {
  const seen = new Box3();
  const point = new Vector3();
  model.traverse((part) => {
    if (!(part instanceof Mesh)) return;
    const positions = part.geometry.getAttribute("position");
    for (let place = 0; place < positions.count; place++) {
      seen.expandByPoint(point.fromBufferAttribute(positions, place).applyMatrix4(camera.matrixWorldInverse));
    }
  });
  return seen;
}
