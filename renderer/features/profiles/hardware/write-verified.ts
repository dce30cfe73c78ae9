import type { HeSdkManager } from "../../../devices/he-keyboard/sdk-types";
import { pause } from "../../../devices/hid/pause";
import { errorMessage } from "../../../studio/core/texts";
import type { ProfileContext } from "../context";

/** Settings that a keyboard is to hold. */
export interface Wanted<Held> {
  /** Stands in messages. */
  readonly name: string;
  read(manager: HeSdkManager): Promise<Held>;
  /** What is still to be written; "" when nothing is. */
  difference(held: Held, isWritten: boolean): string;
  /** `attempt`: how often the keyboard didn't take them before. */
  write(manager: HeSdkManager, held: Held, attempt: number): Promise<unknown>;
  /** Milliseconds after which each attempt can be judged. */
  readonly settleWithin?: readonly number[];
}

/** Answers may get lost, and a keyboard may be busy for a moment. */
export const ATTEMPTS: readonly number[] = [0, 160, 350];
/** For settings that a keyboard takes some time to store. */
export const SLOW_ATTEMPTS: readonly number[] = [160, 350, 700];

/** Writes only what differs, and gives what the keyboard holds then. Belongs into a turn on the keyboard. */
export async function writeVerified<Held>(
  context: ProfileContext,
  manager: HeSdkManager,
  { name, read, difference, write, settleWithin = ATTEMPTS }: Wanted<Held>,
): Promise<Held> {
  const readHeld = () => readSurely(context, manager, name, read);
  const told = faultTeller(context, manager, name);
  let held = await readHeld();
  let reason = difference(held, false);
  for (const [attempt, milliseconds] of settleWithin.entries()) {
    if (!reason) break;
    const failure = await write(manager, held, attempt).then(() => "", told);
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
  const told = faultTeller(context, manager, name);
  let failure = "";
  for (const milliseconds of ATTEMPTS) {
    await pause(milliseconds);
    try {
      return await read(manager);
    } catch (error) {
      failure = told(error);
    }
  }
  throw new Error(`Couldn't read the keyboard's ${name}: ${failure}`);
}

/** Puts an error into words. Fails when trying again would be in vain, since the keyboard has left. */
function faultTeller({ page }: ProfileContext, manager: HeSdkManager, name: string) {
  const device = manager.hidDevice;
  return (error: unknown): string => {
    const reason = errorMessage(error);
    if (page.core.hasDevice() && manager.hidDevice === device) return reason;
    throw new Error(`Keyboard disconnected while synchronizing ${name}: ${reason}`);
  };
}
