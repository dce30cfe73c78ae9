import { littleEndian, readLittleEndian } from "../../hid/bytes";
import { decodeTormakDpi, encodeTormakDpi, tormakSensorSpec } from "../sensors";
import { checkedBlock } from "./packet";
import { TORMAK_EEPROM } from "./store-map";

/**
 * Returns the number of low bytes in each axis's code. A stage has the low bytes of the X and Y codes, a byte with two
 * extension bits and the two highest bits of each code, and the check byte.
 */
function codeBytes(sensorId: string): 1 | 2 {
  return tormakSensorSpec(sensorId).dpiBytes === 6 ? 2 : 1;
}

export function stageBlockAddress(sensorId: string, index: number): number {
  return codeBytes(sensorId) === 2
    ? TORMAK_EEPROM.sensor3955Dpi + 6 * index
    : TORMAK_EEPROM.dpiValue + 4 * index;
}

export function encodeStageBlock(sensorId: string, x: unknown, y: unknown): number[] {
  const size = codeBytes(sensorId);
  const axes = [x, y].map((dpi) => encodeTormakDpi(sensorId, dpi));
  const tops = axes.map(({ encoded, extension }) => extension | (((encoded >> (8 * size)) & 3) << 2));
  return checkedBlock([
    ...axes.flatMap(({ encoded }) => littleEndian(encoded, size)),
    (tops[0] ?? 0) | ((tops[1] ?? 0) << 4),
  ]);
}

export function decodeStageBlock(sensorId: string, block: Uint8Array): { x: number; y: number } {
  const size = codeBytes(sensorId);
  const top = block[2 * size] ?? 0;
  const axis = (offset: number, bits: number) => {
    const code = readLittleEndian(block, offset, size) + ((bits >> 2) & 3) * 2 ** (8 * size);
    return decodeTormakDpi(sensorId, code, bits & 3);
  };
  return { x: axis(0, top & 0x0f), y: axis(size, top >> 4) };
}
