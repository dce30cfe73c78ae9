import { spawn } from "node:child_process";

/** Starts a program that ends with this command at the latest. */
export function startProgram(file, args, options) {
  const program = spawn(file, args, options);
  process.once("exit", () => program.kill(options.killSignal));
  return program;
}
