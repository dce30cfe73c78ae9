/*
 * Computes the color and strength of the case light and writes them to the lens material stored on
 * the viewer. The light either runs its own small effect from accentLightingState or takes its
 * color from the keyboard's lighting. Both ways pass the color through the shared `shown`, so it
 * has to be written before the materials read it.
 */
import { Color, type MeshBasicMaterial, type MeshStandardMaterial } from "three";
import { COLOR_STEP } from "./colors";
import { clamp, fract } from "./curves";
import { brightnessLevel, currentEffect, currentLights, effectMoves } from "./effects/current";
import { lightingTime } from "./light-events";
import type { AccentLight } from "./models/model-config";
import type { ViewerState } from "./viewer-state";

const PER_KEY_MODE = 253;
const OFF = new Color(0x18181a);
const BLACK = new Color(0, 0, 0);
const shown = new Color();

/** Colors the light on the case. Returns true while it is still changing. */
export function updateAccentLight(viewer: ViewerState, now = performance.now()): boolean {
  const lens = viewer.accentLightMaterial as MeshStandardMaterial | null;
  if (!lens) return false;
  const light = viewer.modelConfig?.accentLight ?? {};
  const time = lightingTime(viewer, now);
  if (light.followKeyboard) return followKeyboard(viewer, lens, light, time);

  const { enabled, mode, brightness, speed, colorMode, color, brightnessMax, speedMax } =
    viewer.accentLightingState;
  // Runs from 0.45 to 1.3; speed 2 of 4 gives 0.875. A speedMax of 0 counts as 4.
  const rate = 0.45 + 0.85 * clamp(speed / Math.max(1, speedMax || 4));
  const breathes = (light.breathingModes ?? [2]).includes(mode);
  // Swings between 0.3 and 1, so a breathing light dims without going out.
  const breath = breathes ? 0.3 + 0.7 * (0.5 + 0.5 * Math.sin(2.25 * rate * time)) : 1;
  const level = enabled ? clamp(brightness / Math.max(1, brightnessMax || 85)) * breath : 0;
  if (colorMode === 1) shown.setHSL(fract(0.12 * rate * time), 1, 0.54);
  else shown.copy(color);

  lens.color.copy(enabled ? shown : OFF);
  lens.emissive.copy(enabled ? shown : BLACK);
  lens.emissiveIntensity = (light.emissiveIntensity || 2) * level;
  const bloom = viewer.accentLightBloom;
  if (bloom) {
    const material = bloom.material as MeshBasicMaterial;
    material.color.copy(shown);
    material.opacity = (light.bloomOpacity || 0.3) * level;
    bloom.visible = level > 0.01;
  }
  return enabled && (colorMode === 1 || breathes);
}

function followKeyboard(
  viewer: ViewerState,
  lens: MeshStandardMaterial,
  light: AccentLight,
  time: number,
): boolean {
  // This call also fills `shown`, which the lines below read, so it must come first.
  const opacity = keyboardLight(viewer, light, time);
  const strength = clamp(opacity * (viewer.modelConfig?.authoredLegends?.colorIntensity || 1));
  lens.color.set(light.offColor ?? 0x515765).lerp(shown, strength);
  lens.emissive.copy(shown);
  lens.emissiveIntensity = strength * (light.emissiveIntensity || 2);
  return effectMoves(viewer);
}

/** Writes the keyboard's own light at the lens to `shown`, and returns its opacity. */
function keyboardLight(viewer: ViewerState, { keyboardPosition }: AccentLight, time: number): number {
  const { power, mode, liveColors } = viewer.lightingState;
  shown.set(0);
  // Power 0 means on. `shown` is already black here, and with opacity 0 the lens falls back to its
  // off color.
  if (power !== 0 || mode === 0) return 0;
  if (mode !== PER_KEY_MODE && !liveColors) {
    if (!keyboardPosition) return 0;
    const { color, opacity } = currentEffect(viewer)(
      { index: -1, ...keyboardPosition },
      currentLights(viewer, time),
    );
    // Effects can return a color object that they reuse for other places, so its value is copied.
    shown.copy(color);
    return opacity;
  }
  const colors = [...viewer.keyRecords.keys()].flatMap((index) => viewer.keyColors.get(index) ?? []);
  // Dark keys are left out so that they don't dim the average: 10 red and 70 dark keys give full
  // red, not an eighth of it.
  const lit = colors.filter(({ r, g, b }) => r + g + b > COLOR_STEP);
  if (lit.length === 0) return 0;
  for (const color of lit) shown.add(color);
  shown.multiplyScalar(1 / lit.length);
  return brightnessLevel(viewer);
}
