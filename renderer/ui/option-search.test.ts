/*
 * Checks which option typed text finds and which one a step up or down the list reaches. Both
 * searches run over the same small key list, whose order matters: several options match the same
 * text, and one is disabled.
 */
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

// For "sc", "escescape" and "disceject" only contain the text, while "screenbrightnessdown" begins
// with it, so a later option wins.
test.each([
  { typed: "e", found: "E", why: "an equal option wins over an earlier one that only begins with the text" },
  {
    typed: "sc",
    found: "Screen -",
    why: "an option that begins with the text wins over one that contains it",
  },
  { typed: "BRIGHT", found: "Screen -", why: "the value counts too" },
  { typed: "prt", found: "Print Screen", why: "the key has other names" },
  { typed: "t s", found: "Print Screen", why: "spaces are ignored" },
  { typed: "lock", found: undefined, why: "a disabled option is no match" },
  { typed: "-é", found: undefined, why: "there are no letters to search for" },
])("typing $typed: $why", ({ typed, found }) => {
  expect(findTypedOption(KEYS, typed)?.text).toBe(found);
});

// From 0 forward, index 1 is disabled, so the step goes on to 2. A start of -1 backward counts
// from 6, just past the end, and reaches 5.
test.each([
  { start: 0, direction: 1, found: "Disc" },
  { start: 5, direction: 1, found: "Esc" },
  { start: -1, direction: -1, found: "E" },
  { start: 0, direction: -1, found: "E" },
] as const)(
  "from $start in direction $direction, the next option is $found",
  ({ start, direction, found }) => {
    expect(findEnabledOption(KEYS, start, direction)?.text).toBe(found);
  },
);

test("no option can be chosen when all are disabled", () => {
  expect(findEnabledOption([{ disabled: true }, { disabled: true }], 0, 1)).toBeUndefined();
});
