import type { StudioState } from "../../core/state";
import type { SettingsGroup } from "../../core/state/he-settings";
import {
  defaultLighting,
  type HeSettingsState,
  type LightingState,
  type TriggerSettings,
  type WinLockSettings,
} from "../../core/state/he-settings";
import type { MappedKey } from "../../core/state/keys";
import type { ProfileData } from "../../core/state/profiles";
import { isRecord } from "../../core/stored";
import { supportedWinLockSettings } from "../../devices/he-keyboard/game-lock";
import type { KeyLayer } from "../../devices/he-keyboard/sdk-types";
import { belongsToKeyboard } from "../../he-workspace/advanced/bindings";
import { normalizedKeyMapEntries } from "../../he-workspace/keymap/mapped-keys";
import { safeMapEntries, sanitizedColorMap } from "../../he-workspace/keys/colors";
import { normalizeDeadbandList } from "../../he-workspace/performance/stored-deadbands";
import { normalizeSocdList } from "../../he-workspace/socd/stored-rules";
import { normalizeTriggerSettings } from "../../he-workspace/trigger/settings";
import type { ProfileContext } from "./context";
import { keyMapEntriesWithoutGamepad, profileFieldIsAuthoritative } from "./hardware/saved-fields";
import { cloneProfileValue } from "./records";

type Pairs<Value> = readonly (readonly [index: number, value: Value])[];

/** The settings in a Hall-effect keyboard's profile. Lists name keys by their layout index. */
export interface HeProfile
  extends Pick<
    HeSettingsState,
    | "advancedKeys"
    | "customLightLayer"
    | "deadband"
    | "keyAxis"
    | "lighting"
    | "macroProfile"
    | "macros"
    | "pollRate"
    | "sideLighting"
    | "socdList"
    | "socdPower"
    | "winLock"
  > {
  layer: KeyLayer;
  keyboardView: string;
  riloSkin: string;
  keyMaps: Record<KeyLayer, Pairs<MappedKey>>;
  gamepadPresets: Record<"xbox" | "classical", Pairs<string>>;
  triggers: Pairs<TriggerSettings>;
  keyColors: Pairs<string>;
  /** A `KeyColorLayer`. Missing if only the keyboard has these colors. */
  otherLayerColors: unknown;
  /** Length of a travel step in millimeters, for all distances in the profile. */
  travelStepMm: number;
}

/** A stored profile. Older versions left members out, and an imported file may hold anything. */
export type SavedHeProfile = Pick<ProfileData, "layout" | "version"> & {
  readonly [Name in keyof HeProfile]?: unknown;
};

/** Groups of settings that are written and verified together, with their names in the log. Written in this order. */
export const HE_PARTS = {
  keyMaps: "key mappings",
  triggers: "trigger tuning",
  lighting: "lighting",
  deadband: "deadband",
  socd: "SOCD",
  keyAxis: "switch axis",
  winLock: "Game Lock",
} as const;

export type HePart = keyof typeof HE_PARTS;

interface Member<Value> {
  /** Groups that the member belongs to. A member without one is never written to a keyboard. */
  readonly part?: HePart | readonly HePart[];
  /** Readings that are needed to get the member from the keyboard. */
  readonly readWith?: readonly SettingsGroup[];
  /** Returns the value for a profile whose keyboard was never read. */
  neutral?(): Value;
  /** Returns the value on the page. */
  take(context: ProfileContext): Value;
  /** Shows the stored value on the page. */
  stage?(context: ProfileContext, data: SavedHeProfile): void;
}

export const DEFAULT_PROFILE_LIGHTING: Readonly<LightingState> = Object.freeze(defaultLighting());

export const DEFAULT_PROFILE_WIN_LOCK: Readonly<WinLockSettings> = Object.freeze({
  lockWin: false,
  lockShiftTab: false,
  lockAltTab: false,
  lockAltF4: false,
  is6Key: false,
});

