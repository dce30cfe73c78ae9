/*
 * Turns loosely typed settings into complete lighting states, and compares such states so that
 * callers can skip work when nothing has changed. The merge functions leave the current state
 * untouched and return a new object, or the current one itself if there are no settings.
 */
import { Color } from "three";
import { colorFromValue } from "./colors";
import type { AccentLightingState, LightingState } from "./viewer-state";

const BLACK = new Color(0, 0, 0);

type Changes<State> = { readonly [Field in keyof State]?: unknown };

/**
 * Returns the lighting with the changes. Missing values stay as they are, except those that only some keyboards have:
 * highest steps and live colors.
 */
export function mergedLighting(current: LightingState, lighting: object | null): LightingState {
  if (!lighting) return current;
  const changes: Changes<LightingState> = lighting;
  return {
    power: numberOf(changes.power, current.power),
    mode: numberOf(changes.mode, current.mode),
    brightness: numberOf(changes.brightness, current.brightness),
    speed: numberOf(changes.speed, current.speed),
    direction: numberOf(changes.direction, current.direction),
    fullColor: numberOf(changes.fullColor, current.fullColor),
    liveColors: changes.liveColors === true,
    brightnessMax: numberOf(changes.brightnessMax),
    speedMax: numberOf(changes.speedMax),
    foregroundColor: colorFromValue(changes.foregroundColor, current.foregroundColor),
    backgroundColor: colorFromValue(changes.backgroundColor, current.backgroundColor),
  };
}

/**
 * Unlike in `mergedLighting`, missing highest steps keep their current values. The light counts as
 * enabled unless the settings say exactly `false`, even if it was off before.
 */
export function mergedAccent(current: AccentLightingState, accent: object | null): AccentLightingState {
  if (!accent) return current;
  const changes: Changes<AccentLightingState> = accent;
  return {
    enabled: changes.enabled !== false,
    mode: numberOf(changes.mode, current.mode),
    brightness: numberOf(changes.brightness, current.brightness),
    speed: numberOf(changes.speed, current.speed),
    colorMode: numberOf(changes.colorMode, current.colorMode),
    brightnessMax: numberOf(changes.brightnessMax, current.brightnessMax),
    speedMax: numberOf(changes.speedMax, current.speedMax),
    color: colorFromValue(changes.color, current.color),
  };
}

/**
 * If an index occurs twice, its last color wins.
 */
export function mergedKeyColors(colors: Iterable<readonly [number, unknown]>): Map<number, Color> {
  return new Map([...colors].map(([index, color]) => [Number(index), colorFromValue(color, BLACK)]));
}

/**
 * Only null and undefined lead to `otherwise`. Text such as "2" becomes 2, but a value that isn't
 * a number becomes 0, not the current value.
 */
function numberOf(value: unknown, otherwise = 0): number {
  return Number(value ?? otherwise) || 0;
}

export function sameLighting<State extends LightingState | AccentLightingState>(
  one: State,
  other: State,
): boolean {
  const fields = Object.keys(one) as (keyof State)[];
  return fields.every((field) => isSame(one[field], other[field]));
}

/**
 * With equal sizes, finding each entry of one map in the other is enough, and the order of the
 * keys doesn't matter.
 */
export function sameKeyColors(one: ReadonlyMap<number, Color>, other: ReadonlyMap<number, Color>): boolean {
  return one.size === other.size && [...one].every(([index, color]) => isSame(color, other.get(index)));
}

/**
 * Colors are compared by their channels, since equal settings can arrive as separate `Color`
 * objects.
 */
function isSame(one: unknown, other: unknown): boolean {
  return one instanceof Color && other instanceof Color ? one.equals(other) : one === other;
}
