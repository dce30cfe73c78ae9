import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { type ModelNames, modelFaults } from "./check";
import { gltfFile, type Model } from "./gltf";

/** A model that the page loads; its path starts at the page's folder. */
export interface ModelFile {
  readonly path: string;
  readonly names: ModelNames;
  build(): Model | Promise<Model>;
}

/** A picture that replaces the texture of a model's material in one of its finishes. */
export interface TextureFile {
  readonly path: string;
  draw(): Promise<Uint8Array>;
}

const RENDERER = resolve(import.meta.dirname, "../../renderer");

const MODEL_FILES: readonly ModelFile[] = [];
const TEXTURE_FILES: readonly TextureFile[] = [];

export async function writeModels(): Promise<void> {
  for (const { path, names, build } of MODEL_FILES) {
    const file = await gltfFile(await build());
    const faults = await modelFaults(file, names);
    if (faults.length) throw new Error(`${path}: ${faults.join("; ")}.`);
    write(path, file);
  }
  for (const { path, draw } of TEXTURE_FILES) write(path, await draw());
}

function write(path: string, content: Uint8Array): void {
  const file = join(RENDERER, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, content);
}
