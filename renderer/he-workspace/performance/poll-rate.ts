import type { Studio } from "../../studio/core/page";

/** In kHz */
const POLL_RATES = [1, 2, 4, 8] as const;

export interface PollRate {
  /** Writes the rate and saves it, whether the keyboard took it or not. */
  setPollRate(rate: number): Promise<void>;
  renderPerformanceControls(): void;
}

export function createPollRate({ state, dom, page }: Studio): PollRate {
  function rateButton(rate: number): HTMLButtonElement {
    const button = document.createElement("button");
    button.type = "button";
    button.className = "poll-choice";
    button.textContent = `${rate}K`;
    button.addEventListener("click", () => page.setPollRate(rate));
    return button;
  }

  function renderPerformanceControls(): void {
    const { pollRateGroup: group } = dom;
    if (group.childElementCount === 0) group.append(...POLL_RATES.map(rateButton));
    for (const [place, rate] of POLL_RATES.entries()) {
      const button = group.children[place];
      button?.classList.toggle("is-active", rate === state.pollRate);
      button?.setAttribute("aria-pressed", String(rate === state.pollRate));
    }
  }

  return {
    renderPerformanceControls,

    async setPollRate(rate) {
      state.pollRate = rate;
      renderPerformanceControls();
      page.renderAxisBars();
      await page.writeHardware("Polling rate", (manager) => manager.setPollRate(rate));
      page.profiles?.saveActiveProfile();
    },
  };
}
