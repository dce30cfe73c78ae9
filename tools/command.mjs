// Runs a command of this project. Written so that an old Node.js can still read it and say that it is too old.

/** The oldest minor version of each major one that the tools run on; from `newest` on all do. */
const OLDEST_MINOR = { 20: 19, 22: 12 };
const NEWEST = 24;

/** A reason to stop that the user can do something about. Its message is shown as it is. */
export class Stop extends Error {}

export function nodeIsNewEnough(version) {
  const [major, minor] = version.replace("v", "").split(".").map(Number);
  return major >= NEWEST || minor >= OLDEST_MINOR[major];
}

/** Runs `work`; a `Stop` ends the process with its sentence, anything unforeseen with its trace. */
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
 * Ends this command when npm, which started it, ends: npm passes that on only to the shell between them. Ending by
 * `process.exit` also ends the programs that the command started.
 */
function endWithStarter() {
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.once(signal, () => process.exit(1));
  const starter = process.ppid;
  if (process.env.npm_execpath) setInterval(() => process.ppid === starter || process.exit(1), 500).unref();
}
