/*
 * Runs mapping, travel, selection and legends together on a small model with two keycaps, in a
 * page with a real size. Tests that press or select keys first bring the intro to its end, so that
 * falling caps don't mix with the motion under test. They then repeat animateKeycaps until it
 * returns false, which means that the caps have come to rest.
 */
import {
  BoxGeometry,
  Group,
  type Material,
  Mesh,
  MeshStandardMaterial,
  OrthographicCamera,
  Scene,
  type Vector3Tuple,
} from "three";
import { expect, test } from "vitest";
import type { LayoutKey } from "../registry/key-records";
import { clearDepths, setKeyDepth } from "./depths";
import type { OV75RiloViewer } from "./keyboard-viewer";
import { mapKeycaps } from "./keycaps";
import { setKeyLabels, updateLabelPositions } from "./legends";
import { testViewer } from "./test/viewer";
import { animateKeycaps } from "./travel";
import type { KeycapRecord } from "./viewer-state";

/**
 * Places along x in meters. The layout multiplies them by 2000, so its keys are 40 pixels apart.
 */
const PLACES = { KeyA: 0, ArrowRight: 0.02 };
const sheet = new MeshStandardMaterial({ name: "Cap" });
const sign = new MeshStandardMaterial({ name: "Emission" });

function block(name: string, [x, y, z]: Vector3Tuple, material: Material | Material[]): Mesh {
  const mesh = new Mesh(new BoxGeometry(0.018, 0.01, 0.018), material);
  mesh.name = name;
  mesh.position.set(x, y, z);
  return mesh;
}

/** Opens a viewer with two keycaps. Each has one symbol in the cap and one on top of it. */
function mappedViewer(): OV75RiloViewer {
  // The size matters, because legends aren't placed while the canvas host has no width or height.
  const container = document.createElement("div");
  container.style.cssText = "width: 800px; height: 400px";
  document.body.append(container);
  const viewer = testViewer(container);
  const caps = new Group();
  caps.name = "Caps";
  const model = new Group().add(caps);
  const keys = Object.entries(PLACES).map(([code, x], index): LayoutKey => {
    // The second material's name matches the legend pattern, which makes it the symbol in the cap.
    caps.add(block(`Cap${index}`, [x, 0.01, 0], [sheet, sign]));
    // This symbol starts outside the "Caps" group, so mapping has to find its keycap and move it
    // there.
    model.add(block(`Legend${index}`, [x, 0.015, 0], sign));
    return { index, code, name: "", hidCode: "", x: x * 2000, y: 0, width: 36, height: 36 };
  });
  viewer.model = model;
  viewer.layout = { name: "TEST", type: "us", product: "TEST", width: 76, height: 36, keys };
  viewer.modelConfig = {
    layoutName: "TEST",
    label: "Test",
    keycapGroupName: "Caps",
    authoredLegends: { objectNamePattern: /^Legend/, materialNamePattern: /^Emission/ },
    defaultSkin: "black",
    skins: { black: { id: "black", label: "Black" } },
  };
  viewer.labelLayer = container.appendChild(document.createElement("div"));
  // The view is 0.2 wide on 800 pixels, so 0.02 is 80 pixels. ArrowRight therefore appears at 400
  // + 80 = 480.
  viewer.camera = new OrthographicCamera(-0.1, 0.1, 0.05, -0.05);
  viewer.camera.position.set(0, 0.1, 0.1);
  viewer.camera.lookAt(0, 0, 0);
  viewer.camera.updateMatrixWorld();
  mapKeycaps(viewer);
  return viewer;
}

const recordOf = (viewer: OV75RiloViewer, index: number) => viewer.keyRecords.get(index) as KeycapRecord;
const materialsOf = (viewer: OV75RiloViewer) =>
  viewer.interactiveMeshes.flatMap(({ material }) => material as Material[]);

/**
 * Jumps to 5 seconds after the intro's start, when nothing may move any more. With ready set and
 * no intro pending, mapping again doesn't lift the caps a second time.
 */
function endIntro(viewer: OV75RiloViewer): void {
  viewer.ready = true;
  viewer.introPending = false;
  viewer.introActive = true;
  expect(animateKeycaps(viewer, viewer.introStartedAt + 5000)).toBe(false);
}

