import { spawnSync } from "node:child_process";
import { createInterface } from "node:readline/promises";
import { findChromium, isProgram } from "./chromium.mjs";
import { Stop } from "./command.mjs";

/** Makes sure that there is a Chromium, and installs Debian's if the user may and wants to. */
export async function installChromium({ env = process.env, run = runQuietly, agrees = asksUser } = {}) {
  const found = findChromium(env);
  if (found && isProgram(found)) return;
  if (env.CHROMIUM) throw new Stop(`Can't start ${env.CHROMIUM}. Check the path in CHROMIUM.`);
  if (process.getuid?.() === 0 && run("apt-get", ["--version"]) && (await agrees())) {
    console.log("Installing Chromium. This can take a minute.");
    // Without current package lists, apt may not find the package.
    run("apt-get", ["update"]);
    if (run("apt-get", ["install", "-y", "--no-install-recommends", "chromium"]) && findChromium(env)) return;
  }
  throw new Stop(
    "This needs Chrome, Edge or Chromium. Install one of them, or set CHROMIUM to the path of a Chromium browser.",
  );
}

/** Asks the user in a terminal. If there is none, as in a script, Chromium is installed without asking. */
async function asksUser() {
  if (!process.stdin.isTTY || process.env.CI) return true;
  const terminal = createInterface({ input: process.stdin, output: process.stdout });
  const answer = await terminal.question("This needs Chromium. Install it with apt? [Y/n] ");
  terminal.close();
  return !/^n/i.test(answer.trim());
}

function runQuietly(program, args) {
  const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
  return spawnSync(program, args, { stdio: "ignore", env }).status === 0;
}
