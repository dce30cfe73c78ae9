/*
 * Installs packages and Chromium, builds the studio, then runs the benchmark. Each helper is
 * imported only after the previous step has finished.
 */
import { command } from "./command.mjs";

command(async () => {
  const { installPackages } = await import("./packages.mjs");
  await installPackages();
  const { installChromium } = await import("./install-chromium.mjs");
  await installChromium();
  const { buildStudio } = await import("./builds.mjs");
  await buildStudio();
  const { runTool } = await import("./run-tool.mjs");
  process.exitCode = await runTool("tsx", ["tools/bench/run.ts"]);
});
