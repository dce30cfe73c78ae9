/*
 * Holds the effects of the PRO boards in a table by mode number. Simple modes return a color and
 * an opacity directly. Most moving ones are patterns: they give an amount, a rainbow position and
 * a resting brightness, and `pattern` passes these on to be mixed with the chosen colors. Reactive
 * modes take their amount from recent presses. Everything is calculated from the time in the
 * lights, so no effect keeps state between frames.
 */
import { clamp, fract, ringPulse, seededNoise, smoothPulse, twinkle } from "../curves";
import type { LitPlace } from "../viewer-state";
import { DARK, type Effect, hue, type Lights, mixed, mixedReaction } from "./effect";
import { fromMiddle, raindrop, trail } from "./place";
import { pressedAmount } from "./pro-presses";

const SATURATION = 0.98;
const LIGHTNESS = 0.54;

/** Returns a key's share of the effect's color, its place in the rainbow, and its brightness at rest. */
type Pattern = (
  place: LitPlace,
  run: number,
  lights: Lights,
) => readonly [amount: number, seed: number, base: number];

/**
 * `run` is the time multiplied by the rate, so a pattern needs no other speed. The three values it
 * returns become the last arguments of `mixed`, in that order.
 */
const pattern =
  (shape: Pattern): Effect =>
  (place, lights) =>
    mixed(place, lights, ...shape(place, lights.rate * lights.time, lights));

const perKey: Effect = ({ index }, { keyColors, level }) => {
  const color = keyColors.get(index);
  // A key without its own color stays dark here and doesn't fall back to the background.
  return color ? { color, opacity: level } : DARK;
};

