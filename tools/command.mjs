// Runs a command of this project. An old Node.js must be able to read this file, so that it can report that it is too
// old.

/** Oldest supported minor version of each major version. Starting with `NEWEST`, all are supported. */
const OLDEST_MINOR = { 20: 19, 22: 12 };
const NEWEST = 24;

/** An error that the user can fix. Its message is shown unchanged. */
export class Stop extends Error {}

export function nodeIsNewEnough(version) {
  const [major, minor] = version.replace("v", "").split(".").map(Number);
  return major >= NEWEST || minor >= OLDEST_MINOR[major];
}

/** Runs `work`. A `Stop` ends the process with its message, and any other error with its stack trace. */
export async function command(work) {
  if (!nodeIsNewEnough(process.version)) {
    console.error(`Orvanta Studio needs Node.js 20.19, 22.12, or 24 and newer. This is ${process.version}.`);
    process.exit(1);
  }
  endWithStarter();
  try {
    await work(process.argv.slice(2));
  } catch (error) {
    console.error(error instanceof Stop ? error.message : error);
    process.exit(1);
  }
}

/**
 * Ends this command when npm, which started it, ends. npm only forwards the signal to the shell in between.
 * `process.exit` also ends the programs that the command has started.
 */
function endWithStarter() {
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.once(signal, () => process.exit(1));
  const starter = process.ppid;
  if (process.env.npm_execpath) setInterval(() => process.ppid === starter || process.exit(1), 500).unref();
}
