/*
 * Installs the packages and Chromium, builds the studio, then runs the random-use journey with the
 * given arguments and passes on its exit code.
 */
import { command } from "./command.mjs";

command(async (args) => {
  const { installPackages } = await import("./packages.mjs");
  await installPackages();
  const { installChromium } = await import("./install-chromium.mjs");
  await installChromium();
  const { buildStudio } = await import("./builds.mjs");
  await buildStudio();
  const { runTool } = await import("./run-tool.mjs");
  process.exitCode = await runTool("tsx", ["journeys/random-use/run.ts", ...args]);
});
