import type { TypingTestContext } from "./context";

const ARMED_MS = 1400;
/** Key code of a press that an input method uses. On macOS, the first one isn't marked as composing yet. */
const TAKEN = 229;

interface Actions {
  type(letter: string, code: string): void;
  erase(): void;
  restart(): void;
}

export function createKeys({ typing, dom, isActive }: TypingTestContext, actions: Actions) {
  /** Elements whose key presses the test handles. Any other focused control gets its own keys. */
  const ownTargets: readonly (EventTarget | null)[] = [document.body, dom.typingWrap, dom.typingInput];

  function disarm(): void {
    clearTimeout(typing.restartArmedTimer ?? undefined);
    typing.restartArmed = false;
    dom.typingWrap.classList.remove("is-restart-armed");
  }

  /** Lets Enter restart the test for a moment. */
  function arm(): void {
    disarm();
    typing.restartArmed = true;
    typing.restartArmedTimer = setTimeout(disarm, ARMED_MS);
    dom.typingWrap.classList.add("is-restart-armed");
  }

  function actionOf({ key, code, shiftKey, ctrlKey, metaKey, altKey }: KeyboardEvent): (() => void) | null {
    // Shift + Tab returns to the controls, for users without a mouse
    if (key === "Tab") return shiftKey ? null : arm;
    if (key === "Escape" || (key === "Enter" && typing.restartArmed)) return actions.restart;
    if ((ctrlKey || metaKey) && !altKey && key.toLowerCase() === "r") return actions.restart;
    // Characters typed with AltGr or Option arrive as text.
    if (ctrlKey || metaKey || altKey) return null;
    if (key === "Backspace") return actions.erase;
    return [...key].length === 1 ? () => actions.type(key, code) : null;
  }

  return {
    disarm,

    handleKeydown(event: KeyboardEvent): boolean {
      if (!isActive() || !ownTargets.includes(event.target)) return false;
      const isComposing = event.isComposing || event.keyCode === TAKEN;
      const act = isComposing ? null : actionOf(event);
      if (!act) return false;
      event.preventDefault();
      act();
      return true;
    },

    /**
     * Handles letters without a key of their own, such as accented letters and other scripts. Pasted text is
     * ignored.
     */
    handleText(event: InputEvent | CompositionEvent): void {
      const kind = event instanceof InputEvent ? event.inputType : "";
      if (!isActive() || kind === "insertCompositionText") return;
      event.preventDefault();
      const text = kind.startsWith("insertFrom") ? "" : (event.data ?? "");
      if (kind === "deleteContentBackward") actions.erase();
      else for (const letter of text.normalize()) actions.type(letter, "");
    },
  };
}
