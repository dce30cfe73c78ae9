import { command } from "./command.mjs";

/** Runs a tool of the project by name, and installs it first if needed: `node tools/run.mjs biome check .` */
command(async ([name, ...args]) => {
  const { installPackages } = await import("./packages.mjs");
  await installPackages();
  const { runTool } = await import("./run-tool.mjs");
  process.exitCode = await runTool(name, args);
});
