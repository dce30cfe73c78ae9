/*
 * Translates between raw Selka report frames and typed objects for DPI, preferences, polling rate
 * and button records. The parsers read fixed byte positions without checking the frame, and most
 * treat absent bytes as 0. The encoders for the first two and for buttons take a table just read
 * from the mouse, verify its report id and length, overwrite the requested fields and renew the
 * checksum last. Settings left undefined keep their stored bytes. Values are clamped to the
 * mouse's limits where a limit exists, while combinations that the table must not hold throw a
 * SelkaProtocolError.
 */
import { bytesFrom, clampWhole, littleEndian, readBigEndian } from "../../hid/bytes";
import { colorBytes, colorText } from "../colors";
import { SelkaProtocolError } from "../errors";
import { SELKA_REPORTS } from "../identity";
import type { ButtonAssignment, DpiStage } from "../mouse-settings";
import type { MouseSpec } from "../mouse-spec";
import { SELKA_FRAME_LENGTHS, SELKA_SPEC } from "../selka";
import { applySelkaChecksum, type Frame, type SelkaTable } from "./frames";

// All tables except the polling one are changed in a copy of what the mouse has just reported, so that bytes without a
// known meaning are written back unchanged.

const STAGES = 6;
/**
 * Slots are counted from 1, so this is also the highest valid slot number.
 */
const BUTTON_SLOTS = 18;

/** Positions in the DPI table. A flag takes half a byte, and 1 means on. */
const DPI = { lod: 3, snapping: 3, sync: 4, ripple: 4, enabled: 5, low: 8, high: 16, stage: 24, colors: 25 };
/**
 * Bytes 4 and 5 are shared: their high halves hold the deep sleep time, their low halves the LED
 * speed and brightness.
 */
const PREFERENCES = { mode: 3, deepHigh: 4, deepLow: 5, color: 6, sleep: 9, debounce: 10 };

/**
 * Guards the encoders against a table of another kind. A frame longer than required is accepted.
 */
function copyOf(source: ArrayLike<number>, table: SelkaTable, name: string): Frame {
  const frame = bytesFrom(source);
  // The length check matters because a typed array silently ignores writes past its end, so a
  // short table would lose changes without an error. An empty source fails on the first condition.
  if (frame[0] !== SELKA_REPORTS[table] || frame.length < SELKA_FRAME_LENGTHS[table]) {
    throw new SelkaProtocolError(`A fresh Selka ${name} table is required.`);
  }
  return frame;
}

/**
 * Returns a number from 0 to 15 for a byte, for example 2 for 0x21.
 */
function highHalf(byte = 0): number {
  return byte >> 4;
}

/**
 * Keeps the low half, which belongs to another setting: writing 1 into 0x21 gives 0x11. The value
 * must fit in four bits, as it isn't masked here.
 */
function setHighHalf(frame: Frame, byte: number, value: number): void {
  frame[byte] = ((frame[byte] ?? 0) & 0x0f) | (value << 4);
}

/**
 * The counterpart for the low half. A value above 15 would spill into the neighbouring setting in
 * the high half.
 */
function setLowHalf(frame: Frame, byte: number, value: number): void {
  frame[byte] = ((frame[byte] ?? 0) & 0xf0) | value;
}

// DPI and sensor

export interface SelkaDpiTable {
  profile: number;
  lod: number;
  angleSnapping: boolean;
  motionSync: boolean;
  rippleControl: boolean;
  /**
   * The raw byte, with bit 0 for the first stage. It isn't reduced to the six stages.
   */
  enabledMask: number;
  /**
   * Counted from 0, whereas the frame counts from 1.
   */
  currentStage: number;
  stages: { index: number; dpi: number; color: string; enabled: boolean }[];
}

/**
 * A field that is undefined leaves that part of the stage as it is.
 */
export interface SelkaStageChange {
  dpi?: number | undefined;
  /** The color as "#rrggbb", or only the six digits. */
  color?: string | undefined;
  enabled?: boolean | undefined;
}

export interface SelkaDpiChanges {
  lod?: number;
  angleSnapping?: boolean;
  motionSync?: boolean;
  rippleControl?: boolean;
  currentStage?: number;
  /**
   * Keyed by the stage's index, counted from 0.
   */
  stages?: Readonly<Record<number, SelkaStageChange>>;
}

/**
 * Each stage's DPI is split over two separate runs of bytes, low bytes first. For 1600, the low
 * byte is 64 and the high byte 6, as 64 + 256 * 6 = 1600.
 */
export function parseSelkaDpiTable(frame: ArrayLike<number>): SelkaDpiTable {
  const at = (byte: number) => frame[byte] ?? 0;
  const enabledMask = at(DPI.enabled);
  return {
    profile: at(2),
    lod: highHalf(at(DPI.lod)),
    angleSnapping: (at(DPI.snapping) & 0x0f) === 1,
    motionSync: highHalf(at(DPI.sync)) === 1,
    rippleControl: (at(DPI.ripple) & 0x0f) === 1,
    enabledMask,
    currentStage: clampWhole(at(DPI.stage) - 1, 0, STAGES - 1),
    stages: Array.from({ length: STAGES }, (_, index) => ({
      index,
      dpi: at(DPI.low + index) + 256 * at(DPI.high + index),
      color: colorText(frame, DPI.colors + 3 * index),
      enabled: (enabledMask & (1 << index)) !== 0,
    })),
  };
}

