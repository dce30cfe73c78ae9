/*
 * Chooses the characters printed on a keycap and their places on its top face. `prints` looks up
 * the key's code, sizes the main text by its length and adds the Shift character if the table has
 * one. `isLetter` sorts codes into two groups for coloring and doesn't use the table.
 */
import { lettering } from "../lettering";
import type { Cap } from "./keycap";
import type { PlannedKey } from "./plan";

/** Legends of the keycaps: the main character and the one with Shift. */
const LEGENDS: Readonly<Record<string, readonly [main: string, second?: string]>> = {
  Escape: ["Esc"],
  Backquote: ["`", "~"],
  Digit1: ["1", "!"],
  Digit2: ["2", "@"],
  Digit3: ["3", "#"],
  Digit4: ["4", "$"],
  Digit5: ["5", "%"],
  Digit6: ["6", "^"],
  Digit7: ["7", "&"],
  Digit8: ["8", "*"],
  Digit9: ["9", "("],
  Digit0: ["0", ")"],
  Minus: ["-", "_"],
  Equal: ["=", "+"],
  Backspace: ["Backspace"],
  Tab: ["Tab"],
  BracketLeft: ["[", "{"],
  BracketRight: ["]", "}"],
  Backslash: ["\\", "|"],
  CapsLock: ["Caps"],
  Semicolon: [";", ":"],
  Quote: ["'", '"'],
  Enter: ["Enter"],
  ShiftLeft: ["Shift"],
  Comma: [",", "<"],
  Period: [".", ">"],
  Slash: ["/", "?"],
  ShiftRight: ["Shift"],
  ControlLeft: ["Ctrl"],
  MetaLeft: ["Win"],
  AltLeft: ["Alt"],
  Space: [""],
  AltRight: ["Alt"],
  ContextMenu: ["Menu"],
  ControlRight: ["Ctrl"],
  KeyFn: ["Fn"],
  PrintScreen: ["PrtSc"],
  ScrollLock: ["ScrLk"],
  Pause: ["Pause"],
  Insert: ["Ins"],
  Delete: ["Del"],
  Home: ["Home"],
  End: ["End"],
  PageUp: ["PgUp"],
  PageDown: ["PgDn"],
  ArrowUp: ["↑"],
  ArrowLeft: ["←"],
  ArrowDown: ["↓"],
  ArrowRight: ["→"],
  NumLock: ["Num"],
  NumpadDivide: ["/"],
  NumpadMultiply: ["*"],
  NumpadSubtract: ["-"],
  NumpadAdd: ["+"],
  NumpadEnter: ["Enter"],
  NumpadDecimal: ["."],
};

/** A printed text. Its baseline starts at this distance in millimeters from the top face's far left corner. */
export interface Print {
  readonly text: string;
  readonly size: number;
  readonly x: number;
  readonly y: number;
  readonly second: boolean;
}

const MARGIN = 2.1;
const SIGN = 3.8;
const WORD = 2.4;
const SECOND = 2.6;

export function prints(key: PlannedKey, cap: Cap): Print[] {
  // A code without an entry loses its prefix: "KeyA" prints "A", "Numpad7" prints "7", and "F5"
  // stays as it is.
  const [main, second] = LEGENDS[key.code] ?? [key.code.replace(/^(Key|Numpad)/, "")];
  // A blank legend gives no prints, so callers must expect an empty list.
  if (!main) return [];
  // One character gets 3.8 mm, two as in "F5" get 2.4 * 1.15 = 2.76 mm, and longer words get 2.4
  // mm.
  const size = main.length === 1 ? SIGN : WORD * (main.length === 2 ? 1.15 : 1);
  const own = { text: main, size, x: MARGIN, y: MARGIN + size, second: false };
  if (!second) return [own];
  const { width } = lettering(second, SECOND);
  // The second character ends at the right margin. On caps wider than 13.3 mm it ends at 13.3 -
  // 2.1 = 11.2 mm, so it stays near the main one.
  const x = Math.min(cap.width, 13.3) - MARGIN - width;
  // Both baselines are at 2.1 + 3.8 = 5.9 mm, because the entries with a second character have a
  // main one of size `SIGN`.
  return [own, { text: second, size: SECOND, x, y: MARGIN + SIGN, second: true }];
}

/** Returns whether this is a letter, digit or punctuation key. Many finishes give these another color. */
export function isLetter(code: string): boolean {
  // The `$` belongs to the first alternative only. It keeps "KeyFn" out, while "Digit" or
  // "Bracket" match as beginnings.
  return /^(Key[A-Z]$|Backquote|Digit|Minus|Equal|Bracket|Backslash|Semicolon|Quote|Comma|Period|Slash|Space|Numpad\d|NumpadDecimal)/.test(
    code,
  );
}
