/*
 * Lights the keys with instanced meshes: one instance per key for the glow and, if configured, one
 * in the same slot for the bloom. A rebuild must come first, as it gives each record its slot.
 * Afterwards, colors are either applied at once or faded in, and the fade ends in the same
 * function as the direct way. All instances share one material, so a key's brightness is part of
 * its instance color. The updates write to the color buffer without marking it for upload; their
 * results tell the caller what changed.
 */
import {
  Color,
  DoubleSide,
  DynamicDrawUsage,
  InstancedMesh,
  Matrix4,
  MeshBasicMaterial,
  type MeshBasicMaterialParameters,
} from "three";
import { rSeriesLightingEffect } from "../devices/mechanical-keyboard/r-series-lighting";
import { updateAuthoredLegendColor } from "./authored-legends";
import { COLOR_STEP, colorsDiffer } from "./colors";
import { clamp } from "./curves";
import { modelKeyOf } from "./effects/current";
import { lieOnSurface } from "./light-on-surface";
import type { Underglow } from "./models/model-config";
import { layUnderglow } from "./underglow-footprint";
import type { KeycapRecord, ViewerState } from "./viewer-state";

/**
 * Changes are measured from the last applied value, so a slow drift isn't lost: it adds up until
 * it exceeds the step.
 */
const OPACITY_STEP = 0.002;
const FAINTEST = 0.02;
/** Between two keys of the same color, both lights together are as bright as that color. */
const TOGETHER_IN_FULL = 1.4;

/** Creates a soft light under each keycap, and a wider one behind it. All are dark at first. */
export function rebuildRgbGlows(viewer: ViewerState): void {
  // This comes before the early return, so that old meshes also disappear when there is nothing to
  // build.
  disposeRgbGlowMesh(viewer);
  const { keyRecords, scene, underglowSquare, underglowTexture, glowTexture } = viewer;
  if (!keyRecords.size || !scene || !underglowSquare) return;
  const rgb = viewer.modelConfig?.rgb ?? {};
  const { depthTest = false, depthWrite = false, materialOpacity = 0.62, renderOrder = 2 } = rgb;
  const { bloomIntensity = 0, bloomScaleX, bloomScaleY } = rgb;
  viewer.rgbGlowRecords = [...keyRecords.values()];
  // A channel above 1 is cut off, which changes the hue. Undo the factor that brightens all keys.
  const color = new Color().setScalar(1 / (rgb.colorIntensity || 1));

  function lay(
    look: MeshBasicMaterialParameters,
    order: number,
    scaleX: number,
    scaleY: number,
  ): InstancedMesh {
    const material = new MeshBasicMaterial({
      color,
      transparent: true,
      depthTest,
      side: DoubleSide,
      toneMapped: false,
      ...look,
    });
    lieOnSurface(material);
    // The check above isn't known to TypeScript inside a nested function declaration, hence the
    // fallback here and `?.` on the scene.
    const mesh = new InstancedMesh(underglowSquare ?? undefined, material, viewer.rgbGlowRecords.length);
    const size = { scaleX, scaleY, clipInset: rgb.clipInset };
    for (const [slot, record] of viewer.rgbGlowRecords.entries()) {
      mesh.setMatrixAt(slot, layUnderglow(matrix, record, size, viewer.rgbClipBounds));
      mesh.setColorAt(slot, BLACK);
    }
    // The color buffer exists only after the first `setColorAt`, so this must follow the loop.
    mesh.instanceColor?.setUsage(DynamicDrawUsage);
    mesh.renderOrder = order;
    mesh.frustumCulled = false;
    mesh.visible = false;
    scene?.add(mesh);
    return mesh;
  }

  if (bloomIntensity > 0) {
    const look = { map: glowTexture, depthWrite: false };
    viewer.rgbBloomMesh = lay(look, renderOrder - 1, bloomScaleX || 1.2, bloomScaleY || 1.2);
  }
  // By default, this is 1.4 * 0.62 = 0.868. The bloom has no such factor, as its strength is in
  // its instance colors.
  const look = { map: underglowTexture, depthWrite, opacity: TOGETHER_IN_FULL * materialOpacity };
  viewer.rgbGlowMesh = lay(look, renderOrder, 1, 1);
  viewer.rgbGlowRecords.forEach(darken);
}

const matrix = new Matrix4();
const BLACK = new Color(0, 0, 0);

/**
 * White at opacity 0 matches the black instance, so the first visible color counts as a change.
 */
function darken(record: KeycapRecord, slot: number): void {
  record.rgbInstance = slot;
  for (const color of [record.rgbColor, record.rgbTargetColor, record.rgbTransitionColor])
    color.set(0xffffff);
  record.rgbOpacity = 0;
  record.rgbRawOpacity = 0;
  record.rgbTargetOpacity = 0;
  record.rgbTransitionOpacity = 0;
  record.rgbTransitionStartedAt = 0;
}

/**
 * The square and the textures aren't freed, because the next rebuild uses them again.
 */
export function disposeRgbGlowMesh(viewer: ViewerState): void {
  for (const mesh of [viewer.rgbGlowMesh, viewer.rgbBloomMesh]) {
    mesh?.removeFromParent();
    mesh?.dispose();
    (mesh?.material as MeshBasicMaterial | undefined)?.dispose();
  }
  viewer.rgbGlowMesh = null;
  viewer.rgbBloomMesh = null;
  viewer.rgbGlowRecords = [];
}

