/*
 * Turns a key's position, the lighting settings and a time into a color and an opacity.
 * `rSeriesLightingPreviewColor` finds the effect's label, packs the options into a `Place` and
 * passes it to the matching formula in `SHADES`. The formula's phase becomes a hue, unless a solid
 * color applies, and its level is multiplied by the brightness. Reactive effects also need the key
 * presses, timed on the same clock as the frame. Two helpers tell the caller which presses still
 * matter and whether the picture moves at all.
 */
import { OVR61_LAYOUT } from "../../registry/usb-identities";
import { rSeriesLightingEffect } from "./r-series-effects";

/**
 * Calculates how the firmware's effects look on each key. It keeps no state: the result depends only on the
 * time and the key.
 */

export interface Rgb {
  r: number;
  g: number;
  b: number;
}

/** A key press that an effect reacts to. Its position goes from 0 to 1, to the right and downward. */
export interface LightPress {
  /** The effect that was active. */
  mode: number;
  /**
   * Slot of the pressed key. Reactive compares it with the drawn key's index, while the ripples
   * use x and y.
   */
  index: number;
  x: number;
  y: number;
  /** Time on the preview's clock in seconds. */
  startedAt?: number;
}

export interface PreviewOptions {
  modelKey?: string;
  mode?: number;
  index?: number;
  x?: number;
  y?: number;
  /** In seconds. */
  time?: number;
  /** From 0 to 1. */
  brightness?: number;
  /** Speed of the preview, from `rSeriesLightingPreviewSpeed`. */
  speed?: number;
  /**
   * 1 reverses the effects that have a direction; other values mean forward.
   */
  direction?: number;
  rainbow?: boolean;
  solidColor?: Rgb | undefined;
  /**
   * Read only for per-key effects, where a missing color leaves the key dark.
   */
  keyColor?: Rgb | null | undefined;
  /**
   * Presses made under another mode are ignored, so the list may outlive a change of effect.
   */
  events?: readonly LightPress[];
}

export interface KeyLight {
  color: Rgb;
  opacity: number;
}

const TURN = 2 * Math.PI;
const BLACK: Rgb = { r: 0, g: 0, b: 0 };
const DEFAULT_COLOR: Rgb = { r: 255, g: 90, b: 31 };

/**
 * Labels whose picture doesn't depend on time.
 */
const STILL_EFFECTS: ReadonlySet<string> = new Set(["Off", "Static", "Per-key"]);
const REACTIVE_LABELS: ReadonlySet<string> = new Set(["Ripple out", "Ripple on", "Reactive"]);

export function rSeriesLightingPreviewSpeed(speed: number, speedMax = 4): number {
  // A `speedMax` of 0 or NaN counts as 4. The result runs from 0.32 at speed 0 to 3.2 at the
  // maximum; speed 2 of 4 gives about 1.65.
  const ratio = clamp(Number(speed) / Math.max(1, Number(speedMax) || 4));
  return 0.32 + ratio ** 1.12 * 2.88;
}

export function rSeriesLightingPreviewAnimated(modelKey: string, mode: unknown, eventCount = 0): boolean {
  const { label } = rSeriesLightingEffect(modelKey, mode);
  // Reactive effects move only while presses exist, so `eventCount` should count the presses left
  // by `rSeriesLightingPreviewEvents`, not all that were ever made.
  return REACTIVE_LABELS.has(label) ? eventCount > 0 : !STILL_EFFECTS.has(label);
}

