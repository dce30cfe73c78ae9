import type { ProfileData } from "../../core/state/profiles";
import { isRecord, listOf, member } from "../../core/stored";
import { clampByte } from "../../devices/hid/bytes";
import type {
  AccentLightingState,
  KeyboardSettings,
  KeyColorEntry,
  MechanicalKeyEntry,
  MechanicalLightingState,
} from "../../devices/mechanical-manager";
import { peripheralModel } from "../../registry";
import type { MechanicalContext } from "./context";
import { reported, settingsIn } from "./keyboard-settings";
import { withEdits } from "./runtime";

/** The valid parts of a profile's `mechanical` property. Settings that are missing stay unchanged. */
export interface SavedSettings {
  /** Keys by layer. */
  readonly keyMaps: readonly (readonly MechanicalKeyEntry[] | null)[];
  readonly keyColors: readonly KeyColorEntry[] | null;
  readonly lighting: MechanicalLightingState | null;
  readonly remembered: Partial<Remembered>;
  readonly knobLighting: AccentLightingState | null;
  readonly macroData: Uint8Array | null;
  readonly settings: KeyboardSettings;
}

/** Values of the backlight that the page remembers in addition to its current state. */
interface Remembered {
  lightingColorValue: number;
  lastLightingMode: number;
  lastColorMode: number;
  lastLightingBrightness: number;
}

const LAYER_NAMES = ["base", "fn", "layer2", "layer3"] as const;
const REMEMBERED = [
  "lightingColorValue",
  "lastLightingMode",
  "lastColorMode",
  "lastLightingBrightness",
] as const satisfies (keyof Remembered)[];
const ENTRY = ["type", "code1", "code2", "code3"] as const;
const COLOR = ["r", "g", "b"] as const;
const LIGHT = [
  ...(["mode", "brightness", "speed", "colorMode", "paletteIndex"] as const),
  ...(["hue", "saturation", "value"] as const),
];
const NUMBERS = ["autoSleepTime", "deepSleepTime", "scanDelay"] as const;
const SWITCHES = ["nKeyRollover", "macMode", "winLock"] as const;

/** Returns the entries of keys that can be selected, in the order of the keys and with only these properties. */
function entriesOf<Member extends string>(
  context: Pick<MechanicalContext, "model">,
  entries: Iterable<unknown>,
  members: readonly Member[],
): ({ index: number } & Record<Member, number>)[] {
  const visible = new Set(context.model.keys().map(({ index }) => index));
  const found = [...entries].flatMap((entry) => {
    const index = Number(member(entry, "index"));
    const bytes = bytesOf(entry, members);
    return visible.has(index) && bytes ? [{ index, ...bytes }] : [];
  });
  return found.sort((one, other) => one.index - other.index);
}

export function keyMapEntries(context: Pick<MechanicalContext, "model">, entries: Iterable<unknown>) {
  return entriesOf(context, entries, ENTRY);
}

export function keyColorEntries(context: Pick<MechanicalContext, "model">, entries: Iterable<unknown>) {
  return entriesOf(context, entries, COLOR);
}

/** Returns the names of all layers that the keyboard stores, including those that aren't shown. */
function layerNames({ model }: MechanicalContext): readonly (typeof LAYER_NAMES)[number][] {
  return LAYER_NAMES.slice(0, model.firmware().layers.count);
}

function profileOf({ state }: MechanicalContext, riloSkin: string): ProfileData {
  return { app: "Orvanta Studio", version: 2, layout: state.layoutName, riloSkin };
}

function defaultSkin({ state }: MechanicalContext): string {
  return peripheralModel(state.layoutName)?.defaultSkin || "black";
}

export function snapshot(context: MechanicalContext): ProfileData {
  const { state, model, runtime, parts } = context;
  const { lighting, knobLighting } = runtime;
  const { keyMaps, config } = withEdits(runtime);
  const maps = layerNames(context).map((name, layer) => [
    name,
    keyMapEntries(context, keyMaps[layer]?.values() ?? []),
  ]);
  return {
    ...profileOf(context, state.riloSkin || defaultSkin(context)),
    // Settings of a preview must not be written to a keyboard.
    ...(runtime.manager?.isPreview && { previewOnly: true, needsDeviceSeed: true }),
    mechanical: {
      schemaVersion: 1,
      keyMaps: Object.fromEntries(maps),
      keyColors: keyColorEntries(context, runtime.keyColors.values()),
      lighting: { ...lighting },
      ...Object.fromEntries(REMEMBERED.map((name) => [name, runtime[name]])),
      ...(model.hasAccentLight() && { knobLighting: { ...knobLighting } }),
      macroData: Array.from(parts.macroImage()),
      settings: settingsIn(config),
    },
    exportedAt: new Date().toISOString(),
  };
}

