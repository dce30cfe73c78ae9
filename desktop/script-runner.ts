import { type ExecFileException, execFile } from "node:child_process";
import { join } from "node:path";
import type { Host } from "./host";

export type ScriptHost = Pick<Host, "platform" | "arch" | "release" | "env" | "folders">;

/** One line for the person, and a code for the shell's own decisions: only the message reaches the page. */
export class ModuleError extends Error {
  constructor(
    message: string,
    readonly code?: string | number,
  ) {
    super(message);
  }
}

export interface Script {
  /** File name without its ending. */
  readonly name: string;
  readonly timeout: number;
  /** For each of the two output streams. */
  readonly maxBytes: number;
  /** Of a failure that has no code of its own. */
  readonly code?: string;
  /** What the person reads when a failure has no words. */
  readonly failure: string;
  /** The script said nothing at all. */
  readonly empty: string;
}

export const KIB = 1024;
/** What a script printed may stand in for its message, and nobody reads pages of it. */
const LONGEST_MESSAGE = 500;

/** Never looked up on the search path, where another program of that name could stand. */
export function powershellExecutable(env: Host["env"]): string {
  const windows = env.SystemRoot || env.WINDIR || "C:\\Windows";
  return join(windows, "System32", "WindowsPowerShell", "v1.0", "powershell.exe");
}

/** A newer PowerShell leaves the place of its modules to all that it starts, and this one can't load them. */
export function scriptEnvironment(env: Host["env"]): NodeJS.ProcessEnv {
  return { ...env, PSModulePath: undefined };
}

/** Each name and each value is an argument of its own: no shell ever reads them. */
export function scriptArguments(
  host: Pick<Host, "folders">,
  name: string,
  args: readonly string[],
): string[] {
  const file = join(host.folders.scripts, `${name}.ps1`);
  return ["-NoLogo", "-NoProfile", "-NonInteractive", "-ExecutionPolicy", "Bypass", "-File", file, ...args];
}

/** Runs a script to its end and gives what it printed. Fails as `execFile` does, with both outputs on the error. */
export function runScript(
  host: ScriptHost,
  { name, timeout, maxBytes }: Pick<Script, "name" | "timeout" | "maxBytes">,
  args: readonly string[] = [],
): Promise<string> {
  return new Promise((resolve, reject) => {
    execFile(
      powershellExecutable(host.env),
      scriptArguments(host, name, args),
      {
        env: scriptEnvironment(host.env),
        timeout,
        maxBuffer: maxBytes,
        windowsHide: true,
        encoding: "utf8",
      },
      (error, stdout, stderr) => {
        if (error) reject(Object.assign(error, { message: description(error), stdout, stderr }));
        else resolve(stdout);
      },
    );
  });
}

function description({ code, killed }: ExecFileException): string {
  if (code === "ERR_CHILD_PROCESS_STDIO_MAXBUFFER") return "Windows PowerShell printed more than expected.";
  if (killed) return "Windows PowerShell did not finish in time.";
  if (typeof code === "string") return `Windows PowerShell could not be started (${code}).`;
  return `Windows PowerShell ended with code ${code}.`;
}

/** Runs a script that prints one JSON document. Every failure, `read`'s too, becomes a `ModuleError`. */
export async function runJsonScript<Answer = unknown>(
  host: ScriptHost,
  script: Script,
  args: readonly string[],
  read: (document: unknown) => Answer = (document) => document as Answer,
): Promise<Answer> {
  try {
    const output = (await runScript(host, script, args)).trim();
    if (!output) throw new Error(script.empty);
    return read(JSON.parse(output));
  } catch (error) {
    throw moduleError(error, script);
  }
}

export function moduleError(
  error: unknown,
  { failure, code }: Pick<Script, "failure" | "code">,
): ModuleError {
  const own = (error as { code?: unknown } | null)?.code;
  return new ModuleError(
    failureLine(error, ["stderr", "stdout", "message"]) || failure,
    typeof own === "string" || typeof own === "number" ? own : code,
  );
}

/** The first line with text in the first field that isn't empty. */
export function failureLine(error: unknown, fields: readonly string[]): string {
  const record = (typeof error === "object" && error ? error : {}) as Record<string, unknown>;
  const text = fields.map((field) => record[field]).find((value) => typeof value === "string" && value);
  return firstLine(String(text ?? error ?? ""));
}

function firstLine(text: string): string {
  const lines = text.split(/\r?\n/).map((line) => line.trim());
  return (lines.find(Boolean) ?? "").slice(0, LONGEST_MESSAGE);
}
