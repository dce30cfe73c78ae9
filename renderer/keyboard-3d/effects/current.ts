/*
 * Turns the viewer's lighting state and the model's rgb settings into what drawing an effect
 * takes: a function that colors one place, and the lights object to pass to it. The accent light,
 * for example, gets both and asks for the color at its lens. The model's effect profile decides
 * which rules apply, both for the colors and for whether the light moves by itself.
 */
import { heLightEffect } from "../../devices/he-keyboard/light-effects";
import {
  rSeriesLightingPreviewAnimated,
  rSeriesLightingPreviewSpeed,
} from "../../devices/mechanical-keyboard/r-series-lighting";
import { clamp } from "../curves";
import type { Underglow } from "../models/model-config";
import type { ViewerState } from "../viewer-state";
import type { Effect, Lights } from "./effect";
import { heEffect } from "./he";
import { liveEffect } from "./live";
import { proEffect } from "./pro";
import { rSeriesEffect } from "./r-series";
import { viaEffect } from "./via";

type Profile = NonNullable<Underglow["effectProfile"]>;

/** Effects without movement, by firmware. The R Series and Hall-effect boards have their own rules. */
const STILL_MODES: Readonly<Record<Exclude<Profile, "r-series">, readonly number[]>> = {
  "ov75-pro-v2": [0, 4, 253],
  "vo61-pro-factory": [0, 4, 253],
  "vo61-pro-via": [0, 1, 2, 3, 4],
};

/** Returns the current effect. Except for live colors, Studio calculates it as the keyboard's firmware does. */
export function currentEffect(viewer: ViewerState): Effect {
  const { mode, liveColors } = viewer.lightingState;
  const rgb = viewer.modelConfig?.rgb;
  // Live colors win over the mode and the profile.
  if (liveColors) return liveEffect(rgb);
  switch (rgb?.effectProfile) {
    case "r-series":
      return rSeriesEffect(modelKeyOf(viewer), rSeriesPace(viewer));
    case "ov75-pro-v2":
    case "vo61-pro-factory":
      return proEffect(mode);
    case "vo61-pro-via":
      return viaEffect(mode);
    default:
      return heEffect(mode, rgb?.measuredEffects);
  }
}

export function currentLights(viewer: ViewerState, time: number): Lights {
  const { mode, direction, fullColor, foregroundColor, backgroundColor } = viewer.lightingState;
  return {
    mode,
    time,
    level: brightnessLevel(viewer),
    rate: effectRate(viewer),
    direction,
    rainbow: fullColor === 1,
    foreground: foregroundColor,
    background: backgroundColor,
    keyColors: viewer.keyColors,
    events: viewer.rgbEvents,
    pressTimes: viewer.recentPressTimes,
  };
}

/** Returns the brightness. On most boards, even the lowest step is visible. */
export function brightnessLevel({ lightingState, modelConfig }: ViewerState): number {
  const { power, brightness } = lightingState;
  const {
    brightnessFloor: floor = 0.05,
    brightnessCeiling: ceiling = 0.82,
    brightnessMax,
  } = modelConfig?.rgb ?? {};
  if (power !== 0) return 0;
  // The maximum in the lighting state comes before the model's; 0 counts as missing.
  const max = lightingState.brightnessMax || brightnessMax;
  // Without a maximum, brightness counts as steps: 0 gives 0.16, 4 gives 0.58, and from 6 on the
  // limit of 0.72 applies.
  if (!max) return clamp(0.16 + 0.105 * brightness, 0.08, 0.72);
  // With the default floor and ceiling, 5 of 10 gives 0.05 + 0.5 * 0.77 = 0.435.
  return clamp(floor + clamp(brightness / max) * (ceiling - floor));
}

export function effectRate({ lightingState: { speed, speedMax } }: ViewerState): number {
  // With a maximum, the rate runs from 0.32 to 1.42, so 2 of 4 gives 0.87. Without one, each step
  // adds 0.22 with no upper limit.
  return 0.32 + (speedMax > 0 ? 1.1 * clamp(speed / speedMax) : 0.22 * speed);
}

/** Returns the speed on the R Series, which has its own scale. */
export function rSeriesPace({ lightingState: { speed, speedMax }, modelConfig }: ViewerState): number {
  return rSeriesLightingPreviewSpeed(speed, speedMax || modelConfig?.rgb?.speedMax);
}

export function modelKeyOf({ layout, modelConfig }: ViewerState): string {
  return layout?.name || modelConfig?.layoutName || "";
}

export function isReactiveMode({ modelConfig }: ViewerState, mode: number): boolean {
  const { reactiveModes, measuredEffects } = modelConfig?.rgb ?? {};
  // A model's own list replaces the general table entirely, even if it is empty.
  if (reactiveModes) return reactiveModes.includes(mode);
  const { moves, onlyMeasured } = heLightEffect(mode) ?? {};
  return moves === "after-press" && (!onlyMeasured || measuredEffects === true);
}

/** Returns true if the light changes by itself. Live colors bring their own updates. */
export function effectMoves(viewer: ViewerState): boolean {
  const { power, mode, liveColors } = viewer.lightingState;
  if (power !== 0 || liveColors) return false;
  const profile = viewer.modelConfig?.rgb?.effectProfile;
  // Presses made in another effect may still be in the list after a change of mode, so just those
  // of this mode count.
  const presses = viewer.rgbEvents.filter((event) => event.mode === mode).length;
  if (profile === "r-series") return rSeriesLightingPreviewAnimated(modelKeyOf(viewer), mode, presses);
  // Must come before the later check of the profile, which treats all remaining modes as moving.
  if (profile && STILL_MODES[profile].includes(mode)) return false;
  if (isReactiveMode(viewer, mode)) return presses > 0;
  if (profile) return true;
  // Modes without an entry in the table have no `moves` and count as moving.
  const moves = heLightEffect(mode)?.moves;
  return moves === "while-typing" ? viewer.recentPressTimes.length > 0 : moves !== "never";
}
