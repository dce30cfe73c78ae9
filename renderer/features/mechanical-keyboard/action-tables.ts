/*
 * Defines the actions that a key can get, for each family of boards, and the actions that a macro
 * can contain. Compact rows of names and codes pass through `group`, which fills in missing codes
 * and derives the ids. The families share the tables of keys, shortcuts and mouse buttons, but
 * encode them differently: `proGroups` serves the PRO and R-Pro boards, and `viaGroup` splits
 * 16-bit keycodes. "Disabled" must stay first in `KEYS`, because the macro actions leave out the
 * first entry.
 */
import type { MechanicalKeyEntry } from "../../devices/mechanical-manager";
import { PRO_KEY, R_SERIES_KEY, usageCodes } from "./factory-mapping";

/** What a key does, without the key itself. */
export type KeyCodes = Omit<MechanicalKeyEntry, "index">;

export interface KeyAction extends KeyCodes {
  /** Type and codes, separated by colons. */
  readonly id: string;
  readonly group: string;
  readonly name: string;
}

export interface KeyActionGroup {
  readonly name: string;
  readonly actions: readonly KeyAction[];
}

/**
 * Codes that a row omits become 0 in `group`.
 */
type Row = readonly [name: string, type: number, code1: number, code2?: number, code3?: number];
/**
 * Has no type, because `proGroups` gives all these rows type 80.
 */
type FunctionRow = readonly [name: string, code1: number, code2?: number];

/** Keys that every board offers, by their HID usage. */
const KEYS: readonly (readonly [name: string, usage: number])[] = [
  ["Disabled", 0x00],
  ["Escape", 0x29],
  ...inOrder(0x3a, ["F1", "F2", "F3", "F4", "F5", "F6", "F7", "F8", "F9", "F10", "F11", "F12"]),
  ...inOrder(0x04, [..."ABCDEFGHIJKLMNOPQRSTUVWXYZ"]),
  ...inOrder(0x1e, [..."1234567890"]),
  ["Enter", 0x28],
  ["Backspace", 0x2a],
  ["Tab", 0x2b],
  ["Space", 0x2c],
  ["Delete", 0x4c],
  ["Home", 0x4a],
  ["End", 0x4d],
  ["Page Up", 0x4b],
  ["Page Down", 0x4e],
  ["Arrow Left", 0x50],
  ["Arrow Down", 0x51],
  ["Arrow Up", 0x52],
  ["Arrow Right", 0x4f],
  ...inOrder(0xe0, ["Left Ctrl", "Left Shift", "Left Alt", "Left Win"]),
  ...inOrder(0xe4, ["Right Ctrl", "Right Shift", "Right Alt", "Right Win"]),
];

/** Type of a macro on all boards except VIA ones. */
const MACRO = 96;

/**
 * Holds the usage of the second key only. Each family adds Ctrl in its own way.
 */
const SHORTCUTS: readonly (readonly [name: string, usage: number])[] = [
  ["Ctrl + A", 0x04],
  ["Ctrl + C", 0x06],
  ["Ctrl + V", 0x19],
  ["Ctrl + S", 0x16],
  ["Ctrl + Z", 0x1d],
];
const LEFT_CTRL = 1;

/**
 * The codes are HID consumer usages with the low byte first: Calculator is 0x0192, hence 146
 * (0x92) and 1.
 */
const MEDIA: readonly Row[] = [
  ["Volume Up", 48, 233],
  ["Volume Down", 48, 234],
  ["Mute", 48, 226],
  ["Play / Pause", 48, 205],
  ["Previous Track", 48, 182],
  ["Next Track", 48, 181],
  ["Calculator", 48, 146, 1],
  ["Mail", 48, 138, 1],
];

/**
 * Each button is one bit. Where the bit goes depends on the family: `code1` with type 16 on R
 * Series boards, `code2` with type 32 in `proGroups`.
 */
