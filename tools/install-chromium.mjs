import { spawnSync } from "node:child_process";
import { findChromium } from "./chromium.mjs";
import { Stop } from "./command.mjs";

/** Makes sure that a Chromium can be started, and installs Debian's where that is allowed. */
export async function installChromium({ env = process.env, run = runQuietly } = {}) {
  const found = findChromium(env);
  if (found && run(found, ["--version"])) return;
  if (env.CHROMIUM) throw new Stop(`CHROMIUM names ${env.CHROMIUM}, which can't be started.`);
  if (process.getuid?.() === 0 && run("apt-get", ["--version"])) {
    console.log("Installing Chromium. This can take a minute.");
    // The package lists may be old or missing; without them the package isn't found.
    run("apt-get", ["update"]);
    if (run("apt-get", ["install", "-y", "--no-install-recommends", "chromium"]) && findChromium(env)) return;
  }
  throw new Stop(
    'This needs Chromium. Install it (on Debian: "apt install chromium"), or set CHROMIUM to the path of one.',
  );
}

function runQuietly(program, args) {
  const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
  return spawnSync(program, args, { stdio: "ignore", env }).status === 0;
}
