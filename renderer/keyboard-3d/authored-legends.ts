import { Box3, Color, type Mesh, Vector3 } from "three";
import type { LayoutKey } from "../registry/key-records";
import { clamp } from "./curves";
import type { ModelMaterial } from "./keycap-materials";
import { isLightFinish, readableOn } from "./light-on-surface";
import type { AuthoredLegends } from "./models/model-config";
import { meshesOf, replaceMaterials } from "./originals";
import { keepHue } from "./true-hue";
import type { KeycapRecord, ViewerState } from "./viewer-state";

const UNLIT = 0x888f98;
/** Changes of a channel or of the strength that are too small to see. */
const SAME_LIGHT = 0.002;

/** Assigns the model's own legends to their keys, so that they move and glow with them. */
export function mapAuthoredLegends(viewer: ViewerState): void {
  const { model, modelConfig, keyRecords } = viewer;
  const legends = modelConfig?.authoredLegends;
  const { objectNamePattern, materialNamePattern } = legends ?? {};
  if (!model || !legends || !objectNamePattern || keyRecords.size === 0) return;

  const records = [...keyRecords.values()];
  for (const mesh of meshesOf(model).filter(({ name }) => objectNamePattern.test(name))) {
    const box = new Box3().setFromObject(mesh);
    const record = box.isEmpty() ? null : keyBelow(box.getCenter(new Vector3()), records, legends);
    if (record) joinLegend(record, mesh);
  }
  if (materialNamePattern) for (const record of records) takeLegendSlots(record, materialNamePattern);
  refreshAuthoredLegendBases(viewer);
}

/** Returns the smallest keycap below a legend, or the nearest one if there is none. */
export function keyBelow<Key extends Pick<KeycapRecord, "modelBounds" | "rgbPosition">>(
  { x, z }: Vector3,
  keys: readonly Key[],
  { boundsPadding = 0, maxDistance = 0.016 }: AuthoredLegends = {},
): Key | null {
  const around = keys.filter(
    ({ modelBounds: { min, max } }) =>
      x >= min.x - boundsPadding &&
      x <= max.x + boundsPadding &&
      z >= min.z - boundsPadding &&
      z <= max.z + boundsPadding,
  );
  const smallest = least(around, ({ modelBounds: { min, max } }) => (max.x - min.x) * (max.z - min.z));
  if (smallest) return smallest;
  const distance = ({ rgbPosition }: Key) => Math.hypot(rgbPosition.x - x, rgbPosition.z - z);
  const nearest = least(keys, distance);
  return nearest && distance(nearest) <= maxDistance ? nearest : null;
}

function least<Item>(items: readonly Item[], value: (item: Item) => number): Item | undefined {
  return items.toSorted((one, other) => value(one) - value(other))[0];
}

/** Adds a mesh to a key's legend. All symbols of a key share one material. */
function joinLegend(record: KeycapRecord, mesh: Mesh): void {
  const { root, index, authoredLegendMaterials } = record;
  const [shared] = authoredLegendMaterials;
  replaceMaterials(mesh, (material, slot) => {
    if (shared) return shared;
    const own = Object.assign(material.clone(), {
      name: `OVR_Authored_Legend_${index}_${slot + 1}`,
      map: null,
      alphaMap: null,
      emissiveMap: null,
      color: new Color(UNLIT),
      emissive: new Color(0),
      emissiveIntensity: 0,
      roughness: 0.42,
      metalness: 0,
      opacity: 1,
      transparent: false,
      alphaTest: 0,
      depthTest: true,
      depthWrite: true,
    });
    keepHue(own);
    authoredLegendMaterials.push(own);
    return own;
  });
  mesh.renderOrder = 2;
  mesh.visible = true;
  root.attach(mesh);
}

/** Adds the keycap's own materials that are legends. */
function takeLegendSlots({ root, index, authoredLegendMaterials }: KeycapRecord, pattern: RegExp): void {
  for (const mesh of meshesOf(root)) {
    if (![mesh.material].flat().some(({ name }) => pattern.test(name))) continue;
    replaceMaterials(mesh, (material) => {
      if (!pattern.test(material.name)) return material;
      const own = material.clone();
      own.name = `OVR_Authored_Legend_${index}_${authoredLegendMaterials.length}`;
      keepHue(own);
      authoredLegendMaterials.push(own);
      return own;
    });
  }
}

/** Uses the finish's color for unlit legends. The next light update colors all of them again. */
export function refreshAuthoredLegendBases({ modelConfig, skin, keyRecords }: ViewerState): void {
  const legends = modelConfig?.authoredLegends;
  if (!legends) return;
  const unlit = legends.offColors?.[skin] ?? legends.offColors?.black ?? UNLIT;
  for (const record of keyRecords.values()) {
    record.authoredLegendBaseColor.set(unlit);
    record.authoredLegendOpacity = -1;
  }
}

const lit = new Color();
const mixed = new Color();
const BLACK = new Color(0);

/** Lights a key's legends. Returns true if the change is visible. */
export function updateAuthoredLegendColor(
  viewer: ViewerState,
  record: KeycapRecord,
  color: Color,
  opacity: number,
): boolean {
  const legends = viewer.modelConfig?.authoredLegends;
  if (!legends) return false;
  const { colorIntensity = 1, minimumOpacity = 0 } = legends;
  const strength = opacity > minimumOpacity ? clamp(opacity * colorIntensity) : 0;
  const last = record.authoredLegendColor;
  const change = Math.max(
    Math.abs(color.r - last.r),
    Math.abs(color.g - last.g),
    Math.abs(color.b - last.b),
    Math.abs(strength - record.authoredLegendOpacity),
  );
  if (change <= SAME_LIGHT) return false;

  last.copy(color);
  record.authoredLegendOpacity = strength;
  readableOn(isLightFinish(viewer), lit.copy(color));
  // The scene's lamps only light the unlit part of the legend's color, so that the legend is exactly as bright as
  // requested.
  mixed.copy(record.authoredLegendBaseColor).lerp(BLACK, strength);
  const materials: readonly ModelMaterial[] = record.authoredLegendMaterials;
  for (const material of materials) {
    material.color?.copy(mixed);
    material.emissive?.copy(lit);
    material.emissiveIntensity = strength;
  }
  mixed.copy(record.authoredLegendBaseColor).lerp(lit, strength);
  const node = record.shineThroughLabelNode;
  node?.style.setProperty("--keyboard-3d-shinethrough-color", `#${mixed.getHexString()}`);
  node?.style.setProperty("--keyboard-3d-shinethrough-glow", `#${color.getHexString()}`);
  node?.classList.toggle("is-lit", strength > minimumOpacity);
  return true;
}

/** Creates a text that replaces a printed legend. For models with blank keycaps. */
export function createShineThroughLabelNode(
  { labelLayer, modelConfig }: ViewerState,
  key: LayoutKey,
): HTMLElement | null {
  if (!labelLayer || !modelConfig?.authoredLegends?.screenSpacePrimaryLabels) return null;
  const text = key.name || key.code;
  const width = key.width || 35;
  const node = document.createElement("span");
  node.className = "keyboard-3d-shinethrough-legend";
  node.classList.toggle("is-compact", text.length > 5 || width <= 35);
  node.classList.toggle("is-wide-key", width >= 52);
  node.classList.toggle("is-extra-wide-key", width >= 100);
  node.textContent = text;
  node.dataset.index = String(key.index);
  node.ariaHidden = "true";
  labelLayer.append(node);
  return node;
}
