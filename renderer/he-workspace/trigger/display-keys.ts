import type { LayoutKey } from "../../registry/key-records";

/** Keys that players watch most, in this order. */
const TRIGGER_WATCH_CODES = [
  "KeyW",
  "KeyA",
  "KeyS",
  "KeyD",
  "Space",
  "ShiftLeft",
  "ControlLeft",
  "KeyQ",
  "KeyE",
  "KeyR",
  "KeyF",
  "ArrowUp",
  "ArrowLeft",
  "ArrowDown",
  "ArrowRight",
  "Enter",
];
const MOST_KEYS = 16;

/**
 * Returns the keys to show: the selected ones, or else pressed keys by depth, then those that players watch, then the
 * rest.
 */
export function triggerDisplayKeys(
  keys: readonly LayoutKey[],
  selected: readonly LayoutKey[],
  depthOf: (index: number) => number,
): LayoutKey[] {
  if (selected.length > 0) return selected.slice(0, MOST_KEYS);
  const down = keys
    .filter(({ index }) => depthOf(index) > 0)
    .sort((one, other) => depthOf(other.index) - depthOf(one.index));
  const watched = TRIGGER_WATCH_CODES.flatMap((code) => keys.find((key) => key.code === code) ?? []);
  return [...new Set([...down, ...watched, ...keys])].slice(0, MOST_KEYS);
}
