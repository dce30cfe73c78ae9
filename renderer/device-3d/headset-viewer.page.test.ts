/*
 * Tests the headset's viewer from outside, with pointer events on a small stage and a model made
 * of boxes in place of the model file. shownHeadset opens the viewer and waits until the model is
 * ready. The tests then ask the viewer where a control is on the screen, point or click there, and
 * check the reported controls, the parts' glow or the new position. The last test does without 3D
 * altogether.
 */
import { BoxGeometry, Group, Mesh, MeshStandardMaterial, type Vector3Tuple } from "three";
import type { GLTF } from "three/addons/loaders/GLTFLoader.js";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { ModelSource } from "./device-view";
import { OvCordaViewer } from "./headset-viewer";
import { openStage } from "./test/stage";

/** Replaces the loading of model files. */
const loadGltf = vi.fn<ModelSource["loadGltf"]>();
const models: ModelSource = { loadGltf, compileScene: async () => true };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Returns a headset made of boxes, 30 cm wide. All its parts share one material. */
function headset() {
  // Because of the sharing, a highlight that changed this material itself would light up every
  // part. 0x000011 is the colour that parts must have again when a highlight ends.
  const plastic = new MeshStandardMaterial({ emissive: 0x000011 });
  const box = (name: string, size: Vector3Tuple, place: Vector3Tuple) => {
    const mesh = new Mesh(new BoxGeometry(...size), plastic);
    mesh.name = name;
    mesh.position.set(...place);
    return mesh;
  };
  const wheel = new Group().add(box("Tyre", [0.01, 0.01, 0.01], [0, 0, 0]));
  // The name is on the group, but a ray hits the mesh inside it, so the control has to be found
  // through the mesh's parent.
  wheel.name = "PCBA_ALL_1209_3_1";
  wheel.position.set(0.1, 0.02, 0);
  // The band reaches from 0.025 to 0.035 in depth and is larger than the rest in width and height.
  // Seen along that axis, it covers the wheel and the power button, which end at 0.005.
  const parts = {
    band: box("Band", [0.3, 0.26, 0.01], [0, 0, 0.03]),
    power: box("ANJIAN-POW", [0.01, 0.01, 0.01], [0.1, -0.02, 0]),
    foam: box("MICKE313", [0.02, 0.02, 0.02], [-0.1, -0.1, 0]),
    leftSide: box("LID_LEFT", [0.01, 0.1, 0.08], [0.09, 0, 0]),
    arm: box("MIGUAN313", [0.005, 0.005, 0.005], [-0.06, -0.1, 0]),
  };
  return { scene: new Group().add(wheel, ...Object.values(parts)), parts };
}

async function shownHeadset({ width = 400, view = "profile" } = {}) {
  const { scene, parts } = headset();
  // Must be set before the viewer can ask for its model.
  loadGltf.mockResolvedValue({ scene } as unknown as GLTF);
  const stage = openStage(width);
  const clicked: string[] = [];
  const viewer = new OvCordaViewer({
    ...stage,
    models,
    onControlActivate: (control) => clicked.push(control),
  });
  onTestFinished(() => viewer.destroy());
  viewer.setView(view);
  viewer.setVisible(true);
  // The asynchronous form also lets promises resolve between timers, which loading and compiling
  // need.
  await vi.advanceTimersByTimeAsync(100);
  expect(stage.isReady()).toBe(true);
  const bounds = (control: string) => {
    const found = viewer.controlScreenBounds(control);
    if (!found) throw new Error(`No ${control}`);
    return found;
  };
  return { viewer, stage, parts, clicked, bounds };
}

test("a control can be clicked behind other parts, and by a click that just misses it", async () => {
  const { stage, clicked, bounds } = await shownHeadset();
  const { center, top } = bounds("volume");
  const power = bounds("power");
  stage.click(center.x, center.y);
  stage.click(center.x, top - 11);
  stage.click(center.x, top - 14);
  // This point is close enough to both controls.
  stage.click(power.center.x, power.top - 5);
  // The first click hits the wheel's centre and the second misses it by 11 pixels, which still
  // counts. The third, 14 pixels away, activates nothing, so the list has three entries for four
  // clicks.
  expect(clicked).toEqual(["volume", "volume", "power"]);
});