/** Returns the presses that still light up keys. */
export function rSeriesLightingPreviewEvents(
  modelKey: string,
  mode: unknown,
  events: readonly LightPress[] = [],
  time = 0,
  speed = 1,
): LightPress[] {
  const { label } = rSeriesLightingEffect(modelKey, mode);
  if (!REACTIVE_LABELS.has(label)) return [];
  // Presses that lie ahead of `time` are left out too. Filtering makes a new array, so the sort
  // below doesn't reorder the caller's list.
  const begun = events.filter((event) => event.mode === Number(mode) && ageOf(event, time) >= 0);
  // This ripple stays lit until the next press.
  if (label === "Ripple on")
    return begun.sort((one, other) => ageOf(one, time) - ageOf(other, time)).slice(0, 1);
  // The raw speed is enough here: `pressDuration` raises it to at least 0.7, so the result equals
  // the one in `strongest`, where the rate has a floor of 0.32.
  const duration = pressDuration(label, Number(speed) || 1);
  return begun.filter((event) => ageOf(event, time) <= duration);
}

function ageOf({ startedAt = 0 }: LightPress, time: number): number {
  return time - startedAt;
}

function pressDuration(label: string, rate: number): number {
  // Faster settings shorten the glow. At rate 1, Reactive lasts 1.08 s and Ripple out 1.85 s;
  // rates below 0.7 don't lengthen it further.
  const pace = Math.max(0.7, rate);
  return label === "Reactive" ? 1.08 / Math.sqrt(pace) : 1.85 / pace;
}

/** Input of an effect's formula. */
interface Place {
  index: number;
  x: number;
  y: number;
  /** x and y against the effect's direction. */
  across: number;
  down: number;
  /** Position relative to the middle of the board. */
  dx: number;
  dy: number;
  distance: number;
  reversed: boolean;
  /**
   * Unscaled seconds, used for the age of presses and for color drift that the speed setting
   * shouldn't affect.
   */
  time: number;
  /** Progress of the effect: the time multiplied by its rate. */
  run: number;
  rate: number;
  rainbow: boolean;
  presses: readonly LightPress[];
}

/** The key's position in the palette, its brightness, and whether the palette is always a rainbow. */
type Shade = readonly [phase: number, level: number, rainbow?: boolean];

/**
 * Also the fallback for labels without a formula.
 */
const still = ({ x, y }: Place): Shade => [0.72 * x + 0.16 * y, 1];

/**
 * Gives the press effects a common look: the color depends on the slot number, and a floor of 0.08
 * keeps untouched keys faintly visible.
 */
const ripple =
  (amount: (place: Place) => number) =>
  (place: Place): Shade => [0.037 * place.index + 0.06 * place.time, 0.08 + 0.92 * amount(place)];

/**
 * The keys must match the labels from `rSeriesLightingEffect` exactly. A phase may leave the range
 * from 0 to 1, because `hslToRgb` wraps it.
 */
