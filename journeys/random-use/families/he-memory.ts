import type { ProfileData } from "../../../renderer/core/state/profiles";
import type { Hands } from "../page/hands";
import { numberOf } from "./keys";

/** What steps with a Hall-effect keyboard have in common. */

/** Keys that steps use. */
export const LETTERS = ["Q", "W", "F", "S"] as const;
export const CANVAS = ".keyboard-canvas";
/** Types of actions. */
export const MACRO = 16;
const COMBO = 19;
export const ADVANCED_KEY = 23;
export const CONTROLS = [24, 25];
/** Types that lie over the profile's key map. */
export const NOT_IN_PROFILES: readonly number[] = [MACRO, COMBO, ADVANCED_KEY, ...CONTROLS];
/** The effect that shows the keys' own colors. */
export const CUSTOM = 10;

interface KeyMemory {
  base: number[];
  fn: number[];
  trigger: { actuation: number; mode: number; distances: number[] };
  deadband: { top: number; bottom: number };
  colors: number[][];
}
export interface Memory {
  keys: Record<string, KeyMemory>;
  lighting: {
    on: boolean;
    effect: number;
    layer: number;
    brightness: number;
    speed: number;
    direction: number;
    foreground: number[];
    background: number[];
  };
  socd: { on: boolean; rules: ({ mode: number; keys: number[] } | null)[] };
  macros: ({ steps: { action: number[] }[] } | null)[];
  advancedKeys: ({ type: string; keys: { action: number[] }[] } | null)[];
  pollRate: number;
  usbMode: string;
}

/** Returns a key's entry in a list of a profile. */
export function entryOf({ layout }: ProfileData, list: unknown, letter: string): unknown {
  const number = numberOf(layout, letter);
  return (list as [number, unknown][] | undefined)?.find(([each]) => each === number)?.[1];
}

/** Returns the selector of a key on screen. */
export type Cap = (letter: string) => string;

/** Selects one key and no other. */
export function select(hands: Hands, cap: Cap, letter: string): void {
  const selected = () => hands.seen(`${CANVAS} .keycap[aria-pressed="true"]`);
  const isOnlyOne = () => selected().length === 1 && selected()[0]?.matches(cap(letter));
  if (isOnlyOne()) return;
  deselect(hands);
  hands.tap(cap(letter));
}

export function deselect(hands: Hands): void {
  const [way] = hands.seen(
    "#clearSelectionButton:enabled, #triggerDeselectButton:enabled, [data-remap-action=deselect]:enabled",
  );
  if (hands.seen(`${CANVAS} .keycap[aria-pressed="true"]`).length > 0) way?.click();
}

/** Ways to trigger a key, with their numbers. */
export const MODES = { Normal: 0, "Single RT": 12, "Dual RT": 13 } as const;
/** Depth in millimeters that the page doesn't show. */
export const DEFAULT_DEPTH = 1.5;