const MOUSE_BUTTONS: readonly (readonly [name: string, bit: number])[] = [
  ["Left Click", 1],
  ["Right Click", 2],
  ["Middle Click", 4],
  ["Mouse Back", 8],
  ["Mouse Forward", 16],
];

const PRO_FUNCTIONS: readonly FunctionRow[] = [
  ["Lighting On / Off", 9],
  ["Brightness Up", 14],
  ["Brightness Down", 15],
  ["Next Lighting Effect", 10],
  ["Next Color", 12],
  ["Lighting Speed Up", 16],
  ["Lighting Speed Down", 17],
  ["Knob Light On / Off", 24],
  ["Next Knob Light Effect", 25],
  ["N-key Rollover Toggle", 58],
  ["Mac / Windows Toggle", 59, 1],
  ["Win Lock", 60],
];

const OV75_PRO_V2_FUNCTIONS: readonly FunctionRow[] = [
  ["Lighting On / Off", 9],
  ["Brightness Up", 14],
  ["Brightness Down", 15],
  ["Next Lighting Effect", 10],
  ["Previous Lighting Effect", 11],
  ["Next Color", 12],
  ["Previous Color", 13],
  ["Lighting Speed Up", 16],
  ["Lighting Speed Down", 17],
  ["Knob Light On / Off", 24],
  ["Next Knob Light Effect", 25],
  ["Previous Knob Light Effect", 26],
  ["Next Knob Light Color", 27],
  ["Previous Knob Light Color", 28],
  ["Knob Light Brightness Up", 29],
  ["Knob Light Brightness Down", 30],
  ["Knob Light Speed Up", 31],
  ["Knob Light Speed Down", 32],
  ["N-key Rollover Toggle", 58],
  ["Mac / Windows Toggle", 59, 1],
  ["Win Lock", 60],
];

const R_PRO_MEDIA: readonly Row[] = [
  ...MEDIA,
  ["Media Player", 48, 131, 1],
  ["Stop", 48, 183],
  ["Browser Home", 48, 35, 2],
  ["Browser Search", 48, 33, 2],
];

/**
 * These reuse codes 24, 25 and 27 of the knob light. Offering both sets on one board would give
 * two actions the same id, such as 80:24:0:0.
 */
const LOGO_LIGHT_FUNCTIONS: readonly FunctionRow[] = [
  ["Logo Light On / Off", 24],
  ["Next Logo Light Effect", 25],
  ["Next Logo Light Color", 27],
];

const WIRELESS_FUNCTIONS: readonly FunctionRow[] = [
  ["Hold Layer 2", 3],
  ["Hold Layer 3", 4],
  ["Bluetooth 1", 52],
  ["Bluetooth 2", 53],
  ["Bluetooth 3", 54],
  ["2.4 GHz mode", 55],
  ["USB mode", 56],
  ["Battery status", 57],
];

/** Returns the macro slot that an action plays, or null for other actions. */
export function macroSlotOf({ group, type, code1, code2 }: KeyAction): number | null {
  // The group has to be checked first, since the codes of other actions would otherwise pass for
  // slots. On VIA boards, the slot is the low byte of the keycode: 0x7703 has type 0, `code1` 0x77
  // and `code2` 3, so it plays slot 3.
  if (group !== "Macros") return null;
  return type === MACRO ? code1 : code2;
}

/** Ways in which an R-Pro plays a macro: once, repeatedly while the key is held, or until the next press. */
const PLAY_MODES: readonly (readonly [label: string, mode: number])[] = [
  ["", 0],
  [" hold", 1],
  [" toggle", 3],
];

/**
 * For R Series boards. Their macros are named from M0 to M15, while the PRO lists start at M1.
 */
