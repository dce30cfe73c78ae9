/*
 * Renders a pending recovery whose message is a command timeout, and checks that the note speaks
 * of the silent keyboard and offers Restore, without the raw error text.
 */
import { expect, test } from "vitest";
import { openTestPage } from "../../studio/test/page";
import { showCleanupMode } from "./view";

test("a lost answer is explained, with what the user can do", () => {
  const studio = openTestPage();
  Object.assign(studio.state, {
    connected: true,
    cleanupModeRecoveryPending: true,
    cleanupModeMessage: "sendCommand timed out (5000ms)",
  });
  showCleanupMode(studio);
  expect(studio.dom.cleanupModeStatusDetail.textContent).toBe(
    "The keyboard didn't answer. Use Restore to try again.",
  );
});
