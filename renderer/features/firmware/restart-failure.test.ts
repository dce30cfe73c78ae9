/*
 * Checks what is concluded when a restart into the bootloader goes unanswered: either the keyboard
 * may have restarted, or the user gets advice that fits the error code and the devices still
 * listed.
 */
import { expect, test } from "vitest";
import { mayHaveRestarted, restartAdvice } from "./restart-failure";

const TIMEOUT = "bootloader-entry-timeout";
/**
 * The list was read and is empty. That differs from null, where no list is available.
 */
const nothing = { bootloader: false, keyboard: false };

test.each([
  ["it was seen leaving", TIMEOUT, true, null, true],
  ["a bootloader is there", TIMEOUT, false, { bootloader: true, keyboard: true }, true],
  ["it isn't listed any more", TIMEOUT, false, nothing, true],
  ["it is still listed", TIMEOUT, false, { ...nothing, keyboard: true }, /still connected in normal mode/],
  ["nothing is known", TIMEOUT, false, null, /stopped answering/],
  ["it was pulled out before it was asked", "app-handshake-write-failed", true, nothing, /stopped answering/],
  ["it refused", "bootloader-entry-rejected", false, nothing, /did not start/],
  ["it is another keyboard", "firmware-app-identity-changed", false, nothing, /^Its own text$/],
])("a restart without an answer: %s", (_case, code, hasLeft, present, outcome) => {
  const facts = { code, hasLeft, present };
  // A row with a pattern expects false here.
  expect(mayHaveRestarted(facts)).toBe(outcome === true);
  if (outcome instanceof RegExp) expect(restartAdvice(facts, "Its own text")).toMatch(outcome);
});
