import type { TriggerSettings } from "../../core/state/he-settings";
import { finiteNumber, isObject } from "../../devices/he-keyboard/numbers";
import { recordsIn } from "../../devices/he-keyboard/sdk-types";
import { triggerRawFromMm } from "../../devices/he-keyboard/trigger-units";

export const TRIGGER_MODE_NORMAL = 0;
/** Rapid Trigger with the keyboard's own distance. */
export const TRIGGER_MODE_RAPID_SINGLE = 12;
/** Rapid Trigger with a distance that the user sets. */
export const TRIGGER_MODE_RAPID_DUAL = 13;

const LABELS: Readonly<Record<number, string>> = {
  [TRIGGER_MODE_NORMAL]: "Normal",
  [TRIGGER_MODE_RAPID_SINGLE]: "Single RT",
  [TRIGGER_MODE_RAPID_DUAL]: "Dual RT",
};
const DEFAULT_TRIGGER_TRAVEL_MM = 1.5;
const DEFAULT_TRIGGER_INTERVAL_MM = 0.5;

export function isSupportedTriggerMode(mode: number): boolean {
  return Object.hasOwn(LABELS, mode);
}

export function triggerModeLabel(mode: number): string {
  return LABELS[mode] ?? "Dual RT";
}

export function defaultTriggerSettings(unitMm: number): TriggerSettings {
  const distance = triggerRawFromMm(DEFAULT_TRIGGER_INTERVAL_MM, unitMm);
  return {
    mode: TRIGGER_MODE_RAPID_DUAL,
    travel: triggerRawFromMm(DEFAULT_TRIGGER_TRAVEL_MM, unitMm),
    interval1: distance,
    interval2: distance,
  };
}

/** Returns settings from a keyboard or a profile, with defaults for invalid values. Null if there are none. */
export function normalizeTriggerSettings(trigger: unknown, unitMm: number): TriggerSettings | null {
  if (!isObject(trigger)) return null;
  const defaults = defaultTriggerSettings(unitMm);
  const { interval, interval1, interval2 } = trigger;
  const first = steps(interval1 ?? interval ?? interval2, 0) ?? defaults.interval1;
  return {
    mode: finiteNumber(trigger.mode) || TRIGGER_MODE_NORMAL,
    travel: steps(trigger.travel, 1) ?? defaults.travel,
    interval1: first,
    interval2: steps(interval2 ?? interval ?? interval1, 0) ?? first,
  };
}

/** Returns the settings in a read, by layout index. */
export function triggersFrom(answer: unknown, unitMm: number): Map<number, TriggerSettings> {
  const triggers = new Map<number, TriggerSettings>();
  for (const { index, ...trigger } of recordsIn(answer)) {
    const settings = normalizeTriggerSettings(trigger, unitMm);
    if (settings) triggers.set(Number(index), settings);
  }
  return triggers;
}

function steps(value: unknown, least: number): number | null {
  const whole = Math.round(finiteNumber(value));
  return whole >= least ? whole : null;
}

/**
 * Returns what the editor shows and writes for a key: the default if nothing is stored, and Dual RT instead of unknown
 * modes.
 */
export function triggerEditorSettings(trigger: unknown, unitMm: number): TriggerSettings {
  const settings = normalizeTriggerSettings(trigger, unitMm) ?? defaultTriggerSettings(unitMm);
  return isSupportedTriggerMode(settings.mode) ? settings : { ...settings, mode: TRIGGER_MODE_RAPID_DUAL };
}

/** Returns a key's Rapid Trigger settings if they differ from the default, otherwise null. */
export function customizedTriggerSettings(trigger: unknown, unitMm: number): TriggerSettings | null {
  const settings = normalizeTriggerSettings(trigger, unitMm);
  if (!settings || settings.mode === TRIGGER_MODE_NORMAL || !isSupportedTriggerMode(settings.mode))
    return null;
  const defaults = defaultTriggerSettings(unitMm);
  const isDefault = TRIGGER_FIELDS.every((field) => settings[field] === defaults[field]);
  return isDefault ? null : settings;
}

/** Compares settings without the second distance, which keyboards change on their own. */
export function sameTriggerSettings(
  one: TriggerSettings | undefined,
  other: TriggerSettings | undefined,
): boolean {
  return (
    one !== undefined && other !== undefined && TRIGGER_FIELDS.every((field) => one[field] === other[field])
  );
}

/** Fields of the editor. The second distance always follows the first. */
export const TRIGGER_FIELDS = ["mode", "travel", "interval1"] as const;
export type TriggerField = (typeof TRIGGER_FIELDS)[number];
