/*
 * Calculates how much light recent key presses throw on one key. For each press of the current
 * mode, its age and the key's position relative to it are gathered in a `Reach`, and the function
 * for the mode's look turns that into an amount. The strongest amount wins, together with the seed
 * of its press. Nothing is stored between calls, so a frame depends only on the lights it is
 * given.
 */
import { heLightEffect, type PressLook } from "../../devices/he-keyboard/light-effects";
import { clamp, ringPulse, smoothPulse } from "../curves";
import type { LightEvent, LitPlace } from "../viewer-state";
import type { Lights } from "./effect";
import { pressDuration } from "./press-duration";

/**
 * These two directions have no axis. The light is a ring around the pressed key that grows with
 * `SPREAD` and shrinks with `GATHER`.
 */
const SPREAD = 4;
const GATHER = 5;

/** Returns the press that lights a key most. The light of several presses isn't added up. */
export function strongestPress(place: LitPlace, lights: Lights): { amount: number; seed: number } {
  let strongest = { amount: 0, seed: 0 };
  for (const press of lights.events) {
    const amount = press.mode === lights.mode ? lightOf(press, place, lights) : 0;
    // Of equally strong presses the earlier one in the list stays. Without any light, amount and
    // seed both remain 0.
    if (amount > strongest.amount) strongest = { amount, seed: press.seed };
  }
  return strongest;
}

/** A key's position relative to a press. */
interface Reach {
  /** Distance right and down from the pressed key, in the keyboard's proportions */
  readonly x: number;
  readonly y: number;
  readonly distance: number;
  /** Distance along the effect's direction and across it, not in proportion */
  readonly ahead: number;
  readonly beside: number;
  /** Seconds since the press, and the same as a share of its duration */
  readonly age: number;
  readonly progress: number;
  /**
   * Falls from 1 to about 0.06, which it holds from 96% of the duration until the press is
   * dropped. Halfway it is 0.71.
   */
  readonly fade: number;
  readonly rate: number;
  readonly direction: number;
}

/**
 * The functions below are hoisted declarations, so they can be listed here before they appear.
 */
const LIGHTS: Readonly<Record<PressLook, (reach: Reach) => number>> = {
  marquee,
  single,
  laser,
  ripple,
  cross,
  fireworks,
};

function lightOf(press: LightEvent, place: LitPlace, { time, mode, rate, direction }: Lights): number {
  const age = time - press.startedAt;
  const duration = pressDuration(mode, rate);
  if (age < 0 || age > duration) return 0;
  const progress = age / duration;
  const [dx, dy] = [place.logicalX - press.x, place.logicalY - press.y];
  const [x, y] = [1.34 * dx, dy];
  const upright = direction === 2 || direction === 3;
  // An unknown mode, or a look that has no entry in `LIGHTS`, ends in the `?? 0` below.
  const look = heLightEffect(mode)?.look as PressLook;
  return (
    LIGHTS[look]?.({
      x,
      y,
      distance: Math.hypot(x, y),
      ahead: [dx, -dx, -dy, dy][direction] ?? dx,
      beside: Math.abs(upright ? dx : dy),
      age,
      progress,
      fade: Math.sin((Math.PI / 2) * (1 - Math.min(0.96, progress))),
      rate,
      direction,
    }) ?? 0
  );
}

function single({ distance, fade }: Reach): number {
  return clamp(1 - distance / 0.07) * fade;
}

function ripple({ distance, age, progress, rate, fade }: Reach): number {
  const ring = ringPulse(distance, 0.52 * rate * age, 0.075 + 0.035 * progress);
  // A short flash on the pressed key covers the first 0.22 seconds, while the ring is still small.
  const flash = clamp(1 - distance / 0.11) * clamp(1 - age / 0.22);
  return Math.max(ring * fade, 0.78 * flash);
}

/** Returns the light of a ring that grows, then shrinks to a last spark on the pressed key. */
function fireworks({ distance, progress }: Reach): number {
  // The radius peaks at 0.92 when 58% of the time has passed. At 79% it is back to 0.46.
  const radius = 0.92 * (progress < 0.58 ? progress / 0.58 : 1 - (progress - 0.58) / 0.42);
  const ring = ringPulse(distance, radius, 0.07 + 0.045 * progress) * Math.sin(Math.PI * progress);
  // The spark starts at 62% and is gone at the end. It peaks in between at 0.5 * 0.19 = 0.095.
  const spark = clamp(1 - distance / 0.13) * clamp((progress - 0.62) / 0.38) * (1 - progress);
  return Math.max(ring, spark);
}

function cross({ x, y, distance, age, rate, fade }: Reach): number {
  const reach = 0.72 * rate * age;
  // The added 0.001 avoids 0 / 0 on the pressed key at age 0, when the arms have no length yet.
  const arm = (beside: number, width: number, along: number) =>
    Math.abs(along) > reach
      ? 0
      : clamp(1 - Math.abs(beside) / width) * clamp(1 - Math.abs(along) / (reach + 0.001));
  const origin = clamp(1 - distance / 0.12) * clamp(1 - age / 0.28);
  return Math.max(arm(y, 0.055, x), arm(x, 0.075, y), origin) * fade;
}

function laser(reach: Reach): number {
  const { ahead, beside, age, rate, fade, direction } = reach;
  if (direction === SPREAD || direction === GATHER) return ringOf(reach, 0.06);
  if (ahead < 0) return 0;
  const front = 0.78 * rate * age;
  // The tail is 0.32 long and weaker than the front. A key 0.16 behind the front gets 0.36 * 0.5 =
  // 0.18.
  const tail = ahead < front ? 0.36 * clamp(1 - (front - ahead) / 0.32) : 0;
  return clamp(1 - beside / 0.065) * Math.max(ringPulse(ahead, front, 0.055), tail) * fade;
}

function marquee(reach: Reach): number {
  const { ahead, beside, age, rate, fade, direction } = reach;
  if (direction === SPREAD || direction === GATHER) return ringOf(reach, 0.13);
  const front = 0.48 * rate * age;
  if (ahead < 0 || ahead > front) return 0;
  // Between dashes 0.34 of the light remains. The dashes move at 1.35 / 3.8 = 0.36 times the rate,
  // slower than the front at 0.48.
  const dash = 0.34 + 0.66 * smoothPulse(3.8 * ahead - 1.35 * rate * age, 0.18);
  return clamp(1 - beside / 0.075) * dash * clamp(1 - ahead / (front + 0.001)) * fade;
}

function ringOf({ distance, age, rate, fade, direction }: Reach, width: number): number {
  const way = 0.62 * rate * age;
  // A gathering ring starts 0.92 away and at rate 1 needs about 1.48 seconds to close.
  return ringPulse(distance, direction === SPREAD ? way : 0.92 - way, width) * fade;
}
