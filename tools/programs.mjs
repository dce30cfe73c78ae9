import { spawn } from "node:child_process";

/** Starts a program. It ends when this command ends, or earlier. */
export function startProgram(file, args, options) {
  const program = spawn(file, args, options);
  process.once("exit", () => program.kill(options.killSignal));
  return program;
}

/**
 * Waits for a program with piped output. Returns its exit code and everything that it printed. `echo` also prints it
 * here.
 */
export function outcome(program, { echo = false } = {}) {
  let output = "";
  for (const [stream, screen] of [
    [program.stdout, process.stdout],
    [program.stderr, process.stderr],
  ]) {
    stream.setEncoding("utf8");
    stream.on("data", (text) => {
      output += text;
      if (echo) screen.write(text);
    });
  }
  return new Promise((settle) => {
    program.on("error", (error) => settle({ code: 1, output: error.message }));
    program.on("close", (code) => settle({ code: code ?? 1, output }));
  });
}

const NO_CONNECTION =
  /EAI_AGAIN|ENOTFOUND|ECONNREFUSED|ECONNRESET|ETIMEDOUT|ENETUNREACH|ERR_SOCKET_TIMEOUT|fetch failed|no such host/;

export function hasNoConnection(output) {
  return NO_CONNECTION.test(output);
}

/**
 * Returns what the user can do about a failed download: connect to the internet, or read the last reason that was
 * printed.
 */
export function downloadProblem(output) {
  if (hasNoConnection(output)) return "Connect to the internet and try again.";
  const reasons = output.split("\n").filter((line) => line.trim() && !/^\s+at |^Node\.js v/.test(line));
  return `The reason: ${reasons.at(-1)?.trim() ?? "none was given"}`;
}
