import { command } from "./command.mjs";

/** Runs one of the project's tools, and installs the packages first if needed: `node tools/run.mjs biome check .` */
command(async ([name, ...args]) => {
  const { installPackages } = await import("./packages.mjs");
  await installPackages();
  const { runTool } = await import("./run-tool.mjs");
  process.exitCode = await runTool(name, args);
});
