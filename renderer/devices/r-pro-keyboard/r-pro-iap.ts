/*
 * Carries firmware-update commands to the keyboard and waits until each is acknowledged. A frame
 * from rProIapCommand goes to RProIapTransport.command, which cuts it into 63-byte reports and
 * sends them with a pause after each. Meanwhile, incoming reports pass through the reply slot to a
 * judge, which parses them and settles the command. The device must be open before a command
 * starts, and a second command is refused while one is waiting.
 */
import { littleEndian, spans } from "../hid/bytes";
import { followDevice } from "../hid/hid-device";
import { pause as wait } from "../hid/pause";
import { ReplySlot } from "../hid/reply-slot";

/** Report id for firmware updates, in both directions. */
export const R_PRO_IAP_REPORT_ID = 0x3f;

const REPORT_BYTES = 63;
const PART_BYTES = 56;
const PART_AT = 6;
const SIGNATURE = 0xaa;
const FIRST_PART = 0x80;
const ACKNOWLEDGED = 0xb0;
const REPORT_PAUSE = 18;

/**
 * Returns CRC-16/MODBUS with swapped bytes. Because it is written low byte first, the high byte is sent
 * first.
 */
export function rProCrc16(data: Iterable<number>): number {
  let crc = 0xffff;
  for (const byte of data) {
    crc ^= byte;
    for (let bit = 0; bit < 8; bit += 1) crc = crc & 1 ? (crc >> 1) ^ 0xa001 : crc >> 1;
  }
  // The well-known check input "123456789" gives 0x4b37 before the swap, and 0x374b is returned.
  return ((crc & 0xff) << 8) | (crc >> 8);
}

/**
 * Puts the command byte and the data length before the data. The checksum covers all of these, so
 * it has to be computed last.
 */
export function rProIapCommand(command: number, data: ArrayLike<number>): Uint8Array<ArrayBuffer> {
  const body = [command, ...littleEndian(data.length), ...Array.from(data)];
  return Uint8Array.from([...body, ...littleEndian(rProCrc16(body))]);
}

/** Returns the reports for a command, each with a part of it. */
export function rProIapReports(command: Uint8Array): Uint8Array<ArrayBuffer>[] {
  const parts = spans(command.length, PART_BYTES);
  return parts.map(({ offset, length }, index) => {
    const report = new Uint8Array(REPORT_BYTES);
    const partsLeft = parts.length - 1 - index;
    // The third byte counts down to 0 on the final part: a 130-byte frame gives lengths 56, 56 and
    // 18 with 2, 1 and 0 parts left.
    report.set([SIGNATURE, 0, partsLeft, index === 0 ? FIRST_PART : 0, length]);
    report.set(command.subarray(offset, offset + length), PART_AT);
    // The XOR leaves out the signature and stands directly behind the data. For a full part that
    // is 6 + 56 = 62, the last byte of the report.
    report[PART_AT + length] = report.subarray(1, PART_AT + length).reduce((sum, byte) => sum ^ byte, 0);
    return report;
  });
}

export interface RProIapAck {
  /** 0 means accepted. */
  error: number;
  command: number;
}

/**
 * Decodes an answer, or returns null for anything else. The bootloader sends it directly, the running
 * firmware inside a part.
 */
export function parseRProIapAck(bytes: Uint8Array): RProIapAck | null {
  const answer = bytes[0] === SIGNATURE ? bytes.subarray(PART_AT) : bytes;
  const [mark, error, command] = answer;
  return mark === ACKNOWLEDGED && error !== undefined && command !== undefined ? { error, command } : null;
}

export interface RProIapOptions {
  pause?: (milliseconds: number) => Promise<void>;
  timeoutMs?: number;
}

/** Sends commands to an open device, one at a time. */
export class RProIapTransport {
  readonly #device: HIDDevice;
  readonly #pause: (milliseconds: number) => Promise<void>;
  readonly #timeoutMs: number;
  readonly #replies = new ReplySlot();

  constructor(device: HIDDevice, { pause = wait, timeoutMs = 10_000 }: RProIapOptions = {}) {
    this.#device = device;
    this.#pause = pause;
    this.#timeoutMs = timeoutMs;
  }

  async command(frame: Uint8Array, timeoutMs = this.#timeoutMs): Promise<RProIapAck> {
    const closed = new Error("The R PRO firmware interface is closed.");
    if (this.#replies.waiting) throw new Error("An R PRO firmware command is already in progress.");
    if (!this.#device.opened) throw closed;
    const reports = rProIapReports(frame);
    let sent = 0;
    let settled = false;
    // Listening starts before the first report is sent, so that a quick answer isn't missed.
    const letGo = followDevice(navigator.hid, this.#device, {
      report: ({ reportId, bytes }) => {
        if (reportId === R_PRO_IAP_REPORT_ID) this.#replies.offer(bytes);
      },
      removed: () => this.#replies.cancel(closed),
    });
    const judge = (bytes: Uint8Array) => {
      const ack = parseRProIapAck(bytes);
      if (!ack || ack.command !== frame[0]) return undefined;
      // A rejection is judged before completeness, so an error that arrives halfway through the
      // parts is still reported with its code.
      if (ack.error !== 0) {
        const [command, error] = [ack.command, ack.error].map((byte) => `0x${byte.toString(16)}`);
        throw new Error(`R PRO bootloader rejected command ${command} (${error}).`);
      }
      if (sent < reports.length) throw new Error("R PRO bootloader acknowledged an incomplete command.");
      return ack;
    };
    const send = async () => {
      for (const report of reports) {
        // Counted before the send is awaited, because the answer to the last report may arrive
        // before that promise resolves.
        sent += 1;
        await this.#device.sendReport(R_PRO_IAP_REPORT_ID, report);
        // Once the command has failed, the remaining parts must not follow.
        if (settled) return;
        await this.#pause(REPORT_PAUSE);
      }
    };
    try {
      const timeoutText = "R PRO firmware acknowledgement timed out.";
      return await this.#replies.ask({ judge, within: timeoutMs, timeoutText }, send);
    } finally {
      settled = true;
      letGo();
    }
  }
}
