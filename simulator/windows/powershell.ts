import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type Server, type Socket } from "node:net";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { createInterface } from "node:readline";

/** One run of a script, which the test answers. */
export interface ScriptRun {
  /** File name without its extension. */
  readonly script: string;
  /** The arguments after the script's path: values by name, without the dash. */
  readonly parameters: Readonly<Record<string, string>>;
  readonly arguments: readonly string[];
  print(text: string): void;
  complain(text: string): void;
  exit(code: number): void;
  /** Called for each line that the desktop app writes to the script's input. */
  onLine(listener: (line: string) => void): void;
  onInputEnd(listener: () => void): void;
}

/**
 * Returns what the script prints, or throws what it reports as an error. If it returns nothing, the script
 * keeps running.
 */
export type PlayScript = (run: ScriptRun) => unknown;

/**
 * True if this system can run the simulated programs, which are scripts. Windows can't, so skip their tests
 * there.
 */
export const PROGRAMS_START = process.platform !== "win32";

/**
 * A folder that replaces the Windows folder. Its PowerShell is a real program with real pipes and exit codes,
 * and gets its answers from the test.
 */
export class SimulatedWindows {
  readonly folder = mkdtempSync(join(tmpdir(), "simulated-windows-"));
  readonly runs: ScriptRun[] = [];
  play: PlayScript;
  readonly #server: Server;
  readonly #sockets = new Set<Socket>();

  private constructor(play: PlayScript, server: Server) {
    this.play = play;
    this.#server = server;
    server.on("connection", (socket) => {
      this.#sockets.add(socket);
      socket.on("close", () => this.#sockets.delete(socket));
      this.#serve(socket);
    });
  }

  static async start(play: PlayScript = () => ({})): Promise<SimulatedWindows> {
    const server = createServer();
    await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
    const windows = new SimulatedWindows(play, server);
    const folder = join(windows.folder, "System32", "WindowsPowerShell", "v1.0");
    mkdirSync(folder, { recursive: true });
    const { port } = server.address() as { port: number };
    writeFileSync(join(folder, "powershell.exe"), program(port));
    chmodSync(join(folder, "powershell.exe"), 0o755);
    return windows;
  }

  /** Environment of a program that was started from a newer PowerShell. */
  get env(): Record<string, string> {
    return { SystemRoot: this.folder, PSModulePath: "C:\\Program Files\\PowerShell\\7\\Modules" };
  }

  async stop(): Promise<void> {
    for (const socket of this.#sockets) socket.destroy();
    await new Promise((closed) => this.#server.close(closed));
    rmSync(this.folder, { recursive: true, force: true });
  }

  #serve(socket: Socket): void {
    const tell = (message: object) => void socket.write(`${JSON.stringify(message)}\n`);
    const lineListeners: ((line: string) => void)[] = [];
    const endListeners: (() => void)[] = [];
    const relay = createInterface({ input: socket });
    relay.on("error", () => {}); // the program was killed
    relay.on("line", (text) => {
      const message = JSON.parse(text) as { args?: string[]; modules?: string; line?: string; end?: true };
      if (message.line !== undefined) for (const listener of lineListeners) listener(message.line);
      if (message.end) for (const listener of endListeners) listener();
      if (!message.args) return;
      const call = message.modules
        ? `ConvertTo-Json was found, but its module in ${message.modules} could not be loaded.`
        : readArguments(message.args);
      if (typeof call === "string") {
        tell({ err: call });
        tell({ exit: 1 });
        return;
      }
      const run: ScriptRun = {
        ...call,
        print: (out) => tell({ out }),
        complain: (err) => tell({ err }),
        exit: (exit) => tell({ exit }),
        onLine: (listener) => void lineListeners.push(listener),
        onInputEnd: (listener) => void endListeners.push(listener),
      };
      this.runs.push(run);
      void this.#answer(run);
    });
  }

  async #answer(run: ScriptRun): Promise<void> {
    try {
      const answer = await this.play(run);
      if (answer === undefined) return;
      run.print(typeof answer === "string" ? answer : JSON.stringify(answer));
      run.exit(0);
    } catch (error) {
      run.complain((error as Error).message);
      run.exit(1);
    }
  }
}

/**
 * Returns the script and its arguments, or the error with which Windows PowerShell would refuse to run it.
 */
function readArguments(
  args: readonly string[],
): Pick<ScriptRun, "script" | "parameters" | "arguments"> | string {
  const expected = ["-NoLogo", "-NoProfile", "-NonInteractive", "-ExecutionPolicy", "Bypass", "-File"];
  if (expected.some((argument, index) => args[index] !== argument)) return `Started with ${args.join(" ")}`;
  const [file = "", ...own] = args.slice(expected.length);
  if (!existsSync(file)) return `The argument '${file}' to the -File parameter does not exist.`;
  const declared = /^param\(([^)]*)\)/m.exec(readFileSync(file, "utf8"))?.[1] ?? "";
  const names = [...declared.matchAll(/\$(\w+)/g)].map(([, name]) => name);
  const parameters: Record<string, string> = {};
  for (let index = 0; index < own.length; index += 2) {
    const name = (own[index] ?? "").replace(/^-/, "");
    if (!names.includes(name)) return `A parameter cannot be found that matches parameter name '${name}'.`;
    parameters[name] = own[index + 1] ?? "";
  }
  return { script: basename(file, ".ps1"), parameters, arguments: own };
}

/** Returns a program that sends its arguments and input to the test, and follows its instructions. */
function program(port: number): string {
  return `#!${process.execPath}
const socket = require("net").connect(${port}, "127.0.0.1");
const tell = (message) => socket.write(JSON.stringify(message) + "\\n");
tell({ args: process.argv.slice(2), modules: process.env.PSModulePath });
const { createInterface } = require("readline");
createInterface({ input: process.stdin }).on("line", (line) => tell({ line })).on("close", () => tell({ end: true }));
createInterface({ input: socket }).on("line", (text) => {
  const { out, err, exit } = JSON.parse(text);
  if (out !== undefined) process.stdout.write(Buffer.from(out));
  if (err !== undefined) process.stderr.write(err);
  if (exit !== undefined) process.stdout.write("", () => process.stderr.write("", () => process.exit(exit)));
});
socket.on("close", () => process.exit(9));
socket.on("error", () => process.exit(9));
`;
}