/** Describes each member, in the order in which they are shown. To add one, add it here and to `HeProfile`. */
export const HE_MEMBERS: { readonly [Name in keyof HeProfile]: Member<HeProfile[Name]> } = {
  advancedKeys: {
    neutral: () => [],
    take: ({ state }) => state.advancedKeys,
    stage(context, { advancedKeys }) {
      if (wasReported(context, "advancedKeys")) return;
      context.state.advancedKeys = Array.isArray(advancedKeys) ? cloneProfileValue(advancedKeys) : [];
    },
  },
  macroProfile: {
    neutral: () => null,
    take: ({ state }) => state.macroProfile,
    stage(context, { macroProfile }) {
      if (wasReported(context, "macros") || !isRecord(macroProfile)) return;
      context.state.macroProfile = cloneProfileValue(macroProfile) as unknown as StudioState["macroProfile"];
    },
  },
  macros: {
    neutral: () => [],
    take: ({ state }) => state.macros,
    stage(context, data) {
      const macros = context.state.macroProfile?.macros ?? data.macros;
      if (!wasReported(context, "macros") && Array.isArray(macros))
        context.state.macros = cloneProfileValue(macros);
    },
  },
  keyMaps: {
    part: "keyMaps",
    readWith: ["keyMap", "fnKeyMap"],
    neutral: () => ({ default: [], fn: [] }),
    take: (context) =>
      byLayer((layer) => pairs(keyMapEntriesWithoutGamepad(context, context.state.keyMaps[layer], layer))),
    stage(context, { keyMaps }) {
      const { state } = context;
      const stored = isRecord(keyMaps) ? keyMaps : {};
      state.profileKeyMaps = stored;
      state.keyMaps = byLayer((layer) => {
        const { map } = normalizedKeyMapEntries(state, stored[layer], layer);
        if (!wasReported(context, layer === "fn" ? "fnKeyMap" : "keyMap")) return map;
        // The keys that play macros, combos and advanced keys are the keyboard's own.
        const remaps = [...map].filter(([, action]) => !belongsToKeyboard(action));
        const bindings = [...state.keyMaps[layer]].filter(([, action]) => belongsToKeyboard(action));
        return new Map([...remaps, ...bindings]);
      });
    },
  },
  gamepadPresets: {
    part: "keyMaps",
    neutral: () => ({ xbox: [], classical: [] }),
    take: ({ state: { gamepadPresets } }) => ({
      xbox: pairs(gamepadPresets.xbox),
      classical: pairs(gamepadPresets.classical),
    }),
    stage({ state, profiles }, { gamepadPresets }) {
      state.gamepadPresets = profiles.sanitizedGamepadPresets(gamepadPresets);
      profiles.harvestLegacyGamepadEntries(state.keyMaps.default);
      profiles.harvestLegacyGamepadEntries(state.keyMaps.fn);
    },
  },
  triggers: {
    part: "triggers",
    readWith: ["triggers"],
    neutral: () => [],
    take: ({ state }) => pairs(state.triggers),
    stage({ state, page }, { triggers }) {
      page.trigger.clearTriggerDraft();
      state.triggers = new Map(
        safeMapEntries(triggers).flatMap(([index, stored]) => {
          const settings = normalizeTriggerSettings(stored, page.trigger.triggerUnitMm());
          return settings ? [[Number(index), settings] as const] : [];
        }),
      );
    },
  },
  deadband: {
    part: "deadband",
    readWith: ["deadband"],
    neutral: () => [],
    take: ({ state }) => state.deadband,
    stage({ state, page }, data) {
      page.performance.clearDeadbandDraft();
      if ("deadband" in data) state.deadband = normalizeDeadbandList(state, data.deadband);
    },
  },
  travelStepMm: {
    part: ["triggers", "deadband"],
    take: ({ page }) => page.trigger.triggerUnitMm(),
  },
  keyAxis: {
    part: "keyAxis",
    readWith: ["switches"],
    neutral: () => [],
    take: ({ state }) => state.keyAxis,
    stage({ state }, data) {
      const { keyAxis } = data;
      if (profileFieldIsAuthoritative(data, "keyAxis") && Array.isArray(keyAxis)) {
        state.keyAxis = cloneProfileValue(keyAxis);
      }
    },
  },
  lighting: {
    part: "lighting",
    readWith: ["lighting"],
    neutral: defaultLighting,
    take: ({ state }) => state.lighting,
    stage: stageLight("lighting"),
  },
  sideLighting: {
    neutral: defaultLighting,
    take: ({ state }) => state.sideLighting,
    stage: stageLight("sideLighting"),
  },
  keyColors: {
    part: "lighting",
    readWith: ["keyColors"],
    neutral: () => [],
    take: ({ page }) => pairs(page.lighting.appliedKeyColors()),
    stage({ state }, { keyColors }) {
      state.keyColors = sanitizedColorMap(keyColors);
    },
  },
  customLightLayer: {
    part: "lighting",
    neutral: () => 0,
    take: ({ state }) => state.customLightLayer,
    stage({ state }, { customLightLayer }) {
      state.customLightLayer = customLightLayer === 1 ? 1 : 0;
    },
  },
  // Written to the keyboard when the user shows this layer
  otherLayerColors: {
    take: ({ state }) => state.otherLayerColors,
    stage({ state }, { otherLayerColors }) {
      state.otherLayerColors = otherLayerColors;
    },
  },
  winLock: {
    part: "winLock",
    readWith: ["gameLock"],
    neutral: () => ({ ...DEFAULT_PROFILE_WIN_LOCK }),
    take: ({ state }) => state.winLock,
    stage({ state }, data) {
      if (!profileFieldIsAuthoritative(data, "winLock")) return;
      state.winLock = { ...DEFAULT_PROFILE_WIN_LOCK, ...supportedWinLockSettings(data.winLock) };
    },
  },
  socdList: {
    part: "socd",
    readWith: ["socd"],
    neutral: () => [],
    take: ({ state }) => state.socdList,
    stage({ state, page }, { socdList }) {
      page.socd.clearSocdDraft();
      state.socdList = normalizeSocdList(socdList);
    },
  },
  socdPower: {
    part: "socd",
    readWith: ["socd"],
    neutral: () => false,
    take: ({ state }) => state.socdPower,
    stage({ state }, { socdPower }) {
      state.socdPower = Boolean(socdPower);
    },
  },
  // Recorded only: selecting a profile doesn't change it
  pollRate: { neutral: () => 1, take: ({ state }) => state.pollRate },
  // The view of the keyboard. `applyProfileSnapshot` sets the layer and the view itself.
  layer: { neutral: () => "default", take: ({ state }) => state.layer },
  keyboardView: { neutral: () => "3d", take: ({ state }) => state.keyboardView },
  riloSkin: {
    take: ({ state }) => state.riloSkin,
    stage({ page }, { riloSkin }) {
      if (typeof riloSkin === "string") page.view.setRiloSkin(riloSkin, { persist: false });
    },
  },
};

export const HE_MEMBER_NAMES = Object.keys(HE_MEMBERS) as readonly (keyof HeProfile)[];

export function membersOfPart(part: HePart): (keyof HeProfile)[] {
  return HE_MEMBER_NAMES.filter((name) => [HE_MEMBERS[name].part].flat().includes(part));
}

/** Returns true if the page has these settings from the keyboard. Profiles don't replace them then. */
function wasReported({ page }: ProfileContext, group: SettingsGroup): boolean {
  return page.core.hasDevice() && page.readIn.readSettings().groups.has(group);
}

function stageLight(member: "lighting" | "sideLighting") {
  return ({ state }: ProfileContext, data: SavedHeProfile): void => {
    if (!profileFieldIsAuthoritative(data, member)) return;
    state[member] = cloneProfileValue({ ...DEFAULT_PROFILE_LIGHTING, ...(data[member] as object) });
  };
}

function byLayer<Value>(of: (layer: KeyLayer) => Value): Record<KeyLayer, Value> {
  return { default: of("default"), fn: of("fn") };
}

/** Lists the entries by key, so that equal settings give equal lists. */
function pairs<Value>(map: Iterable<readonly [number, Value]>): Pairs<Value> {
  return [...map].sort(([one], [other]) => one - other);
}
