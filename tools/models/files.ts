import type { ModelNames } from "./check";
import type { Model } from "./gltf";

/** A model that the page loads; its path starts at the page's folder. */
export interface ModelFile {
  readonly path: string;
  /** What must be found in it, once for every configuration that loads it. */
  readonly names: readonly ModelNames[];
  build(): Model | Promise<Model>;
}

/** A picture that replaces the texture of a model's material in one of its finishes. */
export interface TextureFile {
  readonly path: string;
  draw(): Promise<Uint8Array>;
}
