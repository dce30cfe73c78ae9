/*
 * Checks keyName with examples of the different kinds of code: prefixed, sided, numbered,
 * camel-case and hyphenated.
 */
import { expect, test } from "vitest";
import { keyName } from "./key-names";

test.each([
  ["KeyW", "W"],
  ["Digit1", "1"],
  ["MetaLeft", "Left Win"],
  ["PageUp", "Page Up"],
  ["Numpad7", "Numpad 7"],
  ["F12", "F12"],
  ["ArrowLeft", "Arrow Left"],
  ["dpi-up", "DPI up"],
])("%s is called %s", (code, name) => {
  expect(keyName(code)).toBe(name);
});
