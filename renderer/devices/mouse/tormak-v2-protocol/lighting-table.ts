/*
 * Converts between the 115-byte table that holds a profile's DPI stages and lighting and the
 * settings objects used elsewhere. Reading decodes a copy of the bytes; writing starts from a copy
 * of a source table, or from factory values, and puts the given settings on top, so bytes without
 * a known field survive. The positions in BYTE, LEVELS and COLOR_LISTS serve both directions, so a
 * changed position moves reading and writing together. The single-value writers change the
 * caller's table in place, and because several settings share a byte, they mask out their own bits
 * first.
 */
import { clampWhole } from "../../hid/bytes";
import { colorBytes, colorText, STAGE_COLORS } from "../colors";
import { TormakV2ProtocolError } from "../errors";
import type { DpiLighting, DpiStage, ExtendedLighting, MouseLighting } from "../mouse-settings";
import type { MouseSpec } from "../mouse-spec";
import { TORMAK_V2_SPEC } from "../tormak-v2";
import { decodeTormakV2Dpi, encodeTormakV2Dpi, TORMAK_V2_LENGTHS } from "./frames";

const { lighting: TABLE_BYTES } = TORMAK_V2_LENGTHS;
const STAGES = 8;

/** Positions in the table. All other bytes are written back unchanged. */
export const BYTE = Object.freeze({
  constant: 0,
  /** Bits 7-6 direction, bits 5-0 type code. */
  sensor: 1,
  /** Bits 3-0 report rate, bit 7 separate X and Y. */
  rate: 2,
  /** Bits 7-4 active stage from 1, bits 3-0 number of stages in use. */
  stages: 3,
  /** One bit for each stage that is switched off. */
  disabledStages: 4,
  x: 5,
  y: 13,
  stageColors: 21,
  mode: 45,
  flowDirection: 47,
  brightness: 48,
  color: 49,
  breathingColorCount: 53,
  /** Bit 1 lighting off, bit 0 DPI indicator off. */
  switchedOff: 114,
});
export const AXES_APART = 0x80;
const FLOW_REVERSED = 0x80;
const CONSTANT = 0x64;
const INDICATOR_OFF = 1;
const LIGHTING_OFF = 2;

/** Lighting modes, by the value of the mode byte. */
export const TORMAK_V2_LIGHTING_MODES: readonly (readonly [number, string])[] = Object.freeze([
  [0, "Off"],
  [1, "Flow"],
  [2, "Single color"],
  [3, "Breathing"],
  [4, "Bidirectional scroll"],
  [5, "Neon"],
  [6, "Mixed color"],
  [7, "Dual-color flash"],
  [8, "Unidirectional scroll"],
  [9, "Wave"],
  [10, "Response"],
]);

/** Report rates in the order of their codes, from 1. */
const REPORT_RATES = [125, 250, 500, 1000];

/**
 * Keeps the names of the fields that hold a number; the rest become `never` and drop out of the
 * union. A color list or a flag in LEVELS therefore fails to compile.
 */
type LevelField = {
  [Field in keyof ExtendedLighting]: ExtendedLighting[Field] extends number ? Field : never;
}[keyof ExtendedLighting];

/** Bytes with a level in each half: the field of the low half, then that of the high half. */
const LEVELS: readonly (readonly [number, LevelField, LevelField?])[] = [
  [46, "flowBrightness", "flowSpeed"],
  [52, "breathingSpeed", "breathingBrightness"],
  [75, "breathingCycleSpeed", "breathingCycleBrightness"],
  [76, "neonSpeed", "neonBrightness"],
  [77, "mixedBrightness"],
  [102, "blinkSpeed", "blinkBrightness"],
  [109, "scrollSpeed", "scrollBrightness"],
  [110, "waveSpeed", "waveBrightness"],
];

/**
 * First byte, field and number of colors, at three bytes a color. The counts guard the neighbors:
 * seven colors from 54 end at byte 74, and an eighth would overwrite the levels in byte 75.
 */
const COLOR_LISTS = [
  [54, "breathingColors", 7],
  [78, "mixedColors", 7],
  [103, "blinkColors", 2],
] as const;

