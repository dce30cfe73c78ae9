import { resolve } from "node:path";
import { defineConfig } from "vite";

// Builds a single module, which the second address loads before the page's own.
export default defineConfig({
  root: import.meta.dirname,
  publicDir: false,
  build: {
    target: "es2023",
    lib: { entry: resolve(import.meta.dirname, "page.ts"), formats: ["es"], fileName: () => "page.js" },
  },
});
