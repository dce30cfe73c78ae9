/*
 * Renders a flat plate without lights and compares the pixels at its two ends, so that any
 * brightness must come from the reflections added by `reflectStudio`.
 */
import { Mesh, MeshStandardMaterial, OrthographicCamera, PlaneGeometry, Scene } from "three";
import { expect, onTestFinished, test } from "vitest";
import { reflectStudio } from "./metal";
import { createRenderer } from "./renderer";

/** Returns the brightness of a flat frame at its left and right end, without any lights. */
function ends(metalness: number): number[] {
  const renderer = createRenderer("default");
  if (!renderer) throw new Error("This browser draws no 3D.");
  onTestFinished(() => renderer.forceContextLoss());
  renderer.setSize(3, 1);
  const material = new MeshStandardMaterial({ metalness, roughness: 0.3 });
  // This must happen before the first rendering, which compiles the material's shader.
  reflectStudio(material);
  const frame = new Mesh(new PlaneGeometry(1, 1).rotateX(-Math.PI / 2), material);
  const camera = new OrthographicCamera(-0.2, 0.2, 0.05, -0.05);
  camera.position.set(0, 0.4, 0.17);
  camera.lookAt(0, 0, 0);
  renderer.render(new Scene().add(frame), camera);
  const gl = renderer.getContext();
  const pixels = new Uint8Array(12);
  gl.readPixels(0, 0, 3, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
  // Each of the three pixels takes four bytes, so 0 and 8 are the red values of the first and the
  // last.
  return [pixels[0] ?? 0, pixels[8] ?? 0];
}

test("a metal frame reflects the studio, brighter on the left, and plastic doesn't", () => {
  const [left = 0, right = 0] = ends(0.9);
  expect(left).toBeGreaterThan(right + 60);
  // A metalness of 0 is below the least value for reflections, so the plate stays black.
  expect(ends(0)).toEqual([0, 0]);
});
