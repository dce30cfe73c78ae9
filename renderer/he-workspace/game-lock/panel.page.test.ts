/*
 * Checks the hint with the lock off, on without a rule, and on with one. The text follows the
 * switches, which the same render call sets from `state.winLock` first.
 */
import { expect, test } from "vitest";
import { openTestPage } from "../../studio/test/page";

test.each([
  [false, {}, "Press Fn + Win on the keyboard to activate"],
  [true, {}, "Choose below what to block · press Fn + Win to turn off"],
  [true, { lockAltF4: true }, "Rules below are active · press Fn + Win to turn off"],
])("Game Lock on: %s, with the rules %o", (lockKeyEnable, rules, hint) => {
  const { state, dom, page } = openTestPage();
  state.deviceInfo = { lockKeyEnable };
  Object.assign(state.winLock, rules);
  page.gameLock.renderWinLockControls();
  expect(dom.lockWinHint.textContent).toBe(hint);
});
