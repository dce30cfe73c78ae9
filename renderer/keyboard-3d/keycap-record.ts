/*
 * Joins one key of the layout and one object of the model in a record, which keeps the resting
 * pose, the measured bounds, the motion and light state, and the key's own glow, outline, legends
 * and materials. The pose and bounds are read from the object as it stands, so it must be at rest
 * when the record is made. The record is registered in the viewer before its label and visuals are
 * first updated.
 */
import {
  AdditiveBlending,
  Box3,
  Color,
  type Material,
  type Object3D,
  Sprite,
  SpriteMaterial,
  Vector3,
} from "three";
import type { LayoutKey } from "../registry/key-records";
import { createShineThroughLabelNode } from "./authored-legends";
import { clamp } from "./curves";
import { applyKeycapDecalUvBounds } from "./finishes";
import { cloneKeycapMaterial } from "./keycap-materials";
import { createLabelNode, updateRecordLabel } from "./legends";
import { meshesOf, replaceMaterials } from "./originals";
import { updateRecordVisuals } from "./records";
import { createSelectionOutline } from "./selection-outline";
import { underglowFootprint } from "./underglow-footprint";
import type { KeycapRecord, ViewerState } from "./viewer-state";

/**
 * Lower limit of the glow's width; the limit of its depth is 0.58 of this, 0.01044. A keycap 0.015
 * wide would get 1.08 * 0.015 = 0.0162, so it gets 0.018 instead.
 */
const LEAST_GLOW_SIZE = 0.018;

/** Connects a key with its keycap, which gets its own materials. */
export function prepareKeycap(
  viewer: ViewerState,
  root: Object3D,
  key: LayoutKey,
  { isKnob = false } = {},
): void {
  // Measured in world space, and before the outline is attached, which would otherwise count as
  // part of the keycap.
  const modelBounds = new Box3().setFromObject(root);
  const size = modelBounds.getSize(new Vector3());
  // The record holds this same array, which is still empty when the record is created. The loop
  // over the meshes fills it.
  const materials: Material[] = [];
  const record: KeycapRecord = {
    root,
    index: key.index,
    code: key.code,
    fallbackLabel: key.name || key.code,
    logicalX: clamp((key.x + key.width / 2) / Math.max(1, viewer.layout?.width ?? 1)),
    logicalY: clamp((key.y + key.height / 2) / Math.max(1, viewer.layout?.height ?? 1)),
    isKnob,
    baseY: root.position.y,
    baseZ: root.position.z,
    baseRotationX: root.rotation.x,
    baseRotationZ: root.rotation.z,
    modelBounds,

    currentPress: 0,
    targetPress: 0,
    pressPulse: 0,

    introDelay: 0,
    introDuration: 0,
    introHeight: 0,
    introOffset: 0,
    introPlanarZ: 0,
    introDriftZ: 0,
    introTiltX: 0,
    introTiltZ: 0,
    introPulse: 0,
    introSettle: 0,
    introGlow: 0,

    glow: createKeyGlow(viewer),
    outline: createSelectionOutline(root),
    glowScaleX: Math.max(LEAST_GLOW_SIZE, 1.08 * size.x),
    glowScaleY: Math.max(LEAST_GLOW_SIZE * 0.58, 0.68 * size.z),

    ...underglowFootprint(modelBounds, viewer.modelConfig?.rgb, viewer.rgbClipBounds),
    rgbColor: new Color(),
    rgbOpacity: 0,
    rgbRawOpacity: 0,
    rgbIntensity: 1,
    rgbTargetColor: new Color(),
    rgbTargetOpacity: 0,
    rgbTransitionColor: new Color(),
    rgbTransitionOpacity: 0,
    rgbTransitionStartedAt: 0,
    rgbInstance: -1,

    authoredLegendMaterials: [],
    authoredLegendBaseColor: new Color(),
    authoredLegendColor: new Color(0),
    authoredLegendOpacity: -1,

    materials,
    labelNode: isKnob ? null : createLabelNode(viewer, key.index),
    shineThroughLabelNode: isKnob ? null : createShineThroughLabelNode(viewer, key),
  };

  // Together with keyRoot on the meshes, this leads from any mesh in interactiveMeshes back to its
  // key.
  root.userData.layoutKey = key;
  for (const mesh of meshesOf(root)) {
    mesh.userData.keyRoot = root;
    replaceMaterials(mesh, (material) => {
      const own = cloneKeycapMaterial(material);
      applyKeycapDecalUvBounds(viewer, own);
      materials.push(own);
      return own;
    });
    viewer.interactiveMeshes.push(mesh);
  }
  // Unlike add, attach keeps the outline's place in the world. It follows the loop so that the
  // outline is neither given copied materials nor listed as an interactive mesh.
  root.attach(record.outline);
  viewer.keyRecords.set(key.index, record);
  updateRecordLabel(viewer, record);
  updateRecordVisuals(viewer, record);
}

/**
 * The glow goes into the scene and not under the keycap, so it doesn't inherit the keycap's
 * movement. It starts fully transparent, and without a scene it is returned unattached.
 */
function createKeyGlow({ scene, glowTexture }: ViewerState): Sprite {
  const glow = new Sprite(
    new SpriteMaterial({
      map: glowTexture,
      opacity: 0,
      depthTest: false,
      depthWrite: false,
      blending: AdditiveBlending,
      toneMapped: false,
    }),
  );
  // With the depth test off, the drawing order decides what the glow covers, so it is drawn after
  // transparent objects of a lower order.
  glow.renderOrder = 10;
  scene?.add(glow);
  return glow;
}
