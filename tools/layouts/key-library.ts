/*
 * Builds the key library from compact tables, turning each row into a record whose fields are all
 * strings. A plain key brings a HID usage, which becomes its hidCode, while an action brings its
 * own texts. Everything is computed once when the module loads: the tables are filled first,
 * partly by helpers that count upwards, and the exported groups are then mapped from them. Layout
 * files look up names and HID codes here by key code.
 */
import type { KeyGroup, KeyRecord } from "../../renderer/registry/key-records";

/** A plain key: its code, its legend, and its usage on the HID keyboard page. */
type PlainKey = [code: string, name: string, usage: number];

/** Returns keys with consecutive usages whose codes start with the same text. */
function run(firstUsage: number, prefix: string, endings: string[], names = endings): PlainKey[] {
  // The usage grows by one per ending, so the order of the endings matters: with 0x1e and DIGITS,
  // Digit1 gets 0x1e and Digit0 gets 0x27. An ending without a name of its own is also the legend.
  return endings.map((ending, place) => [prefix + ending, names[place] ?? ending, firstUsage + place]);
}

/**
 * Zero comes last because HID numbers the digits from 1 to 0, both in the top row and on the
 * numpad.
 */
const DIGITS = [..."1234567890"];

/**
 * The letters fill usages 0x04 to 0x1d, directly before the digits.
 */
const KEYBOARD: PlainKey[] = [
  ...run(0x04, "Key", [..."ABCDEFGHIJKLMNOPQRSTUVWXYZ"]),
  ...run(0x1e, "Digit", DIGITS, ["1!", "2@", "3#", "4$", "5%", "6^", "7&", "8*", "9(", "0)"]),
  ["Minus", "-_", 0x2d],
  ["Equal", "=+", 0x2e],
  ["BracketLeft", "[{", 0x2f],
  ["BracketRight", "]}", 0x30],
  ["Backslash", "\\|", 0x31],
  ["IntlBackslash", "<>", 0x64],
  ["Semicolon", ";:", 0x33],
  ["Quote", "\" '", 0x34],
  ["Backquote", "`~", 0x35],
  ["Comma", ",<", 0x36],
  ["Period", ".>", 0x37],
  ["Slash", "/?", 0x38],
];

/**
 * The F keys need two runs because their usages aren't contiguous: F1 to F12 end at 0x45,
 * PrintScreen follows at 0x46, and F13 starts at 0x68.
 */
const FUNCTION: PlainKey[] = [
  ["Escape", "Esc", 0x29],
  ["Tab", "Tab", 0x2b],
  ["CapsLock", "Caps", 0x39],
  ["Backspace", "Back", 0x2a],
  ["Enter", "Enter", 0x28],
  ["Space", "Space", 0x2c],
  ["ControlLeft", "L-Ctrl", 0xe0],
  ["ControlRight", "R-Ctrl", 0xe4],
  ["ShiftLeft", "L-Shift", 0xe1],
  ["ShiftRight", "R-Shift", 0xe5],
  ["AltLeft", "L-Alt", 0xe2],
  ["AltRight", "R-Alt", 0xe6],
  ["MetaLeft", "L-Win", 0xe3],
  ["MetaRight", "R-Win", 0xe7],
  ["ContextMenu", "Menu", 0x65],
  ["ArrowLeft", "Left", 0x50],
  ["ArrowUp", "Up", 0x52],
  ["ArrowRight", "Right", 0x4f],
  ["ArrowDown", "Down", 0x51],
  ["PrintScreen", "PrtSc", 0x46],
  ["ScrollLock", "ScrLk", 0x47],
  ["Pause", "Pause", 0x48],
  ["Insert", "Ins", 0x49],
  ["Home", "Home", 0x4a],
  ["Delete", "Del", 0x4c],
  ["End", "End", 0x4d],
  ["PageUp", "PgUp", 0x4b],
  ["PageDown", "PgDn", 0x4e],
  ...run(0x3a, "F", numbers(1, 12), numbers(1, 12, "F")),
  ...run(0x68, "F", numbers(13, 24), numbers(13, 24, "F")),
  ["NumLock", "Num", 0x53],
  ...run(0x59, "Numpad", DIGITS),
  ["NumpadDecimal", ".", 0x63],
  ["NumpadDivide", "/", 0x54],
  ["NumpadMultiply", "*", 0x55],
  ["NumpadSubtract", "-", 0x56],
  ["NumpadAdd", "+", 0x57],
  ["NumpadEnter", "Enter", 0x58],
  ["IntlYen", "Intl Yen", 0x89],
  ["IntlRo", "Intl Ro", 0x87],
  ["NonConvert", "No Convert", 0x8b],
  ["Convert", "Convert", 0x8a],
  ["KanaMode", "Kana", 0x88],
];

/**
 * Code, legend and the first three parts of an action. Saved profiles contain copies of these texts and are compared
 * exactly, so never change them, not even "f" to "0F".
 */
type Action = [code: string, name: string, code1: number, hidCode: string, code3: string];

/**
 * An action is identified by all three values together: MouseLeft and MouseScrollUp differ in
 * code3 alone. In the rows with 13, hidCode and code3 are hexadecimal usages from the tables
 * above, a modifier and a key. Copy, for example, has E0 for ControlLeft and 6 for KeyC.
 */
