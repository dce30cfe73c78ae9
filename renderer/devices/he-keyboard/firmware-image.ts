import { joinBytes, spans } from "../hid/bytes";
import { FirmwareProtocolError } from "./firmware-error";

/**
 * Size of a record. Images are inverted, in files as well as in transfers, and consist of records that end
 * with check bytes.
 */
export const RECORD_BYTES = 50;
const CHECK_BYTES = 2;
const PROGRAM_BYTES = RECORD_BYTES - CHECK_BYTES;
const HIGHEST_CHECK = 200;

/** Size of the keyboard's program memory, which is always written as a whole. */
const REGION_BYTES = 0x40000;

/** Converts the file of an image to the data that the bootloader needs. */
export function prepareFirmwareTransferImage(file: Uint8Array): Uint8Array<ArrayBuffer> {
  const program = decodeProgram(file);
  if (program.length > REGION_BYTES) {
    throw new FirmwareProtocolError(
      "app-region-overflow",
      "The decoded firmware payload exceeds the factory APP region.",
    );
  }
  const region = new Uint8Array(REGION_BYTES);
  region.set(program);
  const records = spans(REGION_BYTES, PROGRAM_BYTES).map(({ offset, length }) => {
    const isWhole = length === PROGRAM_BYTES;
    return [
      ...invert(region.subarray(offset, offset + length)),
      ...Array.from({ length: CHECK_BYTES }, () => (isWhole ? randomCheck() : 0)),
    ];
  });
  return joinBytes(...records);
}

function decodeProgram(file: Uint8Array): Uint8Array {
  if (file.length === 0) throw new FirmwareProtocolError("empty-image", "Firmware image is empty.");
  const records = spans(file.length, RECORD_BYTES).map(({ offset, length }) => {
    if (length <= CHECK_BYTES) {
      throw new FirmwareProtocolError(
        "invalid-transport-record",
        "The factory firmware transport contains an incomplete record.",
      );
    }
    return invert(file.subarray(offset, offset + length - CHECK_BYTES));
  });
  return joinBytes(...records);
}

function invert(bytes: Uint8Array): Uint8Array {
  return bytes.map((byte) => byte ^ 0xff);
}

function randomCheck(): number {
  return 1 + Math.floor(Math.random() * HIGHEST_CHECK);
}
