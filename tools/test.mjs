import { command } from "./command.mjs";

command(async () => {
  const { installPackages } = await import("./packages.mjs");
  await installPackages();
  const { installChromium } = await import("./install-chromium.mjs");
  await installChromium();
  const { runChecks } = await import("./checks.mjs");
  const { passed, failed } = await runChecks();
  console.log(`\n${passed} passed, ${failed} failed`);
  process.exitCode = failed ? 1 : 0;
});
