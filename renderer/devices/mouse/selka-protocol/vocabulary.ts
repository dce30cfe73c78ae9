/*
 * Gives readable names to the codes in button records and macros, and turns keys of the computer's
 * keyboard into HID usages. Compact tables are expanded once, when the module loads: runs of
 * consecutive usages become single code and label pairs, and grouped presets become frozen button
 * assignments. To describe a record, the code looks for an exact preset first, then composes a
 * shortcut or macro name, and finally falls back to the action in hexadecimal.
 */
import { readBigEndian } from "../../hid/bytes";
import type { ButtonPreset, NamedShortcut } from "../mouse-settings";

/** Actions, the first byte of a button's record. */
export const SELKA_ACTIONS = Object.freeze({
  disabled: 0x01,
  left: 0x02,
  right: 0x03,
  middle: 0x04,
  back: 0x05,
  forward: 0x06,
  doubleClick: 0x07,
  fire: 0x08,
  scrollUp: 0x09,
  scrollDown: 0x0a,
  dpiCycle: 0x0d,
  dpiUp: 0x0e,
  dpiDown: 0x0f,
  /** Modifier bits, then a HID keyboard usage. */
  keyboard: 0x11,
  /** Zero, then the macro's id. */
  macro: 0x12,
  mediaPlayer: 0x15,
  previousTrack: 0x16,
  nextTrack: 0x17,
  playPause: 0x18,
  stop: 0x19,
  mute: 0x1a,
  volumeUp: 0x1b,
  volumeDown: 0x1c,
  calculator: 0x1d,
  email: 0x1e,
  browserForward: 0x20,
  browserBack: 0x21,
  browserStop: 0x22,
  myComputer: 0x23,
  browserRefresh: 0x24,
  browserHome: 0x25,
  browserSearch: 0x26,
  pollingCycle: 0x40,
});

/**
 * Each modifier is one bit, so they combine by addition: 0x0A is Shift and Win, as in the
 * screenshot preset.
 */
export const SELKA_MODIFIERS = Object.freeze({ ctrl: 0x01, shift: 0x02, alt: 0x04, win: 0x08 });
/**
 * The order here is the order in which held modifiers appear in a label.
 */
const MODIFIER_LABELS: readonly (readonly [number, string])[] = [
  [SELKA_MODIFIERS.ctrl, "Ctrl"],
  [SELKA_MODIFIERS.shift, "Shift"],
  [SELKA_MODIFIERS.alt, "Alt"],
  [SELKA_MODIFIERS.win, "Win"],
];

/**
 * A code with its label, shared by the key, mouse button and lift-off lists.
 */
export type CodeLabel = readonly [code: number, label: string];

/** Labels of consecutive usages, by the first usage. */
const KEY_RUNS: readonly (readonly [number, readonly string[]])[] = [
  [0x04, [..."ABCDEFGHIJKLMNOPQRSTUVWXYZ1234567890"]],
  [0x28, ["Enter", "Esc", "Backspace", "Tab", "Space", "-", "=", "[", "]", "\\"]],
  [0x33, [";", "'", "`", ",", ".", "/", "Caps Lock"]],
  [0x3a, numbered("F", 1, 12)],
  [0x46, ["Print Screen", "Scroll Lock", "Pause", "Insert", "Home", "Page Up", "Delete", "End", "Page Down"]],
  [0x4f, ["Right arrow", "Left arrow", "Down arrow", "Up arrow", "Num Lock"]],
  [0x54, ["Numpad /", "Numpad *", "Numpad -", "Numpad +", "Numpad Enter"]],
  [0x59, [...numbered("Numpad ", 1, 9), "Numpad 0", "Numpad ."]],
  [0x65, ["Menu"]],
  [0x68, numbered("F", 13, 24)],
  [0xe0, ["Left Ctrl", "Left Shift", "Left Alt", "Left Win"]],
  [0xe4, ["Right Ctrl", "Right Shift", "Right Alt", "Right Win"]],
];

