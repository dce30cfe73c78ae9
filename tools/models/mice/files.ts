/*
 * Lists a model file for each finish of the mice and builds it on demand. The viewer configs
 * supply ids, paths and finishes, and MICE links each id to a shape. The parts of a mouse are
 * requested once through madeApart, which gets partsOf by name, and its finishes then differ only
 * in their surfaces.
 */
import { PB318_VIEWER_CONFIG } from "../../../renderer/devices/mouse/pb318-viewer-config";
import { SELKA_VIEWER_CONFIG } from "../../../renderer/devices/mouse/selka-viewer-config";
import { TORMAK_V2_VIEWER_CONFIG } from "../../../renderer/devices/mouse/tormak-v2-viewer-config";
import type { ModelFile } from "../files";
import type { Part } from "../gltf";
import { madeApart } from "../sculpt/apart";
import type { MouseFinish } from "./finishes";
import { GARROW_PRO } from "./garrow-pro";
import { type Mouse, mouseModel, mouseParts } from "./mouse";
import { mouseNames } from "./names";
import { SELKA } from "./selka";
import { TORMAK_V2 } from "./tormak-v2";

const MICE: Readonly<Record<string, Mouse>> = {
  [TORMAK_V2_VIEWER_CONFIG.id]: TORMAK_V2,
  [PB318_VIEWER_CONFIG.id]: GARROW_PRO,
  [SELKA_VIEWER_CONFIG.id]: SELKA,
};

export function partsOf(id: string): Promise<Part[]> {
  return mouseParts(mouseOf(id));
}

function mouseOf(id: string): Mouse {
  const mouse = MICE[id];
  if (!mouse) throw new Error(`No mouse is called "${id}".`);
  return mouse;
}

export const MOUSE_MODELS: readonly ModelFile[] = [
  TORMAK_V2_VIEWER_CONFIG,
  PB318_VIEWER_CONFIG,
  SELKA_VIEWER_CONFIG,
].flatMap((config) => {
  /** Parts of the mouse. Both finishes share them. */
  let parts: Promise<Part[]> | undefined;
  return Object.entries(config.models).map(([finish, { url }]) => ({
    path: url.replace("./", ""),
    names: [mouseNames(config)],
    build: async () => {
      // The promise is stored before it is awaited, so overlapping builds share one request, and a
      // failed one stays stored too. The text "partsOf" must match the exported function's name.
      parts ??= madeApart({ module: import.meta.url, maker: "partsOf", product: config.id });
      return mouseModel(mouseOf(config.id), await parts, finish as MouseFinish);
    },
  }));
});
