/*
 * Imitates an R-Pro keyboard by keeping its key maps, colors, lighting, settings and macros in
 * local variables. The layout's product selects the limits, and its keys supply the factory key
 * map. The returned methods share this state through closures, so what one writes, the matching
 * read returns. Data is copied on the way in and out, which keeps callers from changing the state
 * by accident.
 */
import { OV87_R_PRO_LAYOUT, VO61_R_PRO_LAYOUT } from "../../registry/usb-identities";
import type { SdkLayout } from "../keyboard-manager";
import type {
  AccentLightingState,
  KeyboardSettings,
  KeyColorEntry,
  MechanicalKeyboard,
  MechanicalKeyboardConfig,
  MechanicalKeyEntry,
  MechanicalLightingState,
} from "../mechanical-manager";
import { encodeRProMacros, R_PRO_MACRO_SLOT_COUNT } from "./r-pro-macros";

const MAX_SPEED = 4;
const LOGO_BRIGHTNESS = 160;

interface PreviewModel {
  maxBrightness: number;
  macroMemoryBytes: number;
  hasLogoLight?: boolean;
}

const MODELS: ReadonlyMap<string, PreviewModel> = new Map([
  [VO61_R_PRO_LAYOUT, { maxBrightness: 120, macroMemoryBytes: 3072 }],
  [OV87_R_PRO_LAYOUT, { maxBrightness: 160, macroMemoryBytes: 2048, hasLogoLight: true }],
]);
/**
 * Used for each product that isn't in the map, such as the 100-size board.
 */
const OTHER_MODEL: PreviewModel = { maxBrightness: 180, macroMemoryBytes: 2048 };

const SAMPLE_COLORS = [
  { r: 255, g: 80, b: 100 },
  { r: 80, g: 255, b: 100 },
  { r: 80, g: 80, b: 255 },
] as const;

type LayoutKey = SdkLayout["keys"][number];

/**
 * The layout's own mapping wins over the HID code. Without one, "04" becomes [16, 0, 4, 0], while
 * the modifier "e1" becomes [16, 2, 0, 0].
 */
function factoryEntry({ index, hidCode, factoryMapping }: LayoutKey): MechanicalKeyEntry {
  // A code that isn't hexadecimal counts as usage 0.
  const usage = Number.parseInt(hidCode, 16) || 0;
  // These eight usages are the HID modifiers, which fit one bit each into a byte.
  const modifier = usage >= 0xe0 && usage <= 0xe7;
  const [type, code1, code2, code3] =
    factoryMapping ?? (modifier ? [16, 1 << (usage - 0xe0), 0, 0] : [16, 0, usage, 0]);
  return { index: Number(index), type, code1, code2, code3 };
}

function otherLayerEntry({ index }: LayoutKey): MechanicalKeyEntry {
  return { index: Number(index), type: 16, code1: 0, code2: 1, code3: 0 };
}

/** Creates an R-Pro keyboard in memory, to view its workspace without a real one. */
export function createRProPreview(layout: SdkLayout): MechanicalKeyboard {
  const { maxBrightness, macroMemoryBytes, hasLogoLight } = MODELS.get(layout.product) ?? OTHER_MODEL;
  const otherLayers = [1, 2, 3].map(() => layout.keys.map(otherLayerEntry));
  const layers = [layout.keys.map(factoryEntry), ...otherLayers];
  // The three sample colors repeat in layout order, so the fourth key has the color of the first.
  const colors: KeyColorEntry[] = layout.keys.map(({ index }, place) => ({
    index: Number(index),
    ...(SAMPLE_COLORS[place % SAMPLE_COLORS.length] ?? SAMPLE_COLORS[0]),
  }));
  const light = { mode: 1, colorMode: 1, paletteIndex: 0, saturation: 255, value: 255 };
  let lighting: MechanicalLightingState = {
    ...{ type: 1, direction: 0, ...light },
    ...{ brightness: maxBrightness, speed: 3, hue: 150 },
  };
  // Kept for every model; whether the board has this light shows in the configuration instead.
  let logo: AccentLightingState = { enabled: true, ...light, brightness: LOGO_BRIGHTNESS, speed: 1, hue: 0 };
  // An encoded image with empty slots, so that it passes the same validation as one read from a
  // keyboard.
  let macros: Uint8Array = encodeRProMacros(Array(R_PRO_MACRO_SLOT_COUNT).fill([]), macroMemoryBytes);
  const settings: Required<KeyboardSettings> = {
    ...{ nKeyRollover: true, macMode: false, winLock: false, scanDelay: 3 },
    ...{ autoSleepTime: 180, deepSleepTime: 0 },
  };
  // The knob fields are spread in for a model with a logo light. For the others the spread adds
  // nothing, so the properties don't exist.
  let config: MechanicalKeyboardConfig = {
    ...{ firmware: null, profileCount: 1, profile: 0, layerCount: layers.length, layer: 0 },
    ...{ lightMaxBrightness: maxBrightness, lightMaxSpeed: MAX_SPEED },
    ...settings,
    ...(hasLogoLight && {
      ...{ knobMaxBrightness: LOGO_BRIGHTNESS, knobMaxSpeed: MAX_SPEED, showKnobLight: true },
    }),
  };

  // A layer that doesn't exist counts as having no keys, so its first entry throws.
  async function writeKeyMap(entries: readonly MechanicalKeyEntry[], layer = 0): Promise<void> {
    for (const entry of entries) replaceEntry(layers[layer] ?? [], entry);
  }

  return {
    isPreview: true,
    hidDevice: null,
    macroMemoryBytes,
    macroSlotCount: R_PRO_MACRO_SLOT_COUNT,
    getKeyboardConfig: async () => ({ ...config }),
    updateSettings: async (settings) => {
      config = { ...config, ...settings };
      return true;
    },
    // The entries are objects, so copying just the list would still hand out the stored records.
    readKeyMap: async (layer = 0) => structuredClone(layers[layer] ?? []),
    writeKeyMap,
    writeKey: (entry, layer) => writeKeyMap([entry], layer),
    readKeyColors: async () => structuredClone(colors),
    writeKeyColors: async (entries) => {
      for (const entry of entries) replaceEntry(colors, entry);
    },
    readLighting: async () => ({ ...lighting }),
    setLightingEffect: async () => true,
    writeLighting: async (state) => {
      lighting = { ...state };
    },
    readKnobLighting: async () => ({ ...logo }),
    writeKnobLighting: async (state) => {
      logo = { ...state };
    },
    readMacroData: async () => macros.slice(),
    writeMacroData: async (bytes) => {
      macros = bytes.slice();
    },
    close: async () => {},
  };
}

function replaceEntry<Entry extends { index: number }>(entries: Entry[], entry: Entry): void {
  const stored = entries.find(({ index }) => index === entry.index);
  if (!stored) throw new Error(`This keyboard has no key ${entry.index}.`);
  // Copies the fields into the stored record, so the caller's object isn't kept.
  Object.assign(stored, entry);
}
