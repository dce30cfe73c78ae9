import type { Studio } from "../../studio/core/page";
import { showSegments } from "../../ui/segments";
import { writeRepeatable } from "../repeatable-write";

/** In kHz */
const POLL_RATES: readonly number[] = [1, 2, 4, 8];

export interface PollRate {
  /** Writes the rate and saves it, whether the keyboard took it or not. */
  setPollRate(rate: number): Promise<void>;
  ingestPollRate(answer: { pollRate: number } | null): void;
  renderPerformanceControls(): void;
}

export function createPollRate(studio: Studio): PollRate {
  const { state, dom, page } = studio;
  /** Rates on their way to the keyboard: what is read meanwhile must not take them off the page. */
  let unwritten = 0;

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
      state.pollRate = rate;
      renderPerformanceControls();
      page.sidePanel.renderAxisBars();
      unwritten += 1;
      await writeRepeatable(studio, "Polling rate", (manager) => manager.setPollRate(rate));
      unwritten -= 1;
      page.profiles?.saveActiveProfile();
    },
  };
}
