import { existsSync } from "node:fs";
import { join } from "node:path";
import { ROOT } from "./packages.mjs";

/** Whether the program itself was downloaded: its package leaves this file when it is done. */
export function electronIsReady() {
  return existsSync(join(ROOT, "node_modules/electron/path.txt"));
}

/**
 * Returns the switch that Chromium needs where it can't have its sandbox: as root, and on Linux systems that don't let
 * users open namespaces of their own, such as Ubuntu since 23.10.
 */
export function withoutSandbox({ platform = process.platform, user = process.getuid?.(), run }) {
  if (platform !== "linux") return [];
  return user === 0 || !run("unshare", ["-Ur", "true"]) ? ["--no-sandbox"] : [];
}
