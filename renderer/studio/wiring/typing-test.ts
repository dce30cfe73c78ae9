import type { TypingTestContext } from "../../features/typing-test/context";
import { dialogIsOpen } from "../../ui/dialog-focus";
import type { Studio } from "../core/page";
import { setText } from "../core/texts";
import { keyboardPageIsOpen } from "../navigation/surfaces";

/** What the typing test's controller is given of the page. */
export function wireTypingTest({ state, dom, page }: Studio): TypingTestContext {
  return {
    /** Shared: the page reads the test's record too. */
    typing: state.typing,
    dom,
    setText,
    getTravelMax: () => page.trigger.getTravelMax(),
    getLayout: () => state.layout,
    getLiveDepths: () => state.liveDepths,
    isActive: () => state.activeTab === "typing" && keyboardPageIsOpen(state) && !dialogIsOpen(),
    reportMissing: () => page.core.log("Typing test didn't load", "Reload the page to try again."),
  };
}