const SHADES: ReadonlyMap<string, (place: Place) => Shade> = new Map([
  ["Static", still],
  [
    "Breathing",
    ({ run }) => {
      const breath = 0.5 - 0.5 * Math.cos(TURN * fract(0.34 * run));
      return [0.055 * run, 0.04 + 0.96 * breath ** 1.45];
    },
  ],
  ["Rainbow", ({ run, reversed }) => [(reversed ? -0.1 : 0.1) * run, 1, true]],
  [
    "Swing",
    ({ x, run, reversed }) => {
      // The lit band travels from edge to edge and back; keys 0.2 or more from its center are
      // dark.
      const swing = pingPong(0.18 * run);
      const center = reversed ? 1 - swing : swing;
      return [0.78 * x - 0.07 * run, smoothFalloff(Math.abs(x - center), 0.2)];
    },
  ],
  [
    "Spin",
    ({ dx, dy, distance, run, reversed }) => {
      // `atan2` gives -0.5 to 0.5 turns; adding 1 before `fract` moves that to 0 to 1.
      const angle = fract(Math.atan2(dy, dx) / TURN + 1);
      const phase = angle + (reversed ? 0.14 : -0.14) * run;
      return [phase + 0.12 * distance, 0.14 + 0.86 * smoothPulse(phase, 0.18)];
    },
  ],
  [
    "Horizontal wave",
    ({ across, run, rainbow }) => {
      // Subtracting the progress moves the crests toward larger `across`. With a rainbow all keys
      // stay fully lit and only the hues travel.
      const phase = across - 0.22 * run;
      return rainbow ? [0.86 * phase, 1] : [phase, smoothPulse(2.15 * phase, 0.18)];
    },
  ],
  [
    "Vertical wave",
    ({ down, run }) => {
      const phase = down - 0.22 * run;
      return [phase, smoothPulse(1.72 * phase, 0.18)];
    },
  ],
  [
    "Bloom",
    ({ distance, run, reversed, rainbow }) => {
      if (rainbow) return [(reversed ? -distance : distance) * 0.92 - 0.2 * run, 1];
      // The farthest corner is about 0.83 from the middle, so the ring has left the board before
      // the radius wraps from 1.08 to 0.
      const radius = 1.08 * fract(0.2 * run);
      const ring = ringPulse(distance, radius, 0.1 + 0.015 * radius);
      // Lights the middle as a new ring starts, and is gone once the radius reaches 0.22.
      const flash = smoothFalloff(distance, 0.16) * smootherStep(1 - radius / 0.22);
      return [distance - 0.09 * run, Math.max(ring, flash)];
    },
  ],
  [
    "Cross",
    ({ x, y, run, reversed }) => {
      const diagonal = (x + y) / 2;
      const phase = (reversed ? 1 - diagonal : diagonal) - 0.22 * run;
      return [phase, smoothPulse(2.05 * phase, 0.17)];
    },
  ],
  ["Raindrop", ({ index, time, run }) => [0.071 * index + 0.035 * time, randomKeyPulse(index, run)]],
  [
    "Meteor",
    ({ index, across, y, run }) => {
      const path = across + 0.1 * y;
      // Runs from -0.15 to 1.2, so the head enters and leaves outside the board, where `path`
      // spans 0 to 1.1.
      const head = 1.35 * fract(0.19 * run) - 0.15;
      // The tail fades over 0.42 behind the head: with the head at 0.5, a key at 0.29 gets 0.5.
      // Keys ahead of it get nothing.
      const trail = path <= head ? clamp(1 - (head - path) / 0.42) : 0;
      const level = Math.max(ringPulse(path, head, 0.045), 0.72 * trail, 0.78 * randomKeyPulse(index, run));
      return [path - 0.1 * run, level];
    },
  ],
  [
    "Stars",
    ({ index, time, run }) => {
      const star = twinkle(1.91 * index, 0.42 * run);
      return [0.073 * index + 0.04 * time, star > 0.86 ? star : 0.12];
    },
  ],
  ["Ripple out", ripple(rippleOut)],
  ["Ripple on", ripple(rippleOn)],
  ["Reactive", ripple(reactive)],
  [
    "Sudoku",
    ({ x, y, time, run }) => {
      // Splits the board into a checkerboard. Cells of different parity are half a turn apart in
      // the sine below, so one kind brightens while the other dims.
      const cell = (Math.floor(9 * x) + Math.floor(6 * y)) % 2;
      const swell = 0.5 + 0.5 * Math.sin(2.1 * run + Math.PI * cell);
      return [0.42 * cell + 0.06 * time, 0.22 + 0.78 * swell];
    },
  ],
  [
    "Tide",
    ({ x, y, run }) => {
      const phase = fract(0.14 * run);
      // The waterline goes from 1, the bottom edge, up to 0 and back. Keys below it are lit, with
      // a soft edge 0.15 high that gives 0.5 exactly at the line.
      const water = phase < 0.5 ? 1 - 2 * phase : 2 * (phase - 0.5);
      return [0.7 * y + 0.14 * x - 0.04 * run, clamp((y - water + 0.075) / 0.15)];
    },
  ],
]);

