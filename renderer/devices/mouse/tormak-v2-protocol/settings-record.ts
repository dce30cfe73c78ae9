/*
 * Builds the general settings record from the raw tables and short values of a TORMAK V2, and
 * defines the keys under which macros are remembered. It parses both tables, adds the short values
 * and looks up the macro of each button that plays one. It doesn't talk to the mouse, so the
 * caller must supply tables that belong to the given `profile`.
 */
import { clampWhole } from "../../hid/bytes";
import { absentFeatures, absentTriggers } from "../absent-features";
import type { ContextMacro, KeyContext, MouseSettings } from "../mouse-settings";
import type { MouseSpec } from "../mouse-spec";
import { parseTormakV2ButtonTable, TORMAK_V2_BUTTON_TYPES, withUsualMacroSlots } from "./button-table";
import { parseTormakV2LightingTable } from "./lighting-table";

/** The values that all onboard profiles share, four bytes each. */
export interface ShortValues {
  password: Uint8Array;
  /**
   * Only the first byte is used.
   */
  debounce: Uint8Array;
  /**
   * In order: `lod`, `angleSnapping`, `rippleControl`, `motionSync`.
   */
  sensor: Uint8Array;
}

export interface TormakV2Readings {
  spec: MouseSpec;
  profile: number;
  short: ShortValues;
  lighting: Uint8Array;
  buttons: Uint8Array;
  /** The macros that were written, by `macroKey`. The mouse can't report them. */
  macros: ReadonlyMap<number, ContextMacro>;
}

/**
 * Bytes after the third are ignored, so a longer piece of the table may be passed. A keyboard
 * entry with 2 and 4 gives one context with type 2 and value 4.
 */
export function entryShortcut([type, modifier = 0, key = 0]: readonly number[]): KeyContext[] | null {
  return type === TORMAK_V2_BUTTON_TYPES.keyboard ? [{ type: modifier, value: key }] : null;
}

/** Returns the key of a button's macro on an onboard profile, among all macros of the mouse. */
export function macroKey(profile: number, entry: number, { buttonCount }: MouseSpec): number {
  // With 6 buttons, entry 2 has key 2 on profile 0 and key 8 on profile 1. Stored macros use these
  // keys, so another formula would no longer find them.
  return buttonCount * profile + entry;
}

export function buildTormakV2Settings(readings: TormakV2Readings): MouseSettings {
  const { spec, profile, short, macros } = readings;
  const table = parseTormakV2LightingTable(readings.lighting, spec);
  // A button may play a slot other than its usual one, so the slots are mapped back before the
  // entries are parsed.
  const assignments = parseTormakV2ButtonTable(withUsualMacroSlots(readings.buttons, spec), spec);
  const [lod, angleSnapping, rippleControl, motionSync] = short.sensor;
  // Battery, connection, version and power are constants here, not readings.
  return {
    modelKey: spec.modelKey,
    identity: { cid: 0, mid: 0, type: 0, wired: true, maxReportRate: 1000 },
    connection: { online: true, address: [0, 0, 0] },
    battery: { level: 100, charging: false, voltage: 0 },
    version: { device: "-", dongle: "-" },
    password: Array.from(short.password),
    hardwareProfile: profile,
    reportRate: table.reportRate,
    dpiStageCount: table.dpiStageCount,
    currentDpiStage: table.currentDpiStage,
    dpiStages: table.dpiStages,
    buttons: {
      leftOperation: false,
      rightOperation: false,
      debouncePress: 0,
      debounceRelease: clampWhole(short.debounce[0], 1, 255),
      wheelDebounce: 0,
      assignments,
      shortcuts: assignments.map(({ bytes }) => entryShortcut(bytes)),
      macros: assignments.map(({ index, type }) =>
        type === TORMAK_V2_BUTTON_TYPES.macro
          ? structuredClone(macros.get(macroKey(profile, index, spec)) ?? null)
          : null,
      ),
      trigger: absentTriggers(),
    },
    sensor: {
      id: spec.sensor,
      ...(spec.sensorName ? { name: spec.sensorName } : {}),
      ...table.sensor,
      lod: clampWhole(lod, 1, 255),
      angleSnapping: Boolean(angleSnapping),
      rippleControl: Boolean(rippleControl),
      motionSync: Boolean(motionSync),
      performanceState: false,
      performanceTime: 0,
      mode: 0,
      fps20k: false,
      angleTune: { supported: false, enabled: false, value: 0 },
    },
    power: { sleepTime: 0, longDistance: false, longDistanceSupported: false },
    ...absentFeatures(),
    lighting: table.lighting,
    dpiLighting: table.dpiLighting,
    optional: {
      buttonOperations: false,
      debouncePress: false,
      wheelDebounce: false,
      performance: false,
      sensorMode: false,
      sleepTime: false,
      dpiLightMode: false,
      dpiStageEnable: true,
      extendedLighting: true,
      password: true,
    },
  };
}
