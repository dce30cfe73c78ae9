import { mkdirSync, rmSync, statSync, utimes, writeFileSync } from "node:fs";
import { join } from "node:path";
import { Stop } from "./command.mjs";

const FOLDER = join(import.meta.dirname, "../.cache");
export const TURN = join(FOLDER, "turn");

/**
 * Time in milliseconds. If the command whose turn it is hasn't updated its file for this long, it counts as ended.
 * Normally it does so every second.
 */
const SILENCE = 10_000;

/** Runs a task when it is this command's turn. Commands that run at the same time would write to the same folders. */
export async function inTurn(task) {
  while (!take()) await new Promise((wait) => setTimeout(wait, 100));
  const sign = setInterval(() => utimes(TURN, new Date(), new Date(), () => {}), 1000);
  const leave = () => rmSync(TURN, { force: true });
  process.once("exit", leave);
  try {
    return await task();
  } finally {
    clearInterval(sign);
    process.off("exit", leave);
    leave();
  }
}

function take() {
  try {
    mkdirSync(FOLDER, { recursive: true });
    const held = statSync(TURN, { throwIfNoEntry: false });
    if (held && Date.now() - held.mtimeMs > SILENCE) rmSync(TURN, { force: true });
    writeFileSync(TURN, "", { flag: "wx" });
    return true;
  } catch (error) {
    if (error.code === "EEXIST") return false;
    throw new Stop(`The studio's folder can't be written to: ${error.message}`);
  }
}
