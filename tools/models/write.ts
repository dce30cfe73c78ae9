import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { modelFaults } from "./check";
import type { ModelFile, TextureFile } from "./files";
import { gltfFile } from "./gltf";
import { KEYBOARD_MODELS, KEYBOARD_TEXTURES } from "./keyboards/files";

const RENDERER = resolve(import.meta.dirname, "../../renderer");

const MODEL_FILES: readonly ModelFile[] = [...KEYBOARD_MODELS];
const TEXTURE_FILES: readonly TextureFile[] = [...KEYBOARD_TEXTURES];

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
