import { type Listed, listed } from "../../devices/he-keyboard/sdk-types";

/** Resets a setting of all keys. Only the answer may have got lost, so what the keyboard holds then decides. */
export async function resetVerified<Entry>(
  reset: () => Promise<unknown>,
  read: () => Promise<Listed<Entry>>,
  isReset: (entry: Entry) => boolean,
): Promise<unknown> {
  try {
    return await reset();
  } catch (error) {
    const held = listed(await read());
    if (held.length > 0 && held.every(isReset)) return true;
    throw error;
  }
}
