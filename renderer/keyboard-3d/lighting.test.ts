/*
 * Runs lighting settings through the real merge, effect and underglow code on a small hand-made
 * keyboard, then reads the results from the instanced meshes and the accent material. No renderer
 * is needed, because colors and matrices are checked before they would reach the graphics card.
 * Where time matters, the tests pass it in themselves.
 */
import { Box3, Color, Matrix4, MeshStandardMaterial, PlaneGeometry, Scene, Vector3 } from "three";
import { expect, test } from "vitest";
import { updateAccentLight } from "./accent-light";
import { mergeLighting, updateRgbLights } from "./lighting";
import type { KeyboardModelConfig, Underglow } from "./models/model-config";
import { rebuildRgbGlows } from "./underglow";
import { underglowFootprint } from "./underglow-footprint";
import type { KeycapRecord, ViewerState } from "./viewer-state";

const CASE = new Box3(new Vector3(-0.03, 0, -0.02), new Vector3(0.03, 0.024, 0.02));

/** Returns a keyboard with two keycaps, the first at the left end of the top row, and a clock that starts at 0. */
function keyboard(rgb: Underglow, config: Partial<KeyboardModelConfig> = {}): ViewerState {
  const records = [-0.019, 0.01].map((x, index) => {
    const keycap = new Box3().setFromCenterAndSize(new Vector3(x, 0.02, 0), new Vector3(0.018, 0.01, 0.018));
    return {
      ...underglowFootprint(keycap, rgb, CASE),
      index,
      logicalX: index,
      logicalY: index,
      rgbColor: new Color(),
      rgbTargetColor: new Color(),
      rgbTransitionColor: new Color(),
      rgbIntensity: 1,
      rgbInstance: -1,
    } as KeycapRecord;
  });
  const viewer = {
    modelConfig: { ...config, rgb },
    scene: new Scene(),
    underglowSquare: new PlaneGeometry(1, 1),
    underglowTexture: null,
    glowTexture: null,
    keyRecords: new Map(records.map((record) => [record.index, record])),
    rgbClipBounds: CASE,
    rgbGlowMesh: null,
    rgbBloomMesh: null,
    lightingState: { power: 0, mode: 0, foregroundColor: new Color(), backgroundColor: new Color() },
    accentLightingState: { enabled: false, mode: 4, colorMode: 0, color: new Color() },
    keyColors: new Map(),
    rgbStartedAt: 0,
    rgbEvents: [],
    recentPressTimes: [],
  } as unknown as ViewerState;
  // The object above has no glow meshes and no `rgbGlowRecords`, which `updateRgbLights` reads, so
  // the glows must be built before any settings are merged.
  rebuildRgbGlows(viewer);
  return viewer;
}

/**
 * Reads both keys' colors as red, green and blue, rounded to two digits so that they can be
 * compared exactly.
 */
function shown({ rgbGlowMesh }: ViewerState): number[][] {
  return [0, 1].map((slot) => {
    const color = new Color();
    rgbGlowMesh?.getColorAt(slot, color);
    return color.toArray().map((channel) => Number(channel.toFixed(2)));
  });
}

const BLACK = [0, 0, 0];
/**
 * A `power` of 0 means that the lights are on.
 */
const RED = { power: 0, mode: 0, brightness: 4, fullColor: 0, foregroundColor: { r: 255, g: 0, b: 0 } };

test("light never extends beyond the case", () => {
  const viewer = keyboard({
    clipInset: 0.001,
    bloomIntensity: 1,
    bloomScaleX: 3,
    bloomScaleY: 3,
    clipBelowTop: 0.005,
  });
  for (const mesh of [viewer.rgbGlowMesh, viewer.rgbBloomMesh]) {
    for (const slot of [0, 1]) {
      const matrix = new Matrix4();
      mesh?.getMatrixAt(slot, matrix);
      // Two opposite corners of the unit square, moved by the instance's matrix, give the area
      // that the light covers.
      const { min, max } = new Box3()
        .setFromPoints([new Vector3(-0.5, -0.5, 0), new Vector3(0.5, 0.5, 0)])
        .applyMatrix4(matrix);
      // The case ends at 0.03 and the inset is 0.001, which leaves 0.029, plus a little tolerance.
      // A bloom three times as wide as the 0.018 keycap would pass the left edge without clipping.
      expect(min.x).toBeGreaterThan(-0.02901);
      expect(max.x).toBeLessThan(0.02901);
      // The minimum width makes sure that a light isn't simply clipped away.
      expect([min.z > -0.01901, max.z < 0.01901, max.x - min.x > 0.015]).toEqual([true, true, true]);
      expect(max.y).toBeCloseTo(0.019);
    }
  }
});

