import { CUSTOM_LIGHT_MODE } from "../../devices/he-keyboard/light-effects";
import type { SdkColor, SdkLighting } from "../../devices/he-keyboard/sdk-types";
import type { Studio } from "../../studio/core/page";
import type { LightingState } from "../../studio/core/state/he-settings";
import { errorMessage } from "../../studio/core/texts";
import { colorFromHex, normalizeColor, sdkColor } from "../keys/colors";
import { isLightingTargetKey, lightingTargetKeys } from "../keys/roles";
import { writeRepeatable } from "../repeatable-write";
import type { KeyLights } from "./key-lights";
import type { KeyPainting } from "./painting";

/** The keyboard's own lighting engine: one effect and its settings. */
export interface LightingEffects {
  setActiveLightingState(patch: Partial<LightingState>): void;
  /** The record as the keyboard's SDK takes it. */
  sdkLightPayload(lighting: LightingState): SdkLighting<SdkColor>;
  /** Takes over what a read or a profile tells. */
  ingestLighting(data: Partial<SdkLighting> | null): void;

  setLightingPower(enabled: boolean): Promise<void>;
  /** Chooses the effect or its direction. */
  chooseLighting(choice: { mode: number } | { direction: number }): Promise<void>;
  /** Takes what the panel's sliders, switches and colours say, and writes it as soon as they rest. */
  adjustLighting(): void;
  /** Takes the foreground colour from the panel: for the selected keys, else for the effect. */
  adjustForeground(): void;
  /**
   * Writes the effect. With keys selected it lights those instead: in the given colour, or, without one, those that
   * have no colour yet.
   */
  applyLighting(color?: string): Promise<void>;
}

type Numbers = {
  [Field in keyof LightingState as LightingState[Field] extends number ? Field : never]: true;
};

const NUMBERS: Numbers = {
  power: true,
  mode: true,
  brightness: true,
  speed: true,
  direction: true,
  fullColor: true,
};

export function createLightingEffects(
  studio: Studio,
  keyLights: KeyLights,
  painting: KeyPainting,
): LightingEffects {
  const { state, dom, page } = studio;
  const writeSoon = whenInputRests(page, writeEffect);
  /** On its way to the keyboard as a whole: what is read meanwhile must not take it off the page. */
  let unwritten: LightingState | null = null;

  function setActiveLightingState(patch: Partial<LightingState>): void {
    state.lighting = { ...state.lighting, ...patch };
  }

  /** The sliders keep within what this keyboard can do; a profile may come from another one. */
  function updateLightingFromControls(): void {
    setActiveLightingState({
      power: Number(!dom.lightingPower.checked),
      brightness: Number(dom.lightBrightness.value),
      speed: Number(dom.lightSpeed.value),
      fullColor: Number(dom.fullColorToggle.checked),
      backgroundColor: colorFromHex(dom.backgroundColor.value),
    });
    unwritten = state.lighting;
    page.view.syncRiloLighting();
  }

  function sdkLightPayload(lighting: LightingState): SdkLighting<SdkColor> {
    const sdk = page.core.sdkExports();
    return {
      ...lighting,
      foregroundColor: sdkColor(sdk, normalizeColor(lighting.foregroundColor)),
      backgroundColor: sdkColor(sdk, normalizeColor(lighting.backgroundColor)),
    };
  }

  async function writeEffect(): Promise<void> {
    updateLightingFromControls();
    const { lighting } = state;
    try {
      const payload = sdkLightPayload(lighting);
      await writeRepeatable(studio, "Lighting", (manager) => manager.setLighting(payload, false));
    } finally {
      if (unwritten === lighting) unwritten = null;
    }
    page.profiles?.saveActiveProfile();
  }

  /** A profile with an effect leaves the keyboard the colours of the one before, until its own are to be seen. */
  async function writeColors(): Promise<void> {
    const keys = (state.layout?.keys ?? []).filter(isLightingTargetKey);
    const indexes = keys.map(({ index }) => index);
    await keyLights.writeKeyColors("Lighting", indexes, sdkLightPayload(state.lighting));
  }

  function adjustLighting(): void {
    updateLightingFromControls();
    writeSoon();
  }

  async function applyLighting(color?: string): Promise<void> {
    const keys = lightingTargetKeys(state);
    if (keys.length === 0) await writeEffect();
    else if (color) await painting.applyKeyLighting(keys, color);
    else await painting.lightSelectedKeys();
  }

  return {
    setActiveLightingState,
    sdkLightPayload,
    adjustLighting,
    applyLighting,

    ingestLighting(data) {
      if (!data || unwritten) return;
      const told = (Object.keys(NUMBERS) as (keyof Numbers)[]).filter((field) => data[field] != null);
      setActiveLightingState({
        ...Object.fromEntries(told.map((field) => [field, Number(data[field])])),
        ...(data.foregroundColor && { foregroundColor: normalizeColor(data.foregroundColor) }),
        ...(data.backgroundColor && { backgroundColor: normalizeColor(data.backgroundColor) }),
      });
      page.lighting.renderLightingControls();
    },

    async setLightingPower(enabled) {
      setActiveLightingState({ power: Number(!enabled) });
      page.lighting.renderLightingControls();
      await writeRepeatable(studio, enabled ? "Lighting on" : "Lighting off", (manager) =>
        enabled ? manager.openLighting(false) : manager.closedLighting(false),
      );
      page.profiles?.saveActiveProfile();
    },

    async chooseLighting(choice) {
      setActiveLightingState(choice);
      page.lighting.renderLightingControls();
      page.sidePanel.renderAxisBars();
      const colored = "mode" in choice && choice.mode === CUSTOM_LIGHT_MODE && state.keyColors.size > 0;
      if (colored && lightingTargetKeys(state).length === 0) await writeColors();
      else await applyLighting();
    },

    adjustForeground() {
      const color = dom.foregroundColor.value;
      if (painting.lightSelectedKeysSoon(color)) return;
      setActiveLightingState({ foregroundColor: colorFromHex(color) });
      adjustLighting();
    },
  };
}

/** Milliseconds without input */
const REST = 180;

/** Drags and colour pickers tell every step, and a keyboard needs the last one only. */
export function whenInputRests<Values extends unknown[]>(
  page: Studio["page"],
  write: (...values: Values) => Promise<void>,
): (...values: Values) => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  return (...values) => {
    clearTimeout(timer);
    timer = setTimeout(
      () => write(...values).catch((error) => page.core.log("Lighting failed", errorMessage(error))),
      REST,
    );
  };
}
