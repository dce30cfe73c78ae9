import { bigEndian, byteSum, clampByte } from "../../hid/bytes";

/** The value that all checksums of the protocol add up to, modulo 256. */
const SUM = 0x55;

export const DATA_BYTES = 10;
const DATA_OFFSET = 5;

export const TORMAK_COMMANDS = Object.freeze({
  handshake: 0x01,
  driverStatus: 0x02,
  online: 0x03,
  battery: 0x04,
  enterPairing: 0x05,
  pairingState: 0x06,
  writeEeprom: 0x07,
  readEeprom: 0x08,
  factoryReset: 0x09,
  /** Sent by the mouse on its own, never requested. */
  statusChanged: 0x0a,
  enterUpgrade: 0x0d,
  currentProfile: 0x0e,
  setProfile: 0x0f,
  version: 0x12,
  setDongleRgb: 0x14,
  getDongleRgb: 0x15,
  setLongDistance: 0x16,
  getLongDistance: 0x17,
  setDongleRgbBar: 0x18,
  getDongleRgbBar: 0x19,
  dongleVersion: 0x1d,
  setDongleThreeLed: 0x2c,
  getDongleThreeLed: 0x2d,
  setMotor: 0x2e,
  getMotor: 0x2f,
  restoreMotor: 0x30,
  setOledPicture: 0x31,
  restoreOledPicture: 0x32,
});

export interface PacketFields {
  /** An address in the store, or a command's parameter. */
  address?: number;
  /** The declared length. By default, the number of data bytes. */
  length?: number | null;
}

export function tormakPacketChecksum(bytes: ArrayLike<number>, reportId = 0x08): number {
  return (SUM - reportId - sumBeforeLast(bytes)) & 0xff;
}

/** Returns the check byte at the end of a stored block. */
export function tormakBlockChecksum(bytes: ArrayLike<number>): number {
  return (SUM - sumBeforeLast(bytes)) & 0xff;
}

export function tormakPacketHasValidChecksum(bytes: ArrayLike<number>, reportId = 0x08): boolean {
  return ((reportId + byteSum(Array.from(bytes))) & 0xff) === SUM;
}

export function tormakBlockHasValidChecksum(bytes: ArrayLike<number>): boolean {
  return byteSum(Array.from(bytes)) === SUM;
}

/** Returns the bytes, followed by their check byte. */
export function checkedBlock(bytes: readonly number[]): number[] {
  return [...bytes, tormakBlockChecksum([...bytes, 0])];
}

/** Returns a single setting as it is stored: the value, then its check byte. */
export function valuePair(value: number): number[] {
  return checkedBlock([clampByte(value)]);
}

export function requestPacket(
  command: number,
  payload: ArrayLike<number>,
  { address = 0, length }: PacketFields,
  { size, reportId }: { size: number; reportId: number },
): Uint8Array<ArrayBuffer> {
  if (payload.length > DATA_BYTES) {
    throw new RangeError(`A Tormak command carries at most ${DATA_BYTES} data bytes.`);
  }
  const packet = new Uint8Array(size);
  packet.set([clampByte(command), 0, ...bigEndian(address), clampByte(length ?? payload.length)]);
  packet.set(payload, DATA_OFFSET);
  packet[size - 1] = tormakPacketChecksum(packet, reportId);
  return packet;
}

/** Returns a reply's data, without its header. */
export function replyData(reply: Uint8Array, length = DATA_BYTES): Uint8Array {
  return reply.subarray(DATA_OFFSET, DATA_OFFSET + length);
}

function sumBeforeLast(bytes: ArrayLike<number>): number {
  return byteSum(Array.from(bytes).slice(0, -1));
}
