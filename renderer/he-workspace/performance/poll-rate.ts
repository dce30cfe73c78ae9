import type { Studio } from "../../studio/core/page";
import { showSegments } from "../../ui/segments";
import { writeSetting } from "../setting-write";

/** In kHz */
const POLL_RATES: readonly number[] = [1, 2, 4, 8];

export interface PollRate {
  /** Writes the rate, and saves the one that the keyboard has then; without a keyboard the new one. */
  setPollRate(rate: number): Promise<void>;
  ingestPollRate(answer: { pollRate: number } | null): void;
  renderPerformanceControls(): void;
}

export function createPollRate(studio: Studio): PollRate {
  const { state, dom, page } = studio;
  /** Rates on their way to the keyboard: what is read meanwhile must not take them off the page. */
  let unwritten = 0;
  /** What the keyboard had before them. */
  let former = state.pollRate;

  function show(rate: number): void {
    state.pollRate = rate;
    renderPerformanceControls();
    page.sidePanel.renderAxisBars();
  }

  function renderPerformanceControls(): void {
    const labels = POLL_RATES.map((rate) => `${rate}K`);
    const chosen = POLL_RATES.indexOf(state.pollRate);
    showSegments(dom.pollRateGroup, labels, chosen, (place) =>
      page.performance.setPollRate(POLL_RATES[place] ?? 1),
    );
  }

  return {
    renderPerformanceControls,

    ingestPollRate(answer) {
      if (answer?.pollRate && unwritten === 0) state.pollRate = answer.pollRate;
    },

    async setPollRate(rate) {
      if (unwritten === 0) former = state.pollRate;
      unwritten += 1;
      show(rate);
      const { taken, held } = await writeSetting(studio, "Polling rate", {
        write: (manager) => manager.setPollRate(rate),
        // Some keyboards don't tell it.
        read: async (manager) => (await manager.readPollRate()).pollRate || null,
        refusal: (held) => (held === rate ? "" : `The keyboard stays at ${held}K. Try again.`),
      });
      unwritten -= 1;
      former = held ?? (taken ? rate : former);
      // A keyboard that is gone keeps nobody from the change.
      if (!taken && unwritten === 0 && page.core.hasDevice()) show(former);
      page.profiles?.saveActiveProfile();
    },
  };
}
