import { resolve } from "node:path";
import { normalizePath, type Plugin } from "vite";

const project = resolve(import.meta.dirname, "../..");
const script = normalizePath(resolve(project, "simulator/page.ts")).replace(/^\//, "");

/** Puts the simulator before the page's own script on the development server, as the built studio has it. */
export function simulatedDevices(): Plugin {
  return {
    name: "studio-simulated-devices",
    apply: "serve",
    config: () => ({ server: { fs: { allow: [project] } } }),
    transformIndexHtml: () => [
      { tag: "script", attrs: { type: "module", src: `/@fs/${script}` }, injectTo: "head" },
    ],
  };
}
