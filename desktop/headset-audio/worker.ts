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

/** Code for a failure of the process, not of the request. The request can be tried again without the process. */
export const WORKER_ERROR_CODE = "OV_CORDA_AUDIO_WORKER_ERROR";
const AUDIO_REQUEST_TIMEOUT_MS = 10_000;
const STDERR_TAIL = 16_384;
/** Longest line that is accepted. A normal answer has a few hundred characters. */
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

/** A running process of the audio script, with the requests that it hasn't answered yet. */
interface Running {
  readonly child: ChildProcessWithoutNullStreams;
  readonly pending: Map<number, Waiting>;
  /** The part of the last line that has arrived. */
  stdout: string;
  stderr: string;
  stopping: boolean;
}

interface Waiting {
  resolve(answer: unknown): void;
  reject(error: Error): void;
  timer: NodeJS.Timeout;
}

/** Creates a PowerShell process that stays open. Requests and answers are lines of JSON, matched by id. */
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
    // Writing to a process that has ended raises an error here. Unhandled, it would crash the app.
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

  /** Handles an answer. Returns false if the line isn't valid, because later lines can't be trusted then either. */
  function answer(worker: Running, line: string): boolean {
    let reply: { id?: unknown; ok?: unknown; result?: unknown; error?: unknown } | null;
    try {
      reply = JSON.parse(line);
    } catch {
      spoiled(worker);
      return false;
    }
    const waiting = take(worker, Number(reply?.id));
    if (!waiting) return true; // too late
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

  /** Rejects all requests of a failed process. The next request starts a new one, which this doesn't affect. */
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