export function rSeriesLightingPreviewColor(options: PreviewOptions): KeyLight {
  const { modelKey = OVR61_LAYOUT, mode, keyColor, solidColor } = options;
  const effect = rSeriesLightingEffect(modelKey, mode);
  const brightness = clamp(options.brightness ?? 1);
  if (effect.label === "Off") return { color: BLACK, opacity: 0 };
  if (effect.perKey) {
    return keyColor ? { color: toBytes(keyColor), opacity: brightness } : { color: BLACK, opacity: 0 };
  }
  const rainbow = Boolean(effect.fixedRainbow || options.rainbow);
  const shade = SHADES.get(effect.label) ?? still;
  // The third element overrides the setting only when a formula returns it, as Rainbow does.
  const [phase, level, alwaysRainbow = rainbow] = shade(placeOf(options, rainbow));
  return {
    color: alwaysRainbow ? hslToRgb(phase) : toBytes(solidColor ?? DEFAULT_COLOR),
    opacity: clamp(brightness * level),
  };
}

function placeOf(options: PreviewOptions, rainbow: boolean): Place {
  const { mode, index = 0, time = 0, direction = 0, events = [] } = options;
  const x = clamp(options.x ?? 0.5);
  const y = clamp(options.y ?? 0.5);
  const dx = x - 0.5;
  const dy = y - 0.5;
  // A speed of 0 or NaN counts as 1, not as the slowest rate.
  const rate = Math.max(0.32, Number(options.speed) || 1);
  const reversed = Number(direction) === 1;
  return {
    index,
    x,
    y,
    across: reversed ? 1 - x : x,
    down: reversed ? 1 - y : y,
    dx,
    dy,
    distance: Math.hypot(1.32 * dx, dy),
    reversed,
    time,
    run: time * rate,
    rate,
    rainbow,
    presses: events.filter((event) => event.mode === Number(mode)),
  };
}

// Effects that react to key presses: how much each press lights up a key; the strongest counts

function distanceTo(press: LightPress, { x, y }: Place): number {
  return Math.hypot(1.34 * (x - press.x), y - press.y);
}

function rippleOn(place: Place): number {
  const ages = place.presses.map((press) => ageOf(press, place.time));
  // With no presses this is Infinity, `indexOf` finds -1 or nothing usable, and the missing press
  // returns 0 below. Otherwise the smallest age picks the newest press.
  const age = Math.min(...ages);
  const press = place.presses[ages.indexOf(age)];
  if (!press || age < 0) return 0;
  const distance = distanceTo(press, place);
  const radius = Math.min(1.42, 0.54 * age * Math.max(0.7, place.rate));
  const feather = 0.085 + 0.018 * radius;
  // Falls from 1 to 0 across a band of one feather on each side of the radius, and is 0.5 exactly
  // on it.
  const lit = 1 - smootherStep((distance - radius + feather) / (2 * feather));
  return Math.max(0.86 * lit, ringPulse(distance, radius, 1.35 * feather));
}

function rippleOut(place: Place): number {
  return strongest(place, "Ripple out", (press, age, progress, fade) => {
    const distance = distanceTo(press, place);
    const ring = ringPulse(distance, 1.08 * progress, 0.07 + 0.03 * progress);
    // The second part is a short flash around the pressed key that ends after 0.2 s.
    return Math.max(ring * fade, smoothFalloff(distance, 0.12) * smootherStep(1 - age / 0.2));
  });
}

function reactive(place: Place): number {
  return strongest(place, "Reactive", (press, _age, _progress, fade) =>
    press.index === place.index ? fade : 0,
  );
}

function strongest(
  { presses, time, rate }: Place,
  label: string,
  amount: (press: LightPress, age: number, progress: number, fade: number) => number,
): number {
  const duration = pressDuration(label, rate);
  const amounts = presses.map((press) => {
    const age = ageOf(press, time);
    const progress = age / duration;
    // Presses still to come or already over add nothing. A Ripple out press at rate 1 that is
    // 0.925 s old has progress 0.5 and fade 0.5.
    return age < 0 || progress > 1 ? 0 : amount(press, age, progress, smootherStep(1 - progress));
  });
  // The leading 0 matters without presses, when `Math.max` alone would return -Infinity.
  return Math.max(0, ...amounts);
}

