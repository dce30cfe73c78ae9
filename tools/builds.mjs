import { join } from "node:path";
import { Stop } from "./command.mjs";
import { ROOT } from "./packages.mjs";
import { QUIET } from "./run-tool.mjs";
import { inTurn } from "./turns.mjs";

/** Everything that is built into `dist/`, by its Vite configuration. */
const BUILDS = [
  "vite.config.ts",
  "renderer/devices/he-keyboard/board-sdk/vite.config.ts",
  "simulator/vite.config.ts",
  "desktop/vite.config.ts",
  "desktop/bridge/vite.config.ts",
];

export async function buildStudio() {
  Object.assign(process.env, QUIET);
  const { build } = await import("vite");
  console.log("Building the studio");
  await inTurn(async () => {
    for (const configFile of BUILDS.map((name) => join(ROOT, name))) {
      try {
        await build({ configFile, logLevel: "error" });
      } catch (error) {
        throw new Stop(`The studio could not be built: ${error.message}`);
      }
    }
  });
}
