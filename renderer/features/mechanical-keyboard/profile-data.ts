import type { ProfileData } from "../../core/state/profiles";
import { isRecord, listOf, member, pick } from "../../core/stored";
import { clampByte } from "../../devices/hid/bytes";
import type {
  AccentLightingState,
  KeyboardSettings,
  KeyColorEntry,
  MechanicalKeyEntry,
  MechanicalLightingState,
} from "../../devices/mechanical-manager";
import { EFFECT_VALUES } from "../../devices/pro-keyboard/pro-series-lighting";
import { peripheralModel } from "../../registry";
import type { MechanicalContext } from "./context";
import { reported, SETTINGS, settingsIn } from "./keyboard-settings";
import { withEdits } from "./runtime";

/** The valid parts of a profile's `mechanical` property. Settings that are missing stay unchanged. */
export interface SavedSettings {
  /** Keys by layer. */
  readonly keyMaps: readonly (readonly MechanicalKeyEntry[] | null)[];
  readonly keyColors: readonly KeyColorEntry[] | null;
  readonly lighting: MechanicalLightingState | null;
  readonly remembered: Partial<ReturnType<typeof remembered>>;
  readonly knobLighting: AccentLightingState | null;
  readonly macroData: Uint8Array | null;
  readonly settings: KeyboardSettings;
}

const LAYER_NAMES = ["base", "fn", "layer2", "layer3"] as const;
const ENTRY = ["type", "code1", "code2", "code3"] as const;
const COLOR = ["r", "g", "b"] as const;
/** Values of both lights. */
const LIGHT = ["mode", ...EFFECT_VALUES] as const;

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
  const { state, runtime, parts } = context;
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
      ...lights(context),
      macroData: Array.from(parts.macroImage()),
      settings: settingsIn(config),
    },
    exportedAt: new Date().toISOString(),
  };
}

/** Returns the values of the backlight that the page remembers in addition to its current state. */
function remembered({ runtime }: MechanicalContext) {
  return pick(runtime, "lightingColorValue", "lastLightingMode", "lastColorMode", "lastLightingBrightness");
}

/** Returns the lights on the page. */
function lights(context: MechanicalContext) {
  const { lighting, knobLighting } = context.runtime;
  return {
    lighting: { ...lighting },
    ...remembered(context),
    ...(context.model.hasAccentLight() && { knobLighting: { ...knobLighting } }),
  };
}

function neutralSettings({ model }: MechanicalContext): KeyboardSettings {
  return Object.fromEntries(model.settings().map((name) => [name, SETTINGS[name].neutral]));
}

/** Returns a profile for a board that was never read. */
export function neutral(context: MechanicalContext): ProfileData {
  return {
    ...profileOf(context, defaultSkin(context)),
    mechanical: {
      schemaVersion: 1,
      keyMaps: Object.fromEntries(layerNames(context).map((name) => [name, []])),
      keyColors: [],
      ...lights(context),
      macroData: [],
      settings: neutralSettings(context),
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
    remembered: membersLike(remembered(context), mechanical),
    knobLighting: accentLight && {
      enabled: member(mechanical.knobLighting, "enabled") !== false,
      ...accentLight,
    },
    macroData: macroData.length > 0 ? Uint8Array.from(macroData, Number) : null,
    settings: reported(model.firmware(), membersLike(neutralSettings(context), mechanical.settings)),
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

/** Returns the members of a stored record that have the same type as in `example`. Numbers can't be negative. */
function membersLike<Members extends object>(example: Members, record: unknown): Partial<Members> {
  const isValid = ([name, like]: [string, unknown]) => {
    const value = member(record, name);
    return typeof value === typeof like && Number.isFinite(Number(value)) && Number(value) >= 0;
  };
  const valid = Object.entries(example).filter(isValid);
  return Object.fromEntries(valid.map(([name]) => [name, member(record, name)])) as Partial<Members>;
}
