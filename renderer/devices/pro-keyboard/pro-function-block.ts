import { clampByte, clampWhole, littleEndian, readLittleEndian } from "../hid/bytes";
import { hsvBytesToRgb, rgbToHsvBytes } from "../hsv-bytes";
import type {
  AccentLightingState,
  KeyboardSettings,
  MechanicalKeyboardConfig,
  MechanicalLightingState,
} from "../mechanical-manager";
import type { ProDeviceInfo } from "./pro-device-info";

/** Positions in the function block, which contains the backlight, the accent light and the settings. */
const AT = {
  profile: 0,
  backlightOff: 1,
  backlight: 2,
  colorBank: 10,
  accentOff: 11,
  accent: 12,
  nKeyRollover: 38,
  macMode: 39,
  winLock: 40,
  scanDelay: 42,
  layer: 43,
  autoSleepTime: 46,
  deepSleepTime: 49,
} as const;
const LAYER_COUNT = 4;
const SLEEP_TIME_BYTES = 3;

/**
 * Reads a light zone. Both store the same eight bytes: effect, brightness, speed, color mode, palette index,
 * red, green, blue.
 */
function readZone(block: Uint8Array, at: number, fastest: number) {
  const [mode = 0, brightness = 0, rawSpeed = 0, colorMode = 0, paletteIndex = 0, r = 0, g = 0, b = 0] =
    block.subarray(at, at + 8);
  const speed = Math.max(0, fastest - rawSpeed);
  return { mode, brightness, speed, colorMode, paletteIndex, ...rgbToHsvBytes(r, g, b) };
}

/** Writes a light zone. The stored speed is reversed: 0 is the fastest. */
function writeZone(
  block: Uint8Array,
  at: number,
  mode: number,
  zone: Omit<AccentLightingState, "enabled" | "mode">,
  fastest: number,
): void {
  const speed = Math.min(clampByte(zone.speed), fastest);
  const { brightness, colorMode, paletteIndex } = zone;
  const bytes = [mode, brightness, fastest - speed, colorMode, paletteIndex].map(clampByte);
  block.set([...bytes, ...hsvBytesToRgb(zone)], at);
}

export function readBacklight(block: Uint8Array, fastest: number): MechanicalLightingState {
  const zone = readZone(block, AT.backlight, fastest);
  const lit = block[AT.backlightOff] === 0;
  return { type: 1, direction: 0, ...zone, mode: lit ? zone.mode : 0 };
}

/** Writes the backlight. Turning it off keeps the effect for the next time. */
export function writeBacklight(block: Uint8Array, lighting: MechanicalLightingState, fastest: number): void {
  const mode = clampByte(lighting.mode);
  block[AT.backlightOff] = mode === 0 ? 1 : 0;
  writeZone(block, AT.backlight, mode || (block[AT.backlight] ?? 0), lighting, fastest);
}

/**
 * Reads the accent light. Effect 0 means that it was turned off with the keyboard's own keys; `lastMode` is
 * the effect before that.
 */
export function readAccentLight(block: Uint8Array, fastest: number, lastMode: number): AccentLightingState {
  const zone = readZone(block, AT.accent, fastest);
  return { enabled: block[AT.accentOff] === 0 && zone.mode !== 0, ...zone, mode: zone.mode || lastMode || 1 };
}

export function writeAccentLight(block: Uint8Array, lighting: AccentLightingState, fastest: number): void {
  block[AT.accentOff] = lighting.enabled === false ? 1 : 0;
  writeZone(block, AT.accent, clampByte(lighting.mode) || 1, lighting, fastest);
}

/** Returns the bank with the colors of the per-key effect, on boards that have several. */
export function colorBank(block: Uint8Array): number {
  return block[AT.colorBank] ?? 0;
}

export function selectColorBank(block: Uint8Array, bank: number): void {
  block[AT.colorBank] = bank;
}

export function readConfig(info: ProDeviceInfo, block: Uint8Array): MechanicalKeyboardConfig {
  return {
    firmware: info.firmware,
    firmwareRaw: info.firmwareRaw,
    protocol: info.protocol,
    profileCount: info.profileCount,
    profile: block[AT.profile] ?? 0,
    layerCount: LAYER_COUNT,
    layer: block[AT.layer] ?? 0,
    autoSleepTime: readLittleEndian(block, AT.autoSleepTime, SLEEP_TIME_BYTES),
    deepSleepTime: readLittleEndian(block, AT.deepSleepTime, SLEEP_TIME_BYTES),
    nKeyRollover: block[AT.nKeyRollover] === 1,
    macMode: block[AT.macMode] === 1,
    winLock: block[AT.winLock] === 1,
    scanDelay: block[AT.scanDelay] ?? 0,
    lightMaxBrightness: info.lightMaxBrightness,
    lightMaxSpeed: info.lightMaxSpeed,
    knobMaxBrightness: info.knobMaxBrightness,
    knobMaxSpeed: info.knobMaxSpeed,
    showKnobLight: info.showKnobLight,
  };
}

/** Writes the settings in the record. Returns false if the block is too short for one of them. */
export function writeSettings(block: Uint8Array, settings: KeyboardSettings): boolean {
  for (const name of ["autoSleepTime", "deepSleepTime"] as const) {
    const seconds = settings[name];
    if (!isNumber(seconds)) continue;
    if (AT[name] + SLEEP_TIME_BYTES > block.length) return false;
    const most = 256 ** SLEEP_TIME_BYTES - 1;
    block.set(littleEndian(clampWhole(seconds, 0, most), SLEEP_TIME_BYTES), AT[name]);
  }
  for (const name of ["nKeyRollover", "macMode", "winLock"] as const) {
    if (typeof settings[name] === "boolean") block[AT[name]] = settings[name] ? 1 : 0;
  }
  if (isNumber(settings.scanDelay)) block[AT.scanDelay] = clampByte(settings.scanDelay);
  return true;
}

/** Returns true for real numbers. A profile may contain null, which would become 0 and turn sleep off. */
function isNumber(value: unknown): value is number {
  return typeof value === "number" && Number.isFinite(value);
}
