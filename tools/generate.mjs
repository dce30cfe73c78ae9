/*
 * Installs the packages and Chromium, then runs the generators named as arguments, or all of them
 * if none is named.
 */
import { command } from "./command.mjs";

command(async (names) => {
  const { installPackages, ROOT } = await import("./packages.mjs");
  await installPackages();
  const { installChromium } = await import("./install-chromium.mjs");
  await installChromium();
  const { runTool } = await import("./run-tool.mjs");
  process.exitCode = await runTool("tsx", ["tools/generators.ts", ...names], { cwd: ROOT });
});
