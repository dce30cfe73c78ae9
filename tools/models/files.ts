import type { ModelNames } from "./check";
import type { Model } from "./gltf";

/** A model that the page loads. Its path is relative to the page's folder. */
export interface ModelFile {
  readonly path: string;
  /** Names that it must contain, for each configuration that loads it. */
  readonly names: readonly ModelNames[];
  build(): Model | Promise<Model>;
}

/** A picture that replaces the texture of a material in one of the model's finishes. */
export interface TextureFile {
  readonly path: string;
  draw(): Promise<Uint8Array>;
}
