/** Size of the flash memory, which an update always fills completely. */
const REGION_BYTES = 0x40000;
/**
 * Number of program bytes in a packet, which are sent inverted. The two bytes after them change with every
 * transfer.
 */
const RECORD_BYTES = 48;
const HIGHEST_CHECK = 200;

const NEXT = 0;
const START_AGAIN = 2;

/** A program during its transfer. */
export class Image {
  readonly #region = new Uint8Array(REGION_BYTES);
  #received = 0;

  /** Handles a packet. Returns the byte that answers it. */
  take(packet: number, data: Uint8Array): number {
    if (packet === 0) this.#received = 0;
    const record = data.subarray(0, -2);
    const wanted = Math.min(RECORD_BYTES, REGION_BYTES - this.#received);
    const isWhole = record.length === RECORD_BYTES;
    const isChecked = data
      .subarray(-2)
      .every((check) => (isWhole ? check >= 1 && check <= HIGHEST_CHECK : check === 0));
    if (packet * RECORD_BYTES !== this.#received || record.length !== wanted || !isChecked) {
      this.#received = 0;
      return START_AGAIN;
    }
    this.#region.set(
      record.map((byte) => byte ^ 0xff),
      this.#received,
    );
    this.#received += record.length;
    return NEXT;
  }

  /** Returns the program's name and version, from its product information. Returns null if it can't start. */
  identity(models: readonly string[]): { model: string; version: string } | null {
    if (this.#received < REGION_BYTES) return null;
    const text = new TextDecoder("latin1").decode(this.#region);
    for (const model of models) {
      const version = new RegExp(`,${model},(\\d+\\.\\d+\\.\\d+)`).exec(text)?.[1];
      if (version) return { model, version };
    }
    return null;
  }
}