const SPECIAL: Action[] = [
  ["MediaPlayPause", "Play/Pause", 7, "13", "0"],
  ["MediaStop", "Stop", 7, "16", "0"],
  ["MediaTrackPrevious", "Previous Track", 7, "15", "0"],
  ["MediaTrackNext", "Next Track", 7, "14", "0"],
  ["AudioVolumeMute", "Mute", 7, "12", "0"],
  ["AudioVolumeUp", "Volume Up", 7, "10", "0"],
  ["AudioVolumeDown", "Volume Down", 7, "11", "0"],
  ["LaunchMediaPlayer", "Media Player", 7, "30", "0"],
  ["LaunchApplication1", "My Computer", 7, "34", "0"],
  ["LaunchApplication2", "Calculator", 7, "32", "0"],
  ["LaunchMail", "Mail", 7, "20", "0"],
  ["BrowserHome", "Browser Home", 7, "23", "0"],
  ["BrowserSearch", "Browser Search", 7, "21", "0"],
  ["BrowserForward", "Browser Forward", 7, "24", "0"],
  ["BrowserBack", "Browser Back", 7, "25", "0"],
  ["BrowserFavorites", "Browser Favorites", 7, "22", "0"],
  ["BrowserRefresh", "Browser Refresh", 7, "27", "0"],
  ["BrowserStop", "Browser Stop", 7, "26", "0"],
  ["MouseLeft", "Mouse Left", 12, "1", "0"],
  ["MouseRight", "Mouse Right", 12, "2", "0"],
  ["MouseMiddle", "Mouse Middle", 12, "4", "0"],
  ["MouseForward", "Mouse Forward", 12, "8", "0"],
  ["MouseBack", "Mouse Back", 12, "10", "0"],
  ["MouseScrollUp", "Wheel Up", 12, "1", "1"],
  ["MouseScrollDown", "Wheel Down", 12, "FF", "1"],
  ["Desktop", "Show Desktop", 13, "E3", "7"],
  ["CloseWindows", "Close Window", 13, "E2", "3D"],
  ["LockPC", "Lock PC", 13, "E3", "f"],
  ["RollBack", "Rollback", 13, "E0", "1D"],
  ["Copy", "Copy", 13, "E0", "6"],
  ["Paste", "Paste", 13, "E0", "19"],
  ["Cut", "Cut", 13, "E0", "1B"],
  ["Save", "Save", 13, "E0", "16"],
  ["Create", "New", 13, "E0", "11"],
  ["Print", "Print", 13, "E0", "13"],
  ["LockKeyboard", "Lock Keyboard", 11, "0", "0"],
  ["LockWin", "Win Lock", 11, "2", "0"],
];

/**
 * CloseAllLight shares the 11 of LockKeyboard and LockWin, and its hidCode tells it apart.
 */
const LIGHTING: Action[] = [
  ["FullListLight", "Cycle Effects", 2, "2", "0"],
  ["BrightnessAdd", "Brightness Up", 3, "0", "0"],
  ["BrightnessSub", "Brightness Down", 3, "1", "0"],
  ["SpeedAdd", "Speed Up", 4, "0", "0"],
  ["SpeedSub", "Speed Down", 4, "1", "0"],
  ["DirectionCycle", "Cycle Direction", 5, "2", "0"],
  ["FullColor", "Full Color Mode", 6, "0", "0"],
  ["ForegroundColor", "Foreground Color", 6, "1", "0"],
  ["BackgroundColor", "Background Color", 6, "2", "0"],
  ["CloseAllLight", "All Lights Off", 11, "4", "0"],
];

/**
 * A code must be unique across all groups, not just within its own, because a lookup by code stops
 * at the first match. The order here is also the order in keys.json.
 */
export const KEY_LIBRARY: readonly KeyGroup[] = [
  { name: "Default", keys: KEYBOARD.map(plainRecord) },
  { name: "Expand", keys: FUNCTION.map(plainRecord) },
  { name: "Special", keys: SPECIAL.map(actionRecord) },
  { name: "KeyboardLight", keys: LIGHTING.map(actionRecord) },
];

function plainRecord([code, name, usage]: PlainKey): KeyRecord {
  // KeyA, with usage 0x04, gets the hidCode "04".
  return { name, code, code1: "0", hidCode: hexByte(usage), code3: "0", code4: "0" };
}

function actionRecord([code, name, code1, hidCode, code3]: Action): KeyRecord {
  // The hidCode bypasses hexByte on purpose of keeping its exact text, so "1" isn't padded to
  // "01".
  return { name, code, code1: String(code1), hidCode, code3, code4: "0" };
}

function hexByte(value: number): string {
  // Padding sets a minimum of two digits: 4 becomes "04" and 0xe0 becomes "E0".
  return value.toString(16).toUpperCase().padStart(2, "0");
}

function numbers(first: number, last: number, prefix = ""): string[] {
  // Both ends are included, so 13 to 24 gives twelve texts.
  return Array.from({ length: last - first + 1 }, (_, place) => `${prefix}${first + place}`);
}
