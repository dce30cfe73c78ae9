import { resolve } from "node:path";
import { defineConfig } from "vite";

// Builds a separate file, so that the board supplier's module can replace it.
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