test("only the parts of the control under the pointer are highlighted", async () => {
  const { stage, parts, viewer, bounds } = await shownHeadset();
  const glow = ({ material }: Mesh) => (material as MeshStandardMaterial).emissive.getHex();
  // The first two parts belong to the microphone, so pointing at one control must light two meshes
  // and leave the others dark.
  const glows = () => [parts.foam, parts.arm, parts.power, parts.band].map(glow);
  const { x, y } = bounds("microphone").center;
  stage.point("pointermove", x, y);
  expect(glows()).toEqual([0xff4f18, 0xff4f18, 0x000011, 0x000011]);
  expect([stage.tooltip.hidden, stage.tooltip.textContent]).toEqual([false, "Detachable microphone"]);

  viewer.highlightControl("power");
  // Moves the pointer off the microphone, which ends its glow. The highlight of the power button
  // was set by a call and must outlast this.
  stage.point("pointermove", 1, 1);
  expect(glows()).toEqual([0x000011, 0x000011, 0xff4f18, 0x000011]);
  viewer.highlightControl("left");
  expect([glow(parts.leftSide), ...glows()]).toEqual([0xff4f18, 0x000011, 0x000011, 0x000011, 0x000011]);
  viewer.highlightControl(null);
  // A set with one member proves that the four colours are equal.
  expect(new Set(glows())).toEqual(new Set([0x000011]));
});

test("a drag tips the headset up to a limit, and back at once", async () => {
  const { stage, bounds } = await shownHeadset({ width: 150 });
  const heightAfter = async (y: number) => {
    stage.point("pointermove", 70, y, 1);
    // Gives the spring time to come to rest, so that the rounded heights can be compared.
    await vi.advanceTimersByTimeAsync(1000);
    return Math.round(bounds("power").center.y);
  };
  stage.point("pointerdown", 70, 100, 1);
  const lowest = await heightAfter(300);
  // Dragging 200 pixels already reaches the limit, so 200 more change nothing.
  expect(await heightAfter(500)).toBe(lowest);
  // Going back 40 pixels must show at once. If the way beyond the limit were counted, the pointer
  // would still be 360 pixels from its start, and the headset would stay at the limit.
  expect(await heightAfter(460)).not.toBe(lowest);
});

test.each(["profile", "controls"])("a narrow stage shows all of the view “%s”", async (view) => {
  const { bounds } = await shownHeadset({ width: 150, view });
  // These controls lie near both sides of the headset, at 0.1 and -0.1, so they would be the first
  // to leave a stage 150 pixels wide.
  for (const control of ["volume", "power", "microphone"]) {
    expect(bounds(control).left).toBeGreaterThan(0);
    expect(bounds(control).right).toBeLessThan(150);
  }
});

test("a computer that can't draw 3D shows the picture of the chosen finish", async () => {
  // Without a context, no WebGL renderer can be created. The prototype is replaced because the
  // viewer's canvas doesn't exist yet, and it must be restored for other tests.
  const context = vi.spyOn(HTMLCanvasElement.prototype, "getContext").mockReturnValue(null);
  onTestFinished(() => context.mockRestore());
  const stage = openStage();
  const viewer = new OvCordaViewer({ ...stage, models, picture: (skin) => `/${skin}.webp` });
  onTestFinished(() => viewer.destroy());
  const shown = () => stage.canvasHost.querySelector("img")?.getAttribute("src");
  viewer.setVisible(true);
  // No finish has been chosen so far, so this is the default one.
  expect(shown()).toBe("/black.webp");
  viewer.setSkin("white");
  expect(shown()).toBe("/white.webp");
});
