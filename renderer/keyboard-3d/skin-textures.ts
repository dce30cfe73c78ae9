import { SRGBColorSpace, type Texture, TextureLoader } from "three";
import type { ViewerState } from "./viewer-state";

const MAX_ANISOTROPY = 4;

const skinTextures = new WeakSet<Texture>();

/** Returns the quality of textures that are seen at an angle, limited to what is worth its cost. */
export function anisotropy({ renderer }: ViewerState): number {
  return Math.min(MAX_ANISOTROPY, renderer?.capabilities.getMaxAnisotropy() ?? 1);
}

/** Loads a finish's texture, once per renderer. After a failure, the next finish tries again. */
export function loadSkinTexture(viewer: ViewerState, url: string): Promise<Texture> {
  const { skinTextureCache } = viewer;
  const known = skinTextureCache.get(url);
  if (known) return known;
  const loading = new TextureLoader().loadAsync(url).then(
    (texture) => {
      texture.name = url;
      texture.colorSpace = SRGBColorSpace;
      texture.flipY = false; // as in model files
      texture.anisotropy = anisotropy(viewer);
      skinTextures.add(texture);
      return texture;
    },
    () => {
      skinTextureCache.delete(url);
      throw new Error("its picture couldn't be loaded", { cause: url }); // the loader gives no reason
    },
  );
  skinTextureCache.set(url, loading);
  return loading;
}

export function isSkinTexture(texture: Texture): boolean {
  return skinTextures.has(texture);
}

/** Frees all textures. Those that are still loading are freed when they arrive. */
export function disposeSkinTextures({ skinTextureCache }: ViewerState): void {
  for (const loading of skinTextureCache.values()) {
    loading.then(
      (texture) => texture.dispose(),
      () => {},
    );
  }
  skinTextureCache.clear();
}