export const ACTION_GROUPS: readonly KeyActionGroup[] = [
  group("Basic", keyRows(R_SERIES_KEY)),
  group("Media", MEDIA),
  group("Mouse", [
    ...MOUSE_BUTTONS.map(([name, bit]): Row => [name, 16, bit]),
    ["Wheel Up", 16, 0, 0, 1],
    ["Wheel Down", 16, 0, 0, 255],
  ]),
  group("Shortcuts", shortcutRows(R_SERIES_KEY)),
  group("Keyboard", [
    ["Lighting On / Off", 31, 0],
    ["Brightness Up", 31, 1],
    ["Brightness Down", 31, 2],
    ["Next Lighting Effect", 31, 3],
    ["Next Color", 31, 4],
    ["Lighting Speed Up", 31, 5],
    ["Lighting Speed Down", 31, 6],
    ["Win Lock", 31, 7],
  ]),
  group("Macros", macroRows(16, 0)),
];

export const PRO_ACTION_GROUPS = proGroups({
  media: MEDIA,
  functions: PRO_FUNCTIONS,
  macros: macroRows(8, 1),
});

export const OV75_PRO_V2_ACTION_GROUPS = proGroups({
  media: MEDIA,
  functions: OV75_PRO_V2_FUNCTIONS,
  macros: macroRows(8, 1),
});

/**
 * Builds the list for one board, since the logo light, the wireless modes and the number of macros
 * vary. The knob functions are filtered out by name, so a new one needs "Knob" in its name to be
 * left out here.
 */
export function rProActionGroups(board: {
  hasLogoLight: boolean;
  isWireless: boolean;
  macroSlots: number;
}): readonly KeyActionGroup[] {
  // Each slot appears once per play mode: 24 slots give 72 macro actions. The mode goes into
  // `code2`, which keeps their ids apart.
  return proGroups({
    media: R_PRO_MEDIA,
    functions: [
      ...PRO_FUNCTIONS.filter(([name]) => !name.includes("Knob")),
      ...(board.hasLogoLight ? LOGO_LIGHT_FUNCTIONS : []),
      ...(board.isWireless ? WIRELESS_FUNCTIONS : []),
    ],
    macros: PLAY_MODES.flatMap(([label, mode]) => macroRows(board.macroSlots, 1, label, mode)),
  });
}

/**
 * All rows here are 16-bit keycodes. A plain key's keycode is its HID usage, and a shortcut adds
 * 0x0100 for Ctrl, so "Ctrl + C" is 0x0106.
 */
export const VO61_VIA_ACTION_GROUPS: readonly KeyActionGroup[] = [
  viaGroup("Basic", KEYS),
  viaGroup("Media", [
    ["Volume Up", 0xa9],
    ["Volume Down", 0xaa],
    ["Mute", 0xa8],
    ["Play / Pause", 0xcd],
    ["Previous Track", 0xb6],
    ["Next Track", 0xb5],
  ]),
  viaGroup(
    "Shortcuts",
    SHORTCUTS.map(([name, usage]) => [name, 0x0100 + usage]),
  ),
  viaGroup("Keyboard", [
    ["2.4G mode", 0x7e00],
    ["Bluetooth 1", 0x7e01],
    ["Bluetooth 2", 0x7e02],
    ["Bluetooth 3", 0x7e03],
    ["USB mode", 0x7e04],
    ["Battery status", 0x7e05],
    ["Win Lock", 0x7e06],
    ["N-key rollover toggle", 0x7e07],
    ["Lighting On / Off", 0x7e08],
    ["Edge Light On / Off", 0x7e0b],
    ["Next Edge Light effect", 0x7e0c],
    ["Previous Edge Light effect", 0x7e0d],
    ["Edge Light hue up", 0x7e0e],
    ["Edge Light hue down", 0x7e0f],
    ["Edge Light brightness up", 0x7e12],
    ["Edge Light brightness down", 0x7e13],
    ["Edge Light speed up", 0x7e14],
    ["Edge Light speed down", 0x7e15],
    ["Fn layer", 0x5222],
  ]),
  viaGroup("Macros", inOrder(0x7700, macroNames(16, 0))),
];

export interface MacroAction {
  /** Type and code, separated by a colon. */
  readonly id: string;
  readonly group: string;
  readonly name: string;
  /** 1: mouse button, 2: key, 3: wheel up and down. */
  readonly type: number;
  readonly code: number;
}

