import type { TriggerSettings } from "../../core/state/he-settings";
import { TRIGGER_MODE_RAPID_DUAL } from "./settings";

/** The state of a key, as its set points define it. */
export type KeyState = "active" | "armed" | "released";

/** State of a key between two samples of its depth. */
export interface KeyPress {
  /** "rest" until the key passes its actuation point. After that, Rapid Trigger may release and press it again. */
  readonly phase: "rest" | "pressed" | "let-go";
  /** The deepest point since the key was pressed, or the highest since it was released. */
  readonly turn: number;
}

const AT_REST: KeyPress = { phase: "rest", turn: 0 };

/** Returns the distance that presses and releases a key again. Only Dual RT has one. */
function distanceOf({ mode, interval1 }: TriggerSettings): number {
  return mode === TRIGGER_MODE_RAPID_DUAL ? interval1 : 0;
}

/**
 * Returns a key's state at its next depth. If it has a distance, it is released when it rises by that much from its
 * deepest point, and pressed again when it sinks by that much from its highest. Above the release line it starts from
 * rest.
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