// Shapes

function clamp(value: number, low = 0, high = 1): number {
  // NaN and other non-numbers count as 0 before the limits apply.
  return Math.min(high, Math.max(low, Number(value) || 0));
}

function fract(value: number): number {
  return value - Math.floor(value);
}

function smootherStep(value: number): number {
  const a = clamp(value);
  // Rises from 0 to 1 with no slope at either end, so lights start and stop without a visible
  // edge.
  return a ** 3 * (a * (6 * a - 15) + 10);
}

function smoothFalloff(distance: number, radius: number): number {
  // The minimum radius avoids a division by zero.
  return 1 - smootherStep(distance / Math.max(0.001, radius));
}

function smoothPulse(value: number, width: number): number {
  // Peaks at each whole number: 0.9 is 0.1 away from 1, just as 1.1 is.
  return smoothFalloff(Math.abs(fract(value + 0.5) - 0.5), width);
}

function ringPulse(distance: number, radius: number, width: number): number {
  return smoothFalloff(Math.abs(distance - radius), width);
}

function pingPong(value: number): number {
  const phase = fract(value);
  return phase < 0.5 ? 2 * phase : 2 * (1 - phase);
}

function seededNoise(seed: number): number {
  // Derived from the seed instead of `Math.random`, so redrawing a moment gives the same picture.
  return fract(Math.sin(12.9898 * seed) * 43758.5453);
}

function twinkle(seed: number, time: number): number {
  // The time is cut into steps of 1/8, so the value jumps between steps instead of gliding.
  return seededNoise(7.061 * seed + 11.371 * Math.floor(8 * time));
}

/** Returns the light of drops that fall on a key at random. The same time always has the same drops. */
function randomKeyPulse(index: number, run: number): number {
  const timeline = 1.7 * run;
  const latest = Math.floor(timeline);
  // A drop starts less than 0.48 into its slot and lasts less than 1.22, so it ends within 1.7
  // slots. Earlier slots than these can't still be lit.
  const pulses = [latest - 2, latest - 1, latest].map((slot) => {
    const seed = 17.17 * index + 29.41 * slot;
    const age = timeline - (slot + 0.48 * seededNoise(seed + 4.73));
    const duration = 0.72 + 0.5 * seededNoise(seed + 9.11);
    // Only about 28% of the slots get a drop, since the noise must reach 0.72.
    const falls = seededNoise(seed) >= 0.72 && age >= 0 && age <= duration;
    return falls ? smootherStep(1 - age / duration) : 0;
  });
  return Math.max(...pulses);
}

/**
 * The hue is in turns, not degrees, and may be negative. Hue 0 gives red 251 with green and blue
 * at 35.
 */
function hslToRgb(hue: number, saturation = 0.96, lightness = 0.56): Rgb {
  const reach = saturation * Math.min(lightness, 1 - lightness);
  const channel = (offset: number) => {
    const place = (offset + 12 * fract(hue)) % 12;
    return Math.round(255 * (lightness - reach * clamp(Math.min(place - 3, 9 - place), -1, 1)));
  };
  return { r: channel(0), g: channel(8), b: channel(4) };
}

/** Converts a color to bytes, from bytes or fractions. */
function toBytes({ r, g, b }: Rgb): Rgb {
  // The largest channel decides the scale: 1, 0.5, 0 is read as fractions and becomes 255, 128, 0.
  const factor = Math.max(r, g, b) <= 1 ? 255 : 1;
  const byte = (channel: number) => Math.round(clamp(factor * channel, 0, 255));
  return { r: byte(r), g: byte(g), b: byte(b) };
}
