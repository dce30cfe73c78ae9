import type { StudioState } from "../../studio/core/state";
import { type CleanupIdentity, isSameKeyboard } from "./recovery";

/** What a user who wants to change keys is told meanwhile. */
export const KEYS_ARE_HELD = "Restore the keyboard from Clean up mode first.";

type CleanupFacts = Pick<
  StudioState,
  "cleanupModeActive" | "cleanupModeBusy" | "cleanupModeBackupOf" | "connected" | "layoutName" | "manager"
>;

/**
 * The connected keyboard's keys are paused, or their saved actions still have to go back: whatever is written now would
 * be lost. A backup of another keyboard holds nothing here.
 */
export function cleanupHoldsKeys(state: CleanupFacts): boolean {
  if (state.cleanupModeActive || state.cleanupModeBusy) return true;
  return state.connected && isSameKeyboard(state.cleanupModeBackupOf, connectedKeyboard(state));
}

/** The keyboard that a backup waits for, as long as another one is connected. */
export function backupOfAnother(state: CleanupFacts): CleanupIdentity | null {
  return state.connected && !cleanupHoldsKeys(state) ? state.cleanupModeBackupOf : null;
}

/** As far as the studio has found out which model it is. */
function connectedKeyboard({ layoutName, manager }: CleanupFacts): CleanupIdentity {
  const { vendorId = 0, productId = 0 } = manager?.hidDevice ?? {};
  return { layout: layoutName, vendorId, productId };
}
