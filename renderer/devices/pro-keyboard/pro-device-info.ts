import { readLittleEndian } from "../hid/bytes";

export const DEVICE_INFO_BYTES = 47;

/** First version of the protocol with the longer function block. */
export const PROTOCOL_V2 = 2;

export interface ProDeviceInfo {
  vendorId: number;
  productId: number;
  firmware: string;
  firmwareRaw: number;
  protocol: number;
  profileCount: number;
  /** PRO: number of macro slots. R-Pro: macro memory in units of 256 bytes. */
  macroUnits: number;
  lightMaxBrightness: number;
  lightMaxSpeed: number;
  /** True if there is a second light zone. */
  showKnobLight: boolean;
  knobMaxBrightness: number;
  knobMaxSpeed: number;
}

/** Reads the information that the PRO and R-Pro boards report at the same positions. */
export function parseDeviceInfo(bytes: Uint8Array): ProDeviceInfo {
  const at = (offset: number) => bytes[offset] ?? 0;
  const protocol = at(8) || 1;
  const accentMaxima = protocol >= PROTOCOL_V2 ? 22 : 21;
  return {
    vendorId: readLittleEndian(bytes, 2),
    productId: readLittleEndian(bytes, 4),
    firmware: `${at(7)}.${String(at(6)).padStart(2, "0")}`,
    firmwareRaw: readLittleEndian(bytes, 6),
    protocol,
    profileCount: at(9) || 1,
    macroUnits: at(13),
    lightMaxBrightness: at(16) || 1,
    lightMaxSpeed: at(17) || 1,
    showKnobLight: at(19) === 1,
    knobMaxBrightness: at(accentMaxima),
    knobMaxSpeed: at(accentMaxima + 1),
  };
}
