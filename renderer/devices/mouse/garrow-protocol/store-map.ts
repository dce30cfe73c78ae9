import type { MouseCapability } from "../../../registry/mice";
import { readLittleEndian } from "../../hid/bytes";
import { tormakBlockHasValidChecksum } from "./packet";

/** Addresses in the mouse's store. A single value takes two bytes, and a block ends with its check byte. */
export const TORMAK_EEPROM = Object.freeze({
  reportRate: 0x0000,
  dpiStageCount: 0x0002,
  currentDpiStage: 0x0004,
  /** Advanced click mode: bit 0 is the left button, bit 1 the right one. */
  keyOperation: 0x0008,
  lod: 0x000a,
  /** Eight blocks of 4 bytes, like the colors. */
  dpiValue: 0x000c,
  dpiColor: 0x002c,
  dpiLightMode: 0x004c,
  dpiLightBrightness: 0x004e,
  dpiLightSpeed: 0x0050,
  dpiLightState: 0x0052,
  /** Sixteen blocks of 4 bytes: action, param with its low byte first, check byte. */
  keyFunction: 0x0060,
  /** Mode, color, speed, brightness, check byte. */
  decorationLight: 0x00a0,
  decorationLightState: 0x00a7,
  debouncePress: 0x00a9,
  motionSync: 0x00ab,
  /** In units of 10 seconds. */
  sleepTime: 0x00ad,
  angleSnapping: 0x00af,
  rippleControl: 0x00b1,
  movingLightOff: 0x00b3,
  performanceState: 0x00b5,
  performanceTime: 0x00b7,
  sensorMode: 0x00b9,
  /** In degrees, positive or negative. */
  angleTune: 0x00bd,
  angleTuneState: 0x00bf,
  sensorFps20k: 0x00e1,
  wheelDebounce: 0x00e3,
  debounceRelease: 0x00e5,
  flywheelState: 0x00e9,
  flywheelParameters: 0x00eb,
  leftTrigger: 0x00ef,
  leftFastTrigger: 0x00f1,
  leftTactile: 0x00f3,
  rightTrigger: 0x00f5,
  rightFastTrigger: 0x00f7,
  rightTactile: 0x00f9,
  /** One block of 32 bytes for each button slot. */
  shortcut: 0x0100,
  /** One block of 384 bytes for each button slot. */
  macro: 0x0300,
  /** Eight blocks of 6 bytes, for sensors with long codes. */
  sensor3955Dpi: 0x1b00,
  virtualCenter: 0x1b48,
  virtualCenterLocation: 0x1b4a,
});

/** Size of the part of the store that every read of the settings fetches. */
export const BASE_FLASH_BYTES = 0x100;
export const SHORTCUT_SLOT_BYTES = 32;
export const MACRO_SLOT_BYTES = 384;

/** Start and length of a range, and the capability that a mouse needs before Studio writes there. */
const GUARDED: readonly (readonly [number, number, MouseCapability])[] = [
  [TORMAK_EEPROM.keyOperation, 2, "buttonOperations"],
  [TORMAK_EEPROM.dpiColor, 32, "dpiColors"],
  [TORMAK_EEPROM.dpiLightMode, 8, "dpiLighting"],
  [TORMAK_EEPROM.decorationLight, 9, "decorationLighting"],
  [TORMAK_EEPROM.movingLightOff, 2, "decorationLighting"],
  [TORMAK_EEPROM.angleTune, 4, "angleTune"],
  [TORMAK_EEPROM.sensorFps20k, 2, "sensorFps20k"],
  [TORMAK_EEPROM.wheelDebounce, 2, "wheelDebounce"],
  [TORMAK_EEPROM.flywheelState, 6, "flywheel"],
  [TORMAK_EEPROM.leftTrigger, 12, "buttonTriggers"],
  [TORMAK_EEPROM.virtualCenter, 4, "virtualCenter"],
  [TORMAK_EEPROM.performanceState, 4, "performance"],
  [TORMAK_EEPROM.sensorMode, 2, "sensorMode"],
  [TORMAK_EEPROM.sleepTime, 2, "softwareSleep"],
];

/** Returns the capabilities that a mouse needs for a write to this range. */
export function neededCapabilities(address: number, length: number): MouseCapability[] {
  return GUARDED.filter(([start, size]) => address < start + size && start < address + length).map(
    ([, , capability]) => capability,
  );
}

/** Returns false if the firmware lacks a setting. It then has no valid pair there, but two zeros or two times 0xFF. */
export function tormakValueIsSupported(flash: ArrayLike<number>, address: number): boolean {
  return tormakBlockHasValidChecksum([flash[address] ?? 0, flash[address + 1] ?? 0]);
}

export interface StoredAction {
  type: number;
  param: number;
}

/** Returns the action of a button slot from the base flash. */
export function storedAction(flash: Uint8Array, slot: number): StoredAction & { block: Uint8Array } {
  const address = TORMAK_EEPROM.keyFunction + 4 * slot;
  const block = flash.subarray(address, address + 4);
  return { block, type: block[0] ?? 0, param: readLittleEndian(block, 1) };
}
