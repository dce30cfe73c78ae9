import type { Studio } from "../core/page";
import { clamp, escapeHtml, setText } from "../core/texts";

/** What the typing test's controller is given of the page. */
export function wireTypingTest({ state, dom, page }: Studio) {
  return {
    /** Shared: the page reads the test's record too. */
    typing: state.typing,
    dom,
    clamp,
    setText,
    escapeHtml,
    getTravelMax: page.getTravelMax,
    getLayout: () => state.layout,
    getLiveDepths: () => state.liveDepths,
    isActive: () => state.activeTab === "typing",
  };
}
