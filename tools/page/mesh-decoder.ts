import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { join } from "node:path";
import type { Plugin } from "vite";
import { sendFile, staticFiles } from "../serve/static-files.mjs";

/** The page's address of the decoder that unpacks the meshes of its models. */
const FOLDER = "assets/vendor/draco";
const FILES = ["draco_wasm_wrapper.js", "draco_decoder.wasm"];
const SOURCE = join(
  createRequire(import.meta.url).resolve("three/addons/loaders/DRACOLoader.js"),
  "../../libs/draco/gltf",
);

/** Takes the decoder out of the `three` package, so that it always fits its loader and models load offline. */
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
      // The loader names every build of the decoder that its package has: none of those is ever fetched.
      for (const file of Object.keys(bundle))
        if (/\/draco_[\w-]+\.(js|wasm)$/.test(file)) delete bundle[file];
      for (const file of FILES) {
        const source = readFileSync(join(SOURCE, file));
        this.emitFile({ type: "asset", fileName: `${FOLDER}/${file}`, source });
      }
    },
  };
}
