import type { LightingList } from "../../devices/he-keyboard/sdk-types";

/** Shows the keys' own colours. Keyboards leave it out of the list of their effects. */
export const CUSTOM_LIGHT_MODE = 10;

/** As they are offered for a keyboard that names none itself. */
const LIGHT_MODES: readonly (readonly [label: string, mode: number])[] = [
  ["Static", 0],
  ["Breath", 1],
  ["Wave", 2],
  ["Neon", 3],
  ["Radar", 4],
  ["Single", 6],
  ["Marquee", 5],
  ["Laser", 7],
  ["Ripple", 8],
  ["Stars", 9],
  ["Custom", CUSTOM_LIGHT_MODE],
  ["Cross", 11],
  ["Speed", 12],
  ["Auto Ripple", 14],
  ["Fireworks", 16],
  ["Music", 100],
];

const LIGHT_MODE_NAMES = new Map(LIGHT_MODES.map(([label, mode]) => [mode, label]));

export interface LightEffect {
  readonly mode: number;
  readonly label: string;
}

/** The keyboard's own effects in its order, and behind them those of `always` that it leaves out. */
export function offeredEffects(list: LightingList | null, always: readonly number[]): LightEffect[] {
  const reported = (list?.lightList ?? []).map(reportedEffect).filter(({ mode }) => Number.isFinite(mode));
  const effects = reported.length > 0 ? reported : LIGHT_MODES.map(([, mode]) => effect(mode));
  const missing = [...new Set(always)].filter((wanted) => !effects.some(({ mode }) => mode === wanted));
  return [...effects, ...missing.map((mode) => effect(mode))];
}

function reportedEffect(item: NonNullable<LightingList["lightList"]>[number]): LightEffect {
  if (typeof item !== "object") return effect(Number(item));
  return effect(Number(item.mode ?? item.value ?? item.id), item.name ?? item.title);
}

function effect(mode: number, name = LIGHT_MODE_NAMES.get(mode)): LightEffect {
  return { mode, label: name ?? `Mode ${mode}` };
}
