import { bigEndian, readBigEndian } from "../../hid/bytes";
import { COMMAND, READ } from "./commands";

export const REPORT_ID = 1;
export const REPORT_BYTES = 63;
export const DATA_BYTES = 56;
const DATA = 5;
const RUN = 61;
const TAG = 62;
const REFUSED = 0xff;

/**
 * Number of pages in the answer to each command that every keyboard of the family supports, by command and
 * sub-command.
 */
const OWN_COMMANDS: ReadonlyMap<number, number> = new Map([
  [key(COMMAND.info, 0x00), 1],
  [key(COMMAND.product, 0x00), 2],
  [key(COMMAND.keyMap, 0x80), 10],
  [key(COMMAND.keyMap, 0x82), 10],
  [key(COMMAND.keyMap, 0x00), 1],
  [key(COMMAND.keyMap, 0x02), 1],
  [key(COMMAND.socd, 0x00), 1],
]);

const REFUSALS: Readonly<Record<number, string>> = {
  1: "The keyboard doesn't know this command.",
  2: "The keyboard couldn't read the request.",
  3: "The keyboard refused a value that it can't store.",
  4: "The keyboard has no free slot left.",
  5: "The slot is already in use.",
  6: "The keyboard can't do this right now.",
};

export interface Request {
  command: number;
  sub: number;
  page?: number;
  data?: ArrayLike<number>;
  /** Number of pages in this run, and its tag. Only open commands have them. */
  run?: number;
  tag?: number;
}

export function requestFrame(request: Request): Uint8Array<ArrayBuffer> {
  const { command, sub, page = 0, data = [], run = 0, tag = 0 } = request;
  const frame = new Uint8Array(REPORT_BYTES);
  frame.set([command, sub, ...bigEndian(page), data.length]);
  frame.set(data, DATA);
  frame[RUN] = run;
  frame[TAG] = tag;
  return frame;
}

export function pageOf(frame: Uint8Array): number {
  return readBigEndian(frame, 2);
}

export function dataOf(frame: Uint8Array): Uint8Array {
  return frame.subarray(DATA, DATA + (frame[4] ?? 0));
}

/**
 * Returns true if every keyboard of the family supports the request. An open command can do anything on a
 * keyboard that doesn't know it.
 */
export function isOwnCommand(request: Uint8Array): boolean {
  return OWN_COMMANDS.has(key(request[0], request[1]));
}

/**
 * Collects the answer to a request. Returns undefined until the last page has arrived, then the data of all
 * pages by page number. If a page is repeated, the later one is used. If all other pages came twice, it waits
 * for the second copy of the last one too. Throws if the keyboard refused.
 */
export function answerTo(request: Uint8Array): (frame: Uint8Array) => Uint8Array[] | undefined {
  const pages: Uint8Array[] = [];
  const isRead = ((request[1] ?? 0) & READ) !== 0 || request[0] === COMMAND.product;
  const count = OWN_COMMANDS.get(key(request[0], request[1]));
  const copies: number[] = [];

  return (frame) => {
    if (frame[0] !== request[0] || frame[TAG] !== request[TAG]) return undefined;
    const page = pageOf(frame);
    if (frame[1] === REFUSED) {
      const [sub, reason = 0] = dataOf(frame);
      if (sub !== request[1] || page !== pageOf(request)) return undefined;
      throw new Error(REFUSALS[reason] ?? `The keyboard refused the request (${reason}).`);
    }
    if (frame[1] !== request[1]) return undefined;
    if (!isRead) return page === pageOf(request) ? [dataOf(frame)] : undefined;
    const expected = count ?? Math.max(1, frame[RUN] ?? 0);
    if (page >= expected) return undefined;
    pages[page] = dataOf(frame);
    const copy = (copies[page] ?? 0) + 1;
    copies[page] = copy;
    const others = Array.from({ length: expected }, (_, each) => copies[each] ?? 0).toSpliced(page, 1);
    const rounds = others.length ? Math.min(...others) : 1;
    return rounds > 0 && copy >= rounds ? pages : undefined;
  };
}

function key(command = 0, sub = 0): number {
  return command * 256 + sub;
}
