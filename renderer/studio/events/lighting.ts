import type { Studio } from "../core/page";
import { bindAll } from "./bind";

/** The lighting panel, and the colours beside the selected keys. */
export function bindLighting(studio: Studio): void {
  const { dom, page } = studio;
  const { lightingPalette: palette } = dom;

  const actions: Readonly<Record<string, () => unknown>> = {
    close: page.closeKeyPalette,
    clear: page.clearSelectedKeyLighting,
    apply: page.applySelectedKeyLighting,
  };

  function choose({ target }: MouseEvent): unknown {
    const button = target instanceof Element && target.closest("button");
    if (!button) return;
    const { value, direction, lightLayer, preset, swatch, lightingAction = "" } = button.dataset;
    if (value) return page.chooseLighting({ mode: Number(value) });
    if (direction) return page.chooseLighting({ direction: Number(direction) });
    if (lightLayer) return page.chooseLightingLayer(Number(lightLayer));
    if (preset) return page.applyLightingPreset(preset);
    if (swatch) return page.previewSelectedKeyLighting(swatch);
    return actions[lightingAction]?.();
  }

  function pickExactColor({ target }: Event): void {
    if (target instanceof HTMLInputElement) page.previewSelectedKeyLighting(target.value);
  }

  bindAll(studio, [
    [dom.lightingPower, "input", () => page.setLightingPower(dom.lightingPower.checked)],
    [dom.lightBrightness, "input", page.adjustLighting],
    [dom.lightSpeed, "input", page.adjustLighting],
    [dom.fullColorToggle, "input", page.adjustLighting],
    [dom.backgroundColor, "input", page.adjustLighting],
    [dom.foregroundColor, "input", page.adjustForeground],
    [dom.lightModes, "click", choose],
    [dom.directionGroup, "click", choose],
    [dom.lightingLayerGroup, "click", choose],
    [dom.lightingPresetGroup, "click", choose],
    [dom.readCustomLightingButton, "click", page.readCustomLighting],
    [palette, "click", choose],
    [palette, "input", pickExactColor],
  ]);
}
