/*
 * Brings the mouse to a desired profile by comparing it with a reading of the current one and
 * writing just the differences. The DPI table goes first, then the preferences, the polling rate
 * and the buttons. Macros are written while the button records are being collected, so they
 * precede the table that plays them. A second reading at the end gives the caller its result.
 */
import { clampWhole } from "../../hid/bytes";
import { colorBytes } from "../colors";
import type { MouseSettings, NamedShortcut, SelkaMacro } from "../mouse-settings";
import type { MouseSpec } from "../mouse-spec";
import { selkaMacroMatches } from "./macros";
import type { SelkaMouseSession } from "./session";
import { playedMacro } from "./settings-record";
import {
  encodeSelkaButtonRecord,
  encodeSelkaPolling,
  isSelkaRate,
  normalizeSelkaDpi,
  type SelkaDpiChanges,
  type SelkaPreferenceChanges,
  type SelkaStageChange,
} from "./tables";
import { SELKA_ACTIONS } from "./vocabulary";

const SENSOR_SWITCHES = ["motionSync", "angleSnapping", "rippleControl"] as const;

/** Returns the differences in the DPI and sensor table. The active stage is always switched on. */
function dpiChanges(current: MouseSettings, desired: MouseSettings, spec: MouseSpec): SelkaDpiChanges {
  const changes: SelkaDpiChanges = {};
  // A missing or fractional stage falls back to the one in use. With six stages, a desired 9
  // becomes 5.
  const active = Number.isInteger(desired.currentDpiStage)
    ? clampWhole(desired.currentDpiStage, 0, spec.dpiStages - 1)
    : current.currentDpiStage;
  if (active !== current.currentDpiStage) changes.currentStage = active;
  const stages: Record<number, SelkaStageChange> = {};
  for (const held of current.dpiStages) {
    const wanted = desired.dpiStages?.[held.index];
    // Rounding comes before the comparison: a desired 1620 becomes 1600, so it isn't a difference
    // if the stage already holds 1600.
    const dpi = wanted?.x === undefined ? held.x : normalizeSelkaDpi(wanted.x, spec);
    const color = colorBytes(wanted?.color) ? String(wanted?.color).trim().toLowerCase() : held.color;
    // encodeSelkaDpiTable throws if the active stage is off, so a desired `enabled: false` is
    // overruled for it.
    const enabled = held.index === active || (wanted?.enabled ?? Boolean(held.enabled));
    if (dpi !== held.x || color !== held.color || enabled !== held.enabled) {
      stages[held.index] = { dpi, color, enabled };
    }
  }
  if (Object.keys(stages).length > 0) changes.stages = stages;
  for (const name of SENSOR_SWITCHES) {
    // `undefined` leaves a switch alone, while `false` is a wish to turn it off.
    const wanted = desired.sensor?.[name];
    if (wanted !== undefined && Boolean(wanted) !== current.sensor[name]) changes[name] = Boolean(wanted);
  }
  return changes;
}

function preferenceChanges(current: MouseSettings, desired: MouseSettings): SelkaPreferenceChanges {
  const changes: SelkaPreferenceChanges = {};
  // Zero counts as missing, so it never becomes a debounce or sleep change.
  const differs = (wanted: number | undefined, held: number | undefined): wanted is number =>
    Boolean(wanted) && Number(wanted) !== held;
  const { buttons, power } = desired;
  if (differs(buttons?.debouncePress, current.buttons.debouncePress)) {
    changes.debounceMs = buttons.debouncePress;
  }
  if (differs(power?.sleepTime, current.power.sleepTime)) changes.sleepHalfMinutes = power.sleepTime;
  if (differs(power?.deepSleep, current.power.deepSleep)) changes.deepSleepMinutes = power.deepSleep;
  return changes;
}

/**
 * Writes a whole profile. Each table that differs is written once, because the radio link is slow. Call this within a
 * queued task.
 */
export async function applyDesiredSettings(
  session: SelkaMouseSession,
  desired: MouseSettings,
): Promise<MouseSettings> {
  const current = await session.readSettingsRaw();
  const dpi = dpiChanges(current, desired, session.spec);
  if (Object.keys(dpi).length > 0) await session.updateDpi(dpi);
  const preferences = preferenceChanges(current, desired);
  if (Object.keys(preferences).length > 0) await session.updatePreferences(preferences);
  const { reportRate } = desired;
  // encodeSelkaPolling throws for an unsupported rate, which would stop the profile halfway, after
  // the DPI table and preferences.
  if (isSelkaRate(reportRate) && Number(reportRate) !== current.reportRate) {
    // Byte 2 is the profile's number, which the new table must keep.
    await session.updateTable("polling", (table) => encodeSelkaPolling(table[2] ?? 1, reportRate));
  }
  const records = await buttonChanges(session, desired);
  if (records.length > 0) {
    // Folds all records into one table, so several changed buttons cost one write.
    await session.updateTable("buttons", (table) =>
      records.reduce((changed, { slot, bytes }) => encodeSelkaButtonRecord(changed, slot, bytes), table),
    );
  }
  return session.readSettingsRaw();
}

/** Returns the button records that differ. By then, the macros that they play are on the mouse. */
async function buttonChanges(session: SelkaMouseSession, desired: MouseSettings) {
  const { assignments } = (await session.ensureCache()).buttons;
  const records: { slot: number; bytes: number[] }[] = [];
  for (const { index, slot = 0, bytes: held = [] } of assignments) {
    const wanted = desired.buttons?.assignments?.[index];
    if (!wanted) continue;
    const shortcut = desired.buttons.shortcuts?.[index] as NamedShortcut | null | undefined;
    const bytes =
      wanted.type === SELKA_ACTIONS.keyboard && shortcut?.key
        ? [SELKA_ACTIONS.keyboard, shortcut.modifiers & 0x0f, shortcut.key]
        : session.assignmentBytes(index, wanted);
    // encodeSelkaButtonRecord rejects action 0, and one such record would fail the write for all
    // the other buttons.
    if (bytes[0] === 0) continue;
    const id = playedMacro({ bytes });
    if (id !== null) {
      const macro = desired.buttons.macros?.[index] as SelkaMacro | null | undefined;
      // encodeSelkaMacro throws without events, so this button keeps its old record.
      if (!macro?.events?.length) continue;
      // Checked even if the button's record is unchanged, since a macro can be edited while those
      // three bytes stay the same. A macro that isn't cached never matches and is written.
      if (!selkaMacroMatches(session.cacheMacros.get(id), macro, session.spec)) {
        await session.writeMacroRaw(id, macro);
      }
    }
    if (bytes.some((byte, place) => byte !== held[place])) records.push({ slot, bytes });
  }
  return records;
}
