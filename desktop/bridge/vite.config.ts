import { resolve } from "node:path";
import { defineConfig } from "vite";

// The result is one file that only requires `electron`. A sandboxed window can't load other files before its page.
export default defineConfig({
  root: import.meta.dirname,
  publicDir: false,
  build: {
    target: "es2023",
    minify: false,
    lib: { entry: resolve(import.meta.dirname, "bridge.ts"), formats: ["cjs"], fileName: () => "bridge.cjs" },
    rolldownOptions: { external: ["electron"] },
  },
});
