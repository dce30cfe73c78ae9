/*
 * Puts a saved polling rate on the keyboard through `writeVerified`, which skips the write if the
 * rate already matches, then keeps the rate in the page state and redraws the performance
 * controls.
 */
import { readPollRate } from "../../../he-workspace/performance/poll-rate";
import type { ProfileContext } from "../context";
import type { SavedHeProfile } from "../he-profile";
import { writeVerified } from "./write-verified";

export async function writePollRate(context: ProfileContext, data: SavedHeProfile): Promise<boolean> {
  const { state, page } = context;
  const rate = Number(data.pollRate);
  // A missing rate gives NaN and null gives 0, so both stop here before the keyboard is touched.
  if (!Number.isFinite(rate) || rate <= 0) return false;
  await page.keymap.inDeviceTurn((manager) =>
    writeVerified(context, manager, {
      name: "polling rate",
      read: async () => (await readPollRate(manager)).pollRate,
      difference: (held) => (held === rate ? "" : `Expected ${rate}, received ${held || "unknown"}.`),
      write: () => manager.setPollRate(rate),
    }),
  );
  state.pollRate = rate;
  page.performance.renderPerformanceControls();
  return true;
}
