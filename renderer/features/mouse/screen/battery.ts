/*
 * Turns the mouse's battery reading into the text, screen reader name, fill and marks to display,
 * with the cable taking precedence over any level.
 */
import { clampWhole } from "../../../devices/hid/bytes";
import type { MouseSettings } from "../../../devices/mouse/mouse-settings";

const LOW_PERCENT = 20;

export interface BatteryView {
  readonly text: string;
  /** A description for screen readers. */
  readonly name: string;
  /** 0 to 1. */
  readonly fill: number;
  readonly isLow: boolean;
  readonly isCharging: boolean;
  readonly isWired: boolean;
}

/** Returns the battery's display. On the cable, the charge doesn't matter. */
export function batteryView({ battery, identity }: Pick<MouseSettings, "battery" | "identity">): BatteryView {
  if (identity.wired) {
    const name = "Mouse connected over USB";
    return { text: "USB", name, fill: 1, isLow: false, isCharging: false, isWired: true };
  }
  // Rounded before the low check, so that the mark agrees with the number shown: 20.6 becomes 21
  // and isn't low, 20.4 becomes 20 and is. An unknown level stays null, so it's never marked as
  // low.
  const level = battery.level === null ? null : clampWhole(Math.round(battery.level), 0, 100);
  const isCharging = Boolean(battery.charging);
  const name = level === null ? "Mouse battery unavailable" : `Mouse battery ${level} percent`;
  return {
    text: level === null ? "—" : `${level}%`,
    name: isCharging ? `${name}, charging` : name,
    fill: (level ?? 0) / 100,
    isLow: level !== null && level <= LOW_PERCENT,
    isCharging,
    isWired: false,
  };
}