/** Returns a profile for a board that was never read. */
export function neutral(context: MechanicalContext): ProfileData {
  const { model, runtime } = context;
  const settings: KeyboardSettings = {
    ...(model.can("softwareSleep") && { autoSleepTime: 0 }),
    ...(model.can("proSettings") && {
      deepSleepTime: 0,
      nKeyRollover: true,
      macMode: false,
      winLock: false,
      scanDelay: 3,
    }),
  };
  return {
    ...profileOf(context, defaultSkin(context)),
    mechanical: {
      schemaVersion: 1,
      keyMaps: Object.fromEntries(layerNames(context).map((name) => [name, []])),
      keyColors: [],
      lighting: { ...runtime.lighting },
      ...Object.fromEntries(REMEMBERED.map((name) => [name, runtime[name]])),
      ...(model.hasAccentLight() && { knobLighting: { ...runtime.knobLighting } }),
      macroData: [],
      settings,
    },
    needsDeviceSeed: true,
  };
}

/**
 * Returns the settings in a profile, or null if it has none for this keyboard. Profiles also come from files and from
 * the account, so everything is checked.
 */
export function savedSettings(context: MechanicalContext, data: ProfileData): SavedSettings | null {
  const { mechanical } = data;
  if (!isRecord(mechanical)) return null;
  const { model } = context;
  const keyMaps = layerNames(context).map((name) => {
    const entries = keyMapEntries(context, listOf(member(mechanical.keyMaps, name)));
    return entries.length > 0 ? entries : null;
  });
  const keyColors = keyColorEntries(context, listOf(mechanical.keyColors));
  const light = bytesOf(mechanical.lighting, LIGHT);
  const accentLight = model.hasAccentLight() ? bytesOf(mechanical.knobLighting, LIGHT) : null;
  const macroData = listOf(mechanical.macroData);
  return {
    keyMaps,
    keyColors: keyColors.length > 0 ? keyColors : null,
    lighting: light && {
      type: byte(member(mechanical.lighting, "type")) ?? 0,
      direction: byte(member(mechanical.lighting, "direction")) ?? 0,
      ...light,
    },
    remembered: numbersOf(mechanical, REMEMBERED),
    knobLighting: accentLight && {
      enabled: member(mechanical.knobLighting, "enabled") !== false,
      ...accentLight,
    },
    macroData: macroData.length > 0 ? Uint8Array.from(macroData, Number) : null,
    settings: reported(model.firmware(), {
      ...(model.can("softwareSleep") && numbersOf(mechanical.settings, ["autoSleepTime"])),
      ...(model.can("proSettings") && {
        ...numbersOf(mechanical.settings, NUMBERS),
        ...Object.fromEntries(
          SWITCHES.map((name) => [name, member(mechanical.settings, name)] as const).filter(
            ([, value]) => typeof value === "boolean",
          ),
        ),
      }),
    }),
  };
}

function byte(value: unknown): number | null {
  return typeof value === "number" && Number.isFinite(value) ? clampByte(value) : null;
}

/** Returns the bytes, or null if one of them is missing. */
function bytesOf<Member extends string>(
  record: unknown,
  members: readonly Member[],
): Record<Member, number> | null {
  const bytes = members.map((name) => [name, byte(member(record, name))] as const);
  return bytes.every(([, value]) => value !== null)
    ? (Object.fromEntries(bytes) as Record<Member, number>)
    : null;
}

function numbersOf<Member extends string>(
  record: unknown,
  members: readonly Member[],
): Partial<Record<Member, number>> {
  const numbers = members.map((name) => [name, member(record, name)] as const);
  return Object.fromEntries(
    numbers.filter(([, value]) => typeof value === "number" && Number.isFinite(value) && value >= 0),
  ) as Partial<Record<Member, number>>;
}
