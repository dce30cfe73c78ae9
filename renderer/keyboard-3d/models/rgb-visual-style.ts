import type { Underglow } from "./model-config";

/** The look of the light under the keys, which is the same on every model. */
export const IMPROVED_RGB_VISUAL_STYLE: Underglow = Object.freeze({
  depthTest: true,
  depthWrite: false,
  materialOpacity: 1,
  saturationBoost: 1.55,
  bloomIntensity: 0.4,
  bloomScaleX: 1.42,
  bloomScaleY: 1.34,
  renderOrder: 0,
});