const shown = new Color();

/** Colors a key's light and the legends that it shines through. Returns false if the light isn't visible. */
export function updateRgbInstanceColor(
  viewer: ViewerState,
  record: KeycapRecord,
  color: Color,
  opacity: number,
): boolean {
  const { rgbGlowMesh, rgbBloomMesh } = viewer;
  const { rgbInstance: slot } = record;
  if (!rgbGlowMesh || slot < 0) return false;
  const rgb = viewer.modelConfig?.rgb ?? {};
  const strength = clamp(opacity * (rgb.opacityScale ?? 1));
  const intensity = intensityOf(record, rgb);
  const changed =
    colorsDiffer(color, record.rgbColor) ||
    Math.abs(strength - record.rgbOpacity) > OPACITY_STEP ||
    Math.abs(intensity - record.rgbIntensity) > OPACITY_STEP;
  if (changed) {
    record.rgbColor.copy(color);
    record.rgbOpacity = strength;
    // A live fade starts from this value and passes through the scaling again. With a scale of
    // 0.5, 0.8 is shown as 0.4; starting from 0.4 would give 0.2.
    record.rgbRawOpacity = opacity;
    record.rgbIntensity = intensity;
  }
  // Only the copy is boosted. A boosted `rgbColor` would differ from the same incoming color and
  // be boosted again in a fade.
  boostSaturation(shown.copy(color), saturationBoost(viewer));
  const legendChanged = updateAuthoredLegendColor(viewer, record, shown, strength);
  if (!changed) return legendChanged;
  // With a `colorIntensity` of 2 and a strength of 0.5, 1 is stored, and the material's factor of
  // 1 / 2 brings it back to 0.5.
  shown.multiplyScalar(strength > FAINTEST ? strength * intensity : 0);
  rgbGlowMesh.setColorAt(slot, shown);
  // The glow's color must be stored before this, as `shown` itself is scaled for the bloom.
  rgbBloomMesh?.setColorAt(slot, shown.multiplyScalar(rgb.bloomIntensity ?? 0));
  return true;
}

export function isShining({ rgbOpacity, rgbColor: { r, g, b } }: KeycapRecord): boolean {
  return rgbOpacity > FAINTEST && r + g + b > COLOR_STEP;
}

function intensityOf({ logicalY }: KeycapRecord, rgb: Underglow): number {
  // No comparison with NaN is true, so without a threshold no key gets the top row's scale.
  const { colorIntensity = 1, topRowThreshold = Number.NaN, topRowIntensityScale = 1 } = rgb;
  return Math.max(0, colorIntensity * (logicalY <= topRowThreshold ? topRowIntensityScale : 1));
}

function saturationBoost(viewer: ViewerState): number {
  const { preservePerKeyColor = false, saturationBoost: boost = 1 } = viewer.modelConfig?.rgb ?? {};
  const isPerKey = () =>
    rSeriesLightingEffect(modelKeyOf(viewer), viewer.lightingState.mode).label === "Per-key";
  return preservePerKeyColor && isPerKey() ? 1 : boost;
}

const hsl = { h: 0, s: 0, l: 0 };

/**
 * Grays have a saturation of 0 and stay gray at any boost.
 */
function boostSaturation(color: Color, boost: number): void {
  if (boost === 1) return;
  color.getHSL(hsl);
  color.setHSL(hsl.h, clamp(hsl.s * boost), hsl.l);
}

const blended = new Color();

/**
 * Like `updateRgbInstanceColor`, but for colors that the keyboard sends a few times a second. Each fades into the next.
 */
export function updateLiveRgbInstanceColor(
  viewer: ViewerState,
  record: KeycapRecord,
  color: Color,
  opacity: number,
  now: number,
): { changed: boolean; active: boolean } {
  // The comparison is with the target, not the shown color, so repeating a target doesn't restart
  // its fade. A new target starts from what is shown, even in the middle of a fade.
  if (
    colorsDiffer(color, record.rgbTargetColor) ||
    Math.abs(opacity - record.rgbTargetOpacity) > OPACITY_STEP
  ) {
    record.rgbTargetColor.copy(color);
    record.rgbTargetOpacity = opacity;
    record.rgbTransitionColor.copy(record.rgbColor);
    record.rgbTransitionOpacity = record.rgbRawOpacity;
    record.rgbTransitionStartedAt = now;
  }
  const duration = viewer.reducedMotion ? 0 : (viewer.modelConfig?.rgb?.liveColorSmoothingMs ?? 0);
  const progress = duration > 0 ? clamp((now - record.rgbTransitionStartedAt) / duration) : 1;
  // Starts and ends gently: a quarter of the time gives 0.0625 * 2.5 = 0.156 of the way, and half
  // gives 0.5.
  const amount = progress ** 2 * (3 - 2 * progress);
  const { rgbTransitionOpacity: from, rgbTargetOpacity: to } = record;
  blended.lerpColors(record.rgbTransitionColor, record.rgbTargetColor, amount);
  const changed = updateRgbInstanceColor(viewer, record, blended, from + (to - from) * amount);
  return { changed, active: progress < 1 };
}
