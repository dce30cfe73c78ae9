import { existsSync } from "node:fs";
import { join } from "node:path";
import { ROOT } from "./packages.mjs";

/** Returns whether the program itself has been downloaded. Its package then creates this file. */
export function electronIsReady() {
  return existsSync(join(ROOT, "node_modules/electron/path.txt"));
}

/**
 * Returns the switch that Chromium needs if it can't use its sandbox: as root, and on Linux systems that don't let
 * users create namespaces, such as Ubuntu since 23.10.
 */
export function withoutSandbox({ platform = process.platform, user = process.getuid?.(), run }) {
  if (platform !== "linux") return [];
  return user === 0 || !run("unshare", ["-Ur", "true"]) ? ["--no-sandbox"] : [];
}
