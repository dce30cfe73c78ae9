import { command, Stop } from "./command.mjs";

command(async (args) => {
  const { installPackages, ROOT } = await import("./packages.mjs");
  await installPackages();
  const { runTool } = await import("./run-tool.mjs");

  // The package is only a script that fetches the program, once.
  console.log("Getting Electron ready. The first time it is downloaded, which takes a minute.");
  if ((await runTool("install-electron", [], { stdio: "ignore" })) !== 0) {
    throw new Stop("Electron could not be downloaded. Connect to the internet and try again.");
  }
  const { buildStudio } = await import("./builds.mjs");
  await buildStudio();
  const forRoot = process.getuid?.() === 0 ? ["--no-sandbox"] : []; // Chromium refuses to start otherwise
  process.exitCode = await runTool("electron", [ROOT, ...forRoot, ...args]);
});