/** HID keyboard usages. */
export const SELKA_KEYS: readonly CodeLabel[] = Object.freeze(
  KEY_RUNS.flatMap(([first, labels]) => labels.map((label, index): CodeLabel => [first + index, label])),
);

/** Mouse buttons that a macro can press. */
export const SELKA_MOUSE_CODES: readonly CodeLabel[] = Object.freeze([
  [0xf1, "Left click"],
  [0xf2, "Right click"],
  [0xf3, "Middle click"],
  [0xf4, "Back"],
  [0xf5, "Forward"],
]);

/**
 * Freezing is shallow: the list can't change, but its entries are ordinary objects.
 */
export const SELKA_MACRO_MODES = Object.freeze([
  { id: "repeat", code: 0x00, label: "Play a set number of times" },
  { id: "toggle", code: 0x01, label: "Repeat until any key is pressed" },
  { id: "hold", code: 0x02, label: "Repeat while the button is held" },
]);

/** Lift-off distances. They are read but not offered, because the mouse never stores a change. */
export const SELKA_LOD_LEVELS: readonly CodeLabel[] = Object.freeze([
  [0, "Low"],
  [1, "Medium"],
  [2, "High"],
]);

/**
 * Each entry is an id, a label, an action and the two parameter bytes, high byte first. Omitted
 * bytes become 0. For a keyboard action, the high byte holds the modifiers and the low byte the
 * usage: Copy is 0x01 and 0x06, which is Ctrl and C. The order of groups and entries carries over
 * to the exported list.
 */
const PRESETS: Readonly<Record<string, readonly (readonly [string, string, number, number?, number?])[]>> = {
  Mouse: [
    ["left", "Left click", SELKA_ACTIONS.left],
    ["right", "Right click", SELKA_ACTIONS.right],
    ["middle", "Middle click", SELKA_ACTIONS.middle],
    ["back", "Back", SELKA_ACTIONS.back],
    ["forward", "Forward", SELKA_ACTIONS.forward],
    ["double-click", "Double click", SELKA_ACTIONS.doubleClick],
    ["fire", "Rapid fire", SELKA_ACTIONS.fire],
    ["scroll-up", "Scroll up", SELKA_ACTIONS.scrollUp],
    ["scroll-down", "Scroll down", SELKA_ACTIONS.scrollDown],
  ],
  "DPI and polling": [
    ["dpi", "DPI cycle", SELKA_ACTIONS.dpiCycle],
    ["dpi-up", "DPI up", SELKA_ACTIONS.dpiUp],
    ["dpi-down", "DPI down", SELKA_ACTIONS.dpiDown],
    ["polling-cycle", "Polling rate cycle", SELKA_ACTIONS.pollingCycle],
  ],
  Media: [
    ["play-pause", "Play / pause", SELKA_ACTIONS.playPause],
    ["next-track", "Next track", SELKA_ACTIONS.nextTrack],
    ["previous-track", "Previous track", SELKA_ACTIONS.previousTrack],
    ["stop-media", "Stop", SELKA_ACTIONS.stop],
    ["volume-up", "Volume up", SELKA_ACTIONS.volumeUp],
    ["volume-down", "Volume down", SELKA_ACTIONS.volumeDown],
    ["mute", "Mute", SELKA_ACTIONS.mute],
    ["media-player", "Media player", SELKA_ACTIONS.mediaPlayer],
  ],
  Shortcuts: [
    ["copy", "Copy", SELKA_ACTIONS.keyboard, 0x01, 0x06],
    ["paste", "Paste", SELKA_ACTIONS.keyboard, 0x01, 0x19],
    ["cut", "Cut", SELKA_ACTIONS.keyboard, 0x01, 0x1b],
    ["undo", "Undo", SELKA_ACTIONS.keyboard, 0x01, 0x1d],
    ["redo", "Redo", SELKA_ACTIONS.keyboard, 0x01, 0x1c],
    ["select-all", "Select all", SELKA_ACTIONS.keyboard, 0x01, 0x04],
    ["save", "Save", SELKA_ACTIONS.keyboard, 0x01, 0x16],
    ["find", "Find", SELKA_ACTIONS.keyboard, 0x01, 0x09],
    ["switch-window", "Switch window", SELKA_ACTIONS.keyboard, 0x04, 0x2b],
    ["show-desktop", "Show desktop", SELKA_ACTIONS.keyboard, 0x08, 0x07],
    ["screenshot", "Screenshot", SELKA_ACTIONS.keyboard, 0x0a, 0x16],
    ["lock-pc", "Lock PC", SELKA_ACTIONS.keyboard, 0x08, 0x0f],
  ],
  System: [
    ["browser-back", "Browser back", SELKA_ACTIONS.browserBack],
    ["browser-forward", "Browser forward", SELKA_ACTIONS.browserForward],
    ["browser-refresh", "Browser refresh", SELKA_ACTIONS.browserRefresh],
    ["browser-home", "Browser home", SELKA_ACTIONS.browserHome],
    ["browser-search", "Browser search", SELKA_ACTIONS.browserSearch],
    ["browser-stop", "Browser stop", SELKA_ACTIONS.browserStop],
    ["email", "Email", SELKA_ACTIONS.email],
    ["calculator", "Calculator", SELKA_ACTIONS.calculator],
    ["my-computer", "This PC", SELKA_ACTIONS.myComputer],
  ],
  Custom: [
    ["shortcut", "Custom shortcut…", SELKA_ACTIONS.keyboard],
    ["macro", "Macro…", SELKA_ACTIONS.macro],
    ["disabled", "Disabled", SELKA_ACTIONS.disabled],
  ],
};
/** Actions that open an editor. */
const ADVANCED = ["shortcut", "macro"];

