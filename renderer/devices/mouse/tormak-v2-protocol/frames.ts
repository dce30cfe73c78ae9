import { bigEndian, bytesFrom, clampByte, clampWhole } from "../../hid/bytes";
import { TormakV2ProtocolError } from "../errors";
import { TORMAK_V2_DPI_REPORT_ID, TORMAK_V2_LONG_REPORT_ID, TORMAK_V2_SHORT_REPORT_ID } from "../identity";
import { normalizeTormakDpi } from "../sensors";
import { TORMAK_V2_SPEC } from "../tormak-v2";

type Bytes = Parameters<typeof bytesFrom>[0];

export const TORMAK_V2_REPORTS = Object.freeze({
  long: TORMAK_V2_LONG_REPORT_ID,
  short: TORMAK_V2_SHORT_REPORT_ID,
  dpi: TORMAK_V2_DPI_REPORT_ID,
});

export const TORMAK_V2_LENGTHS = Object.freeze({
  shortPayload: 5,
  longPayload: 519,
  longHeader: 7,
  lighting: 115,
  buttons: 80,
  macro: 512,
});

export const TORMAK_V2_COMMANDS = Object.freeze({
  // Short: four value bytes. If all of them are zero, the report requests the value instead of writing it.
  password: 0x01,
  profile: 0x02,
  debounceRelease: 0x1a,
  /** Lift-off distance, angle snapping, ripple control, motion sync. */
  sensor: 0x1b,
  // Long: a table for each onboard profile
  profile1Lighting: 0x11,
  profile1Buttons: 0x12,
  profile2Lighting: 0x21,
  profile2Buttons: 0x22,
  /** Can't be read. */
  macro: 0x30,
});

export function createTormakV2ShortPayload(command: number, values: Bytes = []): Uint8Array<ArrayBuffer> {
  const payload = new Uint8Array(TORMAK_V2_LENGTHS.shortPayload);
  payload[0] = clampByte(command);
  payload.set(bytesFrom(values).subarray(0, 4), 1);
  return payload;
}

/** Creates a long report. The table's declared length may differ from the length of its data. */
export function createTormakV2LongPayload(
  command: number,
  values: Bytes,
  lengthField?: number,
): Uint8Array<ArrayBuffer> {
  const { longPayload, longHeader } = TORMAK_V2_LENGTHS;
  const data = bytesFrom(values);
  if (data.length > longPayload - longHeader) {
    throw new RangeError(`TORMAK V2 long-report data cannot exceed ${longPayload - longHeader} bytes.`);
  }
  const payload = new Uint8Array(longPayload);
  payload.set([clampByte(command), ...bigEndian(clampWhole(lengthField ?? data.length, 0, 0xffff))]);
  payload.set(data, longHeader);
  return payload;
}

/**
 * Removes the report id, which some platforms put in front of a feature report. No command has the same number as a
 * report.
 */
export function featurePayload(answer: Bytes, reportId: number): Uint8Array<ArrayBuffer> {
  const bytes = bytesFrom(answer);
  return bytes[0] === reportId ? bytes.subarray(1) : bytes;
}

export function parseTormakV2LongPayload(
  answer: Bytes,
  command: number,
  dataLength: number,
): Uint8Array<ArrayBuffer> {
  const payload = featurePayload(answer, TORMAK_V2_REPORTS.long);
  const required = TORMAK_V2_LENGTHS.longHeader + dataLength;
  if (payload.length < required) {
    throw new TormakV2ProtocolError(
      `TORMAK V2 long report returned ${payload.length} bytes; ${required} are required.`,
    );
  }
  const [received = 0] = payload;
  if (received !== command) {
    throw new TormakV2ProtocolError(
      `Expected TORMAK V2 command ${hex(command)}, received ${hex(received)}.`,
      { received },
    );
  }
  return payload.slice(TORMAK_V2_LENGTHS.longHeader, required);
}

/** Returns the four value bytes of a short answer. */
export function parseShortAnswer(answer: Bytes, command: number): Uint8Array<ArrayBuffer> {
  const payload = featurePayload(answer, TORMAK_V2_REPORTS.short);
  if (payload.length < TORMAK_V2_LENGTHS.shortPayload || payload[0] !== command) {
    throw new TormakV2ProtocolError(`TORMAK V2 command ${hex(command)} returned an invalid short report.`);
  }
  return payload.slice(1, TORMAK_V2_LENGTHS.shortPayload);
}

/** Returns one byte in steps of 100 DPI, from 0. */
export function encodeTormakV2Dpi(dpi: unknown, sensorId = TORMAK_V2_SPEC.sensor): number {
  return Math.round(normalizeTormakDpi(sensorId, dpi) / 100) - 1;
}

export function decodeTormakV2Dpi(code: unknown, sensorId = TORMAK_V2_SPEC.sensor): number {
  return normalizeTormakDpi(sensorId, (clampByte(code) + 1) * 100);
}

export interface DpiNotice {
  profile: number;
  stage: number;
  x: number;
  y: number;
}

/** Decodes the report that the mouse sends when its stage or profile was changed on the mouse itself. */
export function parseDpiNotice(data: Uint8Array, sensorId: string): DpiNotice | null {
  if (data.length < 4) return null;
  const [profile = 0, stage = 0, x, y] = data;
  return {
    profile: clampWhole(profile - 1, 0, 1),
    stage: clampWhole(stage - 1, 0, 7),
    x: decodeTormakV2Dpi(x, sensorId),
    y: decodeTormakV2Dpi(y, sensorId),
  };
}

export function hex(value: number): string {
  return `0x${value.toString(16)}`;
}
