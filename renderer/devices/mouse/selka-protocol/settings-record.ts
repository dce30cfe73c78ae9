/*
 * Turns the raw tables of one profile, the macros already read and the receiver's facts into the
 * settings record that the rest of the program uses. It sends nothing and keeps no state, so the
 * session can rebuild the record whenever a single table changes. Button assignments are parsed
 * first, because shortcuts and macros are derived from them. Features that this mouse lacks get
 * fixed values, so the record has the same shape as for other models.
 */
import { absentFeatures, absentTriggers } from "../absent-features";
import type { ButtonAction, MouseSettings, SelkaMacro } from "../mouse-settings";
import type { MouseSpec } from "../mouse-spec";
import type { SelkaTable } from "./frames";
import {
  parseSelkaButtonTable,
  parseSelkaDpiTable,
  parseSelkaPolling,
  parseSelkaPreferences,
  stageRecords,
} from "./tables";
import type { ReceiverFacts } from "./transport";
import { SELKA_ACTIONS } from "./vocabulary";

/**
 * The tables belong together: all four must come from the profile named here, or the record would
 * mix settings of two profiles.
 */
export type SelkaTables = { profile: number } & Record<SelkaTable, ArrayLike<number>>;

/** Macros by id. Null if a slot is empty or can't be read. */
export type SelkaMacros = ReadonlyMap<number, SelkaMacro | null>;

/** Returns the id of the macro that a button plays, or null. */
export function playedMacro({ bytes = [] }: ButtonAction): number | null {
  // The third byte of a macro action is the id, so [0x12, 0, 9] gives 9. If that byte is absent
  // the id is 0, which is still a macro and differs from null.
  return bytes[0] === SELKA_ACTIONS.macro ? (bytes[2] ?? 0) : null;
}

export function buildSelkaSettings(
  spec: MouseSpec,
  tables: SelkaTables,
  macros: SelkaMacros,
  receiver: ReceiverFacts,
): MouseSettings {
  const dpi = parseSelkaDpiTable(tables.dpi);
  const preferences = parseSelkaPreferences(tables.preferences);
  // Assignments, shortcuts and macros share one index for each button. Entries that don't apply
  // are null instead of being left out, so the positions stay aligned.
  const assignments = parseSelkaButtonTable(tables.buttons, spec);
  // The raw tables are copied into the record as plain arrays. After a change, the session merges
  // the table it read back into these copies and builds the record anew, so they must stay
  // complete and unconverted.
  return {
    modelKey: spec.modelKey,
    profile: tables.profile,
    tables: {
      dpi: Array.from(tables.dpi),
      preferences: Array.from(tables.preferences),
      polling: Array.from(tables.polling),
      buttons: Array.from(tables.buttons),
    },
    identity: {
      cid: 0,
      mid: receiver.modelId ?? spec.receiverModelId ?? 0,
      type: 0,
      wired: false,
      maxReportRate: spec.connection?.maxReportRate ?? 1000,
    },
    connection: { online: true, address: [0, 0, 0] },
    battery: { level: receiver.level, charging: receiver.charging, voltage: null },
    version: { device: "—", dongle: "—" },
    password: [0, 0, 0, 0],
    hardwareProfile: null,
    reportRate: parseSelkaPolling(tables.polling).rate,
    dpiStageCount: spec.dpiStages,
    currentDpiStage: dpi.currentStage,
    dpiStages: stageRecords(dpi),
    buttons: {
      leftOperation: false,
      rightOperation: false,
      debouncePress: preferences.debounceMs,
      debounceRelease: 0,
      wheelDebounce: 0,
      assignments,
      shortcuts: assignments.map(({ bytes: [action, modifiers = 0, key = 0] }) =>
        action === SELKA_ACTIONS.keyboard ? { modifiers, key } : null,
      ),
      macros: assignments.map((assignment) => {
        // The id comes from the action and not from the button's position, because a button may
        // play a macro from another button's slot.
        const id = playedMacro(assignment);
        // An id that is missing from the map counts as unreadable and becomes null. Cloning gives
        // two buttons with the same macro separate objects, so editing one changes neither the
        // other nor the session's macro cache.
        return id === null ? null : structuredClone(macros.get(id) ?? null);
      }),
      trigger: absentTriggers(),
    },
    sensor: {
      id: spec.sensor,
      ...(spec.sensorName ? { name: spec.sensorName } : {}),
      typeCode: 0,
      direction: 0,
      lod: dpi.lod,
      motionSync: dpi.motionSync,
      angleSnapping: dpi.angleSnapping,
      rippleControl: dpi.rippleControl,
      performanceState: false,
      performanceTime: 0,
      mode: 0,
      fps20k: false,
      angleTune: { supported: false, enabled: false, value: 0 },
    },
    power: {
      sleepTime: preferences.sleepHalfMinutes,
      deepSleep: preferences.deepSleepMinutes,
      longDistance: false,
      longDistanceSupported: false,
    },
    ...absentFeatures(),
    lighting: {
      supported: false,
      state: preferences.lightMode !== 0,
      mode: preferences.lightMode,
      color: preferences.color,
      speed: preferences.ledSpeed,
      brightness: preferences.brightness,
      movingOff: false,
      extended: {},
    },
    dpiLighting: { supported: false, state: false, mode: 0, brightness: 0, speed: 0 },
    optional: {
      buttonOperations: false,
      debouncePress: true,
      debounceRelease: false,
      wheelDebounce: false,
      performance: false,
      sensorMode: false,
      sleepTime: true,
      deepSleep: true,
      dpiLightMode: false,
      dpiStageEnable: true,
      extendedLighting: false,
      password: false,
      lod: false,
      motionSync: true,
      angleSnapping: true,
      rippleControl: true,
      fps20k: false,
    },
  };
}
