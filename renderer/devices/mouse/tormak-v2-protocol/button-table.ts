import { bytesFrom, clampByte, clampWhole, littleEndian, readLittleEndian } from "../../hid/bytes";
import { TormakV2ProtocolError } from "../errors";
import type { ButtonAction, ButtonAssignment, ButtonPreset } from "../mouse-settings";
import type { MouseSpec } from "../mouse-spec";
import { TORMAK_V2_SPEC } from "../tormak-v2";
import { TORMAK_V2_LENGTHS } from "./frames";

/** Action types, the first of an entry's four bytes. The others are its parameter. */
export const TORMAK_V2_BUTTON_TYPES = Object.freeze({
  /** One bit for each mouse button, left first. */
  mouse: 0x11,
  wheel: 0x12,
  /** Modifier, then key. */
  keyboard: 0x21,
  consumer: 0x22,
  fire: 0x31,
  dpi: 0x41,
  dpiLock: 0x42,
  control: 0x50,
  macro: 0x70,
});

export const ENTRY_BYTES = 4;

export const TORMAK_V2_BUTTON_ASSIGNMENTS: readonly ButtonPreset[] = Object.freeze(
  (
    [
      ["left", "Left click", [0x11, 0x01, 0, 0]],
      ["right", "Right click", [0x11, 0x02, 0, 0]],
      ["middle", "Middle click", [0x11, 0x04, 0, 0]],
      ["back", "Back", [0x11, 0x08, 0, 0]],
      ["forward", "Forward", [0x11, 0x10, 0, 0]],
      ["wheel-up", "Wheel up", [0x12, 0x01, 0, 0]],
      ["wheel-down", "Wheel down", [0x12, 0xff, 0, 0]],
      ["dpi", "DPI cycle", [0x41, 0x00, 0, 0]],
      ["dpi-up", "DPI up", [0x41, 0x01, 0, 0]],
      ["dpi-down", "DPI down", [0x41, 0x02, 0, 0]],
      ["polling", "Polling-rate switch", [0x50, 0x04, 0, 0]],
      ["profile", "Profile switch", [0x50, 0x06, 0, 0]],
      ["lighting", "Lighting-effect switch", [0x50, 0x07, 0, 0]],
      ["lod", "Lift-off-distance switch", [0x50, 0x0a, 0, 0]],
      ["lights-off", "Turn lighting off", [0x50, 0x02, 0, 0]],
      ["shortcut", "Keyboard shortcut (edit below)", [0x21, 0, 0, 0], true],
      ["macro", "Macro (edit below)", [0x70, 0x01, 0x02, 0x01], true],
      ["advanced", "Advanced action (edit below)", [0, 0, 0, 0], true],
      ["disabled", "Disabled", [0x50, 0x01, 0, 0]],
    ] as const
  ).map(([id, label, bytes, advanced = false]) =>
    Object.freeze({ id, label, type: bytes[0], param: readLittleEndian(bytes, 1, 3), bytes, advanced }),
  ),
);

export function parseTormakV2ButtonTable(
  bytes: Uint8Array,
  spec: MouseSpec = TORMAK_V2_SPEC,
): (ButtonAssignment & { bytes: number[] })[] {
  if (bytes.length < TORMAK_V2_LENGTHS.buttons) {
    throw new TormakV2ProtocolError(
      `TORMAK V2 button table must contain ${TORMAK_V2_LENGTHS.buttons} bytes.`,
    );
  }
  return Array.from({ length: TORMAK_V2_LENGTHS.buttons / ENTRY_BYTES }, (_, index) => {
    const entry = Array.from(bytes.subarray(ENTRY_BYTES * index, ENTRY_BYTES * (index + 1)));
    return {
      index,
      type: entry[0] ?? 0,
      param: readLittleEndian(entry, 1, 3),
      bytes: entry,
      supported: spec.buttons.some((button) => button.index === index),
    };
  });
}

/** Returns the usual macro slot of a button entry. There are more entries than slots, so the last entries share one. */
export function macroSlot(index: number, { macroSlots = 12 }: MouseSpec): number {
  return clampWhole(index + 1, 1, macroSlots);
}

/**
 * Returns a copy of the table in which each button plays its usual macro slot, even if it has the spare one on this
 * onboard profile. So a profile's actions are the same on both.
 */
export function withUsualMacroSlots(table: Uint8Array, spec: MouseSpec): Uint8Array {
  const usual = table.slice();
  for (const { index } of spec.buttons) {
    if (heldMacroSlot(table, index) === spareMacroSlot(index, spec)) {
      usual[ENTRY_BYTES * index + 1] = macroSlot(index, spec);
    }
  }
  return usual;
}

/**
 * Returns the macro slot that a button can use on the onboard profile with the table `own`. Both profiles share the
 * slots, so a button uses its spare one if the other profile's button has the usual one.
 */
export function freeMacroSlot(index: number, own: Uint8Array, other: Uint8Array, spec: MouseSpec): number {
  const [usual, spare] = [macroSlot(index, spec), spareMacroSlot(index, spec)];
  const taken = heldMacroSlot(other, index);
  return taken === usual || (taken !== spare && heldMacroSlot(own, index) === spare) ? spare : usual;
}

/** Returns the slot of the macro that a button plays, or null if it has another action. */
export function heldMacroSlot(table: Uint8Array, index: number): number | null {
  const [type, slot = 0] = table.subarray(ENTRY_BYTES * index);
  return type === TORMAK_V2_BUTTON_TYPES.macro ? slot : null;
}

/** Returns a second slot for a button. No other button has it, because Left click never plays a macro. */
function spareMacroSlot(index: number, spec: MouseSpec): number {
  const { macroSlots = 12 } = spec;
  return ((macroSlot(index, spec) + macroSlots / 2 - 1) % macroSlots) + 1;
}

/** Returns the four bytes of an entry for this action. */
export function entryBytes(index: number, { type, param, bytes }: ButtonAction, spec: MouseSpec): number[] {
  if (bytes && bytes.length >= ENTRY_BYTES) return Array.from(bytesFrom(bytes.slice(0, ENTRY_BYTES)));
  const action = clampByte(type);
  const parameter = clampWhole(param, 0, 0xffffff);
  if (action === TORMAK_V2_BUTTON_TYPES.macro) return [action, macroSlot(index, spec), 0x02, 0x01];
  const [low = 0, middle = 0, high = 0] = littleEndian(parameter, 3);
  // A key's modifier comes before it, so the parameter's bytes are in the opposite order.
  return action === TORMAK_V2_BUTTON_TYPES.keyboard ? [action, middle, low, 0] : [action, low, middle, high];
}
