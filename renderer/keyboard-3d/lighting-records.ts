import { Color } from "three";
import { colorFromValue } from "./colors";
import type { AccentLightingState, LightingState } from "./viewer-state";

const BLACK = new Color(0, 0, 0);

type Told<State> = { readonly [Field in keyof State]?: unknown };

/**
 * Returns the lighting with the changes. Missing values stay as they are, except those that only some keyboards have:
 * highest steps and live colors.
 */
export function mergedLighting(current: LightingState, lighting: object | null): LightingState {
  if (!lighting) return current;
  const told: Told<LightingState> = lighting;
  return {
    power: numberOf(told.power, current.power),
    mode: numberOf(told.mode, current.mode),
    brightness: numberOf(told.brightness, current.brightness),
    speed: numberOf(told.speed, current.speed),
    direction: numberOf(told.direction, current.direction),
    fullColor: numberOf(told.fullColor, current.fullColor),
    liveColors: told.liveColors === true,
    brightnessMax: numberOf(told.brightnessMax),
    speedMax: numberOf(told.speedMax),
    foregroundColor: colorFromValue(told.foregroundColor, current.foregroundColor),
    backgroundColor: colorFromValue(told.backgroundColor, current.backgroundColor),
  };
}

export function mergedAccent(current: AccentLightingState, accent: object | null): AccentLightingState {
  if (!accent) return current;
  const told: Told<AccentLightingState> = accent;
  return {
    enabled: told.enabled !== false,
    mode: numberOf(told.mode, current.mode),
    brightness: numberOf(told.brightness, current.brightness),
    speed: numberOf(told.speed, current.speed),
    colorMode: numberOf(told.colorMode, current.colorMode),
    brightnessMax: numberOf(told.brightnessMax, current.brightnessMax),
    speedMax: numberOf(told.speedMax, current.speedMax),
    color: colorFromValue(told.color, current.color),
  };
}

export function mergedKeyColors(colors: Iterable<readonly [number, unknown]>): Map<number, Color> {
  return new Map([...colors].map(([index, color]) => [Number(index), colorFromValue(color, BLACK)]));
}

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

export function sameKeyColors(one: ReadonlyMap<number, Color>, other: ReadonlyMap<number, Color>): boolean {
  return one.size === other.size && [...one].every(([index, color]) => isSame(color, other.get(index)));
}

function isSame(one: unknown, other: unknown): boolean {
  return one instanceof Color && other instanceof Color ? one.equals(other) : one === other;
}