test("if keys are mapped again while caps are falling or held down, they start with the model as loaded", () => {
  const viewer = mappedViewer();
  // Collects what would differ if a cap were measured while lifted or pressed, or if a legend or
  // frame were added twice.
  const look = () =>
    [...viewer.keyRecords.values()].map(({ baseY, baseZ, modelBounds, authoredLegendMaterials, root }) => ({
      baseY,
      baseZ,
      modelBounds,
      legends: authoredLegendMaterials.map(({ name }) => name),
      parts: root.children.length,
    }));
  const first = look();
  // The legend's name appears twice: once for the cap's own second material, once for the object
  // on top.
  expect(first[1]).toMatchObject({
    baseY: 0.01,
    legends: ["OVR_Authored_Legend_1_1", "OVR_Authored_Legend_1_1"],
    parts: 2, // the legend and the frame of a selected key
  });
  // The cap rests at 0.01, so this proves that the intro still holds it up when the keys are
  // mapped again.
  expect(recordOf(viewer, 0).root.position.y).toBeGreaterThan(0.04);
  mapKeycaps(viewer);
  expect(look()).toEqual(first);

  endIntro(viewer);
  setKeyDepth(viewer, 0, 40, 40);
  // Full depth moves the cap down by 0.0042, from 0.01 to 0.0058. The loop also checks that it
  // doesn't overshoot by 0.0001 or more.
  while (animateKeycaps(viewer, 0)) expect(recordOf(viewer, 0).root.position.y).toBeGreaterThan(0.0057);
  expect(recordOf(viewer, 0).root.position.y).toBeCloseTo(0.0058, 6);
  let freed = 0;
  const copies = new Set(materialsOf(viewer));
  // Counts events, not materials, so a copy that is freed twice would fail the test as well as one
  // that is never freed.
  for (const copy of copies) copy.addEventListener("dispose", () => freed++);
  mapKeycaps(viewer);
  expect(look()).toEqual(first);
  expect(freed).toBe(copies.size);
  // The new record starts without a press, so this target comes from the depth that the viewer
  // remembers.
  expect(recordOf(viewer, 0).targetPress).toBeCloseTo(0.0042);
});

test("a selected key glows, or gets a frame if keys show their own colors", () => {
  const viewer = mappedViewer();
  viewer.scene = new Scene();
  endIntro(viewer);
  const shines = () => recordOf(viewer, 1).glow.visible;
  // Lists the framed keys by index, which also shows that the other key stays unframed.
  const framed = () => [0, 1].filter((index) => recordOf(viewer, index).outline.visible);
  viewer.setSelected([1]);
  expect([shines(), framed()]).toEqual([true, []]);
  viewer.setSelectionOutlined(true);
  expect([shines(), framed()]).toEqual([false, [1]]);
  viewer.setSelected([]);
  expect(framed()).toEqual([]);
});

test("if a key's depth is reported again, only a released key counts as pressed again", () => {
  const viewer = mappedViewer();
  endIntro(viewer);
  // Reads the pulse before the animation lets it fade. The loop then runs until the cap is still,
  // so a pulse of 0 at the next press means that no new one began.
  const press = () => {
    setKeyDepth(viewer, 0, 40, 40);
    const { pressPulse } = recordOf(viewer, 0);
    while (animateKeycaps(viewer, 0));
    return [pressPulse, viewer.recentPressTimes.length];
  };
  expect(press()).toEqual([1, 1]);
  // No frame runs between clearing and the next report, so the cap is still down and the press
  // isn't counted again.
  clearDepths(viewer);
  expect(press()).toEqual([0, 1]);
  clearDepths(viewer);
  // Here the cap gets time to come up, so the next report is a new press.
  while (animateKeycaps(viewer, 0));
  expect(press()).toEqual([1, 2]);
});

test("a legend stays in place while its key goes down", () => {
  const viewer = mappedViewer();
  endIntro(viewer);
  const { labelNode } = recordOf(viewer, 1);
  const place = () => {
    updateLabelPositions(viewer);
    return labelNode?.style.transform;
  };
  const before = place();
  // Only x is checked against a number; y just has to be the same before and after the press.
  expect(before).toMatch(/translate\(480px, /);
  setKeyDepth(viewer, 1, 40, 40);
  while (animateKeycaps(viewer, 0));
  expect(place()).toBe(before);
});

// An empty legend falls back to the code, as the key has no name. "ArrowRight" has 10 characters
// and loses "Arrow", while "ArrowUp" is short enough to stay. "is-new" is not among the known
// styles and is dropped.
test.each([
  ["", "Right"],
  ["ArrowUp", "ArrowUp"],
  [{ className: "is-compact is-new", html: "<b>Calc</b>", label: "", title: "" }, "Calc"],
])("a legend shows %j as %s", (legend, text) => {
  const viewer = mappedViewer();
  setKeyLabels(viewer, [[1, legend]]);
  const { labelNode } = recordOf(viewer, 1);
  expect(labelNode?.textContent).toBe(text);
  expect(labelNode?.className).toBe(
    typeof legend === "string" ? "keyboard-3d-legend" : "keyboard-3d-legend is-compact",
  );
});
