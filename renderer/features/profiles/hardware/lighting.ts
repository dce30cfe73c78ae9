/*
 * Brings a profile's lighting onto the page and the keyboard. Missing settings are first read from
 * the keyboard, then the profile is normalized into a SavedLighting, shown, and written with
 * read-back. Key colors go out before the effect, and only if the profile uses the custom mode.
 * The steps of writeLighting share one device turn, and what the keyboard reports at the end goes
 * back into the page. writeSavedLighting adds a last step that puts the wanted fullColor value
 * back.
 */
import type { LightingState } from "../../../core/state/he-settings";
import { CUSTOM_LIGHT_MODE } from "../../../devices/he-keyboard/light-effects";
import type { HeSdkManager } from "../../../devices/he-keyboard/sdk-types";
import { normalizeColor, sanitizedColorMap } from "../../../he-workspace/keys/colors";
import { isLightingTargetKey } from "../../../he-workspace/keys/roles";
import {
  lightingDifferences,
  readColorLayer,
  readLighting,
  readShownLayer,
} from "../../../he-workspace/lighting/held-lighting";
import type { ProfileContext } from "../context";
import type { SavedHeProfile } from "../he-profile";
import { profileFieldIsAuthoritative } from "./saved-fields";
import { readSurely, SLOW_ATTEMPTS, writeVerified } from "./write-verified";

/**
 * The normalized settings that were shown and written. Keys that are black or can't be lit have no
 * entry in the colors.
 */
export interface SavedLighting {
  readonly lighting: LightingState;
  readonly colors: Map<number, string>;
  readonly customLightLayer: 0 | 1;
}

/**
 * These fields accept a range of numbers. Power and fullColor are handled apart, because they are
 * reduced to 0 or 1.
 */
const NUMBERS = ["mode", "brightness", "speed", "direction"] as const;
const COLORS = ["foregroundColor", "backgroundColor"] as const;
const BLACK = "#000000";

/**
 * Shows the lighting and writes it to the keyboard. Throws an error that names what the keyboard doesn't have
 * afterwards.
 */
