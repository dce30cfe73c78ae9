import { bigEndian, bytesFrom, readBigEndian, readLittleEndian } from "../../hid/bytes";
import { SELKA_REPORTS } from "../identity";
import { SELKA_FEATURE_PAYLOAD_BYTES, SELKA_FRAME_LENGTHS } from "../selka";

/**
 * A frame begins with its report id and its length, which includes the id. In the tables of an onboard profile, the
 * profile's number comes next. The receiver repeats the requested length.
 */
export type Frame = Uint8Array<ArrayBuffer>;

/** The tables that each onboard profile has. */
export type SelkaTable = "dpi" | "preferences" | "polling" | "buttons";

const SELKA_TABLES: readonly SelkaTable[] = ["dpi", "preferences", "polling", "buttons"];

/** In milliseconds, except the numbers of attempts. */
export interface SelkaTiming {
  /** Pause before each check whether a read was granted. */
  statusPollMs: number;
  /** Time after which a read won't be granted any more. */
  statusTimeoutMs: number;
  /** Pause between the last exchange and a read or write. */
  readGapMs: number;
  /** Pause between the last exchange and a repeated read. */
  retryDelayMs: number;
  readAttempts: number;
  /** Time during which reads are repeated, because a sleeping mouse denies them. */
  readTimeoutMs: number;
  /** Number of denials after which Studio asks the user to wake the mouse. */
  wakeNoticeAttempts: number;
  sendAttempts: number;
  sendRetryDelayMs: number;
  /** Pause between the end of a write and the next one. */
  writeGapMs: number;
  writeAttempts: number;
  ackTimeoutMs: number;
  /**
   * Pause before an unconfirmed write is read back. The receiver answers from its own copy, and takes this long to
   * restore it if the mouse didn't accept the change.
   */
  unconfirmedRecheckMs: number;
  /** Time during which settings that were read or verified can be returned again. */
  cacheReuseMs: number;
}

export const SELKA_TIMING: SelkaTiming = Object.freeze({
  statusPollMs: 15,
  statusTimeoutMs: 150,
  readGapMs: 300,
  retryDelayMs: 400,
  readAttempts: 6,
  readTimeoutMs: 15_000,
  wakeNoticeAttempts: 2,
  sendAttempts: 4,
  sendRetryDelayMs: 120,
  writeGapMs: 1000,
  writeAttempts: 3,
  ackTimeoutMs: 1500,
  unconfirmedRecheckMs: 1500,
  cacheReuseMs: 3000,
});

/** Requests exactly the table's own length. Any other length can disconnect the mouse from its receiver. */
export function createSelkaReadRequest(reportId: number, length: number, param = 1): Frame {
  return padded([reportId, length, 0, param]);
}

export function createSelkaFeaturePayload(frame: ArrayLike<number>): Frame {
  return padded(bytesFrom(frame).subarray(1));
}

function padded(bytes: ArrayLike<number>): Frame {
  const payload = new Uint8Array(SELKA_FEATURE_PAYLOAD_BYTES);
  payload.set(bytesFrom(bytes).subarray(0, SELKA_FEATURE_PAYLOAD_BYTES));
  return payload;
}

/**
 * Returns the frame from a feature report, with or without its id, depending on the platform. Returns null if it is
 * neither.
 */
export function normalizeSelkaFrame(
  value: Parameters<typeof bytesFrom>[0],
  reportId: number,
  length: number,
): Frame | null {
  const bytes = bytesFrom(value);
  if (bytes.length >= length && bytes[0] === reportId && bytes[1] === length) return bytes.slice(0, length);
  if (bytes.length < length - 1 || bytes[0] !== length) return null;
  return Uint8Array.of(reportId, ...bytes.subarray(0, length - 1));
}

/** Returns whether a read was granted, which is status 1. */
export function isGranted(status: Parameters<typeof bytesFrom>[0]): boolean {
  const [first, second] = bytesFrom(status);
  return (first === SELKA_REPORTS.readRequest ? second : first) === 1;
}

const CONTENT = 3;

