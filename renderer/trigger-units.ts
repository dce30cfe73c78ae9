/** The travel step of early boards, in millimetres; the fallback wherever a board names none. */
export const LEGACY_TRIGGER_UNIT_MM = 0.1;
export const MIN_UNIT_MM = 0.001;
export const UNIT_EPSILON = 1e-9;

/** The step in millimetres when it is a plausible one, else null. */
export function validTriggerUnitMm(value: unknown): number | null {
  const unit = Number(value);
  return unit >= MIN_UNIT_MM - UNIT_EPSILON && unit <= LEGACY_TRIGGER_UNIT_MM + UNIT_EPSILON ? unit : null;
}

/** How many decimals show one whole step: 1 for 0.1 mm, 2 for 0.01 mm, 3 for 0.001 mm. */
export function triggerUnitDecimals(unitMm: number = LEGACY_TRIGGER_UNIT_MM): number {
  const decimals = Math.ceil(-Math.log10(usableUnit(unitMm)) - UNIT_EPSILON);
  return Math.min(3, Math.max(1, decimals));
}

export function triggerMmFromRaw(raw: number, unitMm: number = LEGACY_TRIGGER_UNIT_MM): number {
  if (!Number.isFinite(raw)) return 0;
  return Number((raw * usableUnit(unitMm)).toFixed(triggerUnitDecimals(unitMm)));
}

export function formatTriggerMm(raw: number, unitMm: number = LEGACY_TRIGGER_UNIT_MM): string {
  return triggerMmFromRaw(raw, unitMm).toFixed(triggerUnitDecimals(unitMm));
}

function usableUnit(unitMm: number): number {
  return validTriggerUnitMm(unitMm) ?? LEGACY_TRIGGER_UNIT_MM;
}
