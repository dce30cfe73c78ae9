/*
 * Installs the packages, then runs the driver release script through tsx, passing on arguments and
 * exit code.
 */
import { command } from "./command.mjs";

command(async (args) => {
  const { installPackages } = await import("./packages.mjs");
  await installPackages();
  const { runTool } = await import("./run-tool.mjs");
  process.exitCode = await runTool("tsx", ["tools/packaging/driver-release.ts", ...args]);
});
