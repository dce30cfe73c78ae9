/*
 * Installs packages, then builds the whole studio, importing each step after the Node.js version
 * check.
 */
import { command } from "./command.mjs";

command(async () => {
  const { installPackages } = await import("./packages.mjs");
  await installPackages();
  const { buildStudio } = await import("./builds.mjs");
  await buildStudio();
  console.log("The studio is built into dist");
});
