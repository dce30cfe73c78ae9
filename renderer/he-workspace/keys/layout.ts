import type { StudioState } from "../../core/state";
import { parseDec } from "../../devices/he-keyboard/numbers";
import type { LayoutKey, LayoutRecord, RawLayout, RawLayoutKey } from "../../registry/key-records";

/** Space to the right of the last key and below it. */
const MARGIN = 15;

/** Returns a model's layout file in the form that the page draws. */
export function normalizeLayout(raw: RawLayout, modelKey: string): LayoutRecord {
  const keys = raw.keys.map(layoutKey);
  return {
    name: modelKey,
    type: raw.type || "us",
    product: modelKey,
    width: Math.max(...keys.map((key) => key.x + key.width)) + MARGIN,
    height: Math.max(...keys.map((key) => key.y + key.height)) + MARGIN,
    keys,
  };
}

function layoutKey(key: RawLayoutKey): LayoutKey {
  return {
    ...key,
    index: parseDec(key.index),
    name: key.name || (key.code === "RotaryKnob" ? "Knob" : ""),
    x: Number.parseFloat(key.x),
    y: Number.parseFloat(key.y),
    width: Number.parseFloat(key.width),
    height: Number.parseFloat(key.height),
  };
}

export function layoutKeyByIndex(state: Pick<StudioState, "layout">, index: number): LayoutKey | null {
  return state.layout?.keys.find((key) => key.index === index) ?? null;
}

/** Number of keys that fit a line of the log. */
const NAMED = 6;

export function keyNames(state: Pick<StudioState, "layout">, indexes: readonly number[]): string {
  const names = indexes.map((index) => {
    const key = layoutKeyByIndex(state, index);
    return key?.name || key?.code || `#${index}`;
  });
  const others = names.length - NAMED;
  return others > 0 ? `${names.slice(0, NAMED).join(", ")} and ${others} more` : names.join(", ");
}
