/*
 * Builds the lighting parts, connects them to the panel and returns the functions that the rest of
 * the page reaches as one object. The order of creation follows the arguments: painting needs the
 * edits, the key lights and the input rest, and the effects and the panel need painting.
 */
import type { Studio } from "../../core/page";
import { pick } from "../../core/stored";
import { bindLighting } from "./controls";
import { createLightingEdits } from "./edits";
import { createLightingEffects } from "./effect";
import { createInputRest } from "./input-rest";
import { createKeyLights } from "./key-lights";
import { createKeyPainting } from "./painting";
import { createLightingPalette } from "./palette";
import { createLightingPanel } from "./panel";

export type Lighting = ReturnType<typeof createLighting>;

/** Creates the keyboard's lighting engine and the colors of single keys. */
export function createLighting(studio: Studio) {
  // The key lights also use painting and the effects, but look them up on `page.lighting` when a
  // method runs, so they can be created first.
  const keyLights = createKeyLights(studio);
  const edits = createLightingEdits(studio);
  // Painting and effects share this one, so `writeLightingNow` starts the waiting writes of both.
  const rest = createInputRest(studio);
  const painting = createKeyPainting(studio, edits, keyLights, rest);
  const effects = createLightingEffects(studio, edits, painting, rest);
  const panel = createLightingPanel(studio, painting);
  bindLighting(studio, { ...keyLights, ...painting, ...effects, ...panel });

  return {
    ...pick(effects, "setActiveLightingState", "sdkLightPayload", "ingestLighting", "chooseLighting"),
    ...pick(
      keyLights,
      "customLightingPayloadFromState",
      "storeBothLayers",
      "readOtherLayer",
      "customLightingMapFromData",
      "ingestCustomLighting",
      "logRawCustomLighting",
      "chooseLightingLayer",
      "showLayer",
    ),
    ...pick(painting, "isPreviewingKeyColors", "appliedKeyColors"),
    ...pick(rest, "writeLightingNow"),
    ...pick(panel, "renderLightingControls", "renderLightingLayerControls", "renderLightingPresets"),
    ...createLightingPalette(studio, painting),
  };
}
