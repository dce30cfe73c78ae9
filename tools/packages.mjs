import { existsSync, readFileSync, rmSync } from "node:fs";
import { basename, join, resolve } from "node:path";
import { Stop } from "./command.mjs";
import { hasNoConnection, outcome, startProgram } from "./programs.mjs";
import { inTurn } from "./turns.mjs";

export const ROOT = resolve(import.meta.dirname, "..");

/** npm writes it last. Without it an installation was cut short, and any package may lack some of its files. */
const FINISHED = join(ROOT, "node_modules/.package-lock.json");

const QUIETLY = ["--no-audit", "--no-fund"];
/** Without a connection npm 10 would try for a minute, then fail without naming the reason. */
const FAILING_FAST = ["--loglevel=http", "--fetch-retries=1", "--fetch-retry-mintimeout=1000"];

/** Installs the packages unless all are there in the versions that the lock file names. */
export async function installPackages() {
  if (isInstalled()) return;
  console.log("Installing packages (about 165 MB). This can take a minute or more.");
  await inTurn(async () => {
    if (isInstalled()) return; // another command has just done it
    const update = existsSync(FINISHED);
    rmSync(FINISHED, { force: true });
    const { code, output } = await npm([update ? "install" : "ci", "--no-save", ...QUIETLY, ...FAILING_FAST]);
    if (code !== 0) throw new Stop(installFailure(output));
  });
}

function isInstalled() {
  if (!existsSync(FINISHED)) return false;
  const { packages } = readJson(join(ROOT, "package-lock.json"));
  return !missingPackages(packages, (name) => readJson(join(ROOT, name, "package.json")).version).length;
}

/** Returns the packages that this machine needs and that aren't installed in the version that the lock file names. */
export function missingPackages(wanted, installedVersion, machine = thisMachine()) {
  return Object.keys(wanted).filter(
    (name) => name && isNeeded(wanted[name], machine) && installedVersion(name) !== wanted[name].version,
  );
}

/** An optional package is needed only if it is made for this kind of machine. Others may be missing anywhere. */
function isNeeded({ optional, ...made }, machine) {
  const kinds = ["os", "cpu", "libc"].filter((kind) => made[kind]);
  if (optional && kinds.length === 0) return false;
  return kinds.every((kind) => made[kind].includes(machine[kind]));
}

function thisMachine() {
  const { platform: os, arch: cpu, report } = process;
  if (os !== "linux") return { os, cpu };
  report.excludeNetwork = true; // looking up names would take seconds
  return { os, cpu, libc: report.getReport().header.glibcVersionRuntime ? "glibc" : "musl" };
}

/** One sentence for what npm printed when it failed. */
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

/** Starts npm: the one that started this command if there is one. Other package managers can't read the lock file. */
export function startNpm(args, options) {
  const own = process.env.npm_execpath ?? "";
  return basename(own) === "npm-cli.js"
    ? startProgram(process.execPath, [own, ...args], options)
    : startProgram("npm", args, { ...options, shell: process.platform === "win32" });
}

function npm(args) {
  // Asked to end, npm would first undo its work, while the next command may already install.
  return outcome(startNpm(args, { cwd: ROOT, stdio: ["ignore", "pipe", "pipe"], killSignal: "SIGKILL" }));
}