/** The 75-size PRO V2, the R-Pro boards and the 61-size PRO on factory firmware */
const EFFECTS: ReadonlyMap<number, Effect> = new Map<number, Effect>([
  [0, () => DARK],
  [
    1, // Spectrum flow
    ({ logicalX: x, logicalY: y }, { rate, time, level }) => ({
      color: hue(0.78 * x + 0.16 * y - 0.13 * rate * time, SATURATION, LIGHTNESS),
      opacity: level,
    }),
  ],
  [
    2, // Color cycle
    (_place, { rate, time, level }) => ({
      color: hue(0.1 * rate * time, SATURATION, LIGHTNESS),
      opacity: level,
    }),
  ],
  [
    3, // Breathing
    (_place, { rate, time, level, rainbow, foreground }) => ({
      color: rainbow ? hue(0.07 * rate * time, SATURATION, LIGHTNESS) : foreground,
      opacity: level * (0.16 + 0.84 * (0.5 + 0.5 * Math.sin(2.25 * rate * time))),
    }),
  ],
  [
    4, // Static
    ({ logicalX: x, logicalY: y }, { level, rainbow, foreground }) => ({
      color: rainbow ? hue(0.72 * x + 0.14 * y, SATURATION, LIGHTNESS) : foreground,
      opacity: level,
    }),
  ],
  [
    5, // Snowfall
    pattern(({ index, logicalY: y }, run) => {
      // Subtracting `run` makes the light move down. The noise shifts each key differently, so the
      // flakes are scattered and don't form a line.
      const fall = fract(y - 0.24 * run + seededNoise(2.7 * index));
      const flake = twinkle(1.91 * index, 0.42 * run);
      return [0.96 * Math.max(smoothPulse(fall, 0.07), flake > 0.91 ? flake : 0), 0.07 * index, 0.08];
    }),
  ],
  [
    6, // Ripple
    pattern((place, run) => {
      // The ring grows to 0.95 and starts again in the middle. Its radius is also the rainbow
      // position, which gives the whole ring one color.
      const radius = 0.95 * fract(0.26 * run);
      return [ringPulse(fromMiddle(place).distance, radius, 0.075), radius, 0.08];
    }),
  ],
  [
    7, // Spin
    pattern((place, run) => {
      const { angle } = fromMiddle(place);
      return [smoothPulse(angle - 0.13 * run, 0.095), angle, 0.1];
    }),
  ],
  [
    8, // Meteor
    pattern(({ logicalX: x, logicalY: y }, run) => {
      const way = x + 0.18 * y;
      // The head runs from -0.18 to 1.22. `way` lies between 0 and 1.18, so the meteor enters and
      // leaves beyond the edges and its restart doesn't show as a jump across the keys.
      const head = 1.4 * fract(0.19 * run) - 0.18;
      // The tail is dimmer than the head: 0.18 behind it, half the tail's length, it gives 0.62 *
      // 0.5 = 0.31.
      return [Math.max(ringPulse(way, head, 0.055), 0.62 * trail(head - way, 0.36)), head, 0.06];
    }),
  ],
  [9, pattern(({ logicalX: x, logicalY: y }, run) => [smoothPulse(x + 0.18 * y - 0.2 * run, 0.1), x, 0.1])], // Chase
  [
    10, // Fountain
    pattern((place, run) => {
      // The path starts at the top middle and gets longer downward and to both sides. It ends at
      // 1.36 in the bottom corners, within the ring's range of 1.45.
      const way = place.logicalY + 0.72 * Math.abs(fromMiddle(place).dx);
      return [ringPulse(way, 1.45 * fract(0.22 * run), 0.085), place.logicalX, 0.08];
    }),
  ],
  [
    11, // Wings
    pattern((place, run) => {
      const { dx, dy } = fromMiddle(place);
      // Both halves mirror each other. A key at 0.3, 0.7 has the path 2.05 * 0.2 + 0.16 * 0.2 =
      // 0.442.
      const way = 2.05 * Math.abs(dx) + 0.16 * Math.abs(dy);
      return [ringPulse(way, 1.2 * fract(0.2 * run), 0.1), place.logicalX, 0.08];
    }),
  ],
  [
    12, // Bloom
    pattern((place, run) => {
      const { distance } = fromMiddle(place);
      const radius = 0.98 * fract(0.2 * run);
      // The lower limit of 0.01 avoids 0 / 0 in the middle when a bloom starts with radius 0.
      const inside = 0.22 * clamp(1 - distance / Math.max(radius, 0.01));
      return [Math.max(ringPulse(distance, radius, 0.1), inside), radius, 0.08];
    }),
  ],
  [
    13, // Raindrop
    pattern((place, run) => {
      const { column, amount } = raindrop(place, run, 0.19);
      // The noise depends only on the column, so each column keeps its own brightness from drop to
      // drop.
      return [amount * (0.7 + 0.3 * seededNoise(3.9 * column)), 0.08 * column, 0.05];
    }),
  ],
  [
    14, // Reactive
    (place, lights) =>
      mixedReaction(place, lights, pressedAmount(place, lights, "disc"), 0.03 * place.index, 0.04),
  ],
  [15, pattern(({ logicalX: x }, run) => [smoothPulse(x - 0.18 * run, 0.12), x, 0.08])], // Sweep
  [
    16, // Pulse
    pattern((_place, run, { time }) => {
      const pulse = 0.5 + 0.5 * Math.sin(2.15 * run);
      // The resting brightness rises with the pulse, from 0.08 to 0.33. The color follows the
      // plain time, so the rate changes the pulse but not the color's drift.
      return [pulse, 0.08 * time, 0.08 + 0.25 * pulse];
    }),
  ],
  [
    17, // Dual wave
    pattern(({ logicalX: x }, run) => {
      const wave = (way: number) => smoothPulse(way - 0.18 * run, 0.105);
      // The second wave sees the board mirrored, so the two run toward each other. Taking the
      // maximum keeps the amount from doubling where they meet.
      return [Math.max(wave(x), wave(1 - x)), x, 0.07];
    }),
  ],
  [
    18, // Cross wave
    pattern(({ logicalX: x, logicalY: y }, run) => {
      const wave = (way: number) => smoothPulse(way - 0.17 * run, 0.09);
      return [Math.max(wave(x), wave(y)), x + y, 0.07];
    }),
  ],
  [
    19, // Dual ripple
    pattern(({ logicalX: x, logicalY: y }, run) => {
      const radius = 0.82 * fract(0.23 * run);
      // Both rings share one radius, around middles at 28% and 72% of the width.
      const ring = (middle: number) => ringPulse(Math.hypot(1.25 * (x - middle), y - 0.5), radius, 0.075);
      return [Math.max(ring(0.28), ring(0.72)), radius, 0.06];
    }),
  ],
  [
    20, // Touch ripple
    (place, lights) =>
      mixedReaction(place, lights, pressedAmount(place, lights, "ring"), 0.03 * place.index, 0.03),
  ],
  [253, perKey],
]);

export function proEffect(mode: number): Effect {
  // An unknown mode shows the mix with amount 0, not darkness.
  return EFFECTS.get(mode) ?? ((place, lights) => mixed(place, lights, 0));
}
