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
/** The build that is under way. A studio that runs meanwhile goes on serving the finished one. */
const NEXT = join(DIST, "next");

export async function buildStudio() {
  Object.assign(process.env, QUIET);
  const { build } = await import("vite");
  console.log("Building the studio");
  await inTurn(async () => {
    rmSync(NEXT, { recursive: true, force: true });
    for (const [folder, configFile] of BUILDS) {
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
    for (const folder of new Set(BUILDS.map(([folder]) => folder.split("/")[0]))) swapIn(folder);
    rmSync(NEXT, { recursive: true, force: true });
  });
}

/** Puts a finished folder in the place of the former one, which it moves out of the way first. */
function swapIn(folder) {
  const former = join(NEXT, `former-${folder}`);
  try {
    renameSync(join(DIST, folder), former);
  } catch (error) {
    if (error.code !== "ENOENT") throw error;
  }
  renameSync(join(NEXT, folder), join(DIST, folder));
}
