import { Color } from "three";
import type { Underglow } from "../models/model-config";
import { DARK, type Effect } from "./effect";

const DARKEST = 0.002;
const shown = new Color();

/** Returns an effect that shows the keyboard's current colors at full strength, with their brightness as opacity. */
export function liveEffect({
  liveColorOpacity = 1,
  liveColorGamma = 1,
  liveStaticModes = [4, 253],
  opacityScale = 1,
}: Underglow = {}): Effect {
  return ({ index }, { keyColors, mode }) => {
    const sample = keyColors.get(index);
    const peak = sample ? Math.max(sample.r, sample.g, sample.b) : 0;
    if (!sample || peak <= DARKEST) return DARK;
    const strength = liveStaticModes.includes(mode) ? 1 : peak ** liveColorGamma;
    return {
      color: shown.copy(sample).multiplyScalar(1 / peak),
      opacity: (liveColorOpacity * strength) / Math.max(0.002, opacityScale),
    };
  };
}
