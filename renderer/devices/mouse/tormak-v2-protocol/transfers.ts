import { clampByte, sameBytes } from "../../hid/bytes";
import { pause } from "../../hid/pause";
import { messageOf, TormakV2ProtocolError } from "../errors";
import { TORMAK_V2_BROWSER_READ_MESSAGE, TORMAK_V2_SHORT_READ_COMMANDS } from "../tormak-v2";
import { hex, parseShortAnswer, TORMAK_V2_COMMANDS, TORMAK_V2_LENGTHS } from "./frames";
import type { TormakV2MouseSession } from "./session";

// The mouse takes about 30 ms to save a table. During that time, the table reads as zeros, and writes may be lost.

/** Pause after a write. */
export const TORMAK_V2_SAVE_SETTLE_MS = 40;
/** Pause before each check of a table that is being saved. */
export const TORMAK_V2_SAVE_POLL_MS = 15;
export const TORMAK_V2_SAVE_TIMEOUT_MS = 600;
/** Time after which a table that still differs counts as never written. */
export const TORMAK_V2_DROPPED_WRITE_MS = 120;
export const TORMAK_V2_WRITE_ATTEMPTS = 3;
const TORMAK_V2_READ_ATTEMPTS = 2;

/** Returns the value bytes of each command, in order. */
export async function readShortMany(
  session: TormakV2MouseSession,
  commands: readonly number[],
): Promise<Uint8Array[]> {
  session.requireDevice();
  const { shortFeatureReader } = session;
  const asked = commands.map(clampByte);
  if (shortFeatureReader) {
    const refused = asked.find((command) => !TORMAK_V2_SHORT_READ_COMMANDS.includes(command));
    if (refused !== undefined) {
      throw new TormakV2ProtocolError(`TORMAK V2 command ${hex(refused)} is not a short read.`);
    }
    const answers = await shortFeatureReader(asked);
    // Another mouse may have been plugged in during this slow read.
    session.requireDevice();
    if (!Array.isArray(answers) || answers.length !== asked.length) {
      throw new TormakV2ProtocolError("The native TORMAK V2 reader returned the wrong number of reports.");
    }
    return asked.map((command, index) => parseShortAnswer(answers[index], command));
  }
  const values: Uint8Array[] = [];
  for (const command of asked) values.push(await readShort(session, command));
  return values;
}

/** Reads a value without the desktop app. A lost or incomplete answer is asked for again. */
async function readShort(session: TormakV2MouseSession, command: number): Promise<Uint8Array> {
  for (let attempt = 1; ; attempt += 1) {
    const device = session.requireDevice();
    await session.sendShortRaw(command);
    try {
      const answer = await device.receiveFeatureReport(session.spec.shortReportId ?? 0).catch((cause) => {
        throw new TormakV2ProtocolError(TORMAK_V2_BROWSER_READ_MESSAGE, { causeMessage: messageOf(cause) });
      });
      return parseShortAnswer(answer, command);
    } catch (error) {
      session.requireDevice();
      if (attempt === TORMAK_V2_READ_ATTEMPTS) throw error;
    }
  }
}

/**
 * Runs a write again if the user has pressed a button on the mouse during it, and it isn't known to be kept. The mouse was
 * saving its own change then, and may have lost the write.
 */
export async function writeUndisturbed<Result>(
  session: TormakV2MouseSession,
  write: () => Promise<Result>,
  isKept: (result: Result) => boolean = () => false,
): Promise<Result> {
  for (let attempt = 1; ; attempt += 1) {
    const { notices } = session;
    const result = await write();
    const isDisturbed = session.notices !== notices && !isKept(result);
    if (!isDisturbed || attempt === TORMAK_V2_WRITE_ATTEMPTS) return result;
  }
}

/** Writes a table until the mouse reports it, and returns the reported one. */
export async function writeLongVerified(
  session: TormakV2MouseSession,
  command: number,
  table: Uint8Array,
  lengthField: number,
  dataLength: number,
  label: string,
): Promise<Uint8Array> {
  const expected = table.slice(0, dataLength);
  for (let attempt = 1; attempt <= TORMAK_V2_WRITE_ATTEMPTS; attempt += 1) {
    await session.writeLongRaw(command, expected, lengthField);
    const sent = performance.now();
    while (performance.now() - sent < TORMAK_V2_SAVE_TIMEOUT_MS) {
      await pause(TORMAK_V2_SAVE_POLL_MS);
      session.requireDevice();
      const held = await session.readLongRaw(command, dataLength).catch(() => null);
      if (!held) continue;
      if (sameBytes(held, expected)) {
        session.busyUntil = performance.now() + TORMAK_V2_SAVE_SETTLE_MS;
        return held;
      }
      if (performance.now() - sent >= TORMAK_V2_DROPPED_WRITE_MS) break;
    }
  }
  throw new TormakV2ProtocolError(`TORMAK V2 did not keep the ${label}.`);
}

/** Returns the commands of an onboard profile. */
export function profileCommands(profile: number): { lighting: number; buttons: number } {
  const { profile1Lighting, profile1Buttons, profile2Lighting, profile2Buttons } = TORMAK_V2_COMMANDS;
  return profile === 1
    ? { lighting: profile2Lighting, buttons: profile2Buttons }
    : { lighting: profile1Lighting, buttons: profile1Buttons };
}

/**
 * Reads a table. Zeros are read again until any save has ended, because the mouse also saves when its own buttons
 * change the stage or the profile. A lost answer is asked for again during the same time.
 */
export async function readTable(
  session: TormakV2MouseSession,
  kind: "lighting" | "buttons",
  profile: number | null,
): Promise<Uint8Array> {
  const command = profileCommands(profile ?? (await session.currentProfile()))[kind];
  const started = performance.now();
  for (;;) {
    const table = await session.readLongRaw(command, TORMAK_V2_LENGTHS[kind]).catch((error) => {
      session.requireDevice();
      // While it saves, the mouse may leave out the command as well. Another command's table is a real error.
      if (error instanceof TormakV2ProtocolError && error.details.received !== 0) throw error;
      return error instanceof Error ? error : new Error(String(error));
    });
    const saving = table instanceof Error || isEmpty(table);
    if (!saving || performance.now() - started >= TORMAK_V2_DROPPED_WRITE_MS) {
      if (table instanceof Error) throw table;
      return table;
    }
    await pause(TORMAK_V2_SAVE_POLL_MS);
  }
}

/** Reads a table, changes a copy, and writes it back to the same profile, by default the active one. */
export async function updateTable(
  session: TormakV2MouseSession,
  kind: "lighting" | "buttons",
  change: (table: Uint8Array) => void,
  wanted: number | null = null,
): Promise<Uint8Array> {
  const profile = wanted ?? (await session.currentProfile());
  const table = await (kind === "lighting"
    ? session.readLightingRaw(profile)
    : session.readButtonsRaw(profile));
  if (isEmpty(table)) {
    throw new TormakV2ProtocolError("TORMAK V2 returned an empty settings table. Nothing was changed.");
  }
  change(table);
  return kind === "lighting"
    ? session.writeLightingRaw(profile, table)
    : session.writeButtonsRaw(profile, table);
}

function isEmpty(table: Uint8Array): boolean {
  return table.every((byte) => byte === 0);
}
