import type { Studio } from "../core/page";
import { bindAll } from "./bind";

export function bindTypingTest(studio: Studio): void {
  const { state, dom, page } = studio;

  // The test scores what is typed; nothing stays in the field.
  const clearField = () => {
    dom.typingInput.value = "";
  };
  const useOwnText = () => {
    state.typing.customText = dom.typingCustomText.value;
    if (state.typing.mode === "custom") page.typingTest?.restart({ regenerate: true, focus: false });
  };
  bindAll(studio, [
    [dom.typingNewButton, "click", () => page.typingTest?.newTest()],
    [dom.typingPanelNewButton, "click", () => page.typingTest?.newTest()],
    [dom.typingRestartButton, "click", () => page.typingTest?.restart()],
    [dom.typingPanelRestartButton, "click", () => page.typingTest?.restart()],
    [dom.typingWrap, "pointerdown", () => page.typingTest?.focusInput()],
    [dom.typingInput, "beforeinput", (event: InputEvent) => page.typingTest?.handleBeforeInput(event)],
    [dom.typingInput, "input", clearField],
    [dom.typingCustomText, "input", useOwnText],
  ]);
}
