import { resolve } from "node:path";
import { defineConfig } from "vite";

// Includes everything except Electron itself, so that an installed app needs no packages.
export default defineConfig({
  root: import.meta.dirname,
  publicDir: false,
  ssr: { noExternal: true, external: ["electron"] },
  build: {
    license: { fileName: "licenses.md" },
    target: "node22",
    minify: false,
    ssr: true,
    rolldownOptions: {
      input: ["main", "update-client"].map((name) => resolve(import.meta.dirname, `${name}.ts`)),
      output: { format: "cjs", entryFileNames: "[name].cjs", chunkFileNames: "[name].cjs" },
    },
  },
});