/** Actions that a macro can contain. */
export const MACRO_ACTIONS: readonly MacroAction[] = [
  ...KEYS.slice(1).map(([name, usage]) => macroAction("Keyboard", name, 2, usage)),
  ...MOUSE_BUTTONS.map(([name, bit]) => macroAction("Mouse", name, 1, bit)),
  macroAction("Mouse", "Wheel Up", 3, 1),
  macroAction("Mouse", "Wheel Down", 3, 255),
];

/**
 * The type is part of the id because codes repeat: Left Click is 1:1 and Wheel Up is 3:1.
 */
function macroAction(group: string, name: string, type: number, code: number): MacroAction {
  return { id: `${type}:${code}`, group, name, type, code };
}

interface ProRows {
  media: readonly Row[];
  functions: readonly FunctionRow[];
  macros: readonly Row[];
}

function proGroups({ media, functions, macros }: ProRows): readonly KeyActionGroup[] {
  // A function without a second code passes undefined on, which `group` turns into 0.
  return [
    group("Basic", keyRows(PRO_KEY)),
    group("Media", media),
    group("Mouse", [
      ...MOUSE_BUTTONS.map(([name, bit]): Row => [name, 32, 0, bit]),
      ["Wheel Up", 32, 5, 1],
      ["Wheel Down", 32, 6, 1],
    ]),
    group("Shortcuts", shortcutRows(PRO_KEY)),
    group(
      "Keyboard",
      functions.map(([name, code1, code2]): Row => [name, 80, code1, code2]),
    ),
    group("Macros", macros),
  ];
}

function group(name: string, rows: readonly Row[]): KeyActionGroup {
  // The defaults also apply to codes that are explicitly undefined. "Mac / Windows Toggle" with
  // 80, 59 and 1 gets the id 80:59:1:0. Ids must be unique within a board's list, so two rows with
  // equal codes can't both be offered.
  const actions = rows.map(([label, type, code1, code2 = 0, code3 = 0]) => {
    return { id: [type, code1, code2, code3].join(":"), group: name, name: label, type, code1, code2, code3 };
  });
  return { name, actions };
}

function viaGroup(name: string, rows: readonly (readonly [name: string, keycode: number])[]): KeyActionGroup {
  // The high byte becomes `code1` and the low byte `code2`: "Fn layer", 0x5222, gets the id
  // 0:82:34:0. The type is 0 throughout.
  return group(
    name,
    rows.map(([label, keycode]) => [label, 0, keycode >> 8, keycode & 0xff]),
  );
}

function keyRows(keyType: number): Row[] {
  // `usageCodes` decides how a usage is spread over type and codes for this family. The third code
  // is left to become 0.
  return KEYS.map(([name, usage]) => {
    const { type, code1, code2 } = usageCodes(keyType, usage);
    return [name, type, code1, code2];
  });
}

function shortcutRows(keyType: number): Row[] {
  return SHORTCUTS.map(([name, usage]) => [name, keyType, LEFT_CTRL, usage]);
}

/**
 * Slots count from 0 whatever the names start with: with `firstNumber` 1, "M1" plays slot 0. Play
 * mode 1 is the default, so the codes 96:0:1:0 mean "M0" on an R Series board, "M1" on a PRO and
 * "M1 hold" on an R-Pro.
 */
function macroRows(slots: number, firstNumber: number, label = "", playMode = 1): Row[] {
  return macroNames(slots, firstNumber).map((name, slot) => [name + label, MACRO, slot, playMode]);
}

function macroNames(slots: number, firstNumber: number): string[] {
  return Array.from({ length: slots }, (_, slot) => `M${slot + firstNumber}`);
}

/**
 * Numbers the names consecutively, so their order matters: from 0x1e, "1" to "9" take 0x1e to 0x26
 * and "0" takes 0x27, as in the HID usage table.
 */
function inOrder(first: number, names: readonly string[]): [name: string, code: number][] {
  return names.map((name, place) => [name, first + place]);
}
