import { Color } from "three";
import { clamp, fract } from "../curves";
import type { EffectColor, LightEvent, LitPlace } from "../viewer-state";

/** What an effect draws from besides the key. */
export interface Lights {
  readonly mode: number;
  /** Seconds of the lighting clock */
  readonly time: number;
  /** The brightness, 0 to 1 */
  readonly level: number;
  /** How fast it all runs */
  readonly rate: number;
  readonly direction: number;
  readonly rainbow: boolean;
  readonly foreground: Color;
  readonly background: Color;
  readonly keyColors: ReadonlyMap<number, Color>;
  /** Key presses that still show, oldest first */
  readonly events: readonly LightEvent[];
  /** When keys were pressed lately, in any effect */
  readonly pressTimes: readonly number[];
}

export type Effect = (place: LitPlace, lights: Lights) => EffectColor;

const BLACK = new Color(0, 0, 0);
export const DARK: EffectColor = { color: BLACK, opacity: 0 };

// Every key asks in every frame, so that all of them get the same two colour objects in turn.
const shown = new Color();
const accent = new Color();

/** A colour of the rainbow. */
export function hue(turns: number, saturation: number, lightness: number): Color {
  return shown.setHSL(fract(turns), saturation, lightness);
}

/** The effect colour with its hue turned or its saturation raised. */
export function tinted(color: Color, turns: number, saturation = 0): Color {
  return shown.copy(color).offsetHSL(turns, saturation, 0);
}

/** From the background to the effect's own colour, and brighter on the way; two rainbows in full colour. */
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

/** As `mixed`, but in full colour the rainbow appears over the plain background. */
export function mixedReaction(place: LitPlace, lights: Lights, amount: number, seed = 0, base = 0.72) {
  const { rainbow, time, background, level } = lights;
  if (!rainbow) return mixed(place, lights, amount, seed, base);
  const mix = clamp(amount);
  accent.setHSL(fract(seed + 0.18 * place.logicalX + 0.12 * place.logicalY + 0.11 * time), 0.95, 0.62);
  return { color: shown.copy(background).lerp(accent, mix ** 0.48), opacity: level * (base + 0.72 * mix) };
}
