import * as programs from "node:child_process";
import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import * as os from "node:os";
import { dirname, join, resolve } from "node:path";
import { compileFunction } from "node:vm";
import type { SimulatedElectron } from "./electron";

/** Facts about the process and the system that the desktop app reads. */
export interface ProcessFacts {
  platform: string;
  arch: string;
  argv: readonly string[];
  env: Record<string, string>;
  /** Version text of the system. */
  release: string;
  resourcesPath: string;
  defaultApp: boolean;
  windowsStore: boolean;
}

/** Runs the built desktop app in this process. Where it requires Electron, it gets the simulated one. */
export function runBuiltShell({ module: electron }: SimulatedElectron, facts: ProcessFacts): void {
  const { release, env, ...own } = facts;
  const process = ownProcess({ ...own, env: { ...globalThis.process.env, ...env }, execPath: facts.argv[0] });
  const loaded = new Map<string, { exports: unknown }>();

  function load(file: string): unknown {
    const known = loaded.get(file);
    if (known) return known.exports;
    const module = { exports: {} as unknown };
    loaded.set(file, module);
    const nodeRequire = createRequire(file);
    const require = (name: string) => {
      if (name === "electron") return electron;
      if (name === "node:os") return { ...os, release: () => release };
      if (name === "node:child_process") return { ...programs, execFile: patientExecFile };
      return name.startsWith(".") ? load(resolve(dirname(file), name)) : nodeRequire(name);
    };
    const names = ["exports", "require", "module", "__filename", "__dirname", "process"];
    const run = compileFunction(readFileSync(file, "utf8"), names, { filename: file });
    run(module.exports, require, module, file, dirname(file), process);
    return module.exports;
  }

  load(join(electron.app.getAppPath(), "dist", "desktop", "main.cjs"));
}

/** Runs a program without a time limit. Tests decide when it answers, and on a busy computer that takes longer. */
function patientExecFile(
  file: string,
  args: readonly string[],
  options: programs.ExecFileOptionsWithStringEncoding,
  callback: (error: programs.ExecFileException | null, stdout: string, stderr: string) => void,
): programs.ChildProcess {
  return programs.execFile(file, args, { ...options, timeout: 0 }, callback);
}

/** Returns the real process, with some values replaced. */
function ownProcess(facts: Record<string, unknown>): NodeJS.Process {
  return new Proxy(globalThis.process, {
    get(process, name) {
      if (typeof name === "string" && Object.hasOwn(facts, name)) return facts[name];
      const value = Reflect.get(process, name, process);
      return typeof value === "function" ? value.bind(process) : value;
    },
  });
}
