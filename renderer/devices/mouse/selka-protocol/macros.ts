import { bigEndian, clampWhole, sameBytes } from "../../hid/bytes";
import { SelkaProtocolError } from "../errors";
import { SELKA_REPORTS } from "../identity";
import type { SelkaMacro, SelkaMacroEvent } from "../mouse-settings";
import type { MouseSpec } from "../mouse-spec";
import { SELKA_FRAME_LENGTHS, SELKA_SPEC } from "../selka";
import { type Frame, selkaChecksumValid } from "./frames";
import { SELKA_MACRO_MODES } from "./vocabulary";

/** A macro to write. Missing fields get their default values. */
export type MacroDraft = Partial<Omit<SelkaMacro, "events">> & {
  events?: readonly Partial<SelkaMacroEvent>[];
};

const RELEASE = 0x80;
/** Marks a delay that is too long for 7 bits. It takes two more bytes: the number of 200 ms blocks, and this mark. */
const LONG_MARK = 0x03;
const BLOCK_MS = 200;

const AREA_BYTES = 100;
/** The last byte stays zero. */
const USABLE_BYTES = AREA_BYTES - 1;

/**
 * Positions in a macro's content, which is all pages without their headers: mode, repeat count, name, count, events.
 */
const CONTENT = { mode: 0, repeat: 4, name: 5, count: 25, events: 26 };
const PAGE_HEAD_BYTES = 4;
const PAGE_CONTENT_BYTES = SELKA_FRAME_LENGTHS.macroPage - PAGE_HEAD_BYTES;

/** Positions in the single frame in which a macro is read. */
const READ = { id: 2, mode: 3, repeat: 7, name: 8, events: 29 };

export function normalizeSelkaMacro(macro: MacroDraft, spec: MouseSpec = SELKA_SPEC): SelkaMacro {
  const known = SELKA_MACRO_MODES.some(({ id }) => id === macro.mode);
  return {
    name: String(macro.name ?? "").slice(0, 40),
    mode: known && macro.mode ? macro.mode : "repeat",
    repeat: clampWhole(macro.repeat ?? 1, 1, 255),
    events: (macro.events ?? [])
      .slice(0, spec.macroEventLimit)
      .map(({ action, code, delay }) => ({
        action: action === "release" ? ("release" as const) : ("press" as const),
        code: Number(code) & 0xff,
        delay: clampWhole(Math.round((Number(delay) || 10) / 10) * 10, 10, 50_000),
      }))
      .filter(({ code }) => code !== 0),
  };
}

/** Returns the three pages in which a macro is written. */
export function encodeSelkaMacro(id: number, macro: MacroDraft, spec: MouseSpec = SELKA_SPEC): Frame[] {
  const { name, mode, repeat, events } = normalizeSelkaMacro(macro, spec);
  if (events.length === 0) throw new SelkaProtocolError("Add at least one macro event.");
  const actions = events.flatMap(eventBytes);
  if (actions.length > USABLE_BYTES) {
    throw new SelkaProtocolError("This macro is too long for the mouse memory.");
  }
  const content = new Uint8Array(3 * PAGE_CONTENT_BYTES);
  content[CONTENT.mode] = SELKA_MACRO_MODES.find((known) => known.id === mode)?.code ?? 0;
  content[CONTENT.repeat] = repeat;
  content.set(storedName(name, spec), CONTENT.name);
  content[CONTENT.count] = actions.length / 2;
  content.set(actions, CONTENT.events);
  const end = CONTENT.events + AREA_BYTES;
  const sum = content.subarray(0, end - 1).reduce((total, byte) => total + byte, 0);
  content.set(bigEndian(sum & 0xffff), end);
  return [0, 1, 2].map((page) => {
    const start = page * PAGE_CONTENT_BYTES;
    return Uint8Array.of(
      SELKA_REPORTS.macro,
      SELKA_FRAME_LENGTHS.macroPage,
      id,
      page,
      ...content.subarray(start, start + PAGE_CONTENT_BYTES),
    );
  });
}

function eventBytes({ action, code, delay }: SelkaMacroEvent): number[] {
  const direction = action === "release" ? RELEASE : 0;
  if (delay < 10 * RELEASE) return [direction + delay / 10, code];
  return [direction + (delay % BLOCK_MS) / 10, code, Math.floor(delay / BLOCK_MS), LONG_MARK];
}

/** Returns as many whole characters as fit. */
function storedName(name: string, { macroNameBytes = 20 }: MouseSpec): Uint8Array {
  const encoder = new TextEncoder();
  let stored = "";
  for (const character of name) {
    if (encoder.encode(stored + character).length > macroNameBytes) break;
    stored += character;
  }
  return encoder.encode(stored);
}

function readName(bytes: Uint8Array): string {
  const end = bytes.findIndex((byte) => byte === 0 || byte === 0xff);
  return new TextDecoder().decode(end < 0 ? bytes : bytes.subarray(0, end));
}

/** Returns null if the slot is erased or damaged, or if the frame isn't a macro. */
export function parseSelkaMacro(frame: Uint8Array): (SelkaMacro & { id: number }) | null {
  if (frame.length < SELKA_FRAME_LENGTHS.macroRead || frame[0] !== SELKA_REPORTS.macro) return null;
  const mode = SELKA_MACRO_MODES.find(({ code }) => code === frame[READ.mode]);
  if (!mode || !selkaChecksumValid(frame)) return null;
  return {
    id: frame[READ.id] ?? 0,
    name: readName(frame.subarray(READ.name, READ.name + 20)),
    mode: mode.id,
    repeat: frame[READ.repeat] || 1,
    events: readEvents(frame.subarray(READ.events, READ.events + AREA_BYTES)),
  };
}

function readEvents(area: Uint8Array): SelkaMacroEvent[] {
  const events: SelkaMacroEvent[] = [];
  for (let at = 0; at + 1 < area.length; ) {
    const [head = 0, code = 0, blocks = 0, mark] = area.subarray(at, at + 4);
    if (head === 0 && code === 0) break;
    const isLong = mark === LONG_MARK;
    events.push({
      action: head & RELEASE ? "release" : "press",
      code,
      delay: (head % RELEASE) * 10 + (isLong ? blocks * BLOCK_MS : 0),
    });
    at += isLong ? 4 : 2;
  }
  return events;
}

/** Returns whether the frame from the mouse matches the macro that was written. */
export function selkaMacroMatches(
  readback: SelkaMacro | null | undefined,
  macro: MacroDraft,
  spec: MouseSpec = SELKA_SPEC,
): boolean {
  if (!readback) return false;
  const expected = normalizeSelkaMacro(macro, spec);
  const bytesOf = ({ events }: SelkaMacro) => events.flatMap(eventBytes);
  return (
    readback.name === readName(storedName(expected.name, spec)) &&
    readback.mode === expected.mode &&
    readback.repeat === expected.repeat &&
    sameBytes(bytesOf(readback), bytesOf(expected))
  );
}
