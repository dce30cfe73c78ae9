/*
 * Reads and writes the shortcut and macro blocks that each button has in the mouse's memory. The
 * setters check the button before they encode and write, and return what the encoded block parses
 * to, without reading the mouse again. The readers skip this check.
 */
import { clampWhole } from "../../hid/bytes";
import type { ContextMacro, KeyContext } from "../mouse-settings";
import {
  encodeTormakMacro,
  encodeTormakShortcut,
  MACRO_COUNT_OFFSET,
  MACRO_EVENT_BYTES,
  MACRO_EVENTS,
  parseTormakMacro,
  parseTormakShortcut,
} from "./action-blocks";
import type { TormakMouseSession } from "./session";
import { MACRO_SLOT_BYTES, SHORTCUT_SLOT_BYTES, TORMAK_EEPROM } from "./store-map";

/** Number of bytes that contain the name and the event count. */
const MACRO_HEAD_BYTES = MACRO_COUNT_OFFSET + 1;

/**
 * Slots of one kind follow each other in button order. The index is limited, so with 6 buttons,
 * index 9 gives the address of slot 5.
 */
function slotAddress(session: TormakMouseSession, kind: "shortcut" | "macro", index: number): number {
  const size = kind === "shortcut" ? SHORTCUT_SLOT_BYTES : MACRO_SLOT_BYTES;
  return TORMAK_EEPROM[kind] + size * clampWhole(index, 0, session.spec.buttonCount - 1);
}

function requireAdvancedButton(session: TormakMouseSession, index: number): void {
  session.requireCapability("advancedActions", "advanced button actions");
  session.requireButton(index);
}

export async function readShortcut(session: TormakMouseSession, index: number): Promise<KeyContext[] | null> {
  return parseTormakShortcut(
    await session.readEeprom(slotAddress(session, "shortcut", index), SHORTCUT_SLOT_BYTES),
  );
}

export async function setShortcut(
  session: TormakMouseSession,
  index: number,
  contexts: readonly KeyContext[],
): Promise<KeyContext[] | null> {
  requireAdvancedButton(session, index);
  // An empty list throws here, before anything is written.
  const block = encodeTormakShortcut(contexts);
  await session.writeEeprom(slotAddress(session, "shortcut", index), block);
  // The result shows what was really encoded: of six keys, it has five.
  return parseTormakShortcut(block);
}

/** Reads a macro, but only as many bytes as it uses. */
export async function readMacro(session: TormakMouseSession, index: number): Promise<ContextMacro | null> {
  // Taken before the first read and called after it, so that head and events aren't combined from
  // two devices.
  const checkDevice = session.sameDevice();
  const address = slotAddress(session, "macro", index);
  const head = await session.readEeprom(address, MACRO_HEAD_BYTES);
  checkDevice();
  // An erased count of 255 is limited to 70 for the second read. The head keeps the 255, so the
  // parser still rejects it.
  const events = clampWhole(head[MACRO_COUNT_OFFSET], 0, MACRO_EVENTS);
  const rest = await session.readEeprom(address + MACRO_HEAD_BYTES, MACRO_EVENT_BYTES * events + 1);
  return parseTormakMacro(Uint8Array.from([...head, ...rest]));
}

export async function setMacro(
  session: TormakMouseSession,
  index: number,
  macro: ContextMacro,
): Promise<ContextMacro | null> {
  requireAdvancedButton(session, index);
  const block = encodeTormakMacro(macro);
  // Only the bytes in use are written. Older events may remain behind them, but parsing stops at
  // the new count.
  await session.writeEeprom(slotAddress(session, "macro", index), block);
  return parseTormakMacro(block);
}

export async function clearMacro(session: TormakMouseSession, index: number): Promise<true> {
  requireAdvancedButton(session, index);
  // Zeros fill the whole slot, so nothing of a longer macro remains.
  await session.writeEeprom(slotAddress(session, "macro", index), new Uint8Array(MACRO_SLOT_BYTES));
  return true;
}