/** Positions of the tables' checksums. */
const SUMS: Readonly<Partial<Record<number, number>>> = {
  [SELKA_REPORTS.dpi]: 50,
  [SELKA_REPORTS.preferences]: 11,
  [SELKA_REPORTS.buttons]: 57,
};
/** Position of the checksum in a macro that is read whole. Unlike all others, its low byte comes first. */
const MACRO_SUM = 129;

function contentSum(frame: ArrayLike<number>, end: number): number {
  let sum = 0;
  for (let index = CONTENT; index < end; index += 1) sum += frame[index] ?? 0;
  return sum & 0xffff;
}

export function applySelkaChecksum(frame: ArrayLike<number>): Frame {
  const checked = bytesFrom(frame);
  const [reportId = 0, , , rate = 0] = checked;
  const place = SUMS[reportId];
  if (place) checked.set(bigEndian(contentSum(checked, place)), place);
  if (reportId === SELKA_REPORTS.polling) checked[4] = 0xff - rate;
  return checked;
}

export function selkaChecksumValid(frame: ArrayLike<number>): boolean {
  const [reportId = 0, , , rate = 0, inverse] = Array.from(frame);
  const place = SUMS[reportId];
  if (place) return frame.length >= place + 2 && readBigEndian(frame, place) === contentSum(frame, place);
  if (reportId === SELKA_REPORTS.polling) {
    return frame.length >= SELKA_FRAME_LENGTHS.polling && inverse === 0xff - rate;
  }
  if (reportId !== SELKA_REPORTS.macro) return true;
  return (
    frame.length >= SELKA_FRAME_LENGTHS.macroRead &&
    readLittleEndian(frame, MACRO_SUM) === contentSum(frame, MACRO_SUM)
  );
}

export function parseSelkaProfiles(frame: ArrayLike<number>): {
  valid: boolean;
  current: number;
  count: number;
} {
  const [, , current = 0, notCurrent, count = 0, notCount] = Array.from(frame);
  return { valid: notCurrent === 0xff - current && notCount === 0xff - count, current, count };
}

const ERASED_MACRO = 0xff;

/** Returns whether the frame is valid and answers this request. `param` is the profile, or the macro's id. */
export function isValidFrame(reportId: number, frame: Frame | null, param: number): frame is Frame {
  if (frame?.[0] !== reportId) return false;
  if (reportId === SELKA_REPORTS.profiles) return parseSelkaProfiles(frame).valid;
  const isTable = SELKA_TABLES.some((table) => SELKA_REPORTS[table] === reportId);
  if ((isTable || reportId === SELKA_REPORTS.macro) && frame[2] !== param) return false;
  return (reportId === SELKA_REPORTS.macro && frame[3] === ERASED_MACRO) || selkaChecksumValid(frame);
}

export type SelkaReceiverEvent =
  | { type: "battery"; level: number; charging: boolean; full: boolean }
  | { type: "acknowledgement"; status: number; reportId: number }
  /** The stage, from 0. */
  | { type: "stage"; stage: number }
  | { type: "profile"; profile: number }
  | { type: "other" };

/** Decodes an event that the receiver sends on its own. Returns null for other data. */
export function decodeSelkaEvent(
  data: Uint8Array,
  stages = 6,
): { modelId: number; event: SelkaReceiverEvent } | null {
  const bytes = data.length >= 5 && data[0] === SELKA_REPORTS.event ? data.subarray(1) : data;
  if (bytes.length < 4) return null;
  const [modelId = 0, code = 0, first = 0, second = 0] = bytes;
  return { modelId, event: eventOf(code, first, second, stages) };
}

function eventOf(code: number, first: number, second: number, stages: number): SelkaReceiverEvent {
  if (code >= 0x40 && code <= 0x43 && first >= 1 && first <= 3) {
    return { type: "battery", level: Math.min(100, second), charging: first === 3, full: first === 2 };
  }
  if (code === 0x50) return { type: "acknowledgement", status: first, reportId: second };
  if (code === 0x10 && first >= 1 && first <= stages) return { type: "stage", stage: first - 1 };
  if (code === 0x80) return { type: "profile", profile: first };
  return { type: "other" };
}
