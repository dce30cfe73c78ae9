import {
  BufferGeometry,
  Color,
  DoubleSide,
  Float32BufferAttribute,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  Vector3,
} from "three";
import { SELECTED } from "./highlight";
import { meshesOf } from "./originals";

/**
 * Lines of the frame, by the distances of their sides from the edge of a keycap's top, in meters of the model. Dark
 * ones on both sides make the frame visible on orange keycaps too.
 */
const LINES: readonly (readonly [from: number, to: number, color: Color])[] = [
  [-0.0003, 0, new Color(0x0b0b0c)],
  [0, 0.0011, SELECTED],
  [0.0011, 0.0014, new Color(0x0b0b0c)],
];
/** Points that are closer together count as one. */
const SAME_POINT = 0.0003;
/** Smallest upward share of the normals on a keycap's top. Those of the rounded edge around it are smaller. */
const UPWARD = 0.945;

export type SelectionOutline = Mesh<BufferGeometry, MeshBasicMaterial>;

/** Returns a hidden frame around a keycap's top. */
export function createSelectionOutline(keycap: Object3D): SelectionOutline {
  const edge = edgeOfTop(keycap);
  const corners = LINES.flatMap(([from, to]) => line(edge, from, to));
  const colors = LINES.flatMap(([, , color]) =>
    Array(6 * edge.length)
      .fill(color.toArray())
      .flat(),
  );
  const geometry = new BufferGeometry()
    .setAttribute(
      "position",
      new Float32BufferAttribute(
        corners.flatMap((corner) => corner.toArray()),
        3,
      ),
    )
    .setAttribute("color", new Float32BufferAttribute(colors, 3));
  const material = new MeshBasicMaterial({
    vertexColors: true,
    side: DoubleSide,
    depthTest: false,
    toneMapped: false,
    transparent: true, // otherwise, milky keycaps would be drawn over it
  });
  const outline = new Mesh(geometry, material);
  outline.renderOrder = 11;
  outline.visible = false;
  return outline;
}

/** Returns the points around the keycap's top, in order. */
function edgeOfTop(keycap: Object3D): Vector3[] {
  const top: Vector3[] = [];
  const normal = new Vector3();
  for (const { geometry, matrixWorld } of meshesOf(keycap)) {
    const { position, normal: normals } = geometry.attributes;
    if (!position || !normals) continue;
    for (let place = 0; place < position.count; place++) {
      if (normal.fromBufferAttribute(normals, place).transformDirection(matrixWorld).y < UPWARD) continue;
      top.push(new Vector3().fromBufferAttribute(position, place).applyMatrix4(matrixWorld));
    }
  }
  top.sort((one, other) => one.x - other.x || one.z - other.z);
  const edge = [...outerHalf(top), ...outerHalf(top.toReversed())];
  return edge.filter((point, place) => point.distanceTo(edge.at(place - 1) ?? point) > SAME_POINT);
}

/** Returns the points that have all others on one side. The points must be sorted. The last one is left out. */
function outerHalf(points: readonly Vector3[]): Vector3[] {
  const half: Vector3[] = [];
  for (const point of points) {
    while (half.length > 1 && !turnsOutward(half.at(-2), half.at(-1), point)) half.pop();
    half.push(point);
  }
  return half.slice(0, -1);
}

function turnsOutward(from = new Vector3(), over = new Vector3(), to = new Vector3()): boolean {
  return (over.x - from.x) * (to.z - over.z) > (over.z - from.z) * (to.x - over.x);
}

/** Returns the corners of the triangles between two distances from an edge. */
function line(edge: readonly Vector3[], from: number, to: number): Vector3[] {
  const [inner, outer] = [moved(edge, from), moved(edge, to)];
  return edge.flatMap((_, place) => {
    const [a, b] = [inner.at(place - 1), outer.at(place - 1)];
    const [c, d] = [outer[place], inner[place]];
    return a && b && c && d ? [a, b, c, a, c, d] : [];
  });
}

/** Moves all points away from the keycap's center, so that the new edge has the same distance everywhere. */
function moved(edge: readonly Vector3[], distance: number): Vector3[] {
  return edge.map((point, place) => {
    const before = outward(edge.at(place - 1) ?? point, point);
    const after = outward(point, edge[(place + 1) % edge.length] ?? point);
    const share = distance / (1 + before.dot(after));
    return point.clone().addScaledVector(before.add(after), share);
  });
}

/** Returns the horizontal direction that leads away from the keycap between two points of its edge. */
function outward(from: Vector3, to: Vector3): Vector3 {
  return new Vector3(to.z - from.z, 0, from.x - to.x).normalize();
}
