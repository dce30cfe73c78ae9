/** An effect of a keyboard's firmware, and the controls that apply to it. */
export interface LightingEffect {
  readonly label: string;
  /** The firmware's number for the effect. */
  readonly mode: number;
  readonly brightness: boolean;
  readonly speed: boolean;
  /** True if the effect uses the chosen color. */
  readonly color: boolean;
  readonly fixedRainbow?: boolean;
  /** True for the effect that the Rainbow switch selects. */
  readonly rainbowToggle?: boolean;
  /** True if the effect shows either a rainbow or the chosen color. */
  readonly mix?: boolean;
  readonly perKey?: boolean;
  readonly directionAxis?: "horizontal" | "vertical";
  readonly tone?: string;
}

/** B for brightness, S for speed, C for color. */
type Controls = "" | "B" | "BS" | "BC" | "BSC";
export type EffectFacts = Omit<LightingEffect, "mode" | "label" | "brightness" | "speed" | "color">;
type Row = readonly [mode: number, label: string, controls: Controls, facts?: EffectFacts];

export const FIXED_RAINBOW: EffectFacts = Object.freeze({ fixedRainbow: true });
export const PER_KEY: EffectFacts = Object.freeze({ perKey: true });

export function effectTable(rows: readonly Row[]): readonly LightingEffect[] {
  return Object.freeze(
    rows.map(([mode, label, controls, facts]) =>
      Object.freeze({
        label,
        mode,
        brightness: controls.includes("B"),
        speed: controls.includes("S"),
        color: controls.includes("C"),
        ...facts,
      }),
    ),
  );
}

/**
 * Returns the effect with that number. Otherwise returns the table's second one, which is the first that is
 * lit.
 */
export function effectOf(table: readonly LightingEffect[], mode: unknown): LightingEffect {
  const effect = table.find((row) => row.mode === Number(mode)) ?? table[1];
  if (!effect) throw new Error("The table has no lit effect.");
  return effect;
}