export interface TormakV2LightingTable {
  reportRate: number;
  xySeparate: boolean;
  dpiStageCount: number;
  /**
   * Counts from 0, while the table counts from 1.
   */
  currentDpiStage: number;
  /**
   * Has all eight stages, including those beyond `dpiStageCount`.
   */
  dpiStages: (DpiStage & { enabled: boolean })[];
  sensor: { direction: number; typeCode: number };
  lighting: MouseLighting & { extended: ExtendedLighting };
  dpiLighting: DpiLighting;
  /**
   * A copy of the table's bytes, which can be passed back as the source when encoding.
   */
  raw: Uint8Array;
}

/** Settings to write. Missing ones stay as they are in the table. */
export interface LightingTableSettings {
  reportRate?: number;
  xySeparate?: boolean;
  dpiStageCount?: number;
  currentDpiStage?: number;
  /**
   * The position in this list picks the stage; an `index` inside an entry is ignored.
   */
  dpiStages?: readonly Partial<DpiStage>[];
  lighting?: Partial<MouseLighting>;
  dpiLighting?: Partial<DpiLighting>;
}

const FACTORY_DPI = [400, 800, 1600, 3200, 6400, 12000, 12000, 12000];
/** Speed 2 and brightness 4, or the other way round. */
const FACTORY_LEVELS = 0x42;

export function defaultTormakV2LightingTable(spec: MouseSpec = TORMAK_V2_SPEC): Uint8Array<ArrayBuffer> {
  const table = new Uint8Array(TABLE_BYTES);
  // A spec with 0 or no default count gets five stages.
  const count = clampWhole(spec.defaultDpiStages || 5, 1, STAGES);
  const codes = FACTORY_DPI.map((dpi) => encodeTormakV2Dpi(dpi, spec.sensor));
  table[BYTE.constant] = CONSTANT;
  table[BYTE.rate] = 4;
  table[BYTE.stages] = 0x10 + count;
  // The typed array keeps the low eight bits. With five stages, 0xff << 5 is 0x1fe0, stored as
  // 0xe0, which switches off the last three.
  table[BYTE.disabledStages] = 0xff << count;
  table.set(codes, BYTE.x);
  table.set(codes, BYTE.y);
  setColors(table, BYTE.stageColors, STAGE_COLORS);
  table[BYTE.mode] = 2;
  for (const byte of [46, 52, 75, 76, 102, 109, 110]) table[byte] = FACTORY_LEVELS;
  table[BYTE.brightness] = 0x40;
  setColors(table, BYTE.color, ["#ff0000"]);
  table[BYTE.breathingColorCount] = 1;
  setColors(table, 54, STAGE_COLORS.slice(0, 7));
  setColors(table, 78, STAGE_COLORS.slice(0, 7));
  setColors(table, 103, ["#ff0000", "#0000ff"]);
  return table;
}

/**
 * Expects the table without its report header. Longer input is cut to the table's size, shorter
 * input throws.
 */
export function parseTormakV2LightingTable(
  bytes: Uint8Array,
  spec: MouseSpec = TORMAK_V2_SPEC,
): TormakV2LightingTable {
  if (bytes.length < TABLE_BYTES) {
    throw new TormakV2ProtocolError(`TORMAK V2 lighting table must contain ${TABLE_BYTES} bytes.`);
  }
  // `slice` copies, so later changes to the caller's buffer don't reach `raw`.
  const raw = bytes.slice(0, TABLE_BYTES);
  const at = (byte: number) => raw[byte] ?? 0;
  const off = at(BYTE.switchedOff);
  // Halves of bytes are split here and kept in range: a stages byte of 0x15 gives five stages with
  // index 0 active, and 0x00 gives one stage with index 0. The bits for switched-off stages and
  // lights are inverted, because the result says what is on.
  return {
    reportRate: reportRateOf(raw),
    xySeparate: (at(BYTE.rate) & AXES_APART) !== 0,
    dpiStageCount: clampWhole(at(BYTE.stages) & 0x0f, 1, STAGES),
    currentDpiStage: clampWhole((at(BYTE.stages) >> 4) - 1, 0, STAGES - 1),
    dpiStages: Array.from({ length: STAGES }, (_, index) => ({
      index,
      x: decodeTormakV2Dpi(at(BYTE.x + index), spec.sensor),
      y: decodeTormakV2Dpi(at(BYTE.y + index), spec.sensor),
      color: colorText(raw, BYTE.stageColors + 3 * index),
      enabled: (at(BYTE.disabledStages) & (1 << index)) === 0,
      supported: true,
    })),
    sensor: { direction: at(BYTE.sensor) >> 6, typeCode: at(BYTE.sensor) & 0x3f },
    lighting: {
      supported: true,
      state: (off & LIGHTING_OFF) === 0,
      mode: at(BYTE.mode),
      color: colorText(raw, BYTE.color),
      speed: at(46) & 0x0f,
      brightness: at(BYTE.brightness) >> 4,
      movingOff: false,
      extended: parseEffects(raw),
    },
    dpiLighting: { supported: true, state: (off & INDICATOR_OFF) === 0, mode: 1, brightness: 4, speed: 1 },
    raw,
  };
}

