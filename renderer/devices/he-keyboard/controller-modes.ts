import type { LayoutKey } from "../../registry/key-records";
import { GAMEPAD_TARGET_SETS, type GamepadTarget } from "./controller-targets";
import { hexadecimal } from "./numbers";
import type { FirmwareMapping } from "./sdk-types";

export type GamepadMode = "disabled" | "xbox" | "classical";

/** A key's action in any form: with texts from the library or a layout, or with numbers from a keyboard. */
export type KeyAction = { readonly [Field in keyof FirmwareMapping]?: number | string } | null | undefined;

export type ControllerMode = GamepadTarget["gamepadMode"];

/** Modes in the order in which they are offered. */
export const GAMEPAD_MODES: readonly (readonly [mode: GamepadMode, label: string])[] = [
  ["disabled", "Off"],
  ["xbox", "Xbox"],
  ["classical", "Classic"],
];

/** The firmware's numbers for the modes. */
export const GAMEPAD_MODE_VALUES: Readonly<Record<GamepadMode, number>> = {
  disabled: 0,
  xbox: 1,
  classical: 2,
};

/** Codes of keys and of their standard controls. */
const GAMEPAD_PRESET_CODES: Readonly<Record<ControllerMode, readonly (readonly [string, string])[]>> = {
  xbox: [
    ["KeyW", "leftJoystickUp"],
    ["KeyS", "leftJoystickDown"],
    ["KeyA", "leftJoystickLeft"],
    ["KeyD", "leftJoystickRight"],
    ["KeyI", "rightJoystickUp"],
    ["KeyK", "rightJoystickDown"],
    ["KeyJ", "rightJoystickLeft"],
    ["KeyL", "rightJoystickRight"],
    ["KeyZ", "leftTrigger"],
    ["KeyC", "rightTrigger"],
    ["Space", "buttonA"],
    ["KeyE", "buttonB"],
    ["KeyQ", "buttonX"],
    ["KeyR", "buttonY"],
    ["Enter", "start"],
    ["Backspace", "select"],
    ["Tab", "menuButton"],
    ["KeyT", "arrowUp"],
    ["KeyG", "arrowDown"],
    ["KeyF", "arrowLeft"],
    ["KeyH", "arrowRight"],
    ["ShiftLeft", "leftJoystickPress"],
    ["ShiftRight", "rightJoystickPress"],
    ["KeyX", "leftBumper"],
    ["KeyV", "rightBumper"],
  ],
  classical: [
    ["KeyA", "xAxisLeft"],
    ["KeyD", "xAxisRight"],
    ["KeyW", "yAxisUp"],
    ["KeyS", "yAxisDown"],
    ["KeyQ", "zAxisForward"],
    ["KeyE", "zAxisBackward"],
    ["KeyJ", "zRotationForward"],
    ["KeyL", "zRotationBackward"],
    ["KeyU", "xRotationLeft"],
    ["KeyO", "xRotationRight"],
    ["KeyI", "yRotationUp"],
    ["KeyK", "yRotationDown"],
    ["KeyZ", "throttle"],
    ["KeyX", "elevator"],
    ["KeyC", "accelerator"],
    ["KeyV", "rudder"],
    ["Space", "triggerButton"],
    ["Digit1", "button1"],
    ["Digit2", "button2"],
    ["Digit3", "button3"],
    ["Digit4", "button4"],
    ["Digit5", "button5"],
    ["Digit6", "button6"],
    ["Digit7", "button7"],
    ["Digit8", "button8"],
    ["Digit9", "button9"],
    ["Digit0", "button10"],
    ["Minus", "button11"],
    ["Equal", "button12"],
    ["KeyT", "arrowUp"],
    ["KeyG", "arrowDown"],
    ["KeyF", "arrowLeft"],
    ["KeyH", "arrowRight"],
  ],
};

export interface GamepadPreset {
  readonly mode: GamepadMode;
  readonly mappings: readonly { readonly layoutKey: LayoutKey; readonly target: GamepadTarget }[];
  /** Codes of keys that the layout doesn't have. */
  readonly missingCodes: readonly string[];
}

/** Returns the mode, or the keyboard's own for anything else. */
export function normalizeGamepadMode(mode: unknown): GamepadMode {
  return GAMEPAD_MODES.find(([known]) => known === mode)?.[0] ?? "disabled";
}

export function gamepadTargetByCode(mode: ControllerMode, code: string): GamepadTarget | undefined {
  return GAMEPAD_TARGET_SETS[mode].find((target) => target.code === code);
}

/** Returns the mode's standard controls for the given keys. */
export function buildGamepadPreset(layoutKeys: readonly LayoutKey[], mode: unknown): GamepadPreset {
  const known = normalizeGamepadMode(mode);
  if (known === "disabled") return { mode: known, mappings: [], missingCodes: [] };
  const keys = new Map(layoutKeys.map((key) => [key.code, key]));
  const mappings: { layoutKey: LayoutKey; target: GamepadTarget }[] = [];
  const missingCodes: string[] = [];
  for (const [keyCode, targetCode] of GAMEPAD_PRESET_CODES[known]) {
    const layoutKey = keys.get(keyCode);
    const target = gamepadTargetByCode(known, targetCode);
    if (layoutKey && target) mappings.push({ layoutKey, target: { ...target } });
    else missingCodes.push(keyCode);
  }
  return { mode: known, mappings, missingCodes };
}

const MODE_BY_CODE: ReadonlyMap<number, ControllerMode> = new Map([
  [25, "xbox"],
  [24, "classical"],
]);

/** Returns the controller mode that the action belongs to, or "" for keyboard actions. */
export function gamepadModeForMapping(key: KeyAction): ControllerMode | "" {
  return MODE_BY_CODE.get(decimal(key?.code1)) ?? "";
}

/** Returns the control that the action plays. Newer firmware may have controls that aren't in the tables. */
export function gamepadTargetForMapping(key: KeyAction): GamepadTarget | null {
  const mode = gamepadModeForMapping(key);
  if (!mode) return null;
  const control = usage(key?.hidCode);
  return GAMEPAD_TARGET_SETS[mode].find(({ hidCode }) => hidCode === control) ?? null;
}

/** Returns true if both actions do the same on a keyboard, whatever their names. */
export function sameFirmwareMapping(left: KeyAction, right: KeyAction): boolean {
  const other = tuple(right);
  return tuple(left).every((part, place) => part === other[place]);
}

/** Returns true for all zeros, with which the firmware marks a key that has its factory action. */
export function isEmptyFirmwareMapping(mapping: KeyAction): boolean {
  return tuple(mapping).every((part) => part === 0);
}

function tuple(key: KeyAction): number[] {
  return [decimal(key?.code1), usage(key?.hidCode), usage(key?.code3), decimal(key?.code4)];
}

function decimal(value: number | string | undefined): number {
  return Number(value || 0);
}

/** Returns NaN for text that can't be read, which is equal to nothing. */
function usage(value: number | string | undefined): number {
  return hexadecimal(value || 0);
}
