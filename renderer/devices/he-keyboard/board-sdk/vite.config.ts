import { resolve } from "node:path";
import { defineConfig } from "vite";

// One file of its own in the built page, so that the board supplier's module can take its place.
export default defineConfig({
  root: import.meta.dirname,
  publicDir: false,
  build: {
    target: "es2023",
    modulePreload: { polyfill: false },
    rolldownOptions: {
      input: resolve(import.meta.dirname, "index.ts"),
      preserveEntrySignatures: "strict",
      output: { entryFileNames: "hid-manager.min.js" },
    },
  },
});
