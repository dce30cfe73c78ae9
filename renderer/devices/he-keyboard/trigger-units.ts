/** Travel step of early boards in millimeters, used for boards that don't report one. */
export const LEGACY_TRIGGER_UNIT_MM = 0.1;
const MIN_UNIT_MM = 0.001;
const UNIT_EPSILON = 1e-9;
/** Steps to try when the step that a board reports is impossible. */
const KNOWN_UNITS_MM = [0.1, 0.01, 0.001] as const;
/** Shortest and longest possible travel of a switch. */
const MIN_FULL_TRAVEL_MM = 1;
const MAX_FULL_TRAVEL_MM = 8;

/** Returns the step in millimeters if it is plausible, otherwise null. */
export function validTriggerUnitMm(value: unknown): number | null {
  const unit = Number(value);
  return unit >= MIN_UNIT_MM - UNIT_EPSILON && unit <= LEGACY_TRIGGER_UNIT_MM + UNIT_EPSILON ? unit : null;
}

/**
 * Returns the step that a board reports, corrected by its full travel, because some firmware always reports a
 * tenth of a millimeter. Returns null if it reports none.
 */
export function triggerUnitMmFromConfig(
  config: { minUnit?: number; triggerUnit?: number; maxTriggerTravel?: number } | null | undefined,
): number | null {
  const { minUnit, triggerUnit = Number.NaN, maxTriggerTravel = 0 } = config ?? {};
  const reported =
    validTriggerUnitMm(minUnit) ?? validTriggerUnitMm((triggerUnit === 0 ? 10 : triggerUnit) / 100);
  const isPlausible = (unit: number) => {
    const travel = maxTriggerTravel * unit;
    return travel >= MIN_FULL_TRAVEL_MM - UNIT_EPSILON && travel <= MAX_FULL_TRAVEL_MM + UNIT_EPSILON;
  };
  if (reported === null || !(maxTriggerTravel > 0) || isPlausible(reported)) return reported;
  return KNOWN_UNITS_MM.find(isPlausible) ?? reported;
}

/** Returns the number of decimals that show one whole step: 1 for 0.1 mm, 2 for 0.01 mm, 3 for 0.001 mm. */
export function triggerUnitDecimals(unitMm: number = LEGACY_TRIGGER_UNIT_MM): number {
  const decimals = Math.ceil(-Math.log10(usableUnit(unitMm)) - UNIT_EPSILON);
  return Math.min(3, Math.max(1, decimals));
}

export function triggerMmFromRaw(raw: number, unitMm: number = LEGACY_TRIGGER_UNIT_MM): number {
  if (!Number.isFinite(raw)) return 0;
  return Number((raw * usableUnit(unitMm)).toFixed(triggerUnitDecimals(unitMm)));
}

/** Returns the nearest whole step. */
export function triggerRawFromMm(millimeters: number, unitMm: number = LEGACY_TRIGGER_UNIT_MM): number {
  return Number.isFinite(millimeters) ? Math.round(millimeters / usableUnit(unitMm) + UNIT_EPSILON) : 0;
}

export function formatTriggerMm(raw: number, unitMm: number = LEGACY_TRIGGER_UNIT_MM): string {
  return triggerMmFromRaw(raw, unitMm).toFixed(triggerUnitDecimals(unitMm));
}

function usableUnit(unitMm: number): number {
  return validTriggerUnitMm(unitMm) ?? LEGACY_TRIGGER_UNIT_MM;
}
