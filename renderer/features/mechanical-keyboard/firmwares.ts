import { clampByte } from "../../devices/hid/bytes";
import type { LightingEffect } from "../../devices/lighting-effect";
import {
  rSeriesAdoptLightingReadback,
  rSeriesBaseLightingValue,
  rSeriesLightingEffect,
  rSeriesLightingEffects,
  rSeriesLightingReadbackIssues,
  rSeriesPerKeyMode,
  rSeriesRainbowMode,
  rSeriesScaledLightingValue,
} from "../../devices/mechanical-keyboard/r-series-lighting";
import type { MechanicalLightingState } from "../../devices/mechanical-manager";
import {
  proSeriesAdoptLightingReadback,
  proSeriesLightingEffect,
  proSeriesLightingEffects,
  proSeriesLightingGroups,
  proSeriesLightingReadbackIssues,
  proSeriesPerKeyMode,
  proSeriesRainbowColorMode,
  proSeriesRainbowMode,
  proSeriesSolidColorMode,
} from "../../devices/pro-keyboard/pro-series-lighting";
import { familyForModel, OV75_PRO_V2_LAYOUT, peripheralModel } from "../../registry";
import {
  ACTION_GROUPS,
  type KeyActionGroup,
  type KeyCodes,
  OV75_PRO_V2_ACTION_GROUPS,
  PRO_ACTION_GROUPS,
  rProActionGroups,
  VO61_VIA_ACTION_GROUPS,
} from "./action-tables";
import { type MacroMemory, PRO_MACROS, R_PRO_MACROS, R_SERIES_MACROS, VIA_MACROS } from "./macro-memory";

export interface LayerOption {
  readonly layer: number;
  readonly label: string;
}

/** Everything that differs between the firmwares of mechanical keyboards. */
export interface KeyboardFirmware {
  /** Title above the keyboard. */
  readonly series: string;
  readonly layers: Layers;
  readonly keys: KeyCoding;
  readonly backlight: Backlight;
  readonly macroMemory: MacroMemory;
  readonly sleepTimes: SleepTimes;
  /** Highest value of "Key delay". */
  readonly slowestScanDelay: number;
  /** True if the keyboard doesn't report changes made with its own keys, so that it must be asked for them. */
  readonly isAskedForChanges?: boolean;
  /** True if the page has a note about firmware updates. */
  readonly hasUpdateNote?: boolean;
}

interface Layers {
  /** Number of layers that the keyboard stores. Profiles contain all of them. */
  readonly count: 2 | 4;
  /** Layers that the user can edit. */
  readonly offered: readonly LayerOption[];
  /** True if each layer exists twice, for Windows and for macOS: 0 with 1, and 2 with 3. */
  readonly paired?: boolean;
}

interface KeyCoding {
  /** True for all boards except the R Series. Key legends and factory mappings depend on it. */
  readonly pro: boolean;
  readonly via: boolean;
  /** Codes of a key that does the same as on Base. */
  readonly sameAsBase: KeyCodes;
  actionGroups(board: BoardFacts): readonly KeyActionGroup[];
}

export interface BoardFacts {
  readonly modelKey: string;
  readonly hasLogoLight: boolean;
  readonly isWireless: boolean;
  readonly macroSlots: number;
}

interface Backlight {
  effects(modelKey: string): readonly LightingEffect[];
  effect(modelKey: string, mode: unknown): LightingEffect;
  /** Returns the groups of the keyboard's own menu, or none if it has no groups. */
  groups(modelKey: string): readonly { id: string; label: string }[];
  /** Returns the effect that shows each key's own color, or -1 if there is none. */
  perKeyMode(modelKey: string): number;
  rainbowMode(modelKey: string): number;
  /** Values of `colorMode`. */
  readonly rainbow: number;
  readonly oneColor: number;
  /** Highest value of brightness and speed. Missing if the keyboard reports it. */
  readonly steps?: number;
  /** True if the keyboard stores its brightness in the value of its color. */
  readonly dimsByColor?: boolean;
  /** True if the page plays the effects, because the keyboard doesn't report the colors of its keys. */
  readonly isPlayed?: boolean;
  /** True if choosing a key's color also selects the per-key effect. */
  readonly keyColorsSelectEffect?: boolean;
  /** Returns the color's value byte at full brightness. */
  baseValue(lighting: MechanicalLightingState, storedValue?: number): number;
  valueAt(value: number, brightness: number): number;
  /** Returns the fields in which the keyboard has other values than the ones written. */
  readbackIssues(
    modelKey: string,
    expected: MechanicalLightingState,
    actual: MechanicalLightingState,
  ): string[];
  /** Returns what was read, completed with values that the page knows and the keyboard doesn't keep. */
  adopt(
    modelKey: string,
    expected: MechanicalLightingState,
    actual: MechanicalLightingState,
  ): MechanicalLightingState;
}

