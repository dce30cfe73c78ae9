/*
 * Connects the lighting panel's inputs and buttons to the lighting functions. Sliders, switches
 * and color fields report through "input" events, while the button groups and the palette share
 * one click handler that reads the clicked button's data attributes. The functions are handed over
 * detached from their object, so they can't rely on `this`.
 */
import { bindAll } from "../../core/bind";
import type { Studio } from "../../core/page";
import type { LightingEffects } from "./effect";
import type { KeyLights } from "./key-lights";
import type { KeyPainting } from "./painting";
import type { LightingPanel } from "./panel";

type Actions = LightingEffects & KeyLights & KeyPainting & LightingPanel;

/** Binds the lighting panel and the colors next to the selected keys. */
export function bindLighting(studio: Studio, lighting: Actions): void {
  const { dom, page } = studio;
  const { lightingPalette: palette } = dom;

  // Keyed by the button's `data-lighting-action`.
  const actions: Readonly<Record<string, () => unknown>> = {
    close: () => page.selection.closeKeyPalette(),
    clear: lighting.clearSelectedKeyLighting,
    apply: lighting.applySelectedKeyLighting,
  };

  function choose({ target }: MouseEvent): unknown {
    // A click may land on an element inside a button, so the nearest enclosing button counts.
    // Clicks in the gaps between buttons are ignored.
    const button = target instanceof Element && target.closest("button");
    if (!button) return;
    const { value, direction, lightLayer, preset, swatch, lightingAction = "" } = button.dataset;
    // The checks run on strings, before the conversion. So `data-value="0"` passes as "0" and
    // chooses mode 0, whereas the number 0 would be skipped.
    if (value) return lighting.chooseLighting({ mode: Number(value) });
    if (direction) return lighting.chooseLighting({ direction: Number(direction) });
    if (lightLayer) return lighting.chooseLightingLayer(Number(lightLayer));
    if (preset) return lighting.applyLightingPreset(preset);
    if (swatch) return lighting.previewSelectedKeyLighting(swatch);
    // A button without a known action does nothing.
    return actions[lightingAction]?.();
  }

  function pickExactColor({ target }: Event): void {
    if (target instanceof HTMLInputElement) lighting.previewSelectedKeyLighting(target.value);
  }

  function slide({ target }: Event): void {
    page.ranges.updateRangeProgress(target as HTMLInputElement);
    // This takes no value from the event, because `adjustLighting` reads all the panel's controls
    // itself.
    lighting.adjustLighting();
  }

  bindAll(studio, [
    [dom.lightingPower, "input", () => lighting.setLightingPower(dom.lightingPower.checked)],
    ...[dom.lightBrightness, dom.lightSpeed].map((slider) => [slider, "input", slide] as const),
    [dom.fullColorToggle, "input", lighting.adjustLighting],
    [dom.backgroundColor, "input", lighting.adjustLighting],
    [dom.foregroundColor, "input", lighting.adjustForeground],
    [dom.lightModes, "click", choose],
    [dom.directionGroup, "click", choose],
    [dom.lightingLayerGroup, "click", choose],
    [dom.lightingPresetGroup, "click", choose],
    [dom.readCustomLightingButton, "click", lighting.readCustomLighting],
    [palette, "click", choose],
    [palette, "input", pickExactColor],
  ]);
}
