import { rgbToHsvBytes } from "../../devices/hsv-bytes";
import type {
  AccentLightingState,
  KeyColorEntry,
  MacroEvent,
  MechanicalKeyboardConfig,
  MechanicalKeyEntry,
  MechanicalLightingState,
  MechanicalManager,
} from "../../devices/mechanical-manager";

export type KeyMap = Map<number, MechanicalKeyEntry>;
export type LayerMaps = [base: KeyMap, fn: KeyMap, layer2: KeyMap, layer3: KeyMap];

/** Which form a macro memory has. */
export type MacroFamily = "r-series" | "ov-pro" | "vo61-via";

/** What the person sees and edits, with or without a keyboard. */
export interface MechanicalRuntime {
  manager: MechanicalManager | null;
  /** Settings of a profile too, while no keyboard is there. */
  config: Partial<MechanicalKeyboardConfig> | null;
  /** In the order in which they were chosen. */
  selected: Set<number>;
  selectionAnchor: number | null;
  /** The selected keys were chosen under Lighting, to be given a color. */
  selectedForColor: boolean;
  layer: number;
  /** Chosen in the list of actions. */
  actionGroup: string | null;
  remapQuery: string;
  remapOpen: boolean;
  keyMaps: LayerMaps;
  keyColors: Map<number, KeyColorEntry>;
  lighting: MechanicalLightingState;
  /** Of the chosen colour at full brightness. */
  lightingColorValue: number;
  /** The last effect other than Off. */
  lastLightingMode: number;
  /** Of the last effect that takes a colour. */
  lastColorMode: number;
  /** R Series: the last step above 0. */
  lastLightingBrightness: number;
  knobLighting: AccentLightingState;
  /** The keyboard tells what its keys show. */
  livePreview: boolean;
  backgrounded: boolean;
  liveKeyColors: Map<number, KeyColorEntry>;
  /** The keyboard's macro memory as it was read last. */
  macroData: number[];
  macros: MacroEvent[][];
  macroSlot: number;
  macroFamily: MacroFamily;
  /** What the keyboard is known to hold; null while nothing is. */
  hardware: HardwareMirror | null;
  /** What keys do that nobody has changed, as far as the keyboard has shown it. */
  factoryKeyMaps: LayerMaps | null;
}

/** Copies only. A part that is about to be written is emptied first, so that a failed write is never taken for done. */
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
    keyMaps: [new Map(), new Map(), new Map(), new Map()],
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

/** Entries of keys, each a copy, by their key. */
export function byIndex<Entry extends { readonly index: number }>(
  entries: Iterable<Entry>,
): Map<number, Entry> {
  return new Map([...entries].map((entry) => [entry.index, { ...entry }]));
}

export function copyKeyMaps(keyMaps: LayerMaps): LayerMaps {
  return keyMaps.map((keyMap) => byIndex(keyMap.values())) as LayerMaps;
}