/**
 * Holds each parameter in two forms: as one number and within the three bytes of the record. Copy
 * has the param 0x0106 and the bytes 0x11, 0x01, 0x06. The bytes have the shape that
 * encodeSelkaButtonRecord accepts. The `advanced` key is present only on the presets that open an
 * editor, and absent rather than false on the others.
 */
export const SELKA_BUTTON_ASSIGNMENTS: readonly ButtonPreset[] = Object.freeze(
  Object.entries(PRESETS).flatMap(([group, presets]) =>
    presets.map(([id, label, type, high = 0, low = 0]) =>
      Object.freeze({
        id,
        label,
        group,
        type,
        param: readBigEndian([high, low], 0),
        bytes: Object.freeze([type, high, low]),
        ...(ADVANCED.includes(id) ? { advanced: true } : {}),
      }),
    ),
  ),
);

/** Returns a description of any record in the button table. */
export function describeSelkaAction(record: readonly number[]): string {
  // Bytes missing from a short record count as 0, so an empty record is described as "Not
  // assigned".
  const [action = 0, modifiers = 0, key = 0] = record.map((byte) => byte & 0xff);
  // All three bytes must match. Advanced presets are skipped because their zero parameters are
  // placeholders: a keyboard record without a key would otherwise be described as "Custom
  // shortcut…" instead of "No key".
  const preset = SELKA_BUTTON_ASSIGNMENTS.find(
    ({ type, bytes = [], advanced }) =>
      !advanced && type === action && bytes[1] === modifiers && bytes[2] === key,
  );
  // Presets win over composed names, so 0x11, 0x01, 0x06 reads "Copy" and not "Ctrl + C".
  if (preset) return preset.label;
  if (action === SELKA_ACTIONS.keyboard) return selkaShortcutLabel({ modifiers, key });
  // Only the last byte is used as the macro's id.
  if (action === SELKA_ACTIONS.macro) return `Macro ${key}`;
  // This also covers a known action with unexpected parameters: 0x02, 0x00, 0x01 becomes "Action
  // 0x02", because the left click preset has zeros there.
  return action === 0 ? "Not assigned" : `Action ${selkaHex(action)}`;
}

/**
 * Keys and mouse buttons can share one lookup because their codes don't overlap: keys end at 0xE7
 * and mouse buttons start at 0xF1. For example, 0x1D gives "Z".
 */