export function normalizeSelkaDpi(
  value: unknown,
  { maxDpi }: Pick<MouseSpec, "maxDpi"> = SELKA_SPEC,
): number {
  // Rounds to steps of 50: 1620 becomes 1600, and 1625 becomes 1650. Zero and anything that isn't
  // a number count as 50.
  return clampWhole(Math.round((Number(value) || 50) / 50) * 50, 50, maxDpi);
}

export function encodeSelkaDpiTable(
  source: ArrayLike<number>,
  changes: SelkaDpiChanges,
  spec: MouseSpec = SELKA_SPEC,
): Frame {
  const frame = copyOf(source, "dpi", "DPI");
  const { lod, angleSnapping, motionSync, rippleControl, currentStage, stages = {} } = changes;
  if (lod !== undefined) setHighHalf(frame, DPI.lod, clampWhole(lod, 0, 2));
  if (angleSnapping !== undefined) setLowHalf(frame, DPI.snapping, angleSnapping ? 1 : 0);
  if (motionSync !== undefined) setHighHalf(frame, DPI.sync, motionSync ? 1 : 0);
  if (rippleControl !== undefined) setLowHalf(frame, DPI.ripple, rippleControl ? 1 : 0);
  // Object keys arrive as strings and are clamped to 0 to 5, so a key of 9 changes the last stage.
  for (const [index, change] of Object.entries(stages)) {
    writeStage(frame, clampWhole(index, 0, STAGES - 1), change, spec);
  }
  if (currentStage !== undefined) frame[DPI.stage] = clampWhole(currentStage, 0, STAGES - 1) + 1;
  // Checked only after all changes are in place, so one call can switch off the active stage and
  // select another. Checking earlier would refuse that.
  checkStages(frame);
  return applySelkaChecksum(frame);
}

function writeStage(frame: Frame, index: number, { dpi, color, enabled }: SelkaStageChange, spec: MouseSpec) {
  if (dpi !== undefined) {
    // The DPI is normalized before it is split, so the two bytes always hold a permitted step.
    const [low = 0, high = 0] = littleEndian(normalizeSelkaDpi(dpi, spec));
    frame[DPI.low + index] = low;
    frame[DPI.high + index] = high;
  }
  // Tries the text as given, then with a leading "#". Text that neither attempt can read is stored
  // as black.
  if (color) frame.set(colorBytes(color) ?? colorBytes(`#${color}`) ?? [0, 0, 0], DPI.colors + 3 * index);
  if (enabled === undefined) return;
  const mask = frame[DPI.enabled] ?? 0;
  // Touches one bit only: switching off index 1 in 0b000111 leaves 0b000101.
  frame[DPI.enabled] = enabled ? mask | (1 << index) : mask & ~(1 << index);
}

function checkStages(frame: Frame): void {
  // Drops bits above the sixth, which must not count as enabled stages.
  const mask = (frame[DPI.enabled] ?? 0) & ((1 << STAGES) - 1);
  if (mask === 0) throw new SelkaProtocolError("Keep at least one DPI stage enabled.");
  const active = frame[DPI.stage] ?? 0;
  // The stored stage counts from 1, so stage 3 needs bit 2 of the mask.
  if (active < 1 || active > STAGES || (mask & (1 << (active - 1))) === 0) {
    throw new SelkaProtocolError("The active DPI stage must stay enabled.");
  }
}

/** Returns the table with the stage that was chosen on the mouse, unless the table switches that stage off. */
export function withActiveStage(table: ArrayLike<number>, stage: number): Frame {
  const frame = bytesFrom(table);
  const isOn = ((frame[DPI.enabled] ?? 0) & (1 << stage)) !== 0;
  // `with` returns a new array, so the table passed in keeps its stage. The checksum covers the
  // changed byte and has to be renewed.
  return isOn ? applySelkaChecksum(frame.with(DPI.stage, stage + 1)) : frame;
}

// Preferences

export interface SelkaPreferences {
  profile: number;
  lightMode: number;
  ledSpeed: number;
  brightness: number;
  color: string;
  deepSleepMinutes: number;
  sleepHalfMinutes: number;
  debounceMs: number;
}

export type SelkaPreferenceChanges = Partial<
  Pick<SelkaPreferences, "deepSleepMinutes" | "sleepHalfMinutes" | "debounceMs">
>;

export function parseSelkaPreferences(frame: ArrayLike<number>): SelkaPreferences {
  const at = (byte: number) => frame[byte] ?? 0;
  return {
    profile: at(2),
    lightMode: highHalf(at(PREFERENCES.mode)),
    ledSpeed: at(PREFERENCES.deepHigh) & 0x0f,
    brightness: at(PREFERENCES.deepLow) & 0x0f,
    color: colorText(frame, PREFERENCES.color),
    // The high halves of two bytes form one number.
    deepSleepMinutes: (at(PREFERENCES.deepHigh) & 0xf0) | highHalf(at(PREFERENCES.deepLow)),
    sleepHalfMinutes: at(PREFERENCES.sleep),
    debounceMs: at(PREFERENCES.debounce) * 2,
  };
}