function parseEffects(table: Uint8Array): ExtendedLighting {
  const at = (byte: number) => table[byte] ?? 0;
  // A level byte yields one or two entries: 0x42 in byte 76 becomes `neonSpeed` 2 and
  // `neonBrightness` 4.
  return Object.fromEntries([
    ...LEVELS.flatMap(([byte, low, high]) => [
      [low, at(byte) & 0x0f],
      ...(high ? [[high, at(byte) >> 4]] : []),
    ]),
    ...COLOR_LISTS.map(([byte, field, count]) => [
      field,
      Array.from({ length: count }, (_, index) => colorText(table, byte + 3 * index)),
    ]),
    ["flowDirection", (at(BYTE.flowDirection) & FLOW_REVERSED) !== 0],
    ["breathingColorCount", clampWhole(at(BYTE.breathingColorCount), 1, 7)],
  ]);
}

/** Returns the source table, or the factory's, with the settings written to it. */
export function encodeTormakV2LightingTable(
  settings: LightingTableSettings,
  source: Uint8Array | null = null,
  spec: MouseSpec = TORMAK_V2_SPEC,
): Uint8Array<ArrayBuffer> {
  // Works on a copy, so the source stays as it was even if a later step throws. A source that is
  // too short counts as none.
  const table =
    source && source.length >= TABLE_BYTES
      ? Uint8Array.from(source.subarray(0, TABLE_BYTES))
      : defaultTormakV2LightingTable(spec);
  const { dpiStages = [], lighting = {}, dpiLighting = {} } = settings;
  table[BYTE.constant] = CONSTANT;
  // Runs even without a new rate: a code in the table that stands for no known rate is then
  // replaced by that of 1000 Hz.
  writeReportRate(table, settings.reportRate ?? reportRateOf(table));
  // Without an explicit flag, the given stages decide. A missing axis counts as equal to the
  // other, so { x: 900 } doesn't separate them, but { x: 900, y: 1800 } does.
  const separate = settings.xySeparate ?? dpiStages.some(({ x, y }) => (x ?? y) !== (y ?? x));
  setBits(table, BYTE.rate, AXES_APART, separate);
  // Both halves are written back even if neither was given, which brings a count or stage of 0 up
  // to 1.
  const held = table[BYTE.stages] ?? 0;
  writeStageCount(table, settings.dpiStageCount ?? held & 0x0f);
  writeCurrentStage(table, settings.currentDpiStage ?? (held >> 4) - 1);
  // The cut matters because the axes lie next to each other: the x of a ninth stage would land on
  // byte 13, the y of the first.
  for (const [index, stage] of dpiStages.slice(0, STAGES).entries()) writeStage(table, index, stage, spec);
  writeLighting(table, lighting);
  if (lighting.state !== undefined) setBits(table, BYTE.switchedOff, LIGHTING_OFF, !lighting.state);
  if (dpiLighting.state !== undefined) setBits(table, BYTE.switchedOff, INDICATOR_OFF, !dpiLighting.state);
  return table;
}

// Changes of single values, in place

