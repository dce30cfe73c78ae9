import { bindAll } from "../../core/bind";
import type { TypingTestContext } from "./context";
import type { TypingTest } from "./test";

/** Binds the test's buttons and fields. `loaded` returns nothing until the test's files are loaded. */
export function bindControls(context: TypingTestContext, loaded: () => TypingTest | null): void {
  const { typing, dom } = context;
  const field = dom.typingInput;

  const newText = () => loaded()?.restart({ regenerate: true });
  const sameText = () => loaded()?.restart();
  const takeText = (event: InputEvent | CompositionEvent) => loaded()?.handleText(event);
  // The test scores the text as it is typed. Only a letter that is still being composed stays in the field.
  const clearField = (event: Event) => {
    if (!(event instanceof InputEvent && event.isComposing)) field.value = "";
  };
  const useOwnText = () => {
    typing.customText = dom.typingCustomText.value;
    if (typing.mode === "custom") loaded()?.restart({ regenerate: true, focus: false });
  };
  bindAll(context, [
    [dom.typingNewButton, "click", newText],
    [dom.typingPanelNewButton, "click", newText],
    [dom.typingRestartButton, "click", sameText],
    [dom.typingPanelRestartButton, "click", sameText],
    [dom.typingWrap, "pointerdown", () => loaded()?.focusInput()],
    [field, "beforeinput", takeText],
    [field, "compositionend", takeText],
    [field, "compositionend", clearField],
    [field, "input", clearField],
    [dom.typingCustomText, "input", useOwnText],
  ]);
}
