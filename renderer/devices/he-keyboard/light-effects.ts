/** Drawn around keys that were pressed */
export type PressLook = "marquee" | "single" | "laser" | "ripple" | "cross" | "fireworks";
/** How the 3D keyboard draws an effect */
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
  /** The keyboard's number for it */
  readonly mode: number;
  readonly label: string;
  readonly look: LightLook;
  /** When the light changes by itself */
  readonly moves: "never" | "always" | "after-press" | "while-typing";
  /** Only the board with measured effects draws it; others stay plain. */
  readonly onlyMeasured?: true;
}

/** Shows the keys' own colours. Keyboards leave it out of the list of their effects. */
export const CUSTOM_LIGHT_MODE = 10;

/** All that the studio knows of the Hall-effect keyboards' light effects, in the order in which they are offered. */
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

/** Undefined for an effect that the studio doesn't know. */
export function heLightEffect(mode: number): HeLightEffect | undefined {
  return BY_MODE.get(mode);
}
