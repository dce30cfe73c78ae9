import { type ChildProcessWithoutNullStreams, spawn } from "node:child_process";
import {
  ModuleError,
  moduleError,
  powershellExecutable,
  type Script,
  type ScriptHost,
  scriptArguments,
  scriptEnvironment,
} from "../script-runner";

/** The process failed, not the request: it may be tried once more without the process. */
export const WORKER_ERROR_CODE = "OV_CORDA_AUDIO_WORKER_ERROR";
const AUDIO_REQUEST_TIMEOUT_MS = 10_000;
const STDERR_TAIL = 16_384;
/** An answer is a few hundred characters long. */
const LONGEST_LINE = 1_048_576;

export interface AudioRequest {
  readonly action: string;
  readonly flow: string;
  readonly value: number;
}

export interface AudioWorker {
  request(request: AudioRequest): Promise<unknown>;
  stop(): void;
}

/** One process of the audio script with the requests that it has not answered yet. */
interface Running {
  readonly child: ChildProcessWithoutNullStreams;
  readonly pending: Map<number, Waiting>;
  /** The last line, as far as it has come. */
  stdout: string;
  stderr: string;
  stopping: boolean;
}

interface Waiting {
  resolve(answer: unknown): void;
  reject(error: Error): void;
  timer: NodeJS.Timeout;
}

/** Requests and answers are lines of JSON, matched by id, over a PowerShell process that stays. */
export function createAudioWorker(host: ScriptHost, script: Script): AudioWorker {
  let current: Running | null = null;
  let nextId = 1;

  function start(): Running {
    if (current && !current.child.killed) return current;
    const child = spawn(
      powershellExecutable(host.env),
      scriptArguments(host, script.name, ["-Action", "serve"]),
      { env: scriptEnvironment(host.env), windowsHide: true },
    );
    const worker: Running = { child, pending: new Map(), stdout: "", stderr: "", stopping: false };
    current = worker;
    child.stdout.setEncoding("utf8");
    child.stderr.setEncoding("utf8");
    child.stdout.on("data", (chunk: string) => read(worker, chunk));
    child.stderr.on("data", (chunk: string) => {
      worker.stderr = (worker.stderr + chunk).slice(-STDERR_TAIL);
    });
    child.on("error", (error) => fail(worker, error.message));
    // Writing to a process that has ended is told here, and would otherwise end the studio.
    child.stdin.on("error", (error) => fail(worker, error.message));
    child.on("close", (code) => {
      if (!worker.stopping) {
        fail(worker, worker.stderr.trim() || `Windows audio helper exited with code ${code}.`);
      }
    });
    return worker;
  }

  function read(worker: Running, chunk: string): void {
    const lines = (worker.stdout + chunk).split(/\r?\n/);
    worker.stdout = lines.pop() ?? "";
    for (const line of lines) {
      if (line.trim() && !answer(worker, line.trim())) return;
    }
    if (worker.stdout.length > LONGEST_LINE) spoiled(worker);
  }

  /** False when the line makes no sense: then nothing that follows can be trusted either. */
  function answer(worker: Running, line: string): boolean {
    let reply: { id?: unknown; ok?: unknown; result?: unknown; error?: unknown } | null;
    try {
      reply = JSON.parse(line);
    } catch {
      spoiled(worker);
      return false;
    }
    const waiting = take(worker, Number(reply?.id));
    if (!waiting) return true; // it came too late
    if (reply?.ok === true) waiting.resolve(reply.result);
    else waiting.reject(moduleError(reply?.error || script.failure, script));
    return true;
  }

  function spoiled(worker: Running): void {
    fail(worker, "Windows audio helper returned an invalid response.");
    worker.child.kill();
  }

  function take(worker: Running, id: number): Waiting | undefined {
    const waiting = worker.pending.get(id);
    worker.pending.delete(id);
    clearTimeout(waiting?.timer);
    return waiting;
  }

  /** The next request starts a new process. A late end of this one doesn't touch its successor. */
  function fail(worker: Running, reason: string): void {
    if (current === worker) current = null;
    const error = new ModuleError(reason || "Windows audio helper stopped unexpectedly.", WORKER_ERROR_CODE);
    for (const id of [...worker.pending.keys()]) take(worker, id)?.reject(error);
  }

  function stop(): void {
    const worker = current;
    if (!worker) return;
    worker.stopping = true;
    fail(worker, "Windows audio helper stopped.");
    worker.child.stdin.end();
    worker.child.kill();
  }

  return {
    stop,

    request(request) {
      const worker = start();
      const id = nextId;
      nextId += 1;
      return new Promise((resolve, reject) => {
        const timer = setTimeout(() => {
          take(worker, id)?.reject(new ModuleError("Windows audio helper timed out.", WORKER_ERROR_CODE));
          if (current === worker) stop();
        }, AUDIO_REQUEST_TIMEOUT_MS);
        worker.pending.set(id, { resolve, reject, timer });
        worker.child.stdin.write(`${JSON.stringify({ id, ...request })}\n`);
      });
    },
  };
}
