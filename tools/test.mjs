import { command } from "./command.mjs";

/** Runs all checks, or only the tests in the given files and folders. */
command(async (args) => {
  const { installPackages } = await import("./packages.mjs");
  await installPackages();
  const { installChromium } = await import("./install-chromium.mjs");
  await installChromium();
  if (args.length > 0) {
    const { runTool } = await import("./run-tool.mjs");
    process.exitCode = await runTool("vitest", ["run", ...args]);
    return;
  }
  const { runChecks } = await import("./checks.mjs");
  const { passed, failed } = await runChecks();
  console.log(`\n${passed} passed, ${failed} failed`);
  process.exitCode = failed ? 1 : 0;
});
