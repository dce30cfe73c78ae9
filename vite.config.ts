import { resolve } from "node:path";
import { defineConfig } from "vite";
import { LICENSES_FILE } from "./tools/page/licenses";
import { studioPage } from "./tools/page/vite-plugin";
import { lateStyles } from "./tools/serve/late-styles";
import { localRoutes } from "./tools/serve/local-routes";
import { simulatedDevices } from "./tools/serve/simulated-devices";

// The page. `base` is relative so that the built page also runs from a `file:` address in the desktop shell.
export default defineConfig({
  root: resolve(import.meta.dirname, "renderer"),
  base: "./",
  // Models, pictures and data that the page loads at run time, under the same addresses.
  publicDir: resolve(import.meta.dirname, "renderer/public"),
  plugins: [
    studioPage(),
    lateStyles(),
    localRoutes(),
    process.env.STUDIO_SIMULATED ? simulatedDevices() : [],
  ],
  build: {
    license: { fileName: LICENSES_FILE },
    assetsDir: "bundle",
    assetsInlineLimit: 0,
    target: "es2023",
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 1200,
  },
  server: { port: 4173, strictPort: true },
});
