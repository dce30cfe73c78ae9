import type { Studio } from "../../studio/core/page";
import { createLightingEffects, type LightingEffects } from "./effect";
import { createKeyLights, type KeyLights } from "./key-lights";
import { createKeyPainting, type KeyPainting } from "./painting";
import { createLightingPalette, type LightingPalette } from "./palette";
import { createLightingPanel, type LightingPanel } from "./panel";

export interface Lighting extends LightingEffects, KeyLights, KeyPainting, LightingPalette, LightingPanel {}

/** The keyboard's lighting engine, and the colours of single keys. */
export function createLighting(studio: Studio): Lighting {
  return {
    ...createLightingEffects(studio),
    ...createKeyLights(studio),
    ...createKeyPainting(studio),
    ...createLightingPalette(studio),
    ...createLightingPanel(studio),
  };
}
