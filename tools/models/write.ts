/*
 * Builds the models, checks each finished file and writes it to the renderer's public folder,
 * followed by the textures. A fault ends the run with an error that names the file.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { modelFaults } from "./check";
import type { ModelFile, TextureFile } from "./files";
import { gltfFile, type Model } from "./gltf";
import { HEADSET_MODELS } from "./headset/files";
import { KEYBOARD_MODELS, KEYBOARD_TEXTURES } from "./keyboards/files";
import { MOUSE_MODELS } from "./mice/files";

const PUBLIC = resolve(import.meta.dirname, "../../renderer/public");

const MODEL_FILES: readonly ModelFile[] = [...HEADSET_MODELS, ...MOUSE_MODELS, ...KEYBOARD_MODELS];
const TEXTURE_FILES: readonly TextureFile[] = [...KEYBOARD_TEXTURES];

export async function writeModels(files = MODEL_FILES): Promise<void> {
  // Start all at once, because some are made in separate threads.
  const models = files.map(async ({ build }) => build());
  // Results are awaited in the order of `files`, whichever build ends first. Files written before
  // a fault stay on the disk.
  for (const [place, { path, names }] of files.entries()) {
    const file = await gltfFile((await models[place]) as Model);
    const faults = await modelFaults(file, names);
    if (faults.length) throw new Error(`${path}: ${faults.join("; ")}.`);
    write(path, file);
  }
  // Reached only when all models have passed. The textures are drawn whatever `files` contains.
  for (const { path, draw } of TEXTURE_FILES) write(path, await draw());
}

function write(path: string, content: Uint8Array): void {
  const file = join(PUBLIC, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, content);
}
