import type { Studio } from "../../core/page";
import { finiteNumber, isObject } from "../../devices/he-keyboard/numbers";
import type { HeSdkManager } from "../../devices/he-keyboard/sdk-types";
import { showSegments } from "../../ui/segments";
import { writeSetting } from "../setting-write";

/** Polling rates in kHz. */
const POLL_RATES: readonly number[] = [1, 2, 4, 8];

export interface PollRate {
  /** Writes the rate and saves the one that the keyboard then has. Without a keyboard it saves the new one. */
  setPollRate(rate: number): Promise<void>;
  ingestPollRate(answer: { pollRate: number } | null): void;
  renderPerformanceControls(): void;
}

/** Reads the rate. It is 0 if the keyboard doesn't report it. */
export async function readPollRate(manager: HeSdkManager): Promise<{ pollRate: number }> {
  const answer = await manager.readPollRate();
  return { pollRate: finiteNumber(isObject(answer) ? answer.pollRate : null) || 0 };
}

export function createPollRate(studio: Studio): PollRate {
  const { state, dom, page } = studio;
  /** Number of writes in progress. Reads must not replace their rates on the page. */
  let unwritten = 0;
  /** The keyboard's rate before them. */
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
      const { taken, refused, held } = await writeSetting(studio, "Polling rate", {
        groups: ["pollRate"],
        write: (manager) => manager.setPollRate(rate),
        read: async (manager) => (await readPollRate(manager)).pollRate || null,
        refusal: (held) => (held === rate ? "" : `The keyboard is still at ${held}K. Try again.`),
      });
      unwritten -= 1;
      former = held ?? (taken ? rate : former);
      if (refused && unwritten === 0) show(former);
      page.profiles?.saveActiveProfile();
    },
  };
}
