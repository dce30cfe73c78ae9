import { littleEndian, readLittleEndian } from "../hid/bytes";

export const COMMAND = {
  startSession: 0x10,
  endSession: 0x11,
  deviceInfo: 0x12,
  readFunctions: 0x14,
  writeFunctions: 0x15,
  /** For layer 0. Each further layer is two higher. The same applies to the color banks. */
  readKeyMap: 0x1a,
  writeKeyMap: 0x1b,
  readColors: 0x22,
  writeColors: 0x23,
  readMacros: 0x2c,
  writeMacros: 0x2d,
  factoryReset: 0x31,
  lightMatrix: 0x32,
  liveColors: 0x34,
  firstLiveColors: 0x36,
  /** Answered by the 2.4 GHz receiver itself. */
  linkStatus: 0xd0,
} as const;

const SIGNATURE = 0xaa;
const ACCEPTED = 0x55;
const SESSION_EXPIRED = 0x0f;
const STATUS_AT = 7;
export const DATA_AT = 8;
/** Length of a receiver's status. If complete, it is accepted whatever its status byte says. */
const LINK_STATUS_BYTES = 14;

export interface ProRequest {
  command: number;
  offset?: number;
  /** Number of bytes to write or read. */
  length?: number;
  data?: ArrayLike<number>;
  checksum?: number;
}

/** Thrown when the keyboard has ended its configuration session, which it does after a few idle seconds. */
export class SessionExpired extends Error {
  override name = "SessionExpired";
}

export function requestFrame(request: ProRequest, reportBytes: number): Uint8Array<ArrayBuffer> {
  const { command, offset = 0, length = 0, data = [], checksum = 0 } = request;
  const frame = new Uint8Array(reportBytes);
  frame.set([SIGNATURE, command, ...littleEndian(offset), length, checksum]);
  frame.set(data, DATA_AT);
  return frame;
}

export type Verdict = "answer" | "expired" | "other";

/** Returns what an input report means for the waiting command. */
export function judgeReply(frame: Uint8Array, command: number): Verdict {
  if (frame[0] !== SIGNATURE || frame[1] !== command) return "other";
  if (command === COMMAND.linkStatus) return frame.length >= LINK_STATUS_BYTES ? "answer" : "other";
  if (frame[STATUS_AT] === SESSION_EXPIRED) return "expired";
  return frame[STATUS_AT] === ACCEPTED ? "answer" : "other";
}

/** Returns true if the reply contains all requested bytes. */
export function isWhole(frame: Uint8Array, { length = 0 }: ProRequest): boolean {
  return frame.length >= DATA_AT + length;
}

/** Returns the position of the reply's bytes, on boards that report it. */
export function replyPlace(frame: Uint8Array): number {
  return readLittleEndian(frame, 2);
}

/** Returns true if the reply repeats the request's command and position, as most keyboards' replies do. */
export function repeatsRequest(frame: Uint8Array, { command, offset = 0, length = 0 }: ProRequest): boolean {
  return frame[1] === command && replyPlace(frame) === offset && frame[4] === length;
}
