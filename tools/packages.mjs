import { existsSync, readFileSync, rmSync } from "node:fs";
import { basename, join, resolve } from "node:path";
import { Stop } from "./command.mjs";
import { hasNoConnection, outcome, startProgram } from "./programs.mjs";
import { inTurn } from "./turns.mjs";

export const ROOT = resolve(import.meta.dirname, "..");

/**
 * File that npm writes last. If it doesn't exist, an installation was interrupted, and any package may be incomplete.
 */
const FINISHED = join(ROOT, "node_modules/.package-lock.json");

const QUIETLY = ["--no-audit", "--no-fund"];
/**
 * Options for a quick failure. Without a connection, npm 10 would otherwise try for a minute and then fail without a
 * reason.
 */
const FAILING_FAST = ["--loglevel=http", "--fetch-retries=1", "--fetch-retry-mintimeout=1000"];

/**
 * Installs the packages, unless they are installed in the versions in the lock file. With `toServe`, installs only those
 * that build and serve the studio, which are a fifth of all.
 */
export async function installPackages({ toServe = false } = {}) {
  if (isInstalled(toServe)) return;
  await inTurn(async () => {
    if (isInstalled(toServe)) return; // another command has just installed them
    // npm would remove the others.
    const some = toServe && !existsSync(join(ROOT, "node_modules/typescript"));
    console.log(`Installing packages (about ${some ? 30 : 165} MB). This can take a minute or more.`);
    const update = existsSync(FINISHED);
    rmSync(FINISHED, { force: true });
    const options = ["--no-save", ...(some ? ["--omit=dev"] : []), ...QUIETLY, ...FAILING_FAST];
    const { code, output } = await npm([update ? "install" : "ci", ...options]);
    if (code !== 0) throw new Stop(installFailure(output));
  });
}

function isInstalled(toServe) {
  if (!existsSync(FINISHED)) return false;
  const { packages } = readJson(join(ROOT, "package-lock.json"));
  const wanted = toServe ? withoutTools(packages) : packages;
  return !missingPackages(wanted, (name) => readJson(join(ROOT, name, "package.json")).version).length;
}

function withoutTools(packages) {
  return Object.fromEntries(
    Object.entries(packages).filter(([, { dev, devOptional }]) => !dev && !devOptional),
  );
}

/** Returns the packages that this computer needs and that aren't installed in the version in the lock file. */
export function missingPackages(wanted, installedVersion, machine = thisMachine()) {
  return Object.keys(wanted).filter(
    (name) => name && isNeeded(wanted[name], machine) && installedVersion(name) !== wanted[name].version,
  );
}

/**
 * Returns whether this computer needs a package. Optional packages are only needed if they are made for this kind of
 * computer.
 */
function isNeeded({ optional, ...made }, machine) {
  const kinds = ["os", "cpu", "libc"].filter((kind) => made[kind]);
  if (optional && kinds.length === 0) return false;
  return kinds.every((kind) => made[kind].includes(machine[kind]));
}

function thisMachine() {
  const { platform: os, arch: cpu, report } = process;
  if (os !== "linux") return { os, cpu };
  report.excludeNetwork = true; // looking up network names would take seconds
  return { os, cpu, libc: report.getReport().header.glibcVersionRuntime ? "glibc" : "musl" };
}

/** Returns a sentence that explains npm's output after a failure. */
export function installFailure(output, platform = process.platform) {
  if (hasNoConnection(output)) {
    return "The packages could not be installed because npm has no connection. Connect to the internet and try again.";
  }
  if (/ENOSPC/.test(output)) return "The packages could not be installed because the disk is full.";
  if (platform === "win32" && /EBUSY|EPERM/.test(output)) {
    return "The packages could not be installed because some are in use. Close the studio in other windows first.";
  }
  if (/EACCES|EPERM/.test(output)) {
    return "The packages could not be installed because this folder can't be written to.";
  }
  const reason = /npm error (?!code|errno|syscall)(.+)/.exec(output)?.[1] ?? output.trim().split("\n").at(-1);
  return `The packages could not be installed: ${reason || "npm gave no reason"}`;
}

function readJson(file) {
  return existsSync(file) ? JSON.parse(readFileSync(file, "utf8")) : {};
}

/** Starts npm. If npm started this command, it uses the same one. Other package managers can't read the lock file. */
export function startNpm(args, options) {
  const own = process.env.npm_execpath ?? "";
  return basename(own) === "npm-cli.js"
    ? startProgram(process.execPath, [own, ...args], options)
    : startProgram("npm", args, { ...options, shell: process.platform === "win32" });
}

function npm(args) {
  // If npm is asked to end, it first undoes its work, while the next command may already be installing. So end it at
  // once.
  return outcome(startNpm(args, { cwd: ROOT, stdio: ["ignore", "pipe", "pipe"], killSignal: "SIGKILL" }));
}
