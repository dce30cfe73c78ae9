/*
 * Writes the packager's configuration as JSON for the installed Electron version. The dist folder
 * must already exist.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { packagingConfig } from "./config";

const { version } = JSON.parse(
  readFileSync(createRequire(import.meta.url).resolve("electron/package.json"), "utf8"),
);
writeFileSync("dist/packaging.json", JSON.stringify(packagingConfig(version), null, 2));