export function writeReportRate(table: Uint8Array, rate: number): void {
  // Codes start at 1, so 500 Hz, at index 2, is code 3, and a rate that isn't listed ends up as 0.
  const code = REPORT_RATES.indexOf(Number(rate)) + 1;
  if (code === 0) throw new RangeError("TORMAK V2 supports 125, 250, 500, or 1000 Hz.");
  // Keeps the high half, which includes the flag for separate axes.
  table[BYTE.rate] = ((table[BYTE.rate] ?? 0) & 0xf0) | code;
}

/**
 * Leaves the active stage and the switched-off bits alone, even if the active stage is now beyond
 * the count.
 */
export function writeStageCount(table: Uint8Array, count: number): void {
  table[BYTE.stages] = ((table[BYTE.stages] ?? 0) & 0xf0) | clampWhole(count, 1, STAGES);
}

/**
 * Takes an index from 0 and stores it from 1: index 2 turns 0x15 into 0x35.
 */
export function writeCurrentStage(table: Uint8Array, index: number): void {
  const stage = clampWhole(index, 0, STAGES - 1) + 1;
  table[BYTE.stages] = ((table[BYTE.stages] ?? 0) & 0x0f) | (stage << 4);
}

/**
 * Changes just the given parts of a stage. The index must be 0 to 7, which isn't checked here; a
 * larger one would reach into the next field.
 */
export function writeStage(
  table: Uint8Array,
  index: number,
  { x, y, color, enabled }: Partial<DpiStage>,
  { sensor }: MouseSpec,
): void {
  if (x !== undefined) table[BYTE.x + index] = encodeTormakV2Dpi(x, sensor);
  if (y !== undefined) table[BYTE.y + index] = encodeTormakV2Dpi(y, sensor);
  if (color !== undefined) setColors(table, BYTE.stageColors + 3 * index, [color]);
  // The bit means off, hence the negation: switching off index 1 turns 0xe0 into 0xe2.
  if (enabled !== undefined) setBits(table, BYTE.disabledStages, 1 << index, !enabled);
}

function writeLighting(
  table: Uint8Array,
  { mode, color, brightness, extended = {} }: Partial<MouseLighting>,
) {
  if (mode !== undefined) table[BYTE.mode] = clampWhole(mode, 0, 10);
  if (color !== undefined) setColors(table, BYTE.color, [color]);
  setLevel(table, BYTE.brightness, 4, brightness);
  for (const [byte, low, high] of LEVELS) {
    setLevel(table, byte, 0, extended[low]);
    if (high) setLevel(table, byte, 4, extended[high]);
  }
  const { flowDirection, breathingColorCount } = extended;
  if (flowDirection !== undefined) setBits(table, BYTE.flowDirection, FLOW_REVERSED, flowDirection);
  if (breathingColorCount !== undefined) {
    table[BYTE.breathingColorCount] = clampWhole(breathingColorCount, 1, 7);
  }
  for (const [byte, field, count] of COLOR_LISTS) {
    // A missing list writes nothing, and a shorter one leaves the remaining colors as they were.
    setColors(table, byte, extended[field]?.slice(0, count) ?? []);
  }
}

function reportRateOf(table: Uint8Array): number {
  // Code 0 or one above 4 finds no entry and reads as 1000 Hz.
  return REPORT_RATES[((table[BYTE.rate] ?? 0) & 0x0f) - 1] ?? 1000;
}

export function setBits(table: Uint8Array, byte: number, bits: number, on: boolean): void {
  const held = table[byte] ?? 0;
  table[byte] = on ? held | bits : held & ~bits;
}

/** Sets one half of a byte: the low one with `shift` 0, the high one with 4. */
function setLevel(table: Uint8Array, byte: number, shift: 0 | 4, level: number | undefined): void {
  if (level === undefined) return;
  // The shifted mask keeps the other half: 0xf0 for `shift` 0, 0x0f for 4. Level 9 in the low half
  // turns 0x42 into 0x49.
  table[byte] = ((table[byte] ?? 0) & (0xf0 >> shift)) | (clampWhole(level, 0, 15) << shift);
}

/** Writes colors. A text that isn't a color is written as black. */
function setColors(table: Uint8Array, offset: number, colors: readonly string[]): void {
  table.set(
    colors.flatMap((color) => colorBytes(color) ?? [0, 0, 0]),
    offset,
  );
}
