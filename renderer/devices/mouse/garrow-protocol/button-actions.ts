import type { ButtonAction, ButtonPreset } from "../mouse-settings";

export const TORMAK_MOUSE_KEY_FUNCTIONS = Object.freeze({
  disabled: 0x00,
  /** The param has one bit for each mouse button, left first. */
  mouse: 0x01,
  dpiSwitch: 0x02,
  horizontalScroll: 0x03,
  fire: 0x04,
  /** The keys are in the button's shortcut block, and a macro's events in its macro block. */
  shortcut: 0x05,
  macro: 0x06,
  pollingSwitch: 0x07,
  lightingSwitch: 0x08,
  profileSwitch: 0x09,
  /** The param is the sensor's code for the DPI. */
  dpiLock: 0x0a,
  verticalScroll: 0x0b,
});

const { mouse, dpiSwitch, pollingSwitch, profileSwitch, lightingSwitch, shortcut, macro, disabled } =
  TORMAK_MOUSE_KEY_FUNCTIONS;

export const TORMAK_BUTTON_ASSIGNMENTS: readonly ButtonPreset[] = Object.freeze([
  { id: "left", label: "Left click", type: mouse, param: 0x0001 },
  { id: "right", label: "Right click", type: mouse, param: 0x0002 },
  { id: "middle", label: "Middle click", type: mouse, param: 0x0004 },
  { id: "back", label: "Back", type: mouse, param: 0x0008 },
  { id: "forward", label: "Forward", type: mouse, param: 0x0010 },
  { id: "dpi", label: "DPI switch", type: dpiSwitch, param: 0x0001 },
  { id: "polling", label: "Polling switch", type: pollingSwitch, param: 0x0001 },
  { id: "profile", label: "Profile switch", type: profileSwitch, param: 0x0001 },
  { id: "lighting", label: "Lighting switch", type: lightingSwitch, param: 0x0001 },
  { id: "shortcut", label: "Shortcut (edit below)", type: shortcut, param: 0x0000, advanced: true },
  { id: "macro", label: "Macro (edit below)", type: macro, param: 0x0001, advanced: true },
  { id: "disabled", label: "Disabled", type: disabled, param: 0x0000 },
]);

/**
 * Corrects params from older saved profiles, whose bytes can be swapped: Left click as 0x0100. Only the DPI lock has
 * params that large, so it stays as it is.
 */
export function migrateTormakAssignment<Action extends ButtonAction>(assignment: Action): Action {
  const { type = 0, param = 0 } = assignment;
  const swapped = type !== TORMAK_MOUSE_KEY_FUNCTIONS.dpiLock && param >= 0x100 && (param & 0xff) === 0;
  return swapped ? { ...assignment, param: param >> 8 } : assignment;
}
