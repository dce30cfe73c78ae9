/*
 * Rebuilds the link between a layout's keys and the model's objects from scratch. Old records go
 * first, so that caps are measured at rest, and without a model, config or layout nothing more
 * happens. Keys and keycaps are then paired and get records, and after that the state kept in the
 * viewer, such as depths, selection and finish, is applied to the new records.
 */
import { Box3, type Material, type Mesh, type Object3D, Vector3 } from "three";
import { updateAccentLight } from "./accent-light";
import { mapAuthoredLegends } from "./authored-legends";
import { setKeyDepth } from "./depths";
import { applySkin } from "./finishes";
import { primeIntroKeycaps } from "./intro";
import { type KeycapPlace, pairKeycaps } from "./keycap-pairs";
import { prepareKeycap } from "./keycap-record";
import { updateRgbLights } from "./lighting";
import type { KeyboardModelConfig } from "./models/model-config";
import { meshesOf } from "./originals";
import { disposeKeyRecords, setSelected } from "./records";
import { setStatus } from "./status";
import { rebuildRgbGlows } from "./underglow";
import type { ViewerState } from "./viewer-state";

/** Finds the keycap of every key in the layout, and applies the key's state to it. */
export function mapKeycaps(viewer: ViewerState): void {
  disposeKeyRecords(viewer);
  const { model, modelConfig: config, layout } = viewer;
  if (!model || !config || !layout) return;
  // Measuring a box doesn't update the matrices of parents, so they must be current before the
  // first one.
  model.updateWorldMatrix(true, true);

  const clip = config.rgb?.clipObjectName && model.getObjectByName(config.rgb.clipObjectName);
  // Has to be set before the keycaps are prepared, because their underglow footprints use it.
  viewer.rgbClipBounds = clip ? new Box3().setFromObject(clip) : null;

  const knobCode = config.knobKeyCode ?? "RotaryKnob";
  // The knob is paired separately. In reading order, a key without a keycap in the group would
  // shift the pairs after it by one.
  const keys = layout.keys.filter(({ code }) => code !== knobCode);
  const caps = findKeycaps(model, config);
  for (const [key, { root }] of pairKeycaps(keys, caps, Boolean(config.mapKeysByPosition))) {
    prepareKeycap(viewer, root, key);
  }
  const knobKey = layout.keys.find(({ code }) => code === knobCode);
  const knob = findKnob(model, config);
  if (knobKey && knob) prepareKeycap(viewer, knob, knobKey, { isKnob: true });
  mapAuthoredLegends(viewer);

  // Depths outlive the records, so a key that is held during mapping goes down again.
  for (const [index, { depth, maxTravel }] of viewer.depthByIndex) {
    setKeyDepth(viewer, index, depth, maxTravel);
  }
  if (!viewer.ready || viewer.introPending) {
    primeIntroKeycaps(viewer, { replay: viewer.introReplayPending });
  }
  rebuildRgbGlows(viewer);
  viewer.labelsNeedUpdate = true;
  // The selection is unchanged but the records are new, hence the force.
  setSelected(viewer, viewer.selected, { force: true });
  void applySkin(viewer);
  updateRgbLights(viewer);
  updateAccentLight(viewer);
  // The knob isn't counted. With 84 keys and 80 keycaps the status is "Mapped 80/84 keycaps"; with
  // 80 keys and 84 keycaps it is "Mapped 80/80 keycaps".
  const count = Math.min(keys.length, caps.length);
  setStatus(viewer, keys.length === caps.length ? "" : `Mapped ${count}/${keys.length} keycaps`);
}

function findKeycaps(
  model: Object3D,
  { keycapGroupName = "", keycapObjectPattern }: KeyboardModelConfig,
): (KeycapPlace & { readonly root: Object3D })[] {
  // Only direct children of the group can be keycaps. Hidden ones, and nodes with neither a mesh
  // nor children, are left out.
  const candidates = model.getObjectByName(keycapGroupName)?.children ?? [];
  return candidates
    .filter((root) => root.visible && ((root as Mesh).isMesh || root.children.length > 0))
    .filter(({ name }) => !keycapObjectPattern || keycapObjectPattern.test(name))
    .map((root) => {
      const { x, z } = root.getWorldPosition(new Vector3());
      const middle = new Box3().setFromObject(root).getCenter(new Vector3());
      return { root, x, z, middleX: middle.x, middleZ: middle.z };
    });
}

/**
 * Prefers the named object, then the first mesh with the named material. Without an object name
 * there is no knob, even if a material name is set.
 */
function findKnob(model: Object3D, config: KeyboardModelConfig): Object3D | undefined {
  const { knobObjectName, knobMaterialName } = config;
  if (!knobObjectName) return undefined;
  const named = ({ name }: Material) => name === knobMaterialName;
  return (
    model.getObjectByName(knobObjectName) ??
    meshesOf(model).find(({ material }) => [material].flat().some(named))
  );
}
