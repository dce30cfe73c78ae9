import { expect, test } from "vitest";
import { findEnabledOption, findTypedOption } from "./option-search";

const KEYS = [
  { text: "Esc", value: "Escape" },
  { text: "ScrLk", value: "ScrollLock", disabled: true },
  { text: "Disc", value: "Eject" },
  { text: "Screen -", value: "BrightnessDown" },
  { text: "Print Screen", value: "44" },
  { text: "E", value: "KeyE" },
].map((option) => ({ disabled: false, ...option }));

test.each([
  { typed: "e", found: "E", why: "the same text wins over an earlier beginning" },
  { typed: "sc", found: "Screen -", why: "a beginning wins over an earlier match in the middle" },
  { typed: "BRIGHT", found: "Screen -", why: "the value counts too" },
  { typed: "prt", found: "Print Screen", why: "the key goes by other names" },
  { typed: "t s", found: "Print Screen", why: "blanks don't matter" },
  { typed: "lock", found: undefined, why: "a disabled option is no match" },
  { typed: "-é", found: undefined, why: "nothing searchable is left" },
])("typing $typed: $why", ({ typed, found }) => {
  expect(findTypedOption(KEYS, typed)?.text).toBe(found);
});

test.each([
  { start: 0, direction: 1, found: "Disc" },
  { start: 5, direction: 1, found: "Esc" },
  { start: -1, direction: -1, found: "E" },
  { start: 0, direction: -1, found: "E" },
] as const)("from $start in direction $direction comes $found", ({ start, direction, found }) => {
  expect(findEnabledOption(KEYS, start, direction)?.text).toBe(found);
});

test("no option can be chosen when all are disabled", () => {
  expect(findEnabledOption([{ disabled: true }, { disabled: true }], 0, 1)).toBeUndefined();
});
