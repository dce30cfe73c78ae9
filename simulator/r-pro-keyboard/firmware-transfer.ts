/**
 * The transfer of new firmware to these boards. Frames are divided into reports with up to 56 of their bytes.
 */

const PART_BYTES = 56;
const HEADER_BYTES = 128;

export const REPORT_BYTES = 63;

/** Combines reports to a frame. */
export class FrameAssembly {
  #bytes: number[] = [];
  #left = 0;

  /**
   * Returns the whole frame with its last report, and null before that. Returns a text if something is wrong.
   */
  take(report: Uint8Array): Uint8Array | string | null {
    const [mark, , left = 0, first, length = 0] = report;
    const check = report.subarray(1, 6 + length).reduce((sum, byte) => sum ^ byte, 0);
    if (mark !== 0xaa || length > PART_BYTES || report[6 + length] !== check) return "A damaged part";
    if (first === 0x80) this.#bytes = [];
    else if (first !== 0 || left !== this.#left - 1) return `Part ${left} in place of ${this.#left - 1}`;
    this.#left = left;
    this.#bytes.push(...report.subarray(6, 6 + length));
    if (left > 0) return null;
    const frame = Uint8Array.from(this.#bytes);
    const body = frame.subarray(0, -2);
    const sum = modbus(body);
    const sized = body.length === 3 + (body[1] ?? 0) + 256 * (body[2] ?? 0);
    return sized && frame.at(-2) === sum >> 8 && frame.at(-1) === (sum & 0xff) ? body : "A damaged frame";
  }

  get begun(): boolean {
    return this.#left > 0;
  }
}

function modbus(bytes: Uint8Array): number {
  let sum = 0xffff;
  for (const byte of bytes) {
    sum ^= byte;
    for (let bit = 0; bit < 8; bit += 1) sum = sum & 1 ? (sum >> 1) ^ 0xa001 : sum >> 1;
  }
  return sum;
}

/** Receives an image in blocks. If any are missing or repeated, it refuses the last one. */
export class Bootloader {
  /** The complete image. */
  image: Uint8Array | null = null;
  #incoming: number[] | null = null;
  #blocks = 0;

  /** Runs a command. Returns an error code, or 0 if it is accepted. */
  run([command, , , ...data]: Uint8Array): number {
    if (command === 0xa0) {
      const whole = data.length === HEADER_BYTES && String.fromCharCode(...data.slice(0, 8)) === "INGCHIPS";
      this.#incoming = whole ? data : null;
      this.#blocks = 0;
      this.image = null;
      return whole ? 0 : 2;
    }
    if (command === 0xa1 && this.#incoming) return this.#takeBlock(data);
    if (command === 0xa4) return this.image && data[0] === 0xf4 && data[1] === 0x01 ? 0 : 4;
    return 1;
  }

  #takeBlock([low = 0, high = 0, a = 0, b = 0, c = 0, d = 0, ...bytes]: number[]): number {
    const image = this.#incoming ?? [];
    const index = low + 256 * high;
    const offset = a + 256 * (b + 256 * (c + 256 * d));
    const last = index === 0xffff;
    if ((!last && index !== this.#blocks) || offset !== image.length - HEADER_BYTES) return 3;
    if (bytes.length === 0 || bytes.length > 256 || (!last && bytes.length !== 256)) return 3;
    image.push(...bytes);
    this.#blocks += 1;
    if (last) this.image = Uint8Array.from(image);
    return 0;
  }
}