export type SleepTimes = readonly (readonly [seconds: number, label: string])[];

const BASE: LayerOption = { layer: 0, label: "Base" };
const BASE_AND_FN: readonly LayerOption[] = [BASE, { layer: 1, label: "Fn" }];

const R_SERIES: KeyboardFirmware = {
  series: "R SERIES",
  layers: { count: 2, offered: BASE_AND_FN },
  keys: {
    pro: false,
    via: false,
    sameAsBase: { type: 0, code1: 0, code2: 0, code3: 0 },
    actionGroups: () => ACTION_GROUPS,
  },
  backlight: {
    effects: rSeriesLightingEffects,
    effect: rSeriesLightingEffect,
    groups: () => [],
    perKeyMode: rSeriesPerKeyMode,
    rainbowMode: rSeriesRainbowMode,
    rainbow: 0,
    oneColor: 1,
    steps: 4,
    dimsByColor: true,
    isPlayed: true,
    baseValue: rSeriesBaseLightingValue,
    valueAt: rSeriesScaledLightingValue,
    readbackIssues: rSeriesLightingReadbackIssues,
    // The keyboard doesn't keep values that its effect doesn't use, and keeps none while it is off.
    adopt: (modelKey, expected, actual) => ({
      ...expected,
      ...rSeriesAdoptLightingReadback(expected, actual, modelKey),
    }),
  },
  macroMemory: R_SERIES_MACROS,
  sleepTimes: [
    [120, "2 minutes"],
    [300, "5 minutes"],
    [600, "10 minutes"],
    [1800, "30 minutes"],
    [65535, "Off"],
  ],
  slowestScanDelay: 7,
};

const PRO: KeyboardFirmware = {
  series: "PRO SERIES",
  layers: { count: 4, offered: BASE_AND_FN },
  keys: {
    pro: true,
    via: false,
    sameAsBase: { type: 16, code1: 0, code2: 1, code3: 0 },
    actionGroups: ({ modelKey }) =>
      modelKey === OV75_PRO_V2_LAYOUT ? OV75_PRO_V2_ACTION_GROUPS : PRO_ACTION_GROUPS,
  },
  backlight: {
    effects: proSeriesLightingEffects,
    effect: proSeriesLightingEffect,
    groups: proSeriesLightingGroups,
    perKeyMode: proSeriesPerKeyMode,
    rainbowMode: proSeriesRainbowMode,
    rainbow: proSeriesRainbowColorMode(),
    oneColor: proSeriesSolidColorMode(),
    baseValue: ({ value }, storedValue = value) => clampByte(storedValue),
    valueAt: (value) => value,
    readbackIssues: proSeriesLightingReadbackIssues,
    adopt: proSeriesAdoptLightingReadback,
  },
  macroMemory: PRO_MACROS,
  sleepTimes: [
    [60, "1 minute"],
    [300, "5 minutes"],
    [600, "10 minutes"],
    [1200, "20 minutes"],
    [1800, "30 minutes"],
    [2700, "45 minutes"],
    [3600, "60 minutes"],
    [0, "Off"],
  ],
  slowestScanDelay: 7,
  isAskedForChanges: true,
};

const R_PRO: KeyboardFirmware = {
  ...PRO,
  series: "R PRO SERIES",
  keys: { ...PRO.keys, actionGroups: rProActionGroups },
  backlight: { ...PRO.backlight, keyColorsSelectEffect: true },
  macroMemory: R_PRO_MACROS,
  slowestScanDelay: 3,
  isAskedForChanges: false,
  hasUpdateNote: true,
};

const VIA: KeyboardFirmware = {
  ...PRO,
  layers: { count: 4, offered: [BASE, { layer: 2, label: "Fn" }], paired: true },
  keys: {
    pro: true,
    via: true,
    sameAsBase: { type: 0, code1: 0, code2: 1, code3: 0 },
    actionGroups: () => VO61_VIA_ACTION_GROUPS,
  },
  macroMemory: VIA_MACROS,
  isAskedForChanges: false,
};

const BY_FAMILY: Readonly<Record<string, KeyboardFirmware>> = {
  "mechanical-keyboard": R_SERIES,
  "pro-keyboard": PRO,
  "r-pro-keyboard": R_PRO,
};

/** Returns the firmware of a mechanical keyboard. */
export function keyboardFirmware(modelKey: string): KeyboardFirmware {
  if (peripheralModel(modelKey)?.capabilities.viaMacros) return VIA;
  return BY_FAMILY[familyForModel(modelKey)] ?? R_SERIES;
}
