/*
 * Turns clicks and input in the lighting controls into calls to page.lighting. Buttons share one
 * click handler, which reads the meaning from their data attributes, so buttons that are drawn
 * later work without a new listener. Sliders, switches and colours use "input", which fires during
 * a drag and not just at its end.
 */
import { bindAll } from "../core/bind";
import type { Studio } from "../core/page";

/** The lighting panel, and the colours beside the selected keys. */
export function bindLighting(studio: Studio): void {
  const { dom, page } = studio;
  const { lightingPalette: palette } = dom;

  const actions: Readonly<Record<string, () => unknown>> = {
    close: page.selection.closeKeyPalette,
    clear: page.lighting.clearSelectedKeyLighting,
    apply: page.lighting.applySelectedKeyLighting,
  };

  function choose({ target }: MouseEvent): unknown {
    // A click may hit an icon or label inside a button, so the search goes upwards. Clicks between
    // the buttons end here.
    const button = target instanceof Element && target.closest("button");
    if (!button) return;
    const { value, direction, lightLayer, preset, swatch, lightingAction = "" } = button.dataset;
    // Data attributes are strings, so mode "0" counts as set and becomes the number 0. Testing
    // after the conversion would lose it.
    if (value) return page.lighting.chooseLighting({ mode: Number(value) });
    if (direction) return page.lighting.chooseLighting({ direction: Number(direction) });
    if (lightLayer) return page.lighting.chooseLightingLayer(Number(lightLayer));
    if (preset) return page.lighting.applyLightingPreset(preset);
    if (swatch) return page.lighting.previewSelectedKeyLighting(swatch);
    // A button without any of these attributes looks up the empty name, finds no action and does
    // nothing.
    return actions[lightingAction]?.();
  }

  // Input events bubble, so one listener on the palette serves the fields in it.
  function pickExactColor({ target }: Event): void {
    if (target instanceof HTMLInputElement) page.lighting.previewSelectedKeyLighting(target.value);
  }

  bindAll(studio, [
    [dom.lightingPower, "input", () => page.lighting.setLightingPower(dom.lightingPower.checked)],
    [dom.lightBrightness, "input", page.lighting.adjustLighting],
    [dom.lightSpeed, "input", page.lighting.adjustLighting],
    [dom.fullColorToggle, "input", page.lighting.adjustLighting],
    [dom.backgroundColor, "input", page.lighting.adjustLighting],
    [dom.foregroundColor, "input", page.lighting.adjustForeground],
    [dom.lightModes, "click", choose],
    [dom.directionGroup, "click", choose],
    [dom.lightingLayerGroup, "click", choose],
    [dom.lightingPresetGroup, "click", choose],
    [dom.readCustomLightingButton, "click", page.lighting.readCustomLighting],
    [palette, "click", choose],
    [palette, "input", pickExactColor],
  ]);
}