export function encodeSelkaPreferences(
  source: ArrayLike<number>,
  { deepSleepMinutes, sleepHalfMinutes, debounceMs }: SelkaPreferenceChanges,
  { deepSleep, sleep, debounce }: MouseSpec = SELKA_SPEC,
): Frame {
  const frame = copyOf(source, "preferences", "preferences");
  if (deepSleepMinutes !== undefined) {
    const minutes = clampWhole(deepSleepMinutes, deepSleep?.min ?? 1, deepSleep?.max ?? 60);
    // The minutes are split into two halves: 45 is 0x2D, so 2 goes into the first byte and 13 into
    // the second.
    setHighHalf(frame, PREFERENCES.deepHigh, minutes >> 4);
    setHighHalf(frame, PREFERENCES.deepLow, minutes & 0x0f);
  }
  if (sleepHalfMinutes !== undefined) {
    const { minHalfMinutes = 1, maxHalfMinutes = 60 } = sleep ?? {};
    frame[PREFERENCES.sleep] = clampWhole(sleepHalfMinutes, minHalfMinutes, maxHalfMinutes);
  }
  if (debounceMs !== undefined) {
    const milliseconds = clampWhole(debounceMs, debounce?.min ?? 4, debounce?.max ?? 50);
    // The mouse stores units of 2 ms, so an odd number is rounded up: 5 is stored as 3 and reads
    // back as 6.
    frame[PREFERENCES.debounce] = Math.round(milliseconds / 2);
  }
  return applySelkaChecksum(frame);
}

// Polling rate

const RATE_CODES: ReadonlyMap<number, number> = new Map([
  [125, 8],
  [250, 4],
  [500, 2],
  [1000, 1],
]);

/**
 * Numeric text such as "500" is accepted too, as in the encoder.
 */
export function isSelkaRate(rate: unknown): boolean {
  return RATE_CODES.has(Number(rate));
}

export function parseSelkaPolling(frame: ArrayLike<number>): { profile: number; rate: number; code: number } {
  const code = frame[3] ?? 0;
  // An unknown code is reported as 1000 Hz. The raw code is returned beside it, so a caller can
  // still tell the difference.
  const [rate] = [...RATE_CODES].find(([, known]) => known === code) ?? [1000];
  return { profile: frame[2] ?? 0, rate, code };
}

export function encodeSelkaPolling(profile: number, rate: unknown): Frame {
  const code = RATE_CODES.get(Number(rate));
  // No valid code is 0, so this catches just the unsupported rates.
  if (!code) {
    const rates = [...RATE_CODES.keys()].join(", ");
    throw new SelkaProtocolError(`${SELKA_SPEC.displayName} supports ${rates} Hz.`);
  }
  const { polling } = SELKA_FRAME_LENGTHS;
  // This table is built whole and needs no earlier read.
  return applySelkaChecksum([SELKA_REPORTS.polling, polling, profile, code, 0, 0, 0, 0, 0]);
}

// Buttons: three bytes for each slot, an action and its parameter, high byte first

function slotOffset(slot: number): number {
  // The records begin after three leading bytes: slot 1 is at byte 3 and slot 18 at byte 54. Other
  // slot numbers are clamped into this range.
  return 3 * clampWhole(slot, 1, BUTTON_SLOTS);
}

export function parseSelkaButtonTable(
  frame: ArrayLike<number>,
  spec: MouseSpec = SELKA_SPEC,
): (ButtonAssignment & { bytes: number[] })[] {
  // A button without a slot of its own uses its index plus 1.
  return spec.buttons.map(({ index, slot = index + 1 }) => {
    const offset = slotOffset(slot);
    const bytes = Array.from(frame).slice(offset, offset + 3);
    return { index, slot, type: bytes[0] ?? 0, param: readBigEndian(bytes, 1), bytes, supported: true };
  });
}

export function encodeSelkaButtonRecord(
  source: ArrayLike<number>,
  slot: number,
  record: ArrayLike<number>,
): Frame {
  const frame = copyOf(source, "buttons", "button");
  const bytes = bytesFrom(record);
  // An action of 0 is how an unassigned record reads. Switching a button off takes the action 0x01
  // instead.
  if (bytes.length !== 3 || bytes[0] === 0) {
    throw new SelkaProtocolError("Selka button actions are three bytes with a non-zero action.");
  }
  frame.set(bytes, slotOffset(slot));
  return applySelkaChecksum(frame);
}

/** Returns the DPI stages in the settings' format, with the same DPI for both axes. */
export function stageRecords({ stages }: SelkaDpiTable): DpiStage[] {
  return stages.map(({ index, dpi, color, enabled }) => ({
    index,
    x: dpi,
    y: dpi,
    color,
    enabled,
    supported: true,
  }));
}
