import { Color } from "three";

/** Travel of a keycap, in meters of the model. */
export const KEY_PRESS_TRAVEL = 0.0042;

export const SELECTED = new Color(0xff5a1f);
const PRESSED = new Color(0xff7a2c);
const PRESSED_ABOVE = 0.015;

export interface KeyState {
  readonly selected: boolean;
  readonly calibrated: boolean;
  /** How far down the key is, and how bright it flashes when it lands, both from 0 to 1. */
  readonly press: number;
  readonly flash: number;
}

export interface Highlight {
  readonly pressed: boolean;
  /** If null, the finish's own color. */
  readonly emissive: Color | null;
  readonly emissiveIntensity: number;
  readonly glowColor: Color;
  readonly glowOpacity: number;
}

export function keyHighlight({ selected, calibrated, press, flash }: KeyState): Highlight {
  const pressed = press > PRESSED_ABOVE;
  if (selected) {
    const amount = Math.max(press, flash);
    const glowOpacity = 0.46 + 0.1 * amount;
    return {
      pressed,
      emissive: SELECTED,
      emissiveIntensity: 1.05 + 0.45 * amount,
      glowColor: SELECTED,
      glowOpacity,
    };
  }
  const glowOpacity = calibrated ? 0.48 : Math.min(0.48, 0.52 * press + 0.38 * flash);
  const lit = (emissiveIntensity: number): Highlight => ({
    pressed,
    emissive: PRESSED,
    emissiveIntensity,
    glowColor: PRESSED,
    glowOpacity,
  });
  if (calibrated) return lit(0.92);
  if (pressed) return lit(0.24 + 0.74 * press);
  if (flash > 0.001) return lit(0.12 + 0.26 * flash);
  return { ...lit(0), emissive: null };
}
