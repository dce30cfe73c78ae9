import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { join } from "node:path";
import type { Plugin } from "vite";
import { sendFile, staticFiles } from "../serve/static-files.mjs";

/** Address of the decoder that unpacks the meshes of the page's models. */
const FOLDER = "assets/vendor/draco";
const FILES = ["draco_wasm_wrapper.js", "draco_decoder.wasm"];
const SOURCE = join(
  createRequire(import.meta.url).resolve("three/addons/loaders/DRACOLoader.js"),
  "../../libs/draco/gltf",
);

/** Copies the decoder from the `three` package, so that it always matches the loader and models load offline. */
export function meshDecoder(): Plugin {
  return {
    name: "studio-mesh-decoder",
    configureServer({ middlewares }) {
      const read = staticFiles(SOURCE);
      middlewares.use(`/${FOLDER}`, async (request, response, next) => {
        const file = FILES.includes(request.url?.slice(1) ?? "") ? await read(request.url ?? "") : null;
        if (file) await sendFile(request, response, file);
        else next();
      });
    },
    generateBundle(_options, bundle) {
      // The loader refers to every build of the decoder in its package, but none of those is ever loaded.
      for (const file of Object.keys(bundle))
        if (/\/draco_[\w-]+\.(js|wasm)$/.test(file)) delete bundle[file];
      for (const file of FILES) {
        const source = readFileSync(join(SOURCE, file));
        this.emitFile({ type: "asset", fileName: `${FOLDER}/${file}`, source });
      }
    },
  };
}
