import type { StudioState } from "../../studio/core/state";

/** What a person who wants to change keys is told meanwhile. */
export const KEYS_ARE_HELD = "Restore the keyboard from Clean up mode first.";

/** The keys are paused, or their saved actions still have to go back: whatever is written now would be lost. */
export function cleanupHoldsKeys(
  state: Pick<StudioState, "cleanupModeActive" | "cleanupModeBusy" | "cleanupModeRecoveryPending">,
): boolean {
  return state.cleanupModeActive || state.cleanupModeBusy || state.cleanupModeRecoveryPending;
}
