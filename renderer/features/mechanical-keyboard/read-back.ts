import { pause } from "../../devices/hid/pause";
import type { MechanicalManager } from "../../devices/mechanical-manager";

/** Pauses before each read, in milliseconds. A keyboard needs a moment to apply a write. */
const PAUSES: readonly number[] = [0, 120, 300, 600];

/**
 * Returns the error of a write, or null. Read the keyboard before you report the error: if only the answer was lost,
 * the keyboard has the change.
 */
export async function writeProblem(write: () => Promise<unknown>): Promise<Error | null> {
  try {
    await write();
    return null;
  } catch (error) {
    return error instanceof Error ? error : new Error(String(error));
  }
}

/**
 * Reads what the keyboard has after a write. Asks once more if that fails. Otherwise the keyboard could have a change
 * that the page doesn't show. `problem` is the write's error: over a receiver, the keyboard is asleep then, because the
 * receiver has already asked again.
 */
export function readHeld<State>(
  { isReceiver }: MechanicalManager,
  problem: unknown,
  read: () => Promise<State>,
): Promise<State> {
  return isReceiver && problem ? read() : read().catch(read);
}

/**
 * Reads until nothing differs from what was written. If that fails, throws an error with the fields that still differ.
 */
export async function readUntilTaken<State>(
  read: () => Promise<State>,
  differing: (state: State) => readonly string[],
  failure: (fields: readonly string[]) => string,
): Promise<State> {
  let fields: readonly string[] = [];
  for (const milliseconds of PAUSES) {
    if (milliseconds > 0) await pause(milliseconds);
    const state = await read();
    fields = differing(state);
    if (fields.length === 0) return state;
  }
  throw new Error(failure(fields));
}