export function selkaKeyLabel(code: number): string {
  const byte = code & 0xff;
  // The empty array lets the destructuring succeed when nothing is found. The label is then
  // undefined, and the code itself is shown, as in "Key 0x64".
  const [, label] = [...SELKA_KEYS, ...SELKA_MOUSE_CODES].find(([known]) => known === byte) ?? [];
  return label ?? `Key ${selkaHex(byte)}`;
}

/**
 * Modifiers 0x0A with key 0x16 give "Shift + Win + S". Bits other than the four known modifiers
 * are ignored.
 */
export function selkaShortcutLabel({ modifiers = 0, key = 0 }: Partial<NamedShortcut>): string {
  const held = MODIFIER_LABELS.filter(([bit]) => (modifiers & bit) !== 0).map(([, label]) => label);
  // A key of 0 means that there is none, so it adds no part and modifiers can stand alone, as in
  // "Ctrl". With neither, the joined text is empty and "No key" takes its place.
  return [...held, ...(key & 0xff ? [selkaKeyLabel(key)] : [])].join(" + ") || "No key";
}

/** `KeyboardEvent.code` of consecutive usages, by the first usage. */
const KEY_CODE_RUNS: readonly (readonly [number, readonly string[]])[] = [
  [0x04, [..."ABCDEFGHIJKLMNOPQRSTUVWXYZ"].map((letter) => `Key${letter}`)],
  [0x1e, [...numbered("Digit", 1, 9), "Digit0"]],
  [0x28, ["Enter", "Escape", "Backspace", "Tab", "Space", "Minus", "Equal", "BracketLeft", "BracketRight"]],
  [0x31, ["Backslash"]],
  [0x33, ["Semicolon", "Quote", "Backquote", "Comma", "Period", "Slash", "CapsLock"]],
  [0x3a, numbered("F", 1, 12)],
  [0x46, ["PrintScreen", "ScrollLock", "Pause", "Insert", "Home", "PageUp", "Delete", "End", "PageDown"]],
  [0x4f, ["ArrowRight", "ArrowLeft", "ArrowDown", "ArrowUp", "NumLock"]],
  [0x54, ["NumpadDivide", "NumpadMultiply", "NumpadSubtract", "NumpadAdd", "NumpadEnter"]],
  [0x59, [...numbered("Numpad", 1, 9), "Numpad0", "NumpadDecimal", "IntlBackslash", "ContextMenu"]],
  [0x68, numbered("F", 13, 24)],
  [0xe0, ["ControlLeft", "ShiftLeft", "AltLeft", "MetaLeft"]],
  [0xe4, ["ControlRight", "ShiftRight", "AltRight", "MetaRight"]],
];
/**
 * Each usage follows from the position in its run: KeyC is third from 0x04 and gets 0x06.
 * Inserting a code in the middle of a run therefore shifts all that follow it. These codes name
 * physical keys, whatever the keyboard layout. IntlBackslash gets 0x64, which has no entry among
 * the key labels and is shown by its number.
 */
const USAGE_BY_KEY_CODE: ReadonlyMap<string, number> = new Map(
  KEY_CODE_RUNS.flatMap(([first, codes]) =>
    codes.map((code, index): [string, number] => [code, first + index]),
  ),
);

/** Returns the usage of a key on this computer's keyboard, or 0 if macros can't contain it. */
export function selkaUsageForKeyboardCode(code: string): number {
  // The runs start at 0x04, so 0 can't be confused with a real key.
  return USAGE_BY_KEY_CODE.get(code) ?? 0;
}

/**
 * Both ends are included: 13 to 24 gives twelve names. It has to stay a function declaration,
 * which is hoisted, because the tables above call it while the module loads.
 */
function numbered(name: string, first: number, last: number): string[] {
  return Array.from({ length: last - first + 1 }, (_, index) => `${name}${first + index}`);
}

/** Returns a byte as in the maker's tables, for example "0x1B". */
export function selkaHex(value: number): string {
  // Only the digits are put in upper case, so the prefix keeps its small "x". Padding gives at
  // least two digits, so 5 becomes "0x05", and larger numbers aren't cut to a byte.
  return `0x${value.toString(16).toUpperCase().padStart(2, "0")}`;
}
