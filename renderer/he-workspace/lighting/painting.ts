import type { Studio } from "../../core/page";
import type { LightingState } from "../../core/state/he-settings";
import { CUSTOM_LIGHT_MODE } from "../../devices/he-keyboard/light-effects";
import type { LayoutKey, LayoutRecord } from "../../registry/key-records";
import { colorFromHex, hexFromColor, sanitizeHexColor } from "../keys/colors";
import { lightingTargetKeys } from "../keys/roles";
import type { LightingEdits } from "./edits";
import type { InputRest } from "./input-rest";
import type { KeyLights, PaintMap } from "./key-lights";

const FIRST_COLOR = "#ff5a1f";

/** Colors the selected keys. */
export interface KeyPainting {
  /** Gives these keys one color, on the page and on the keyboard, and switches the keyboard to per-key colors. */
  applyKeyLighting(keys: readonly LayoutKey[], color: string, label?: string): Promise<void>;
  /** Colors the selected keys. Without `color`, uses the one in the palette. */
  applySelectedKeyLighting(color?: string): Promise<void>;
  /** Writes key colors, and the effect that shows them if one is given. */
  writeColors(label: string, colors: PaintMap, effect: LightingState | null): Promise<void>;
  clearSelectedKeyLighting(): Promise<void>;
  /**
   * Shows a color on the selected keys. If they are deselected before it is applied, they get their previous colors
   * back.
   */
  previewSelectedKeyLighting(color: string): void;
  /** Shows a color on the selected keys and applies it when the user pauses. Returns false if no key is selected. */
  lightSelectedKeysSoon(color: string): boolean;
  /** Returns the color that all these keys have, or else the foreground color. */
  selectedLightingColor(keys: readonly LayoutKey[]): string;
  /** Returns true if keys show a color that wasn't applied. */
  isPreviewingKeyColors(): boolean;
  /** Returns the key colors on the page, without those that weren't applied. */
  appliedKeyColors(): Map<number, string>;
  /** Restores the colors of previewed keys that are no longer selected. */
  settleLightingPreview(): void;
}

interface Preview {
  /** The previewed colors. If the page has other colors or another keyboard by then, nothing is restored. */
  readonly colors: ReadonlyMap<number, string>;
  readonly layout: LayoutRecord | null;
  readonly former: Map<number, string | undefined>;
}

export function createKeyPainting(
  { state, dom, page }: Studio,
  edits: LightingEdits,
  keyLights: KeyLights,
  { whenInputRests }: InputRest,
): KeyPainting {
  let preview: Preview | null = null;
  const applySoon = whenInputRests(applyKeyLighting);

  const selectedKeys = () => (state.activeTab === "lighting" ? lightingTargetKeys(state) : []);

  const isCurrent = ({ colors, layout }: Preview) => colors === state.keyColors && layout === state.layout;

  function giveBack(isLeft: (index: number) => boolean): void {
    if (!preview) return;
    const { former } = preview;
    for (const [index, color] of former) {
      if (!isLeft(index)) continue;
      former.delete(index);
      if (isCurrent(preview)) keyLights.updateKeyPaint(index, color);
    }
    if (former.size > 0) return;
    preview = null;
    dom.foregroundColor.value = hexFromColor(state.lighting.foregroundColor);
    page.view.syncRiloLighting();
  }

  async function writeColors(label: string, colors: PaintMap, effect: LightingState | null): Promise<void> {
    const written = await keyLights.writeKeyColors(label, colors, effect);
    if (effect) edits.settle(effect, written);
    else page.profiles?.saveActiveProfile();
  }

  async function applyKeyLighting(
    keys: readonly LayoutKey[],
    color: string,
    label = "Key lighting",
  ): Promise<void> {
    if (keys.length === 0) {
      page.core.log(`${label} skipped`, "Select a key first.");
      return;
    }
    giveBack(() => true);
    const foregroundColor = colorFromHex(color);
    const effect = edits.edit({ mode: CUSTOM_LIGHT_MODE, fullColor: 0, foregroundColor });
    const colors = new Map(keys.map(({ index }) => [index, color.toLowerCase()]));
    const written = writeColors(label, colors, effect);
    page.lighting.renderLightingControls();
    page.sidePanel.renderAxisBars();
    page.lighting.renderLightingPalette();
    await written;
  }

  function selectedLightingColor(keys: readonly LayoutKey[]): string {
    const colors = new Set(keys.map(({ index }) => sanitizeHexColor(state.keyColors.get(index), "")));
    colors.delete("");
    const [only, ...others] = colors;
    return only && others.length === 0 ? only : sanitizeHexColor(dom.foregroundColor.value, FIRST_COLOR);
  }

  function previewSelectedKeyLighting(chosen: string): void {
    const keys = selectedKeys();
    if (keys.length === 0) return;
    state.selectedElsewhere = false;
    const color = sanitizeHexColor(chosen, FIRST_COLOR);
    const { keyColors: colors, layout } = state;
    if (!preview || !isCurrent(preview)) preview = { colors, layout, former: new Map() };
    for (const { index } of keys) {
      if (!preview.former.has(index)) preview.former.set(index, colors.get(index));
      keyLights.updateKeyPaint(index, color);
    }
    // Only changes the color field, not the effect: its other settings may be written in the meantime.
    dom.foregroundColor.value = color;
    page.lighting.renderLightingPalette();
    page.view.syncRiloLighting();
  }

  return {
    applyKeyLighting,
    selectedLightingColor,
    previewSelectedKeyLighting,
    writeColors,

    applySelectedKeyLighting(color) {
      const keys = selectedKeys();
      return applyKeyLighting(keys, color ?? selectedLightingColor(keys));
    },

    async clearSelectedKeyLighting() {
      const indexes = selectedKeys().map(({ index }) => index);
      if (indexes.length === 0) return;
      giveBack(() => true);
      const dark = new Map(indexes.map((index) => [index, undefined]));
      const written = writeColors("Key lighting clear", dark, null);
      page.lighting.renderLightingPalette();
      page.view.syncRiloLighting();
      await written;
    },

    lightSelectedKeysSoon(color) {
      const keys = selectedKeys();
      if (keys.length === 0 || state.selectedElsewhere) return false;
      previewSelectedKeyLighting(color);
      applySoon(keys, color);
      return true;
    },

    isPreviewingKeyColors: () => preview !== null,

    appliedKeyColors() {
      const colors = new Map(state.keyColors);
      for (const [index, color] of preview && isCurrent(preview) ? preview.former : []) {
        if (color) colors.set(index, color);
        else colors.delete(index);
      }
      return colors;
    },

    settleLightingPreview() {
      const selected = new Set(selectedKeys().map(({ index }) => index));
      giveBack((index) => !selected.has(index));
    },
  };
}
