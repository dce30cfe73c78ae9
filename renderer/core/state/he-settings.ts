import type {
  AdvancedKeySlot,
  GameLockRules,
  KeySwitch,
  LightingList,
  SdkDeadband,
  SdkLighting,
  SdkMacro,
  SdkSocdRule,
  SdkTrigger,
  SwitchType,
} from "../../devices/he-keyboard/sdk-types";
import type { MappedKey } from "./keys";

/** Groups of settings. Some keyboards lack some of them. */
export type SettingsGroup =
  | "macros"
  | "advancedKeys"
  | "keyMap"
  | "fnKeyMap"
  | "triggers"
  | "lighting"
  | "keyColors"
  | "pollRate"
  | "deadband"
  | "socd"
  | "gameLock"
  | "switches";

/** Trigger settings of a key, in whole steps of the keyboard's travel unit. */
export type TriggerSettings = Omit<SdkTrigger, "index">;
export type DeadbandEntry = SdkDeadband;
export type SocdRule = SdkSocdRule;
export type WinLockSettings = GameLockRules;
export type LightingState = SdkLighting;

export interface CalibrationState {
  active: boolean;
  completed: number;
  completedIndexes: Set<number>;
}

/** The settings last read from a Hall-effect keyboard or written to it. Maps are keyed by layout index. */
export interface HeSettingsState {
  /** Actions of the keys that don't have their factory action. */
  keyMaps: { default: Map<number, MappedKey>; fn: Map<number, MappedKey> };
  triggers: Map<number, TriggerSettings>;
  liveDepths: Map<number, number>;
  liveDepthTimes: Map<number, number>;
  /** Key elements of the canvas, and of the side bar that shows depths. */
  keyButtonCache: Map<number, HTMLElement>;
  axisButtonCache: Map<number, HTMLElement>;
  /** Colors as "#rrggbb" */
  keyColors: Map<number, string>;
  /** Set only by the test hooks. */
  gameLockPlatformOverride: string | null;
  lightingLists: { main: LightingList | null };
  lighting: LightingState;
  sideLighting: LightingState;
  customLightLayer: 0 | 1;
  macros: SdkMacro[];
  macroProfile: { macros: SdkMacro[]; recMacros: [key: unknown, macro: SdkMacro][] } | null;
  advancedKeys: AdvancedKeySlot[];
  socdList: SocdRule[];
  socdPower: boolean;
  winLock: WinLockSettings;
  axisList: SwitchType[];
  keyAxis: KeySwitch[];
  deadband: DeadbandEntry[];
  macroMode: number;
  socdMode: number;
  calibration: CalibrationState;
  /** 1, 2, 4 or 8 kHz */
  pollRate: number;
}

export function heSettingsState(): HeSettingsState {
  return {
    keyMaps: { default: new Map(), fn: new Map() },
    triggers: new Map(),
    liveDepths: new Map(),
    liveDepthTimes: new Map(),
    keyButtonCache: new Map(),
    axisButtonCache: new Map(),
    keyColors: new Map(),
    gameLockPlatformOverride: null,
    lightingLists: { main: null },
    lighting: defaultLighting(),
    sideLighting: defaultLighting(),
    customLightLayer: 0,
    macros: [],
    macroProfile: null,
    advancedKeys: [],
    socdList: [],
    socdPower: false,
    winLock: { lockWin: false, lockShiftTab: false, lockAltTab: false, lockAltF4: false, is6Key: false },
    axisList: [],
    keyAxis: [],
    deadband: [],
    macroMode: 1,
    socdMode: 0,
    calibration: emptyCalibrationState(),
    pollRate: 1,
  };
}

export function defaultLighting(): LightingState {
  return {
    power: 0,
    mode: 0,
    brightness: 3,
    speed: 3,
    direction: 0,
    fullColor: 1,
    foregroundColor: { r: 255, g: 90, b: 31 },
    backgroundColor: { r: 5, g: 5, b: 5 },
  };
}

export function emptyCalibrationState(active = false): CalibrationState {
  return { active, completed: 0, completedIndexes: new Set() };
}
