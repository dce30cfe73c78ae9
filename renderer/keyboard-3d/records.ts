/*
 * Keeps the look of the keys in step with the viewer's state. The setters replace a whole set of
 * indices, work out which keys differ, update only those, and request a frame if there were any.
 * The visuals are computed afresh from the record and the sets, so an update can be repeated
 * without adding up. When a model is left, the last function undoes what was done to its keys and
 * empties the collections that refer to them.
 */
import { Color } from "three";
import { clamp } from "./curves";
import { requestRender } from "./frames";
import { type Highlight, KEY_PRESS_TRAVEL, keyHighlight } from "./highlight";
import { keycapBase, type ModelMaterial } from "./keycap-materials";
import { meshesOf, restoreMesh } from "./originals";
import { disposeRgbGlowMesh } from "./underglow";
import type { KeycapRecord, ViewerState } from "./viewer-state";

const GLOW_LIFT = 0.006;
const LEAST_GLOW = 0.015;
const WHITE = new Color(1, 1, 1);

/** Updates a key's cap, glow and legend to show whether it is selected, calibrated or pressed. */
export function updateRecordVisuals(viewer: ViewerState, record: KeycapRecord): void {
  const { index, targetPress, currentPress, pressPulse, introPulse, glow, outline, labelNode } = record;
  const selected = viewer.selected.has(index);
  const calibrated = viewer.calibrationKeys.has(index);
  // The strongest of the three signals counts, so a key that is held down stays highlighted after
  // its pulse has faded.
  const press = clamp(Math.max(targetPress / KEY_PRESS_TRAVEL, currentPress / KEY_PRESS_TRAVEL, pressPulse));
  // A selection is shown either by light or by an outline, not by both.
  const shines = selected && !viewer.outlinesSelection;
  const highlight = keyHighlight({ selected: shines, calibrated, press, flash: clamp(introPulse) });

  const materials: readonly ModelMaterial[] = record.materials;
  for (const material of materials) shine(material, highlight);
  outline.visible = selected && viewer.outlinesSelection;
  labelNode?.classList.toggle("is-selected", selected);
  labelNode?.classList.toggle("is-pressed", highlight.pressed);
  labelNode?.classList.toggle("is-calibrated", calibrated);
  glow.material.color.copy(highlight.glowColor);
  glow.material.opacity = highlight.glowOpacity;
  glow.visible = highlight.glowOpacity > LEAST_GLOW;
}

/**
 * Reused for all materials to avoid a new object on each update. Its value means nothing between
 * calls.
 */
const tinted = new Color();

/** Highlights a material. A light keycap also takes on the highlight's color, because a glow on white is invisible. */
function shine(material: ModelMaterial, { emissive, emissiveIntensity }: Highlight): void {
  const base = keycapBase(material);
  if (!base) return;
  if (base.color) {
    // Starts from the stored base color and not from the current one, or repeated highlights would
    // darken the cap. For a white cap, a red highlight (1, 0, 0) and an intensity of 0.4, the
    // result is (1, 0.6, 0.6).
    tinted.copy(base.color).multiply(emissive ?? WHITE);
    material.color?.copy(base.color).lerp(tinted, Math.min(1, emissiveIntensity));
  }
  if (base.emissive) material.emissive?.copy(emissive ?? base.emissive);
  material.emissiveIntensity = emissive ? emissiveIntensity : base.emissiveIntensity;
}

/** Keeps the glow over its keycap. */
export function updateRecordWorldEffects(viewer: ViewerState, record: KeycapRecord): void {
  const { root, index, pressPulse, glow, glowScaleX, glowScaleY } = record;
  // This writes the key's world position straight into the glow's local position, which is right
  // only while the glow's parent has no transform of its own.
  root.getWorldPosition(glow.position).y += GLOW_LIFT;
  // A selected key has a fixed size. Otherwise the glow grows with the pulse: 0.92 at rest, and
  // 1.01 at a pulse of 0.5.
  const scale = viewer.selected.has(index) ? 1.26 : 0.92 + 0.18 * pressPulse;
  glow.scale.set(glowScaleX * scale, glowScaleY * scale, 1);
}

export function setSelected(viewer: ViewerState, indices: Iterable<number>, { force = false } = {}): void {
  const before = viewer.selected;
  viewer.selected = new Set(indices);
  // With `force`, all keys are updated even if the selection is the same, for example when
  // something else that affects their look has changed.
  const changed = force ? [...viewer.keyRecords.keys()] : differing(before, viewer.selected);
  for (const record of recordsOf(viewer, changed)) {
    updateRecordWorldEffects(viewer, record);
    updateRecordVisuals(viewer, record);
  }
  if (changed.length) requestRender(viewer);
}

export function setCalibrationKeys(viewer: ViewerState, indices: Iterable<number>): void {
  const before = viewer.calibrationKeys;
  viewer.calibrationKeys = new Set(indices);
  const changed = differing(before, viewer.calibrationKeys);
  for (const record of recordsOf(viewer, changed)) {
    updateRecordVisuals(viewer, record);
    // The legend is also marked, so that the next frame places it again.
    viewer.dirtyLabelRecords.add(record);
  }
  if (changed.length) requestRender(viewer);
}

/**
 * Returns the indices that are in exactly one of the sets, so none appears twice. For {1, 2} and
 * {2, 3} the result is 1 and 3.
 */
function differing(one: ReadonlySet<number>, other: ReadonlySet<number>): number[] {
  return [...one, ...other].filter((index) => one.has(index) !== other.has(index));
}

/**
 * Indices without a record are skipped.
 */
export function recordsOf({ keyRecords }: ViewerState, indices: readonly number[]): KeycapRecord[] {
  return indices.flatMap((index) => keyRecords.get(index) ?? []);
}

/** Removes the keys' records, and restores the model as it was loaded. */
export function disposeKeyRecords(viewer: ViewerState): void {
  for (const record of viewer.keyRecords.values()) {
    const { root, baseY, baseZ, baseRotationX, baseRotationZ, glow, outline } = record;
    // The key must be back at rest before its meshes are restored below. Moving a mesh to its old
    // parent keeps its place in the world, so a key that was still pressed would leave its mesh
    // too low.
    root.position.y = baseY;
    root.position.z = baseZ;
    root.rotation.x = baseRotationX;
    root.rotation.z = baseRotationZ;
    outline.removeFromParent();
    outline.geometry.dispose();
    outline.material.dispose();
    for (const mesh of meshesOf(root)) restoreMesh(mesh);
    record.labelNode?.remove();
    record.shineThroughLabelNode?.remove();
    glow.removeFromParent();
    glow.material.dispose();
  }
  disposeRgbGlowMesh(viewer);
  viewer.keyRecords.clear();
  // Empties the same array and doesn't replace it, so other holders of it also see no meshes.
  viewer.interactiveMeshes.length = 0;
  viewer.dirtyLabelRecords.clear();
}
