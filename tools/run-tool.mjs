import { existsSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { ROOT } from "./packages.mjs";
import { startProgram } from "./programs.mjs";

/** Starts the command line of an installed package. */
export function startTool(name, args, options = {}) {
  return startProgram(process.execPath, [toolFile(name), ...args], {
    cwd: ROOT,
    stdio: "inherit",
    env: { ...process.env, ...QUIET },
    ...options,
  });
}

/** Runs the command line of an installed package and returns its exit code. */
export function runTool(name, args, options) {
  return new Promise((settle, fail) => {
    const child = startTool(name, args, options);
    child.on("error", fail);
    child.on("close", (code) => settle(code ?? 1));
  });
}

/** Returns the script of a command in `node_modules/.bin`, because Windows can't run the link. */
function toolFile(name) {
  const folder = join(ROOT, "node_modules", PACKAGES[name] ?? name);
  const { bin } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8"));
  const file = join(folder, typeof bin === "string" ? bin : bin[name]);
  if (!existsSync(file)) throw new Error(`${dirname(file)} has no ${name}.`);
  return file;
}

/** Turns off a warning that Vite prints at each start about a later version. */
export const QUIET = { VITE_CONFIG_NATIVE_IGNORE_WARNING: "true" };

/** Packages whose name differs from their command. */
const PACKAGES = { tsc: "typescript", biome: "@biomejs/biome", "install-electron": "electron" };
