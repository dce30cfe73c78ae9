import { Color } from "three";
import { clamp, fract } from "../curves";
import type { EffectColor, LightEvent, LitPlace } from "../viewer-state";

/** The state that an effect uses, apart from the key. */
export interface Lights {
  readonly mode: number;
  /** Seconds of the lighting clock */
  readonly time: number;
  /** The brightness, 0 to 1 */
  readonly level: number;
  /** The speed */
  readonly rate: number;
  readonly direction: number;
  readonly rainbow: boolean;
  readonly foreground: Color;
  readonly background: Color;
  readonly keyColors: ReadonlyMap<number, Color>;
  /** Key presses that are still visible, oldest first */
  readonly events: readonly LightEvent[];
  /** Times of recent key presses, in any effect */
  readonly pressTimes: readonly number[];
}

export type Effect = (place: LitPlace, lights: Lights) => EffectColor;

const BLACK = new Color(0, 0, 0);
export const DARK: EffectColor = { color: BLACK, opacity: 0 };

// Shared by all keys, because every key asks for its color in every frame.
const shown = new Color();
const accent = new Color();

/** Returns a color of the rainbow. */
export function hue(turns: number, saturation: number, lightness: number): Color {
  return shown.setHSL(fract(turns), saturation, lightness);
}

/** Returns the effect's color with its hue turned or its saturation raised. */
export function tinted(color: Color, turns: number, saturation = 0): Color {
  return shown.copy(color).offsetHSL(turns, saturation, 0);
}

/**
 * Returns a color between the background and the effect's own color, brighter in between. In full color, mixes two
 * rainbows.
 */
export function mixed(
  { logicalX, logicalY }: LitPlace,
  lights: Lights,
  amount: number,
  seed = 0,
  base = 0.72,
) {
  const { rainbow, time, background, foreground, level } = lights;
  const mix = clamp(amount);
  const opacity = level * (base + 0.62 * mix);
  if (!rainbow) return { color: shown.copy(background).lerp(foreground, mix ** 0.52), opacity };
  accent.setHSL(fract(seed + 0.18 * logicalX + 0.12 * logicalY + 0.08 * time), 0.95, 0.62);
  return {
    color: hue(0.56 * logicalX + 0.22 * logicalY + 0.055 * time, 0.88, 0.56).lerp(accent, mix),
    opacity,
  };
}

/** Like `mixed`, but in full color the rainbow appears over the plain background. */
export function mixedReaction(place: LitPlace, lights: Lights, amount: number, seed = 0, base = 0.72) {
  const { rainbow, time, background, level } = lights;
  if (!rainbow) return mixed(place, lights, amount, seed, base);
  const mix = clamp(amount);
  accent.setHSL(fract(seed + 0.18 * place.logicalX + 0.12 * place.logicalY + 0.11 * time), 0.95, 0.62);
  return { color: shown.copy(background).lerp(accent, mix ** 0.48), opacity: level * (base + 0.72 * mix) };
}
