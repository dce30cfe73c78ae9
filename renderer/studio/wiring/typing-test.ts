import type { Studio } from "../../core/page";
import { setText } from "../../core/texts";
import type { TypingTestContext } from "../../features/typing-test/context";
import { dialogIsOpen } from "../../ui/dialog-focus";
import { keyboardPageIsOpen } from "../navigation/surfaces";

/** Returns the parts of the page that the typing test's controller uses. */
export function wireTypingTest({ state, dom, page }: Studio): TypingTestContext {
  return {
    /** Shared, because the page reads the test's state too. */
    typing: state.typing,
    dom,
    page,
    setText,
    getTravelMax: () => page.trigger.getTravelMax(),
    getLayout: () => state.layout,
    getLiveDepths: () => state.liveDepths,
    isActive: () => state.activeTab === "typing" && keyboardPageIsOpen(state) && !dialogIsOpen(),
  };
}