test("unchanged settings are ignored, and lights that are off are dark", () => {
  const viewer = keyboard({
    opacityScale: 2,
    colorIntensity: 3,
    topRowThreshold: 0.2,
    topRowIntensityScale: 0.5,
  });
  expect(mergeLighting(viewer, RED, [], null)).toBe(true);
  // The first key's `logicalY` of 0 is below the top row's threshold of 0.2, so it gets half of
  // the other key's 3.
  expect([shown(viewer), viewer.rgbGlowMesh?.visible]).toEqual([
    [
      [1.5, 0, 0],
      [3, 0, 0],
    ],
    true,
  ]);
  // The same red in another notation is no change.
  expect(mergeLighting(viewer, { ...RED, foregroundColor: "#ff0000" }, [], null)).toBe(false);
  expect(mergeLighting(viewer, null, [[1, "#00ff00"]], null)).toBe(true);
  // The key colors are passed again because each merge replaces the whole map. In this mode the
  // second key shows its own green, and the first, which has none, stays black.
  expect(mergeLighting(viewer, { mode: 10, backgroundColor: "#000000" }, [[1, "#00ff00"]], null)).toBe(true);
  expect(shown(viewer)).toEqual([BLACK, [0, 3, 0]]);
  mergeLighting(viewer, { power: 1 }, [[1, "#00ff00"]], null);
  expect([shown(viewer), viewer.rgbGlowMesh?.visible]).toEqual([[BLACK, BLACK], false]);
});

test("a keyboard without its own steps doesn't use the previous keyboard's", () => {
  const viewer = keyboard({});
  mergeLighting(viewer, { ...RED, brightnessMax: 85, speedMax: 4 }, [], null);
  const before = shown(viewer);
  // The missing `brightnessMax` falls back to 0 instead of staying at 85. Step 4 is faint on a
  // scale of 85, but clearly brighter without that scale.
  mergeLighting(viewer, RED, [], null);
  expect([before[1], shown(viewer)[1]]).toEqual([
    [0.09, 0, 0],
    [0.58, 0, 0],
  ]);
});

test("live colors fade into one another", () => {
  const viewer = keyboard({ liveColorSmoothingMs: 100 });
  // Sets the state directly, because `mergeLighting` would update the lights at the real time
  // instead of `at`.
  const show = (color: string, at: number) => {
    viewer.lightingState = { ...viewer.lightingState, liveColors: true };
    viewer.keyColors = new Map([[1, new Color(color)]]);
    return [updateRgbLights(viewer, at), shown(viewer)[1]];
  };
  // A transition starts from what is visible, here black, so its first frame changes nothing yet
  // but reports that more will follow.
  expect(show("#ff0000", 1000)).toEqual([true, BLACK]);
  expect(show("#ff0000", 1100)).toEqual([false, [1, 0, 0]]);
  expect(show("#0000ff", 1100)).toEqual([true, [1, 0, 0]]);
  // After 50 of 100 milliseconds, half of the red is left and half of the blue has arrived.
  expect(show("#0000ff", 1150)).toEqual([true, [0.5, 0, 0.5]]);
  // The next transition starts from the visible color.
  expect(show("#00ff00", 1150)).toEqual([true, [0.5, 0, 0.5]]);
  expect(show("#00ff00", 1250)).toEqual([false, [0, 1, 0]]);
});

test.each([
  ["off", { enabled: false }, false, "18181a", 0],
  ["one color", { color: "#00ff00" }, false, "00ff00", 1],
  ["the rainbow", { colorMode: 1 }, true, "ff5050", 1],
  ["breathing", { mode: 3, color: "#00ff00" }, true, "00ff00", 0.65],
])("the light on the case: %s", (_name, accent, moves, color, strength) => {
  const viewer = keyboard({}, { accentLight: { emissiveIntensity: 1, breathingModes: [3] } });
  const lens = new MeshStandardMaterial();
  viewer.accentLightMaterial = lens;
  mergeLighting(viewer, null, [], { brightness: 85, ...accent });
  // The merge has already updated the light at the real time. Updating it again at 0 puts
  // breathing at a known point, with a strength of 0.65.
  expect(updateAccentLight(viewer, 0)).toBe(moves);
  expect(lens.color.getHexString()).toBe(color);
  expect(lens.emissiveIntensity).toBeCloseTo(strength);
});
