/*
 * Derives the lists of model and texture files from the finishes in the viewer's configuration, so
 * a file that no finish loads is not listed. Addresses are reduced to plain paths, duplicates are
 * dropped, and each path is matched with the function that makes it in the tables merged from the
 * board modules.
 */
import { MODEL_CONFIGS, modelConfigForSkin } from "../../../renderer/keyboard-3d/models/model-configs";
import type { ModelFile, TextureFile } from "../files";
import type { Model } from "../gltf";
import { HE61_MODELS, HE61_TEXTURES } from "./he61";
import { HE75_MODELS, HE75_TEXTURES } from "./he75";
import { lampLit } from "./lamp";
import { keyboardNames } from "./names";
import { PRO_MODELS } from "./pro";
import { R_PRO_MODELS } from "./r-pro";
import { R_SERIES_MODELS, R_SERIES_TEXTURES } from "./r-series";

/**
 * Keys must equal the reduced paths exactly. If two boards used the same key, the later one would
 * win.
 */
const MODELS: Readonly<Record<string, () => Promise<Model>>> = {
  ...HE75_MODELS,
  ...HE61_MODELS,
  ...PRO_MODELS,
  ...R_PRO_MODELS,
  ...R_SERIES_MODELS,
};
const TEXTURES: Readonly<Record<string, () => Promise<Uint8Array>>> = {
  ...HE75_TEXTURES,
  ...HE61_TEXTURES,
  ...R_SERIES_TEXTURES,
};

/** Every finish that the 3D view can show, with the file that it loads. */
const FINISHES = Object.values(MODEL_CONFIGS).flatMap((config) =>
  Object.keys(config.skins).map((skin) => {
    const own = modelConfigForSkin(config, skin);
    return {
      path: pagePath(own.modelUrl ?? ""),
      names: keyboardNames(own, skin),
      textures: own.skins[skin]?.textures,
    };
  }),
);

export const KEYBOARD_MODELS: readonly ModelFile[] = [...new Set(FINISHES.map(({ path }) => path))].map(
  (path) => ({
    path,
    names: FINISHES.filter((finish) => finish.path === path).map(({ names }) => names),
    // The lookup happens inside `build`, so a model without a maker fails only when it is built.
    build: async () => lampLit(await known(MODELS, path)()),
  }),
);

/**
 * Here `known` runs while the list is created, so a texture without a maker already throws when
 * this module loads.
 */
export const KEYBOARD_TEXTURES: readonly TextureFile[] = [
  ...new Set(FINISHES.flatMap(({ textures }) => Object.values(textures ?? {}).map(pagePath))),
].map((path) => ({ path, draw: known(TEXTURES, path) }));

/** Returns the path of the file for an address from a configuration. */
function pagePath(url: string): string {
  // For example, "./a/b.glb?v=2" becomes "a/b.glb".
  return url.replace(/^\.\//, "").replace(/\?.*/, "");
}

function known<Maker>(makers: Readonly<Record<string, Maker>>, path: string): Maker {
  const maker = makers[path];
  if (!maker) throw new Error(`Nothing makes "${path}".`);
  return maker;
}
