import type { TypingTestContext } from "./context";

const ARMED_MS = 1400;
/** Key code of a press that an input method has taken. On macOS its first one doesn't count as composing yet. */
const TAKEN = 229;

interface Actions {
  type(letter: string, code: string): void;
  erase(): void;
  restart(): void;
}

export function createKeys({ typing, dom, isActive }: TypingTestContext, actions: Actions) {
  /** Keys of a control that has the focus are its own. */
  const ownTargets: readonly (EventTarget | null)[] = [document.body, dom.typingWrap, dom.typingInput];

  function disarm(): void {
    clearTimeout(typing.restartArmedTimer ?? undefined);
    typing.restartArmed = false;
    dom.typingWrap.classList.remove("is-restart-armed");
  }

  /** For a moment Enter begins anew. */
  function arm(): void {
    disarm();
    typing.restartArmed = true;
    typing.restartArmedTimer = setTimeout(disarm, ARMED_MS);
    dom.typingWrap.classList.add("is-restart-armed");
  }

  function actionOf({ key, code, shiftKey, ctrlKey, metaKey, altKey }: KeyboardEvent): (() => void) | null {
    // Back to the controls, for those who have no mouse
    if (key === "Tab") return shiftKey ? null : arm;
    if (key === "Escape" || (key === "Enter" && typing.restartArmed)) return actions.restart;
    if ((ctrlKey || metaKey) && !altKey && key.toLowerCase() === "r") return actions.restart;
    // What AltGr and Option write comes as text.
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

    /** Letters that no single key stands for, as of accents and other scripts. Pasted text isn't typed. */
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
