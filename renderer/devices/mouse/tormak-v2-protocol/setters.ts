/*
 * Carries out the setting changes for a session, which hands itself to these functions. Short
 * values are written and read back, while DPI, lighting and button changes read a profile's whole
 * table, edit it and write it back. Macros can only be sent, so the session's cache records them.
 * Short and macro writes go through `writeUndisturbed`, which can repeat them if the mouse
 * reported a change of its own meanwhile. The work runs as one queued task per change, and helpers
 * that don't queue must be called inside such a task.
 */
import { clampByte, clampWhole, sameBytes } from "../../hid/bytes";
import { pause } from "../../hid/pause";
import { TormakV2ProtocolError, TormakV2UnsupportedError } from "../errors";
import type { StageChange } from "../mouse-session";
import type { ButtonAction, ContextMacro, DpiLighting, KeyContext, MouseLighting } from "../mouse-settings";
import { ENTRY_BYTES, freeMacroSlot, heldMacroSlot, macroSlot, TORMAK_V2_BUTTON_TYPES } from "./button-table";
import { TORMAK_V2_COMMANDS, TORMAK_V2_LENGTHS } from "./frames";
import {
  AXES_APART,
  BYTE,
  encodeTormakV2LightingTable,
  setBits,
  type TormakV2LightingTable,
  writeStage,
} from "./lighting-table";
import { encodeTormakV2Macro } from "./macro-table";
import type { TormakV2MouseSession } from "./session";
import { macroKey, type ShortValues } from "./settings-record";
import { TORMAK_V2_SAVE_POLL_MS, TORMAK_V2_SAVE_SETTLE_MS, writeUndisturbed } from "./transfers";

/**
 * Positions in the four-byte sensor value. `buildTormakV2Settings` unpacks the bytes in the same
 * order, so both must change together.
 */
const SENSOR_BYTES: Readonly<Partial<Record<string, number>>> = {
  lod: 0,
  angleSnapping: 1,
  rippleControl: 2,
  motionSync: 3,
};

/** Writes a short value and reads it back to be sure that the mouse has it. */
async function writeShort(
  session: TormakV2MouseSession,
  name: keyof ShortValues,
  command: number,
  values: readonly number[],
  { compared, failure }: { compared: number; failure: string },
): Promise<Uint8Array> {
  // Only the first `compared` bytes must match. That is all four for the password and the sensor,
  // but one for the debounce, whose other bytes are merely sent as zeros.
  const isKept = (held: Uint8Array) => sameBytes(held.subarray(0, compared), values.slice(0, compared));
  const write = async () => {
    await session.sendShortRaw(command, values);
    return session.readShortRaw(command);
  };
  const held = await writeUndisturbed(session, write, isKept);
  // Checked again, because `writeUndisturbed` also returns a result that wasn't kept: at once if
  // nothing disturbed the write, otherwise after its last attempt.
  if (!isKept(held)) throw new TormakV2ProtocolError(failure);
  // Without a cache, nothing is stored, since one value can't stand for all three. The next
  // `readSettings` then reads them together.
  if (session.shortCache) session.shortCache = { ...session.shortCache, [name]: held };
  return held;
}

export async function setPassword(
  session: TormakV2MouseSession,
  values: readonly number[],
): Promise<Uint8Array> {
  const code = Array.from(values ?? [])
    .slice(0, 4)
    .map(clampByte);
  // Four zeros would make `sendShortRaw` send a request instead of a write. Extra bytes were
  // dropped above, so 1 2 3 4 5 becomes 1 2 3 4, while 1 2 3 is refused.
  if (code.length < 4 || code.every((byte) => byte === 0)) {
    throw new RangeError("TORMAK V2 requires four password bytes and reserves 00 00 00 00 for reads.");
  }
  return session.enqueue(() =>
    writeShort(session, "password", TORMAK_V2_COMMANDS.password, code, {
      compared: 4,
      failure: "TORMAK V2 password readback did not match.",
    }),
  );
}

