import { type ExecFileException, execFile } from "node:child_process";
import { join } from "node:path";
import type { Host } from "./host";

export type ScriptHost = Pick<Host, "platform" | "arch" | "release" | "env" | "folders">;

/** An error with one line for the user, and a code for the shell's own decisions. Only the message reaches the page. */
export class ModuleError extends Error {
  constructor(
    message: string,
    readonly code?: string | number,
  ) {
    super(message);
  }
}

export interface Script {
  /** File name without extension. */
  readonly name: string;
  readonly timeout: number;
  /** Limit for each of the two output streams. */
  readonly maxBytes: number;
  /** Code for failures that don't have their own. */
  readonly code?: string;
  /** Message for the user if a failure has none. */
  readonly failure: string;
  /** Message if the script printed nothing. */
  readonly empty: string;
}

export const KIB = 1024;
/** Longest message that is shown. It may come from a script's output, which can be very long. */
const LONGEST_MESSAGE = 500;

/**
 * Returns the full path of PowerShell. The search path isn't used, because it could contain another program with that
 * name.
 */
export function powershellExecutable(env: Host["env"]): string {
  const windows = env.SystemRoot || env.WINDIR || "C:\\Windows";
  return join(windows, "System32", "WindowsPowerShell", "v1.0", "powershell.exe");
}

/**
 * Returns the environment for scripts. A newer PowerShell passes on its module path, and Windows PowerShell can't load
 * those modules.
 */
export function scriptEnvironment(env: Host["env"]): NodeJS.ProcessEnv {
  return { ...env, PSModulePath: undefined };
}

/** Returns the arguments for a script. Each name and value is a separate argument, so that no shell interprets them. */
export function scriptArguments(
  host: Pick<Host, "folders">,
  name: string,
  args: readonly string[],
): string[] {
  const file = join(host.folders.scripts, `${name}.ps1`);
  return ["-NoLogo", "-NoProfile", "-NonInteractive", "-ExecutionPolicy", "Bypass", "-File", file, ...args];
}

/** Runs a script and returns its output. Throws like `execFile`, with both outputs on the error. */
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

/** Runs a script that prints a JSON document. All errors, including those of `read`, become a `ModuleError`. */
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

/** Returns the first line of the first field with text. */
export function failureLine(error: unknown, fields: readonly string[]): string {
  const record = (typeof error === "object" && error ? error : {}) as Record<string, unknown>;
  const text = fields.map((field) => record[field]).find((value) => typeof value === "string" && value);
  return firstLine(String(text ?? error ?? ""));
}

function firstLine(text: string): string {
  const lines = text.split(/\r?\n/).map((line) => line.trim());
  return (lines.find(Boolean) ?? "").slice(0, LONGEST_MESSAGE);
}
