/*
 * Offers the R series' lighting functions under OVR61 names. The two functions below fill in the
 * OVR61 layout as the model key, while the exports above them need no key and are only renamed.
 */
import { OVR61_LAYOUT } from "../../registry/usb-identities";
import type { LightingEffect } from "../lighting-effect";
import type { MechanicalLightingState } from "../mechanical-manager";
import { rSeriesLightingEffect, rSeriesLightingReadbackIssues } from "./r-series-lighting";

export {
  R61_EFFECTS as OVR61_LIGHTING_EFFECTS,
  rSeriesBaseLightingValue as ovr61BaseLightingValue,
  rSeriesScaledLightingValue as ovr61ScaledLightingValue,
} from "./r-series-lighting";

/**
 * A number that isn't in the table gives Static.
 */
export function ovr61LightingEffect(mode: unknown): LightingEffect {
  return rSeriesLightingEffect(OVR61_LAYOUT, mode);
}

export function ovr61LightingReadbackIssues(
  expected?: Partial<MechanicalLightingState>,
  actual?: Partial<MechanicalLightingState>,
): string[] {
  return rSeriesLightingReadbackIssues(OVR61_LAYOUT, expected, actual);
}
