import { MathUtils } from "three";
import type { MouseModel } from "./mouse-model";
import { ACCENT } from "./region-light";

export const POINTED_AT = 0.72;
export const SELECTED = 0.42;
const REGION_STRENGTH = 0.55;

/** Returns the strength of a highlight at a given time, between 0.44 and 1. */
export function pulse(time: number): number {
  return 0.72 + 0.28 * Math.sin(0.0055 * time);
}

/** Highlights one control, and restores the look of all others. */
export function highlight(
  { parts, shared, config }: MouseModel,
  control: string | null,
  strength: number,
): void {
  for (const part of parts) {
    const { material, look } = part;
    const isLit = part.control === control;
    const paleness = look.color
      ? MathUtils.smoothstep(Math.min(look.color.r, look.color.g, look.color.b), 0.12, 0.4)
      : 0;
    // A glow is hardly visible on a pale surface, so tint that instead.
    if (look.color) {
      material.color.copy(look.color);
      if (isLit) material.color.lerp(ACCENT, Math.min(1, strength * 0.85 * paleness));
    }
    material.emissive.copy(isLit ? ACCENT : look.emissive);
    material.emissiveIntensity = isLit ? strength * (1 - 0.6 * paleness) : look.emissiveIntensity;
  }
  for (const { controls, light } of shared.values()) {
    const region = control !== null && controls.includes(control) && config.controls[control]?.region;
    if (region) light.show(region, strength * REGION_STRENGTH);
    else light.hide();
  }
}
