import { rgbToHsvBytes } from "../../devices/hsv-bytes";
import type {
  AccentLightingState,
  KeyboardSettings,
  KeyColorEntry,
  MacroEvent,
  MechanicalKeyboardConfig,
  MechanicalKeyEntry,
  MechanicalLightingState,
  MechanicalManager,
} from "../../devices/mechanical-manager";

export type KeyMap = Map<number, MechanicalKeyEntry>;
export type LayerMaps = [base: KeyMap, fn: KeyMap, layer2: KeyMap, layer3: KeyMap];

/** Format of a macro memory. */
export type MacroFamily = "r-series" | "ov-pro" | "vo61-via";

/** Everything that the user sees and edits, with or without a keyboard. */
export interface MechanicalRuntime {
  manager: MechanicalManager | null;
  /** The keyboard's settings, or those of a profile if no keyboard is connected. */
  config: Partial<MechanicalKeyboardConfig> | null;
  /** Selected keys, in the order in which they were selected. */
  selected: Set<number>;
  selectionAnchor: number | null;
  /** True if the keys were selected under Lighting, to color them. */
  selectedForColor: boolean;
  layer: number;
  /** Group chosen in the list of actions. */
  actionGroup: string | null;
  remapQuery: string;
  remapOpen: boolean;
  keyMaps: LayerMaps;
  underWay: EditsUnderWay;
  keyColors: Map<number, KeyColorEntry>;
  lighting: MechanicalLightingState;
  /** Value of the chosen color at full brightness. */
  lightingColorValue: number;
  /** The last effect other than Off. */
  lastLightingMode: number;
  /** Color mode of the last effect that takes a color. */
  lastColorMode: number;
  /** R Series only: the last brightness above 0. */
  lastLightingBrightness: number;
  knobLighting: AccentLightingState;
  /** True if the keyboard reports the colors of its keys. */
  livePreview: boolean;
  backgrounded: boolean;
  liveKeyColors: Map<number, KeyColorEntry>;
  /** The keyboard's macro memory when it was last read. */
  macroData: number[];
  macros: MacroEvent[][];
  macroSlot: number;
  macroFamily: MacroFamily;
  /** The settings that the keyboard is known to have, or null if none are known. */
  hardware: HardwareMirror | null;
  /** Factory actions of the keys, as far as the keyboard has shown them. */
  factoryKeyMaps: LayerMaps | null;
}

/**
 * Actions and settings that the user has chosen and that are still being written. They already belong to the profile,
 * so that the next connection writes them if this one ends first.
 */
export interface EditsUnderWay {
  keyMaps: LayerMaps;
  settings: KeyboardSettings;
}

/**
 * Copies of what the keyboard has. A part is cleared before it is written, so that a failed write never counts as done.
 */
export interface HardwareMirror {
  keyMaps: LayerMaps;
  keyColors: Map<number, KeyColorEntry>;
  lighting: MechanicalLightingState | null;
  knobLighting: AccentLightingState | null;
  macroData: number[] | null;
  config: MechanicalKeyboardConfig | null;
}

const ORANGE = rgbToHsvBytes(0xff, 0x5a, 0x1f);

export function createMechanicalRuntime(): MechanicalRuntime {
  return {
    manager: null,
    config: null,
    selected: new Set(),
    selectionAnchor: null,
    selectedForColor: false,
    layer: 0,
    actionGroup: null,
    remapQuery: "",
    remapOpen: false,
    keyMaps: emptyLayers(),
    underWay: noEdits(),
    keyColors: new Map(),
    lighting: {
      type: 0,
      mode: 1,
      brightness: 3,
      speed: 3,
      direction: 0,
      colorMode: 1,
      paletteIndex: 0,
      ...ORANGE,
    },
    lightingColorValue: 255,
    lastLightingMode: 1,
    lastColorMode: 1,
    lastLightingBrightness: 3,
    knobLighting: {
      enabled: true,
      mode: 2,
      brightness: 85,
      speed: 3,
      colorMode: 1,
      paletteIndex: 0,
      ...ORANGE,
    },
    livePreview: false,
    backgrounded: false,
    liveKeyColors: new Map(),
    macroData: new Array(4096).fill(0),
    macros: Array.from({ length: 16 }, () => []),
    macroSlot: 0,
    macroFamily: "r-series",
    hardware: null,
    factoryKeyMaps: null,
  };
}

export function noEdits(): EditsUnderWay {
  return { keyMaps: emptyLayers(), settings: {} };
}

function emptyLayers(): LayerMaps {
  return [new Map(), new Map(), new Map(), new Map()];
}

/** Returns whether the keyboard is open. A simulated preview has no device. */
export function isOpen({ hidDevice, isPreview }: MechanicalManager): boolean {
  return isPreview === true || hidDevice?.opened === true;
}

/** Returns the keyboard's layers and configuration as they are once all edits are written. */
export function withEdits({ keyMaps, config, underWay }: MechanicalRuntime) {
  return {
    keyMaps: keyMaps.map(
      (keyMap, layer) => new Map([...keyMap, ...(underWay.keyMaps[layer] ?? [])]),
    ) as LayerMaps,
    config: config && { ...config, ...underWay.settings },
  };
}

/** Shows all edits as written, because no keyboard is connected. The next connection writes them. */
export function keepEdits(runtime: MechanicalRuntime): void {
  Object.assign(runtime, withEdits(runtime), { underWay: noEdits() });
}

/** Returns copies of the entries, by key. */
export function byIndex<Entry extends { readonly index: number }>(
  entries: Iterable<Entry>,
): Map<number, Entry> {
  return new Map([...entries].map((entry) => [entry.index, { ...entry }]));
}

export function copyKeyMaps(keyMaps: LayerMaps): LayerMaps {
  return keyMaps.map((keyMap) => byIndex(keyMap.values())) as LayerMaps;
}
