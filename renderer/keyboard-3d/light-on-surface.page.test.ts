/*
 * Draws a light over a plate in a real WebGL context and reads the pixel back, because the
 * blending happens on the graphics card. The contrast of legends is calculated from `readableOn`
 * alone, without drawing.
 */
import { Color, Mesh, MeshBasicMaterial, OrthographicCamera, PlaneGeometry, Scene } from "three";
import { expect, onTestFinished, test } from "vitest";
import { lieOnSurface, readableOn } from "./light-on-surface";
import { createRenderer } from "./renderer";

/** Draws a light on a surface and returns the resulting color. */
function seen(light: number, surface: number): string {
  const renderer = createRenderer("default");
  if (!renderer) throw new Error("This browser draws no 3D.");
  onTestFinished(() => renderer.forceContextLoss());
  renderer.setSize(1, 1);
  const material = new MeshBasicMaterial({ color: light, transparent: true, toneMapped: false });
  lieOnSurface(material);
  const square = new PlaneGeometry(2, 2);
  const plate = new Mesh(square, new MeshBasicMaterial({ color: surface, toneMapped: false }));
  // The plate lies behind the light as seen from the camera at z = 1. Both squares fill the view
  // from -1 to 1, so the only pixel shows nothing else.
  plate.position.z = -0.5;
  const camera = new OrthographicCamera(-1, 1, 1, -1);
  camera.position.z = 1;
  renderer.render(new Scene().add(plate, new Mesh(square, material)), camera);
  const gl = renderer.getContext();
  const pixel = new Uint8Array(4);
  gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel);
  return `#${[...pixel.subarray(0, 3)].map((channel) => channel.toString(16).padStart(2, "0")).join("")}`;
}

test.each([
  ["a light on white keeps its hue", 0x0000ff, 0xffffff, "#0000ff"],
  ["without light, white stays white", 0x000000, 0xffffff, "#ffffff"],
])("%s", (_name, light, surface, color) => {
  expect(seen(light, surface)).toBe(color);
});

test.each([
  ["white caps", true, 0.7],
  ["dark caps", false, 0.12],
])("legends can be read on %s in every hue", (_name, isLight, cap) => {
  for (let hue = 0; hue < 360; hue += 15) {
    const { r, g, b } = readableOn(isLight, new Color(`hsl(${hue}, 100%, 50%)`));
    // Sorting puts the darker luminance first, whether that is the cap or the legend. On dark caps
    // a legend raised to 0.42 gives 0.47 / 0.17, about 2.76, which is just above the limit.
    const [dark, bright] = [cap, 0.2126 * r + 0.7152 * g + 0.0722 * b].toSorted((one, other) => one - other);
    expect(((bright ?? 0) + 0.05) / ((dark ?? 0) + 0.05), `hue ${hue}`).toBeGreaterThan(2.7);
  }
});
