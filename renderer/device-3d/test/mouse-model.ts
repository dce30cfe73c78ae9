/*
 * Builds a small mouse from four boxes, with a viewer configuration that fits it. The
 * configuration refers to the boxes by name and places its regions in the same coordinates, so
 * names, sizes and positions must change together.
 */
import { BoxGeometry, Group, Mesh, MeshStandardMaterial, type Vector3Tuple } from "three";
import {
  type MouseViewerConfig,
  SHARED_VIEWER_FIELDS,
  TOP_AND_SIDE,
} from "../../devices/mouse/viewer-config";

/** Returns a mouse made of boxes, for tests. Its lit wheel is between two buttons that share the shell. */
export function mouseModel(): Group {
  // The wheel and the logo share this material, so a change made to it in place shows on both.
  const light = new MeshStandardMaterial({ color: 0x222222, emissive: 0x00ff00 });
  return new Group().add(
    box("Shell", [0.06, 0.02, 0.1], [0, 0, 0], new MeshStandardMaterial({ color: 0x111111 })),
    box("Wheel", [0.008, 0.01, 0.02], [0, 0.012, -0.03], light),
    box("Logo", [0.01, 0.002, 0.01], [0, 0.01, 0.03], light),
    box("Cover", [0.012, 0.001, 0.012], [0, 0.0115, 0.03], new MeshStandardMaterial()),
  );
}

/**
 * `place` is the box's center. The logo's top is at 0.01 + 0.001 = 0.011, exactly where the
 * cover's underside begins.
 */
function box(name: string, size: Vector3Tuple, place: Vector3Tuple, material: MeshStandardMaterial): Mesh {
  const mesh = new Mesh(new BoxGeometry(...size), material);
  mesh.name = name;
  mesh.position.set(...place);
  return mesh;
}

/**
 * The shell spans 0.03 to each side, 0.01 up and down, and 0.05 to the front and back. `left` and
 * `forward` divide its left side at z = 0. Mesh names here differ in case from those of the boxes.
 */
export const MOUSE_CONFIG: MouseViewerConfig = {
  id: "test",
  label: "TEST MOUSE",
  defaultSkin: "black",
  models: { black: { label: "Black", url: "black.glb" }, white: { label: "White", url: "white.glb" } },
  ...SHARED_VIEWER_FIELDS,
  views: TOP_AND_SIDE,
  rgb: { emitters: ["Wheel", "Logo"], diffusers: ["Cover"] },
  controls: {
    left: {
      label: "Left click",
      region: { mesh: "shell", min: [-0.03, -0.01, -0.05], max: [-0.002, 0.011, 0] },
      anchor: [-0.015, 0.02, -0.03],
      view: "top",
    },
    wheel: { label: "Scroll wheel", meshPrefixes: ["WHEEL"], view: "top" },
    forward: {
      label: "Forward",
      region: { mesh: "shell", min: [-0.03, -0.01, 0], max: [-0.02, 0.01, 0.05], facing: [-1, 0, 0] },
      anchor: [-0.03, 0, 0.02],
      normal: [-1, 0, 0],
      view: "side",
    },
  },
};
