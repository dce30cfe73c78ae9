import { errorMessage } from "../../../core/texts";
import type { HeSdkManager } from "../../../devices/he-keyboard/sdk-types";
import { pause } from "../../../devices/hid/pause";
import type { ProfileContext } from "../context";

/** Settings to be written to a keyboard. */
export interface Wanted<Held> {
  /** Name in messages */
  readonly name: string;
  read(manager: HeSdkManager): Promise<Held>;
  /** Returns what still has to be written, in words, or "" if nothing has. */
  difference(held: Held, isWritten: boolean): string;
  /** Writes the settings. `attempt` counts the writes that failed before. */
  write(manager: HeSdkManager, held: Held, attempt: number): Promise<unknown>;
  /** Milliseconds to wait before each attempt is read back. */
  readonly settleWithin?: readonly number[];
}

/** Milliseconds to wait at each attempt. Answers can get lost, and a keyboard can be busy for a moment. */
export const ATTEMPTS: readonly number[] = [0, 160, 350];
/** The same for settings that a keyboard needs more time to store. */
export const SLOW_ATTEMPTS: readonly number[] = [160, 350, 700];

/** Writes settings that differ, and returns what the keyboard then holds. Call it inside `inDeviceTurn`. */
export async function writeVerified<Held>(
  context: ProfileContext,
  manager: HeSdkManager,
  { name, read, difference, write, settleWithin = ATTEMPTS }: Wanted<Held>,
): Promise<Held> {
  const readHeld = () => readSurely(context, manager, name, read);
  const reasonOf = errorReader(context, manager, name);
  let held = await readHeld();
  let reason = difference(held, false);
  for (const [attempt, milliseconds] of settleWithin.entries()) {
    if (!reason) break;
    const failure = await write(manager, held, attempt).then(() => "", reasonOf);
    await pause(milliseconds);
    held = await readHeld();
    reason = difference(held, true);
    if (reason && failure) reason = `${reason} ${failure}`;
  }
  if (reason) throw new Error(reason);
  return held;
}

export async function readSurely<Held>(
  context: ProfileContext,
  manager: HeSdkManager,
  name: string,
  read: (manager: HeSdkManager) => Promise<Held>,
): Promise<Held> {
  const reasonOf = errorReader(context, manager, name);
  let failure = "";
  for (const milliseconds of ATTEMPTS) {
    await pause(milliseconds);
    try {
      return await read(manager);
    } catch (error) {
      failure = reasonOf(error);
    }
  }
  throw new Error(failure);
}

/** Turns an error into a message. Throws if the keyboard has disconnected, because retrying would be pointless. */
function errorReader({ page }: ProfileContext, manager: HeSdkManager, name: string) {
  const device = manager.hidDevice;
  return (error: unknown): string => {
    const reason = errorMessage(error);
    if (page.core.hasDevice() && manager.hidDevice === device) return reason;
    throw new Error(`Keyboard disconnected while synchronizing ${name}: ${reason}`);
  };
}
