import type { Studio } from "../../core/page";
import type { LightingState } from "../../core/state/he-settings";
import { CUSTOM_LIGHT_MODE } from "../../devices/he-keyboard/light-effects";
import type { SdkColor, SdkLighting } from "../../devices/he-keyboard/sdk-types";
import { colorFromHex, normalizeColor, sdkColor } from "../keys/colors";
import { writeSetting } from "../setting-write";
import type { LightingEdits } from "./edits";
import { type HeldLighting, lightingRefusal, NOT_TAKEN, readLighting } from "./held-lighting";
import type { InputRest } from "./input-rest";
import type { KeyPainting } from "./painting";

/** The keyboard's own lighting engine: one effect and its settings. */
export interface LightingEffects {
  setActiveLightingState(patch: Partial<LightingState>): void;
  /** Returns the record in the form that the keyboard's SDK takes. */
  sdkLightPayload(lighting: LightingState): SdkLighting<SdkColor>;
  /** Updates the page's settings from a read or a profile. */
  ingestLighting(data: HeldLighting | null): void;

  setLightingPower(enabled: boolean): Promise<void>;
  /** Changes the effect or its options. */
  chooseLighting(choice: Partial<LightingState>): Promise<void>;
  /** Reads the panel's sliders, switches and colors, and writes them when the user pauses. */
  adjustLighting(): void;
  /** Reads the foreground color from the panel. It is for the selected keys, or for the effect if none is selected. */
  adjustForeground(): void;
}

export function createLightingEffects(
  studio: Studio,
  edits: LightingEdits,
  painting: KeyPainting,
  { whenInputRests }: InputRest,
): LightingEffects {
  const { state, dom, page } = studio;
  const writeSoon = whenInputRests(() => write("Lighting", editFromControls()));

  function setActiveLightingState(patch: Partial<LightingState>): void {
    state.lighting = { ...state.lighting, ...patch };
  }

  function sdkLightPayload(lighting: LightingState): SdkLighting<SdkColor> {
    const sdk = page.core.sdkExports();
    return {
      ...lighting,
      foregroundColor: sdkColor(sdk, normalizeColor(lighting.foregroundColor)),
      backgroundColor: sdkColor(sdk, normalizeColor(lighting.backgroundColor)),
    };
  }

  async function write(label: string, lighting: LightingState): Promise<void> {
    const result = await writeSetting(studio, label, {
      groups: ["lighting"],
      write: async (manager) => manager.setLighting(sdkLightPayload(lighting), false),
      read: readLighting,
      refusal: (held) => lightingRefusal(lighting, held),
    });
    edits.settle(lighting, result);
  }

  /**
   * Takes the values from the panel. Its sliders are limited to what this keyboard supports, while a profile may come
   * from another one.
   */
  function editFromControls(): LightingState {
    return edits.edit({
      power: Number(!dom.lightingPower.checked),
      brightness: Number(dom.lightBrightness.value),
      speed: Number(dom.lightSpeed.value),
      fullColor: Number(dom.fullColorToggle.checked),
      backgroundColor: colorFromHex(dom.backgroundColor.value),
    });
  }

  function adjustLighting(): void {
    editFromControls();
    page.view.syncRiloLighting();
    writeSoon();
  }

  return {
    setActiveLightingState,
    sdkLightPayload,
    adjustLighting,

    ingestLighting(data) {
      if (!data || edits.isUnderWay()) return;
      setActiveLightingState(data);
      page.lighting.renderLightingControls();
    },

    async setLightingPower(enabled) {
      const lighting = edits.edit({ power: Number(!enabled) });
      page.lighting.renderLightingControls();
      const result = await writeSetting(studio, enabled ? "Lighting on" : "Lighting off", {
        groups: ["lighting"],
        write: (manager) => (enabled ? manager.openLighting(false) : manager.closedLighting(false)),
        read: readLighting,
        refusal: ({ power }) => (power === lighting.power ? "" : NOT_TAKEN),
      });
      edits.settle(lighting, result);
    },

    async chooseLighting(choice) {
      edits.edit(choice);
      page.lighting.renderLightingControls();
      page.sidePanel.renderAxisBars();
      const lighting = editFromControls();
      if (choice.mode !== CUSTOM_LIGHT_MODE) return write("Lighting", lighting);
      // While an effect is running, the keyboard may still have another profile's key colors.
      await painting.writeColors("Lighting", new Map(), lighting);
    },

    adjustForeground() {
      const color = dom.foregroundColor.value;
      if (painting.lightSelectedKeysSoon(color)) return;
      edits.edit({ foregroundColor: colorFromHex(color) });
      adjustLighting();
    },
  };
}
