/*
 * Chooses and calculates the effects of the HE keyboards. A mode number is looked up to get a
 * look, and the look selects a function that turns a key's place and the current lights into a
 * color and an opacity. Moving looks first reduce the place to one coordinate along the chosen
 * direction, then compare it with the time. Looks that react to typing get their strength from the
 * presses instead.
 */
import { heLightEffect, type LightLook } from "../../devices/he-keyboard/light-effects";
import { clamp, smoothPulse, twinkle } from "../curves";
import type { LitPlace } from "../viewer-state";
import { type Effect, hue, type Lights, mixed, mixedReaction } from "./effect";
import { strongestPress } from "./he-presses";

const TURN = 2 * Math.PI;

/** Returns a key's position along the effect's direction. */
function along({ logicalX: x, logicalY: y }: LitPlace, direction: number): number {
  // The factor puts the corners at about 1, since 1.42 * 0.707 = 1.004.
  const fromMiddle = 1.42 * Math.hypot(x - 0.5, y - 0.5);
  // The coordinate grows the way the light should move: right, left, up, down, outward, inward.
  // Other directions count as right.
  return [x, 1 - x, 1 - y, y, fromMiddle, 1 - fromMiddle][direction] ?? x;
}

const oneColor: Effect = (_place, { foreground, level }) => ({ color: foreground, opacity: level });

const reaction: Effect = (place, lights) => {
  const { amount, seed } = strongestPress(place, lights);
  return mixedReaction(place, lights, amount, seed, 0.78);
};

const stars =
  (mix: typeof mixed): Effect =>
  (place, lights) => {
    const star = twinkle(place.index + 17 * along(place, lights.direction), lights.rate * lights.time);
    // A star above 0.82 jumps to full strength, while the others only glimmer: 0.5 gives 0.09.
    return mix(place, lights, star > 0.82 ? 1 : 0.18 * star, star, 0.7);
  };

const plain: Effect = (place, lights) => mixed(place, lights, 0);

const LOOKS: Readonly<Record<LightLook, Effect>> = {
  plain,

  static(place, lights) {
    if (!lights.rainbow) return oneColor(place, lights);
    return { color: hue(0.78 * along(place, lights.direction), 0.88, 0.58), opacity: lights.level };
  },

  breath(place, lights) {
    const { rainbow, level, rate, time, direction } = lights;
    const breath = 0.5 + 0.5 * Math.sin(2.3 * rate * time);
    if (!rainbow) return mixed(place, lights, breath);
    const color = hue(0.78 * along(place, direction) + 0.06 * time, 0.9, 0.58);
    // The rainbow never goes fully dark. At level 0.5 the opacity swings between 0.12 and 0.5.
    return { color, opacity: level * (0.24 + 0.76 * breath) };
  },

  wave(place, lights) {
    const { rainbow, level, rate, time, direction } = lights;
    const way = along(place, direction);
    // At rate 1 the wave needs 1 / 0.22, about 4.5 seconds, to cross the board.
    const wave = smoothPulse(way - 0.22 * rate * time, 0.26);
    if (!rainbow) return mixed(place, lights, wave, 0, 0.74);
    return { color: hue(way - 0.28 * rate * time, 0.9, 0.58), opacity: level * (0.35 + 0.65 * wave) };
  },

  neon(place, lights) {
    const { rainbow, level, rate, time, direction } = lights;
    const way = along(place, direction);
    const neon = 0.5 + 0.5 * Math.sin(5 * way + 2.4 * rate * time);
    if (!rainbow) return mixed(place, lights, neon, 0, 0.76);
    return { color: hue(0.35 * way + 0.18 * rate * time, 0.95, 0.6), opacity: level * (0.55 + 0.45 * neon) };
  },

  radar(place, lights) {
    // Maps the angle to 0 through 1. A key straight right of the middle gets 0.5, one straight
    // below it 0.75.
    const angle = Math.atan2(place.logicalY - 0.5, place.logicalX - 0.5) / TURN + 0.5;
    return mixed(place, lights, smoothPulse(angle - 0.11 * lights.rate * lights.time, 0.08), angle);
  },

  stars: stars(mixed),

  "key-colors"({ index }, { keyColors, background, level }) {
    const color = keyColors.get(index);
    return color ? { color, opacity: 1.05 * level } : { color: background, opacity: 0.1 * level };
  },

  "typing-speed": typingSpeed,
  marquee: reaction,
  single: reaction,
  laser: reaction,
  ripple: reaction,
  cross: reaction,
  fireworks: reaction,
};

/** Effects that look different on boards with `measuredEffects`. */
const MEASURED_LOOKS: Readonly<Partial<Record<LightLook, Effect>>> = {
  static: oneColor,
  stars: stars(mixedReaction),
};

export function heEffect(mode: number, measured = false): Effect {
  const effect = heLightEffect(mode);
  // Unknown modes, and modes that only measured boards have, show the plain look instead of
  // failing.
  if (!effect || (effect.onlyMeasured && !measured)) return plain;
  return (measured && MEASURED_LOOKS[effect.look]) || LOOKS[effect.look];
}

/** Lights the keyboard from the bottom row up. The faster the user types, the higher the light rises. */
function typingSpeed(place: LitPlace, lights: Lights) {
  const { pressTimes, time } = lights;
  // Each press counts 1 at first and fades by a factor of e every 0.72 seconds. Presses 0.1, 0.3
  // and 0.8 seconds ago add up to 1.86.
  const presses = pressTimes.reduce((sum, pressedAt) => sum + Math.exp(-(time - pressedAt) / 0.72), 0);
  // That sum puts the edge at 0.525, so a key at 0.7 is fully lit. Without presses the edge is
  // 0.92, near the bottom, and from 4.8 on it is -0.1, above the top row.
  const edge = 1 - (0.08 + 1.02 * clamp(presses / 4.8));
  const shimmer = 0.92 + 0.08 * Math.sin(8 * time + 8 * place.logicalX);
  return mixedReaction(place, lights, clamp((place.logicalY - edge) / 0.12) * shimmer, 0.08, 0.76);
}
