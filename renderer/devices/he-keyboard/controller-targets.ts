/** The controls of both controller modes that can be assigned to keys. */

export interface GamepadTarget {
  /** Position in the table, which is also the firmware's number for it. */
  readonly index: number;
  /**
   * Full name, unique within its mode. The tests find controls by it.
   */
  readonly name: string;
  /** Unique only within its mode. */
  readonly code: string;
  /**
   * Tells the modes apart: 25 for Xbox and 24 for classic. MODE_BY_CODE in controller-modes.ts
   * maps the same two numbers back to modes, so both places must change together.
   */
  readonly code1: number;
  /**
   * Equal to index. With code1 it identifies the control, so gamepadTargetForMapping needs no
   * other field.
   */
  readonly hidCode: number;
  /**
   * Zero for controls, but sameFirmwareMapping still compares it and code4, so an action with
   * another value here counts as different.
   */
  readonly code3: 0;
  readonly code4: 0;
  /**
   * Short form of the name, such as "LT" for "Left trigger".
   */
  readonly shortLabel: string;
  /**
   * Group that the control belongs to, such as "Face" or "Hat".
   */
  readonly meta: string;
  readonly gamepadMode: "xbox" | "classical";
}

/**
 * The values are taken by position, and all four are strings, so the compiler won't notice if two
 * of them are swapped.
 */
type Row = readonly [name: string, code: string, shortLabel: string, meta: string];

/**
 * A row's place becomes its hidCode: "Left stick up" is 0 and "Right bumper" is 24. Moving or
 * inserting a row changes the numbers of those after it, and keys that are already assigned would
 * then be read as other controls.
 */
const XBOX_ROWS: readonly Row[] = [
  ["Left stick up", "leftJoystickUp", "L Up", "Left stick"],
  ["Left stick down", "leftJoystickDown", "L Down", "Left stick"],
  ["Left stick left", "leftJoystickLeft", "L Left", "Left stick"],
  ["Left stick right", "leftJoystickRight", "L Right", "Left stick"],
  ["Right stick up", "rightJoystickUp", "R Up", "Right stick"],
  ["Right stick down", "rightJoystickDown", "R Down", "Right stick"],
  ["Right stick left", "rightJoystickLeft", "R Left", "Right stick"],
  ["Right stick right", "rightJoystickRight", "R Right", "Right stick"],
  ["Left trigger", "leftTrigger", "LT", "Trigger"],
  ["Right trigger", "rightTrigger", "RT", "Trigger"],
  ["Button A", "buttonA", "A", "Face"],
  ["Button B", "buttonB", "B", "Face"],
  ["Button X", "buttonX", "X", "Face"],
  ["Button Y", "buttonY", "Y", "Face"],
  ["Start", "start", "Start", "Menu"],
  ["Select", "select", "Select", "Menu"],
  ["Menu", "menuButton", "Menu", "Menu"],
  ["D-pad up", "arrowUp", "D Up", "D-pad"],
  ["D-pad down", "arrowDown", "D Down", "D-pad"],
  ["D-pad left", "arrowLeft", "D Left", "D-pad"],
  ["D-pad right", "arrowRight", "D Right", "D-pad"],
  ["Left stick press", "leftJoystickPress", "L3", "Stick press"],
  ["Right stick press", "rightJoystickPress", "R3", "Stick press"],
  ["Left bumper", "leftBumper", "LB", "Bumper"],
  ["Right bumper", "rightBumper", "RB", "Bumper"],
];

/**
 * These 33 rows are numbered from 0 again, so "POV up" is 29 here. Its code arrowUp is also in the
 * Xbox table, at 17, so a lookup by code needs the mode too. The signs in the labels follow the
 * axis and not the direction in the name: up is "Y-" and down is "Y+".
 */
const CLASSIC_ROWS: readonly Row[] = [
  ["X axis left", "xAxisLeft", "X-", "Axis"],
  ["X axis right", "xAxisRight", "X+", "Axis"],
  ["Y axis up", "yAxisUp", "Y-", "Axis"],
  ["Y axis down", "yAxisDown", "Y+", "Axis"],
  ["Z axis forward", "zAxisForward", "Z+", "Axis"],
  ["Z axis backward", "zAxisBackward", "Z-", "Axis"],
  ["Z rotation forward", "zRotationForward", "RZ+", "Rotation"],
  ["Z rotation backward", "zRotationBackward", "RZ-", "Rotation"],
  ["X rotation left", "xRotationLeft", "RX-", "Rotation"],
  ["X rotation right", "xRotationRight", "RX+", "Rotation"],
  ["Y rotation up", "yRotationUp", "RY-", "Rotation"],
  ["Y rotation down", "yRotationDown", "RY+", "Rotation"],
  ["Throttle", "throttle", "Thr", "Axis"],
  ["Elevator", "elevator", "Elev", "Axis"],
  ["Accelerator", "accelerator", "Accel", "Axis"],
  ["Rudder", "rudder", "Rud", "Axis"],
  ["Trigger button", "triggerButton", "Trig", "Button"],
  ["Button 1", "button1", "B1", "Button"],
  ["Button 2", "button2", "B2", "Button"],
  ["Button 3", "button3", "B3", "Button"],
  ["Button 4", "button4", "B4", "Button"],
  ["Button 5", "button5", "B5", "Button"],
  ["Button 6", "button6", "B6", "Button"],
  ["Button 7", "button7", "B7", "Button"],
  ["Button 8", "button8", "B8", "Button"],
  ["Button 9", "button9", "B9", "Button"],
  ["Button 10", "button10", "B10", "Button"],
  ["Button 11", "button11", "B11", "Button"],
  ["Button 12", "button12", "B12", "Button"],
  ["POV up", "arrowUp", "POV Up", "Hat"],
  ["POV down", "arrowDown", "POV Down", "Hat"],
  ["POV left", "arrowLeft", "POV Left", "Hat"],
  ["POV right", "arrowRight", "POV Right", "Hat"],
];

/**
 * Must stay below both tables of rows, because they are read as soon as the module loads. The
 * function targets is hoisted and may follow.
 */
export const GAMEPAD_TARGET_SETS = Object.freeze({
  xbox: targets("xbox", 25, XBOX_ROWS),
  classical: targets("classical", 24, CLASSIC_ROWS),
});

function targets(
  gamepadMode: GamepadTarget["gamepadMode"],
  code1: number,
  rows: readonly Row[],
): readonly GamepadTarget[] {
  // Freezing is shallow, so the list and each record are frozen separately. Code that needs a
  // changeable record has to copy it, as buildGamepadPreset does.
  return Object.freeze(
    rows.map(([name, code, shortLabel, meta], index) =>
      Object.freeze({
        index,
        name,
        code,
        code1,
        hidCode: index,
        code3: 0 as const,
        code4: 0 as const,
        shortLabel,
        meta,
        gamepadMode,
      }),
    ),
  );
}

/** Returns the controls of both modes in the form that the keyboard's SDK uses. */
export function gamepadSdkKeyRecords(): Pick<
  GamepadTarget,
  "name" | "code" | "code1" | "hidCode" | "code3" | "code4"
>[] {
  // Gives 25 Xbox records and then 33 classic ones. The four arrow codes occur twice, and only
  // code1 and hidCode tell those records apart.
  return [...GAMEPAD_TARGET_SETS.xbox, ...GAMEPAD_TARGET_SETS.classical].map(
    ({ name, code, code1, hidCode, code3, code4 }) => ({ name, code, code1, hidCode, code3, code4 }),
  );
}
