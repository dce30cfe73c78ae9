/*
 * Installs the packages, downloads Electron if it is missing, builds the studio and runs it in
 * Electron, whose exit code becomes that of this process. Inside the callback, packages.mjs is
 * loaded first and the other modules after the installation.
 */
import { spawnSync } from "node:child_process";
import { command, Stop } from "./command.mjs";

command(async (args) => {
  const { installPackages, ROOT } = await import("./packages.mjs");
  await installPackages();
  const { runTool, startTool } = await import("./run-tool.mjs");
  const { downloadProblem, outcome } = await import("./programs.mjs");
  const { electronIsReady, withoutSandbox } = await import("./electron.mjs");

  if (!electronIsReady()) {
    // The package only contains a script that downloads the program once.
    console.log("Downloading Electron (about 120 MB). This takes a minute, and only happens the first time.");
    const { code, output } = await outcome(startTool("install-electron", [], { stdio: "pipe" }));
    if (code !== 0) throw new Stop(`Electron could not be downloaded. ${downloadProblem(output)}`);
  }
  const { buildStudio } = await import("./builds.mjs");
  await buildStudio();
  // spawnSync reports a program that can't be started with a null status and doesn't throw, so a
  // missing unshare counts as a failed test.
  const switches = withoutSandbox({ run: (program, options) => spawnSync(program, options).status === 0 });
  process.exitCode = await runTool("electron", [ROOT, ...switches, ...args]);
});
