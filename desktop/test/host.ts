import { resolve } from "node:path";
import { foldersOf, type Host } from "../host";

const PROJECT = resolve(import.meta.dirname, "../..");

/** For tests: returns the facts of a source tree on Linux, with the given changes. */
export function testHost(facts: Partial<Host> = {}): Host {
  return {
    platform: "linux",
    arch: "x64",
    release: "10.0.22631",
    env: {},
    argv: ["electron", PROJECT],
    execPath: "electron",
    packaged: false,
    bareRuntime: true,
    storeBuild: false,
    folders: foldersOf({ packaged: false, appFolder: PROJECT, resourcesFolder: "" }),
    ...facts,
  };
}
