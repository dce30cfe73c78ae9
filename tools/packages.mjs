import { spawn } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { Stop } from "./command.mjs";

export const ROOT = resolve(import.meta.dirname, "..");

/** Installs the packages when one that the lock file names is missing or of another version. */
export async function installPackages(root = ROOT) {
  const { packages } = readJson(join(root, "package-lock.json"));
  const installedVersion = (name) => readJson(join(root, name, "package.json")).version;
  if (!missingPackages(packages, installedVersion).length) return;
  console.log("Installing packages. This can take a minute.");
  const fresh = !existsSync(join(root, "node_modules"));
  const { code, output } = await npm(
    [fresh ? "ci" : "install", "--no-save", "--no-audit", "--no-fund"],
    root,
  );
  if (code !== 0) throw new Stop(installFailure(output));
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
    ? spawn(process.execPath, [own, ...args], options)
    : spawn("npm", args, { ...options, shell: process.platform === "win32" });
}

function npm(args, cwd) {
  const child = startNpm(args, { cwd, stdio: ["ignore", "pipe", "pipe"] });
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