export function setProfile(session: TormakV2MouseSession, index: number): Promise<number> {
  const profile = clampWhole(index, 0, 1);
  const write = async () => {
    // Adding 1 matches the mouse's numbering and also keeps the first profile from looking like a
    // request: index 0 is sent as 1 0 0 0.
    await session.sendShortRaw(TORMAK_V2_COMMANDS.profile, [profile + 1, 0, 0, 0]);
    return session.readProfileRaw();
  };
  return session.enqueue(async () => {
    // Compares the profile that was read back. If the user switches profiles during the write, it
    // is repeated, up to three attempts in all.
    if ((await writeUndisturbed(session, write, (held) => held === profile)) !== profile) {
      throw new TormakV2ProtocolError("TORMAK V2 profile selection was not kept.");
    }
    return profile;
  });
}

export async function setSensorSetting(
  session: TormakV2MouseSession,
  name: string,
  value: unknown,
): Promise<Uint8Array> {
  const byte = SENSOR_BYTES[name];
  if (byte === undefined) throw new TormakV2UnsupportedError(name);
  return session.enqueue(async () => {
    // The four values are written together, so the other three must be the mouse's own.
    const held = await session.readShortRaw(TORMAK_V2_COMMANDS.sensor);
    // Replaces one byte: 1 0 1 0 becomes 1 0 1 1 when `motionSync` is switched on. `lod` is a
    // number of at least 1, the others become 1 or 0 by their truth.
    const next = Array.from(held).with(byte, name === "lod" ? clampWhole(value, 1, 255) : value ? 1 : 0);
    if (next.every((each) => each === 0)) {
      throw new TormakV2ProtocolError("The all-zero sensor tuple is reserved for reads.");
    }
    return writeShort(session, "sensor", TORMAK_V2_COMMANDS.sensor, next, {
      compared: 4,
      failure: "TORMAK V2 sensor readback did not match.",
    });
  });
}

export async function setDebounce(
  session: TormakV2MouseSession,
  kind: string,
  value: number,
): Promise<number> {
  if (kind !== "release") throw new TormakV2UnsupportedError(`${kind} debounce`);
  // The lower limit of 1 keeps the four bytes from being all zero, which would only request the
  // value. The caller gets the clamped number back, so 0 returns 1.
  const debounce = clampWhole(value, 1, 255);
  await session.enqueue(() =>
    writeShort(session, "debounce", TORMAK_V2_COMMANDS.debounceRelease, [debounce, 0, 0, 0], {
      compared: 1,
      failure: "TORMAK V2 release-debounce readback did not match.",
    }),
  );
  return debounce;
}

/** Reads, changes and writes the active profile's lighting and DPI table, as one task of the queue. */
export function changeTable(
  session: TormakV2MouseSession,
  change: (table: Uint8Array, parsed: TormakV2LightingTable) => void,
): Promise<Uint8Array> {
  return session.enqueue(() => session.updateLightingRaw(change));
}

/**
 * If only `x` is given, `y` takes the same value. If neither is given, as for a new color, both
 * stay undefined and the flag for separate axes isn't touched.
 */
export function setDpiStage(
  session: TormakV2MouseSession,
  index: number,
  { x, y = x, color, enabled }: StageChange,
): Promise<Uint8Array> {
  const stage = clampWhole(index, 0, 7);
  return changeTable(session, (table) => {
    writeStage(table, stage, { x, y, color, enabled }, session.spec);
    const axesDiffer = table[BYTE.x + stage] !== table[BYTE.y + stage];
    // The bit is set here but not cleared when the axes are equal, because its byte belongs to the
    // whole table and another stage may still have different axes.
    if (y !== undefined && axesDiffer) setBits(table, BYTE.rate, AXES_APART, true);
  });
}

export function setLighting(
  session: TormakV2MouseSession,
  changes: { lighting?: Partial<MouseLighting>; dpiLighting?: Partial<DpiLighting> },
): Promise<Uint8Array> {
  return changeTable(session, (table, parsed) => {
    const lighting = { ...parsed.lighting, ...changes.lighting };
    // Merged separately, because the spread above replaces `extended` as a whole and would lose
    // the fields that the caller left out.
    lighting.extended = { ...parsed.lighting.extended, ...changes.lighting?.extended };
    const dpiLighting = { ...parsed.dpiLighting, ...changes.dpiLighting };
    // Copied into the given array, because `updateTable` writes that array and ignores what the
    // callback returns.
    table.set(encodeTormakV2LightingTable({ ...parsed, lighting, dpiLighting }, table, session.spec));
  });
}

