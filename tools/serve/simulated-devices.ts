import { resolve } from "node:path";
import { createLogger, type Logger, normalizePath, type Plugin } from "vite";

const project = resolve(import.meta.dirname, "../..");
const script = normalizePath(resolve(project, "simulator/page.ts")).replace(/^\//, "");

/** Loads the simulator before the page's own script on the development server, as in the built studio. */
export function simulatedDevices(): Plugin {
  return {
    name: "studio-simulated-devices",
    apply: "serve",
    config: () => ({ customLogger: quietLogger(), server: { fs: { allow: [project] } } }),
    transformIndexHtml: () => [
      { tag: "script", attrs: { type: "module", src: `/@fs/${script}` }, injectTo: "head" },
    ],
  };
}

/** Returns a logger without Vite's warning about each layout file that the simulated devices import. */
function quietLogger(): Logger {
  const logger = createLogger();
  const warn = logger.warn;
  logger.warn = (message, options) => {
    if (!message.includes("Assets in public directory cannot be imported")) warn(message, options);
  };
  return logger;
}
