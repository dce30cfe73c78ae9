import { renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { Stop } from "./command.mjs";
import { ROOT } from "./packages.mjs";
import { QUIET } from "./run-tool.mjs";
import { inTurn } from "./turns.mjs";

/** Everything that is built: its folder in `dist/`, and its Vite configuration. */
const BUILDS = [
  ["page", "vite.config.ts"],
  ["page/assets", "renderer/devices/he-keyboard/board-sdk/vite.config.ts"],
  ["simulator", "simulator/vite.config.ts"],
  ["desktop", "desktop/vite.config.ts"],
  ["desktop", "desktop/bridge/vite.config.ts"],
];

const DIST = join(ROOT, "dist");
/** Folder of a build in progress. A running studio continues to serve the finished one. */
const NEXT = join(DIST, "next");

/** Builds the studio. With `toServe`, leaves out the desktop app. */
export async function buildStudio({ toServe = false } = {}) {
  const builds = BUILDS.filter(([folder]) => !toServe || folder !== "desktop");
  Object.assign(process.env, QUIET);
  const { build } = await import("vite");
  console.log("Building the studio");
  await inTurn(async () => {
    rmSync(NEXT, { recursive: true, force: true });
    for (const [folder, configFile] of builds) {
      try {
        const outDir = join(NEXT, folder);
        await build({
          configFile: join(ROOT, configFile),
          logLevel: "error",
          build: { outDir, emptyOutDir: false },
        });
      } catch (error) {
        throw new Stop(`The studio could not be built: ${error.message}`);
      }
    }
    for (const folder of new Set(builds.map(([folder]) => folder.split("/")[0]))) swapIn(folder);
    rmSync(NEXT, { recursive: true, force: true });
  });
}

/** Moves the previous folder away and puts a finished one in its place. */
function swapIn(folder) {
  const former = join(NEXT, `former-${folder}`);
  try {
    renameSync(join(DIST, folder), former);
  } catch (error) {
    if (error.code !== "ENOENT") throw error;
  }
  renameSync(join(NEXT, folder), join(DIST, folder));
}