export function writeLighting(context: ProfileContext, data: SavedHeProfile): Promise<SavedLighting> {
  const { state, page } = context;
  const settleWithin = SLOW_ATTEMPTS;

  async function readColors(manager: HeSdkManager, layer: 0 | 1): Promise<Map<number, string>> {
    return page.lighting.customLightingMapFromData(await readColorLayer(manager, layer));
  }

  /** Adds the keyboard's own settings to an older profile that lacks them. */
  async function completed(manager: HeSdkManager): Promise<SavedHeProfile> {
    const lacks = (member: "keyColors" | "lighting") => !profileFieldIsAuthoritative(data, member);
    // A shallow copy, so that filling in members doesn't change the profile that the caller
    // passed.
    const found = { ...data };
    if (lacks("lighting")) {
      found.lighting = await readSurely(context, manager, "lighting settings", readLighting);
    }
    // Only an explicit false rules out key colors. An unknown capability counts as present.
    if (lacks("keyColors") && state.deviceInfo?.isCustomLight !== false) {
      const read = async () => {
        // The layer is settled before its colors are read. A layer in the profile wins, then the
        // one the keyboard reports, then the page's. If the read is repeated, the layer found
        // first stays.
        found.customLightLayer ??= (await readShownLayer(manager)) ?? state.customLightLayer;
        return readColors(manager, layerOf(found));
      };
      found.keyColors = [...(await readSurely(context, manager, "per-key lighting", read))];
    }
    return found;
  }

  function savedLighting(known: SavedHeProfile): SavedLighting {
    const saved = (known.lighting ?? {}) as Partial<LightingState>;
    const now = state.lighting;
    const numbers = NUMBERS.map((field) => {
      // A missing, null or non-numeric value becomes NaN and keeps the current setting, while -5
      // becomes 0.
      const value = Number(saved[field] ?? Number.NaN);
      return [field, Number.isFinite(value) ? Math.max(0, value) : now[field]] as const;
    });
    const colors = COLORS.map((field) => [field, normalizeColor(saved[field] ?? now[field])] as const);
    const lit = new Set((state.layout?.keys ?? []).filter(isLightingTargetKey).map(({ index }) => index));
    // Black means unlit, the same as having no entry. Dropping it keeps the number of colors
    // meaningful for the comparison in writeColors.
    const painted = [...sanitizedColorMap(known.keyColors)].filter(
      ([index, color]) => lit.has(index) && color !== BLACK,
    );
    // Current settings come first, so fields that the profile doesn't cover survive. A saved power
    // of 5 becomes 1, but a fullColor of 2 becomes 0, because only exactly 1 turns it on.
    return {
      lighting: {
        ...now,
        ...Object.fromEntries([...numbers, ...colors]),
        power: Number(Number(saved.power ?? now.power) !== 0),
        fullColor: Number(Number(saved.fullColor ?? now.fullColor) === 1),
      },
      colors: new Map(painted),
      customLightLayer: layerOf(known),
    };
  }

  function writeColors(manager: HeSdkManager, { colors, customLightLayer: layer }: SavedLighting) {
    return writeVerified(context, manager, {
      name: "per-key lighting",
      settleWithin,
      async read() {
        return { shown: await readShownLayer(manager), held: await readColors(manager, layer) };
      },
      // If the layer is unknown, the first check reports a difference even when the colors match.
      // That forces one write, after which only the colors decide.
      difference({ shown, held }, isWritten) {
        // The keyboard shows the layer that was written last. If it doesn't report which one that is, write this one.
        if (shown === null ? !isWritten : shown !== layer)
          return "The keyboard is showing its other color layer.";
        // Equal sizes are needed as well, or an extra colored key on the keyboard would go
        // unnoticed.
        const isSame =
          held.size === colors.size && [...colors].every(([index, color]) => held.get(index) === color);
        const counts = `expected ${colors.size} colored keys, received ${held.size}`;
        return isSame ? "" : `Per-key lighting remains different: ${counts}.`;
      },
      async write() {
        // The payload doesn't name a layer, so the manager's layer has to be set before the call.
        manager.lightLayer = layer;
        await manager.setCustomLighting(page.lighting.customLightingPayloadFromState(colors));
      },
    });
  }

  function writeEffect(manager: HeSdkManager, { lighting }: SavedLighting) {
    return writeVerified(context, manager, {
      name: "lighting settings",
      settleWithin,
      read: readLighting,
      // The value of fullColor counts only until the first write. Afterwards the keyboard may
      // report another one for its effect, and that must not make the write fail.
      difference(held, isWritten) {
        const fields = held
          ? lightingDifferences(lighting, held, { fullColor: !isWritten })
          : ["unreadable response"];
        return fields.length > 0 ? `Lighting settings remain different: ${fields.join(", ")}.` : "";
      },
      write: () => manager.setLighting(page.lighting.sdkLightPayload(lighting), false),
    });
  }

  // The state is set before anything is rendered, because the controls are drawn from it.
  function show({ lighting, colors, customLightLayer }: SavedLighting): void {
    page.lighting.setActiveLightingState(lighting);
    Object.assign(state, { keyColors: colors, customLightLayer });
    page.lighting.renderLightingControls();
    page.lighting.renderLightingLayerControls();
    page.heWorkspace.renderKeyboard();
    page.view.syncRiloLighting();
  }

  return page.keymap.inDeviceTurn(async (manager) => {
    // Completion has to come before show. Once shown, the page's state holds the new values and no
    // longer tells what was there before.
    const saved = savedLighting(await completed(manager));
    show(saved);
    // An empty color map is still written in this mode, which clears colors left by another
    // profile.
    if (saved.lighting.mode === CUSTOM_LIGHT_MODE) {
      if (saved.colors.size === 0) {
        page.core.log(
          "Per-key RGB is empty",
          "This profile uses the Custom layer but has no key colours saved, so the keyboard stays dark. Pick an effect mode or paint some keys.",
        );
      }
      // With any other effect, the key colors would cover it.
      if (state.deviceInfo?.isCustomLight !== false) await writeColors(manager, saved);
    }
    // The page takes over what the keyboard reports, which may differ from the saved values in
    // fullColor.
    page.lighting.ingestLighting(await writeEffect(manager, saved));
    return saved;
  });
}

export async function writeSavedLighting(context: ProfileContext, data: SavedHeProfile): Promise<boolean> {
  const { page } = context;
  // Taken from the saved settings, not from the state, which by now holds the keyboard's report.
  const { fullColor } = (await writeLighting(context, data)).lighting;
  // The keyboard's own value depends on its effect, and the next edit would save it in the profile.
  page.lighting.setActiveLightingState({ fullColor });
  page.lighting.renderLightingControls();
  return true;
}

/**
 * Accepts 1 and "1". A missing value or any other number, such as 2, gives layer 0.
 */
function layerOf({ customLightLayer }: SavedHeProfile): 0 | 1 {
  return Number(customLightLayer) === 1 ? 1 : 0;
}
