/**
 * Positions of the keys for each keyboard size, in layout pixels. Keys follow one another from left to right with a gap
 * of 3. A number in a row is a wider gap before the next key. `Code:width` and `Code:widthxheight` set a size other
 * than 35 by 35.
 */
export interface PlateRow {
  /**
   * Top edge of the row. Neighbouring rows of the main block are 38 apart, a key and a gap.
   */
  y: number;
  /**
   * Tokens are separated by exactly one space. A second space would place a key with an empty
   * code.
   */
  keys: string;
  x?: number; // where the row starts, if not at the plate's left edge
}

export interface Plate {
  left: number;
  rows: readonly PlateRow[];
}

/**
 * A key's rectangle, with x and y at its top left corner.
 */
export interface PlacedKey {
  code: string;
  x: number;
  y: number;
  width: number;
  height: number;
}

const KEY = 35;
const GAP = 3;

/**
 * Each plate puts one key of 35 before this. The row is then 567 wide: 13 × 35 + 73 + 13 × 3. The
 * two letter rows below have the same width, so their right edges line up.
 */
const DIGITS =
  "Digit1 Digit2 Digit3 Digit4 Digit5 Digit6 Digit7 Digit8 Digit9 Digit0 Minus Equal Backspace:73";
const TOP_LETTERS =
  "Tab:54 KeyQ KeyW KeyE KeyR KeyT KeyY KeyU KeyI KeyO KeyP BracketLeft BracketRight Backslash:54";
const HOME_LETTERS = "CapsLock:63 KeyA KeyS KeyD KeyF KeyG KeyH KeyJ KeyK KeyL Semicolon Quote Enter:83";
/**
 * The right Shift is left to the plates: it is 101 wide, or 63 where ArrowUp takes the other 38.
 */
const LOW_LETTERS = "ShiftLeft:83 KeyZ KeyX KeyC KeyV KeyB KeyN KeyM Comma Period Slash";
const LEFT_MODIFIERS = "ControlLeft:47 MetaLeft:47 AltLeft:47";

/**
 * The order of rows and keys is part of the data, because models list their slots in the same
 * order. A key that is added or moved here needs the same change in the slots of every model with
 * that plate. A height of 73 spans two rows and the gap between them.
 */
export const PLATES = {
  size61: {
    left: 10,
    rows: [
      { y: 10, keys: `Escape ${DIGITS}` },
      { y: 48, keys: TOP_LETTERS },
      { y: 86, keys: HOME_LETTERS },
      { y: 124, keys: `${LOW_LETTERS} ShiftRight:101` },
      { y: 162, keys: `${LEFT_MODIFIERS} Space:217 AltRight:47 ContextMenu:47 ControlRight:47 KeyFn:47` },
    ],
  },
  size75: {
    left: 15,
    rows: [
      { y: 15, keys: "Escape 12.5 F1 F2 F3 F4 12.5 F5 F6 F7 F8 12.5 F9 F10 F11 F12 12.5 Delete" },
      { y: 16, x: 588, keys: "RotaryKnob:28x28" },
      { y: 62.5, keys: `Backquote ${DIGITS} Home` },
      { y: 100.5, keys: `${TOP_LETTERS} End` },
      { y: 138.5, keys: `${HOME_LETTERS} PageUp` },
      { y: 176.5, keys: `${LOW_LETTERS} ShiftRight:63 ArrowUp PageDown` },
      {
        y: 214.5,
        keys: `${LEFT_MODIFIERS} Space:224 AltRight:47 KeyFn:47 20 ArrowLeft ArrowDown ArrowRight`,
      },
    ],
  },
  size87: {
    left: 15,
    rows: [
      {
        y: 15,
        keys: "Escape 41 F1 F2 F3 F4 22 F5 F6 F7 F8 22 F9 F10 F11 F12 12.5 PrintScreen ScrollLock Pause",
      },
      { y: 62.5, keys: `Backquote ${DIGITS} 12.5 Insert Home PageUp` },
      { y: 100.5, keys: `${TOP_LETTERS} 12.5 Delete End PageDown` },
      { y: 138.5, keys: HOME_LETTERS },
      { y: 176.5, keys: `${LOW_LETTERS} ShiftRight:101 50.5 ArrowUp` },
      {
        y: 214.5,
        keys: `${LEFT_MODIFIERS} Space:217 AltRight:47 KeyFn:47 ContextMenu:47 ControlRight:47 12.5 ArrowLeft ArrowDown ArrowRight`,
      },
    ],
  },
  size100: {
    left: 15,
    rows: [
      {
        y: 15,
        keys: "Escape F1 F2 F3 F4 F5 F6 F7 F8 F9 F10 F11 F12 Delete Home End PageUp PageDown Pause",
      },
      { y: 62.5, keys: `Backquote ${DIGITS} NumLock NumpadDivide NumpadMultiply NumpadSubtract` },
      { y: 100.5, keys: `${TOP_LETTERS} Numpad7 Numpad8 Numpad9 NumpadAdd:35x73` },
      { y: 138.5, keys: `${HOME_LETTERS} Numpad4 Numpad5 Numpad6` },
      {
        y: 176.5,
        keys: `${LOW_LETTERS} ShiftRight:63 ArrowUp Numpad1 Numpad2 Numpad3 NumpadEnter:35x73`,
      },
      {
        y: 214.5,
        keys: `${LEFT_MODIFIERS} Space:227 AltRight KeyFn ControlRight ArrowLeft ArrowDown ArrowRight Numpad0 NumpadDecimal`,
      },
    ],
  },
} as const satisfies Record<string, Plate>;

/** Returns the keys of a plate in drawing order. */
export function placeKeys(plate: Plate): PlacedKey[] {
  // Here x is the row's own running position, so changing it leaves the plate untouched.
  return plate.rows.flatMap(({ y, keys, x = plate.left }) => {
    const placed: PlacedKey[] = [];
    for (const token of keys.split(" ")) {
      // A key token gives NaN, which is falsy like 0, so just nonzero numbers count as gaps.
      const gap = Number(token);
      if (gap) {
        // The normal gap has already been added after the previous key. In "Escape 12.5 F1",
        // Escape ends at 50, x is 53, and 9.5 more puts F1 at 62.5.
        x += gap - GAP;
        continue;
      }
      const [code = "", size = ""] = token.split(":");
      // "73" sets the width and keeps the normal height, while "35x73" sets both.
      const [width = KEY, height = KEY] = size ? size.split("x").map(Number) : [];
      placed.push({ code, x, y, width, height });
      x += width + GAP;
    }
    return placed;
  });
}
