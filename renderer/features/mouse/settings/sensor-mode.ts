import type { MouseSettings } from "../../../devices/mouse/mouse-settings";

const HIGH_PERFORMANCE = 1;
const CORDED = 256;

/** Returns the choice of sensor modes. The cable and the faster polling rates only allow one. */
export function sensorModeView({
  identity,
  reportRate,
  sensor,
}: Pick<MouseSettings, "identity" | "reportRate" | "sensor">): { mode: number; isForced: boolean } {
  const isForced = identity.wired || sensor.fps20k || reportRate >= 2000;
  if (identity.wired || reportRate === 8000) return { mode: CORDED, isForced };
  return { mode: reportRate >= 2000 && sensor.id === "3955" ? HIGH_PERFORMANCE : sensor.mode, isForced };
}
