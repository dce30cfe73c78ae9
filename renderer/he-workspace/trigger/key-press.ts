import type { TriggerSettings } from "../../studio/core/state/he-settings";
import { TRIGGER_MODE_RAPID_DUAL } from "./settings";

/** Where a key is against its set points. */
export type KeyState = "active" | "armed" | "released";

/** What a key remembers from one depth to the next. */
export interface KeyPress {
  /** At rest, a key waits for its actuation point. */
  readonly phase: "rest" | "pressed" | "let-go";
  /** The deepest point since it was pressed, or the highest one since it was let go */
  readonly turn: number;
}

const AT_REST: KeyPress = { phase: "rest", turn: 0 };

/** Only Dual RT has a distance. */
function distanceOf({ mode, interval1 }: TriggerSettings): number {
  return mode === TRIGGER_MODE_RAPID_DUAL ? interval1 : 0;
}

/**
 * Follows a key to its next depth. With a distance, it is let go once it was raised by that much from its deepest point,
 * and pressed again once it was lowered by that much from its highest; above the line it starts anew.
 */
export function keyPressAfter(
  { phase, turn }: KeyPress = AT_REST,
  depth: number,
  settings: TriggerSettings,
): KeyPress {
  const distance = distanceOf(settings);
  const pressed: KeyPress = { phase: "pressed", turn: Math.max(turn, depth) };
  if (phase === "rest" || distance === 0 || depth < settings.travel - distance) {
    return depth >= settings.travel ? { phase: "pressed", turn: depth } : AT_REST;
  }
  if (phase === "pressed")
    return depth <= pressed.turn - distance ? { phase: "let-go", turn: depth } : pressed;
  const highest = Math.min(turn, depth);
  return depth >= highest + distance ? { phase: "pressed", turn: depth } : { phase, turn: highest };
}

export function keyStateAt(press: KeyPress = AT_REST, depth: number, settings: TriggerSettings): KeyState {
  if (depth === 0) return "released";
  if (press.phase === "pressed") return "active";
  const distance = distanceOf(settings);
  return distance > 0 && depth >= settings.travel - distance ? "armed" : "released";
}
