import { GAMEPAD_TARGET_SETS, type GamepadTarget } from "./devices/he-keyboard/controller-targets";
import type { FirmwareMapping } from "./devices/he-keyboard/sdk-types";
import { hexadecimal } from "./he-workspace/keys/numbers";

/** A key's action in any form: from the library or a layout with texts, from a keyboard with numbers. */
export type KeyAction = { readonly [Field in keyof FirmwareMapping]?: number | string } | null | undefined;

type ControllerMode = GamepadTarget["gamepadMode"];

const MODE_BY_CODE: ReadonlyMap<number, ControllerMode> = new Map([
  [25, "xbox"],
  [24, "classical"],
]);

/** The controller mode that the action belongs to, "" for keyboard actions. */
export function gamepadModeForMapping(key: KeyAction): ControllerMode | "" {
  return MODE_BY_CODE.get(decimal(key?.code1)) ?? "";
}

/** The controller's control that the action plays. Newer firmware may know controls that have no target here. */
export function gamepadTargetForMapping(key: KeyAction): GamepadTarget | null {
  const mode = gamepadModeForMapping(key);
  if (!mode) return null;
  const control = usage(key?.hidCode);
  return GAMEPAD_TARGET_SETS[mode].find(({ hidCode }) => hidCode === control) ?? null;
}

/** Whether a keyboard does the same for both, whatever they are called. */
export function sameFirmwareMapping(left: KeyAction, right: KeyAction): boolean {
  const other = tuple(right);
  return tuple(left).every((part, place) => part === other[place]);
}

/** The zeros with which the firmware marks a key that keeps its factory action. */
export function isEmptyFirmwareMapping(mapping: KeyAction): boolean {
  return tuple(mapping).every((part) => part === 0);
}

function tuple(key: KeyAction): number[] {
  return [decimal(key?.code1), usage(key?.hidCode), usage(key?.code3), decimal(key?.code4)];
}

function decimal(value: number | string | undefined): number {
  return Number(value || 0);
}

/** Text that can't be read is no number, which equals nothing. */
function usage(value: number | string | undefined): number {
  return hexadecimal(value || 0);
}
