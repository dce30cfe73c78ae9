import { resolve } from "node:path";
import { defineConfig } from "vite";

// One file that requires only `electron`: a sandboxed window loads nothing else before its page.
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
