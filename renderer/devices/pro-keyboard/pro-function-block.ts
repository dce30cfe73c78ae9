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
  layer: 43,
} as const;
const LAYER_COUNT = 4;

/** Position and length of each setting, and whether it is a switch. */
const SETTINGS: Readonly<Record<keyof KeyboardSettings, readonly [at: number, size: number, "switch"?]>> = {
  nKeyRollover: [38, 1, "switch"],
  macMode: [39, 1, "switch"],
  winLock: [40, 1, "switch"],
  scanDelay: [42, 1],
  autoSleepTime: [46, 3],
  deepSleepTime: [49, 3],
};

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
    ...readSettings(block),
    lightMaxBrightness: info.lightMaxBrightness,
    lightMaxSpeed: info.lightMaxSpeed,
    knobMaxBrightness: info.knobMaxBrightness,
    knobMaxSpeed: info.knobMaxSpeed,
    showKnobLight: info.showKnobLight,
  };
}

function readSettings(block: Uint8Array): KeyboardSettings {
  const values = Object.entries(SETTINGS).map(([name, [at, size, isSwitch]]) => {
    const value = readLittleEndian(block, at, size);
    return [name, isSwitch ? value === 1 : value];
  });
  return Object.fromEntries(values);
}

/** Writes the settings in the record. Returns false if the block is too short for one of them. */
export function writeSettings(block: Uint8Array, settings: KeyboardSettings): boolean {
  for (const [name, [at, size, isSwitch]] of Object.entries(SETTINGS)) {
    const value: unknown = settings[name as keyof KeyboardSettings];
    // A profile may contain null, which would become 0 and turn sleep off.
    if (typeof value !== (isSwitch ? "boolean" : "number") || !Number.isFinite(Number(value))) continue;
    if (at + size > block.length) return false;
    block.set(littleEndian(clampWhole(value, 0, 256 ** size - 1), size), at);
  }
  return true;
}