export function setButtonAssignment(
  session: TormakV2MouseSession,
  index: number,
  value: ButtonAction,
): Promise<number[]> {
  const entry = clampWhole(index, 0, session.spec.buttonCount - 1);
  return session.enqueue(async () => {
    const bytes = session.assignmentBytes(entry, value);
    const [type, slot] = bytes;
    // True if the entry names the button's own usual macro slot. Only then is the slot replaced by
    // the one that is free for this button; other entries are written as given.
    const playsOwn = type === TORMAK_V2_BUTTON_TYPES.macro && slot === macroSlot(entry, session.spec);
    const profile = await session.currentProfile();
    const written = playsOwn ? bytes.with(1, (await findMacroSlot(session, profile, entry)).slot) : bytes;
    await session.updateButtonsRaw((table) => table.set(written, ENTRY_BYTES * entry), profile);
    // Returns the entry with the usual slot, even if another was written. With usual slot 3 and
    // free slot 9, the mouse gets 9 and the caller sees 3.
    return bytes;
  });
}

export async function setShortcut(
  session: TormakV2MouseSession,
  index: number,
  contexts: readonly KeyContext[],
): Promise<number[]> {
  const [key] = contexts ?? [];
  // The test for `key` comes first, so a missing list is refused before its length is read.
  if (!key || contexts.length !== 1) {
    throw new RangeError("TORMAK V2 button shortcuts contain exactly one modifier/key context.");
  }
  // This call queues its own task. The entry holds type, modifier, key and a zero, which
  // `entryShortcut` reads back.
  return session.setButtonAssignment(index, {
    bytes: [TORMAK_V2_BUTTON_TYPES.keyboard, clampByte(key.type), clampByte(key.value), 0],
  });
}

/** Returns the macro slot that a button can use on an onboard profile, and the one that it plays, or null. */
async function findMacroSlot(session: TormakV2MouseSession, profile: number, entry: number) {
  const buttons = await session.readButtonsRaw(profile);
  // The other profile's table is needed as well, because a slot used there isn't free for a
  // different macro here.
  const other = await session.readButtonsRaw(1 - profile);
  return { slot: freeMacroSlot(entry, buttons, other, session.spec), held: heldMacroSlot(buttons, entry) };
}

/** Writes a macro. The session remembers it, because the mouse can't report its macros. */
export async function setMacro(
  session: TormakV2MouseSession,
  index: number,
  macro: ContextMacro | null,
): Promise<ContextMacro | null> {
  const entry = clampWhole(index, 0, session.spec.buttonCount - 1);
  // Cloned, so that later edits by the caller don't change what is remembered. A null macro stays
  // null and leads to an empty table below.
  const kept = macro && { name: String(macro.name ?? ""), contexts: structuredClone(macro.contexts ?? []) };
  const table = encodeTormakV2Macro({ contexts: kept?.contexts ?? [] });
  const write = async () => {
    await session.writeLongRaw(TORMAK_V2_COMMANDS.macro, table, TORMAK_V2_LENGTHS.macro);
    // No readback can show when the save is done, so twice the usual time, 80 ms, is kept free.
    session.busyUntil = performance.now() + 2 * TORMAK_V2_SAVE_SETTLE_MS;
    // The mouse may report a button a moment later.
    await pause(TORMAK_V2_SAVE_POLL_MS);
  };
  return session.enqueue(async () => {
    const profile = await session.currentProfile();
    const { slot, held } = await findMacroSlot(session, profile, entry);
    const usual = macroSlot(entry, session.spec);
    // The first byte names the slot. It is known only after both button tables were read, and must
    // be set before `write` sends the table.
    table[0] = slot;
    await writeUndisturbed(session, write);
    // Earlier versions let the buttons of both onboard profiles play the same macro.
    if (slot !== usual && held === usual) {
      // Changes only the slot byte of the entry, and only after the macro was sent, so the button
      // doesn't switch to a slot that is still without it.
      await session.updateButtonsRaw((table) => table.set([slot], ENTRY_BYTES * entry + 1), profile);
    }
    // Reached only if the steps above didn't fail, so a failed write leaves the remembered macros
    // unchanged.
    const key = macroKey(profile, entry, session.spec);
    session.writtenMacros.add(key);
    if (kept) session.macroCache.set(key, kept);
    else session.macroCache.delete(key);
    session.storeMacros?.(session.macroCache);
    return structuredClone(kept);
  });
}
