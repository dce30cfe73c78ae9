/*
 * Turns the effect list reported by a keyboard, whose items come in several shapes, into uniform
 * pairs of mode and label. If no item has a usable number, the built-in effects take its place.
 */
import { HE_LIGHT_EFFECTS, heLightEffect } from "../../devices/he-keyboard/light-effects";
import type { LightingList } from "../../devices/he-keyboard/sdk-types";

export interface LightEffect {
  readonly mode: number;
  readonly label: string;
}

/** Returns the keyboard's own effects in its order, followed by those in `always` that are missing. */
export function offeredEffects(list: LightingList | null, always: readonly number[]): LightEffect[] {
  const reported = (list?.lightList ?? []).map(reportedEffect).filter(({ mode }) => Number.isFinite(mode));
  const effects = reported.length > 0 ? reported : HE_LIGHT_EFFECTS.map(({ mode }) => effect(mode));
  const missing = [...new Set(always)].filter((wanted) => !effects.some(({ mode }) => mode === wanted));
  return [...effects, ...missing.map((mode) => effect(mode))];
}

function reportedEffect(item: NonNullable<LightingList["lightList"]>[number]): LightEffect {
  if (typeof item !== "object") return effect(Number(item));
  // An item without any of the three numbers becomes NaN, which `offeredEffects` filters out.
  return effect(Number(item.mode ?? item.value ?? item.id), item.name ?? item.title);
}

/**
 * A mode without a reported or known name is labeled by its number: 13 becomes "Mode 13".
 */
function effect(mode: number, name = heLightEffect(mode)?.label): LightEffect {
  return { mode, label: name ?? `Mode ${mode}` };
}
