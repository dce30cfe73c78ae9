/*
 * Stores new lighting settings on the viewer and turns the current effect into a color for each
 * key's glow. `mergeLighting` handles changed settings and updates the lights once, while
 * `updateRgbLights` can be repeated for as long as it returns true. Light events are brought up to
 * date before the effect is evaluated.
 */
import { Color } from "three";
import { updateAccentLight } from "./accent-light";
import { currentEffect, currentLights, effectMoves } from "./effects/current";
import { lightingTime, resetLightEvents, updateLightEvents } from "./light-events";
import {
  mergedAccent,
  mergedKeyColors,
  mergedLighting,
  sameKeyColors,
  sameLighting,
} from "./lighting-records";
import { isShining, updateLiveRgbInstanceColor, updateRgbInstanceColor } from "./underglow";
import type { KeycapRecord, ViewerState } from "./viewer-state";

export { registerKeyPress } from "./light-events";

const BLACK = new Color(0, 0, 0);

/** Applies new lighting settings and colors the keys. Returns false if nothing has changed. */
export function mergeLighting(
  viewer: ViewerState,
  lighting: object | null,
  keyColors: Iterable<readonly [number, unknown]>,
  accent: object | null,
): boolean {
  const before = viewer.lightingState;
  const next = mergedLighting(before, lighting);
  const nextAccent = mergedAccent(viewer.accentLightingState, accent);
  const nextColors = mergedKeyColors(keyColors);
  // Nothing has been stored on the viewer up to here, so unchanged settings leave it as it was.
  if (
    sameLighting(before, next) &&
    sameLighting(viewer.accentLightingState, nextAccent) &&
    sameKeyColors(viewer.keyColors, nextColors)
  ) {
    return false;
  }
  viewer.lightingState = next;
  viewer.accentLightingState = nextAccent;
  viewer.keyColors = nextColors;
  // Ripples and press times belong to the effect that was running. A change of color, speed or
  // brightness alone keeps them.
  if (before.mode !== next.mode || before.power !== next.power) resetLightEvents(viewer);
  updateRgbLights(viewer);
  updateAccentLight(viewer);
  return true;
}

/** Updates the light of every key. Returns true while it is still changing. */
export function updateRgbLights(viewer: ViewerState, now = performance.now()): boolean {
  const time = lightingTime(viewer, now);
  const on = viewer.lightingState.power === 0;
  if (on) updateLightEvents(viewer, time);
  else resetLightEvents(viewer);

  const effect = currentEffect(viewer);
  const lights = currentLights(viewer, time);
  let [changed, shining, blending] = [false, false, false];
  for (const record of litRecords(viewer)) {
    const { color, opacity } = on ? effect(record, lights) : { color: BLACK, opacity: 0 };
    // The update functions must run for every key. Written as `changed ||=
    // updateRgbInstanceColor(...)`, the call would be skipped for all keys after the first changed
    // one.
    if (on && viewer.lightingState.liveColors) {
      const step = updateLiveRgbInstanceColor(viewer, record, color, opacity, now);
      changed ||= step.changed;
      blending ||= step.active;
    } else if (updateRgbInstanceColor(viewer, record, color, opacity)) changed = true;
    shining ||= on && isShining(record);
  }
  for (const mesh of [viewer.rgbGlowMesh, viewer.rgbBloomMesh]) {
    if (!mesh) continue;
    mesh.visible = shining;
    // Three.js uploads the instance colors again only if this flag is set.
    if (changed && mesh.instanceColor) mesh.instanceColor.needsUpdate = true;
  }
  // Live colors need further frames until they have blended, even if the effect itself stands
  // still.
  return effectMoves(viewer) || blending;
}

function litRecords({ rgbGlowRecords, keyRecords }: ViewerState): Iterable<KeycapRecord> {
  return rgbGlowRecords.length > 0 ? rgbGlowRecords : keyRecords.values();
}
