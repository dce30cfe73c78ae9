/*
 * Feeds typed and composed text to the typing test and binds its restart buttons. Text is taken on
 * beforeinput, before the browser changes the field, and the input event that follows empties it.
 */
import { bindAll } from "../core/bind";
import type { Studio } from "../core/page";

export function bindTypingTest(studio: Studio): void {
  const { state, dom, page } = studio;
  const field = dom.typingInput;

  const newText = () => page.typingTest?.restart({ regenerate: true });
  const sameText = () => page.typingTest?.restart();
  const takeText = (event: InputEvent | CompositionEvent) => page.typingTest?.handleText(event);
  // The test scores the text as it is typed. Only a letter that is still being composed stays in the field.
  const clearField = (event: Event) => {
    // The end of a composition isn't an InputEvent, so it always clears the field.
    if (!(event instanceof InputEvent && event.isComposing)) field.value = "";
  };
  const useOwnText = () => {
    state.typing.customText = dom.typingCustomText.value;
    // The text is stored in every mode but restarts only a custom test, without pulling focus from
    // the box being edited.
    if (state.typing.mode === "custom") page.typingTest?.restart({ regenerate: true, focus: false });
  };
  bindAll(studio, [
    [dom.typingNewButton, "click", newText],
    [dom.typingPanelNewButton, "click", newText],
    [dom.typingRestartButton, "click", sameText],
    [dom.typingPanelRestartButton, "click", sameText],
    [dom.typingWrap, "pointerdown", () => page.typingTest?.focusInput()],
    [field, "beforeinput", takeText],
    [field, "compositionend", takeText],
    [field, "compositionend", clearField],
    [field, "input", clearField],
    [dom.typingCustomText, "input", useOwnText],
  ]);
}
