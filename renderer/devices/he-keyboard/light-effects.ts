/** Effects around keys that were pressed */
export type PressLook = "marquee" | "single" | "laser" | "ripple" | "cross" | "fireworks";
/** The way in which the 3D keyboard draws an effect */
export type LightLook =
  | PressLook
  | "static"
  | "breath"
  | "wave"
  | "neon"
  | "radar"
  | "stars"
  | "key-colors"
  | "typing-speed"
  | "plain";

export interface HeLightEffect {
  /** The keyboard's number for the effect */
  readonly mode: number;
  readonly label: string;
  readonly look: LightLook;
  /** When the light changes without a new setting */
  readonly moves: "never" | "always" | "after-press" | "while-typing";
  /** True if only the board with measured effects can draw it. Others show a plain color. */
  readonly onlyMeasured?: true;
}

/** Shows the keys' own colors. Keyboards don't include it in their list of effects. */
export const CUSTOM_LIGHT_MODE = 10;

/** Light effects of the Hall-effect keyboards, in the order in which they are offered. */
export const HE_LIGHT_EFFECTS: readonly HeLightEffect[] = [
  { mode: 0, label: "Static", look: "static", moves: "never" },
  { mode: 1, label: "Breath", look: "breath", moves: "always" },
  { mode: 2, label: "Wave", look: "wave", moves: "always" },
  { mode: 3, label: "Neon", look: "neon", moves: "always" },
  { mode: 4, label: "Radar", look: "radar", moves: "always" },
  { mode: 6, label: "Single", look: "single", moves: "after-press", onlyMeasured: true },
  { mode: 5, label: "Marquee", look: "marquee", moves: "after-press" },
  { mode: 7, label: "Laser", look: "laser", moves: "after-press" },
  { mode: 8, label: "Ripple", look: "ripple", moves: "after-press" },
  { mode: 9, label: "Stars", look: "stars", moves: "always" },
  { mode: CUSTOM_LIGHT_MODE, label: "Custom", look: "key-colors", moves: "never" },
  { mode: 11, label: "Cross", look: "cross", moves: "after-press" },
  { mode: 12, label: "Speed", look: "typing-speed", moves: "while-typing" },
  { mode: 14, label: "Auto Ripple", look: "ripple", moves: "always" },
  { mode: 16, label: "Fireworks", look: "fireworks", moves: "after-press" },
  { mode: 100, label: "Music", look: "plain", moves: "always" },
];

const BY_MODE = new Map(HE_LIGHT_EFFECTS.map((effect) => [effect.mode, effect]));

/** Returns undefined for an unknown effect. */
export function heLightEffect(mode: number): HeLightEffect | undefined {
  return BY_MODE.get(mode);
}
