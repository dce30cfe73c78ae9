/**
 * Reports in both directions: command, sub-command, page (two bytes), length, up to 56 bytes of data. The
 * last two of the 63 bytes are for commands that only these keyboards have: the number of pages in a run, and
 * a tag that the answer repeats.
 */
export const REPORT_ID = 1;
export const REPORT_BYTES = 63;
const PAGE_BYTES = 56;
const HEADER_BYTES = 5;
const REFUSED = 0xff;

export interface Request {
  command: number;
  sub: number;
  page: number;
  data: Uint8Array;
  run: number;
  tag: number;
}

export type Bytes = ArrayLike<number>;

/** Reasons for refusing a request. */
const REASON = { unknown: 1, malformed: 2, outOfRange: 3, full: 4, inUse: 5, notNow: 6 } as const;

export class Refusal extends Error {
  constructor(
    readonly reason: keyof typeof REASON,
    text = "",
  ) {
    super(text);
  }
}

export function parseRequest(report: Uint8Array): Request {
  const [command = 0, sub = 0, pageHigh = 0, pageLow = 0, length = 0] = report;
  const data = report.slice(HEADER_BYTES, HEADER_BYTES + length);
  return { command, sub, page: pageHigh * 256 + pageLow, data, run: report[61] ?? 0, tag: report[62] ?? 0 };
}

export function frame(request: Partial<Request> & { command: number }): Uint8Array {
  const { command, sub = 0, page = 0, data = [], run = 0, tag = 0 } = request;
  const report = new Uint8Array(REPORT_BYTES);
  report.set([command, sub, page >> 8, page & 0xff, data.length]);
  report.set(data, HEADER_BYTES);
  report.set([run, tag], REPORT_BYTES - 2);
  return report;
}

export function refusal({ command, sub, page, tag }: Request, { reason }: Refusal): Uint8Array {
  return frame({
    command,
    sub: REFUSED,
    page,
    data: Uint8Array.of(sub, REASON[reason]),
    run: Math.sign(tag),
    tag,
  });
}

/** Divides data into pages. Without data, there is one empty page. */
export function pagesOf(bytes: Bytes): Uint8Array[] {
  const all = Uint8Array.from(bytes);
  const count = Math.max(1, Math.ceil(all.length / PAGE_BYTES));
  return Array.from({ length: count }, (_, page) => all.slice(page * PAGE_BYTES, (page + 1) * PAGE_BYTES));
}

export function word(value: number): [number, number] {
  return [value >> 8, value & 0xff];
}

export function wordAt(bytes: Uint8Array, offset: number): number {
  return (bytes[offset] ?? 0) * 256 + (bytes[offset + 1] ?? 0);
}
