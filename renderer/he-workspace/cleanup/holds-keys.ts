import type { StudioState } from "../../core/state";
import type { CleanupIdentity } from "../../core/state/view";
import { isSameKeyboard } from "./recovery";

/** Message for a user who tries to change keys in Clean up mode. */
export const KEYS_ARE_HELD = "Restore the keyboard from Clean up mode first.";

type CleanupFacts = Pick<
  StudioState,
  | "cleanupModeActive"
  | "cleanupModeBusy"
  | "cleanupModeBackupOf"
  | "cleanupModeIsElsewhere"
  | "connected"
  | "layoutName"
  | "manager"
>;

/**
 * Returns whether the connected keyboard's keys are paused or still have to be restored. Anything written now would be
 * lost. A backup of another keyboard doesn't count.
 */
export function cleanupHoldsKeys(state: CleanupFacts): boolean {
  if (state.cleanupModeActive || state.cleanupModeBusy) return true;
  if (!state.connected || state.cleanupModeIsElsewhere) return false;
  return isSameKeyboard(state.cleanupModeBackupOf, connectedKeyboard(state));
}

/** Returns the keyboard that a backup belongs to, if a different one is connected. */
export function backupOfAnother(state: CleanupFacts): CleanupIdentity | null {
  return state.connected && !cleanupHoldsKeys(state) ? state.cleanupModeBackupOf : null;
}

/** Returns what the studio knows about the connected keyboard's identity. */
function connectedKeyboard({ layoutName, manager }: CleanupFacts): CleanupIdentity {
  const { vendorId = 0, productId = 0 } = manager?.hidDevice ?? {};
  return { layout: layoutName, vendorId, productId };
}
