/*
 * Turns a lighting preview into the light of one part at one moment. effectOf does the work that
 * doesn't depend on time: it parses the colors, limits the numbers and picks a cycle length.
 * sample then needs only the part's place and the seconds, and changes tells whether its result
 * varies with time. Computed hues share a single Color object.
 */
import { Color, LinearSRGBColorSpace, MathUtils } from "three";
import type { MouseLightingPreview } from "../../devices/mouse/viewer-config";

/** An effect, prepared for sampling each lit part. */
export interface Effect {
  readonly name: MouseLightingPreview["effect"];
  readonly colors: readonly Color[];
  /** In seconds. */
  readonly cycle: number;
  readonly brightness: number;
  readonly reverse: boolean;
}

/** The place of a lit part. */
export interface LitPlace {
  /** From 0 at the mouse's front to 1 at its back. */
  readonly phase: number;
  readonly index: number;
}

/** The light of a part. `color` is valid until the next sample. */
export interface Sample {
  readonly color: Color;
  readonly intensity: number;
}

const CYCLE_SECONDS = [3.2, 2.4, 1.6, 1] as const;
const CHANGING: ReadonlySet<string> = new Set(["breathing", "flow", "wave", "spectrum", "flash"]);
const WHITE = new Color(0xffffff);
const BLACK = new Color(0x000000);
/**
 * Overwritten by each call of hue, so a caller must copy the color to keep it.
 */
const sampled = new Color();

export function effectOf(preview: MouseLightingPreview): Effect {
  const { effect: name, colors = [], speed, brightness = 1, reverse = false } = preview;
  // A missing speed or 0 becomes 2. A speed of 2.5 rounds to level 3, a cycle of 1.6 s, and 9 is
  // limited to level 4, a cycle of 1 s.
  const level = MathUtils.clamp(Math.round(speed || 2), 1, CYCLE_SECONDS.length);
  return {
    name,
    colors: colors.filter(Boolean).map((color) => new Color(color)),
    cycle: CYCLE_SECONDS[level - 1] ?? CYCLE_SECONDS[1],
    brightness: MathUtils.clamp(brightness, 0, 1),
    reverse,
  };
}

export function changes({ name, colors }: Effect): boolean {
  return CHANGING.has(name) && (name !== "flash" || colors.length > 1);
}

/** Returns the light of one part at a given time. */
export function sample(effect: Effect, { phase, index }: LitPlace, seconds: number): Sample {
  const { name, colors, cycle, brightness, reverse } = effect;
  const turns = seconds / cycle;
  // Without colors, the remainder is NaN, so the lookup finds nothing and gives white.
  const color = (place: number, count = colors.length) => colors[Math.floor(place) % count] ?? WHITE;
  switch (name) {
    case "static":
      return { color: color(0), intensity: brightness };
    case "breathing":
      // Lowest (0.06) at whole turns, which is also when the next color starts, so the switch
      // falls in the dimmest moment.
      return { color: color(turns), intensity: 0.06 + 0.94 * (0.5 - 0.5 * Math.cos(2 * Math.PI * turns)) };
    case "flow":
      return { color: hue(turns / 2 + (reverse ? -0.6 : 0.6) * phase), intensity: brightness };
    case "wave": {
      const wave = 0.5 + 0.5 * Math.sin(2 * Math.PI * (turns - phase));
      return { color: hue(0.35 * (turns - phase)), intensity: 0.45 + 0.55 * wave };
    }
    case "spectrum":
      return { color: hue(turns / 2), intensity: 1 };
    case "mixed":
      return { color: color(index), intensity: 1 };
    case "flash":
      // Each color lasts half a cycle, and those after the second are ignored.
      return { color: color(2 * turns, Math.min(2, colors.length)), intensity: 1 };
    default:
      return { color: BLACK, intensity: 0 };
  }
}

function hue(turn: number): Color {
  return sampled.setHSL(turn - Math.floor(turn), 1, 0.5, LinearSRGBColorSpace);
}
