import { existsSync, readFileSync, rmSync } from "node:fs";
import { join, resolve } from "node:path";
import { Stop } from "./command.mjs";
import { startProgram } from "./programs.mjs";
import { inTurn } from "./turns.mjs";

export const ROOT = resolve(import.meta.dirname, "..");

/** npm writes it last. Without it an installation was cut short, and any package may lack some of its files. */
const FINISHED = join(ROOT, "node_modules/.package-lock.json");

/** Installs the packages unless all are there in the versions that the lock file names. */
export async function installPackages() {
  if (isInstalled()) return;
  console.log("Installing packages. This can take a minute.");
  await inTurn(async () => {
    if (isInstalled()) return; // another command has just done it
    const update = existsSync(FINISHED);
    rmSync(FINISHED, { force: true });
    const { code, output } = await npm([update ? "install" : "ci", "--no-save", "--no-audit", "--no-fund"]);
    if (code !== 0) throw new Stop(installFailure(output));
  });
}

function isInstalled() {
  if (!existsSync(FINISHED)) return false;
  const { packages } = readJson(join(ROOT, "package-lock.json"));
  return !missingPackages(packages, (name) => readJson(join(ROOT, name, "package.json")).version).length;
}

/** Packages that aren't installed in the version that the lock file names. Optional ones are for other systems. */
export function missingPackages(wanted, installedVersion) {
  return Object.keys(wanted).filter(
    (name) => name && !wanted[name].optional && installedVersion(name) !== wanted[name].version,
  );
}

/** One sentence for what npm printed when it failed. */
export function installFailure(output) {
  if (/EAI_AGAIN|ENOTFOUND|ECONNREFUSED|ECONNRESET|ETIMEDOUT|ENETUNREACH|ERR_SOCKET_TIMEOUT/.test(output)) {
    return "The packages could not be installed because npm has no connection. Connect to the internet and try again.";
  }
  if (/ENOSPC/.test(output)) return "The packages could not be installed because the disk is full.";
  if (/EACCES|EPERM/.test(output)) {
    return "The packages could not be installed because this folder can't be written to.";
  }
  const reason = /npm error (?!code|errno|syscall)(.+)/.exec(output)?.[1] ?? "npm gave no reason";
  return `The packages could not be installed: ${reason}`;
}

function readJson(file) {
  return existsSync(file) ? JSON.parse(readFileSync(file, "utf8")) : {};
}

/** Starts npm, and the one that started this command when there is one. */
export function startNpm(args, options) {
  const own = process.env.npm_execpath;
  return own
    ? startProgram(process.execPath, [own, ...args], options)
    : startProgram("npm", args, { ...options, shell: process.platform === "win32" });
}

function npm(args) {
  // Asked to end, npm would first undo its work, while the next command may already install.
  const child = startNpm(args, { cwd: ROOT, stdio: ["ignore", "pipe", "pipe"], killSignal: "SIGKILL" });
  let output = "";
  child.stdout.on("data", (data) => {
    output += data;
  });
  child.stderr.on("data", (data) => {
    output += data;
  });
  return new Promise((settle) => {
    child.on("error", (error) => settle({ code: 1, output: `npm error ${error.message}` }));
    child.on("close", (code) => settle({ code, output }));
  });
}
