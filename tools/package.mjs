/*
 * Makes the installer in steps that depend on each other: install packages, build the studio,
 * write the packaging configuration, run the packager. Modules are imported just before their
 * step, so the later ones load only after the installation.
 */
import { command, Stop } from "./command.mjs";

/** The packager. It is large and only needed here, so it isn't installed with the other packages. */
const PACKAGER = "electron-builder@26.18.1";

command(async (args) => {
  const { installPackages, startNpm, ROOT } = await import("./packages.mjs");
  await installPackages();
  const { buildStudio } = await import("./builds.mjs");
  await buildStudio();
  const { runTool } = await import("./run-tool.mjs");
  if (await runTool("tsx", ["tools/packaging/write-config.ts"])) throw new Stop("Nothing was packaged.");
  const { downloadProblem, outcome } = await import("./programs.mjs");
  const packager = startNpm(["exec", "--yes", "--", PACKAGER, "--config", "dist/packaging.json", ...args], {
    cwd: ROOT,
    stdio: ["ignore", "pipe", "pipe"],
  });
  // The output is piped so that it can be both shown and searched for a download problem.
  const { code, output } = await outcome(packager, { echo: true });
  if (code !== 0) throw new Stop(`No installer was made. ${downloadProblem(output)}`);
});
