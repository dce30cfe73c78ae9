/*
 * Builds the buttons for the typing test's options from the shared typing state. Each button
 * carries the change that it makes; a click applies it, begins a new test and draws the rows
 * again. Nothing appears until the caller runs the returned function.
 */
import type { TypingState } from "../../core/state/typing";
import type { TypingTestContext } from "./context";

interface Choice {
  label: string;
  /** The settings that this choice changes. Empty for the button that only restarts the test. */
  change: Partial<TypingState>;
  active: boolean;
}

const MODES = ["time", "words", "quote", "zen", "custom"] as const;
const SECONDS = [15, 30, 60, 120];
const WORD_COUNTS = [10, 25, 50, 100];
const QUOTE_SIZES = ["short", "medium", "long"] as const;

/** Shows the rows of options above the text. Choosing one starts a new test. */
export function createChoices({ typing, dom }: TypingTestContext, begin: () => void): () => void {
  function show(row: HTMLElement, choices: readonly Choice[]): void {
    const buttons = choices.map(({ label, change, active }) => {
      const button = document.createElement("button");
      button.type = "button";
      button.className = `typing-choice${active ? " is-active" : ""}`;
      button.ariaPressed = String(active);
      button.textContent = label;
      button.addEventListener("click", () => {
        // The order matters: `begin` has to find the new settings, and `draw` comes last because
        // it reads the resulting state and replaces the clicked button too.
        Object.assign(typing, change);
        begin();
        draw();
      });
      return button;
    });
    row.replaceChildren(...buttons);
  }

  function draw(): void {
    const { mode, punctuation, numbers } = typing;
    // The opposite value is fixed when the button is drawn. With punctuation on, it carries
    // `punctuation: false`, and the drawing after the click makes it `true` again.
    show(dom.typingToggleGroup, [
      { label: "@ punctuation", change: { punctuation: !punctuation }, active: punctuation },
      { label: "# numbers", change: { numbers: !numbers }, active: numbers },
    ]);
    show(dom.typingModeGroup, valuesOf(typing, "mode", MODES));
    // This row depends on the mode, so a click on a mode changes it through the same redrawing.
    show(dom.typingOptionGroup, optionsOf(typing, mode));
  }
  return draw;
}

function optionsOf(typing: TypingState, mode: TypingState["mode"]): Choice[] {
  switch (mode) {
    case "time":
      return valuesOf(typing, "duration", SECONDS);
    case "words":
      return valuesOf(typing, "wordCount", WORD_COUNTS);
    case "quote":
      return valuesOf(typing, "quoteSize", QUOTE_SIZES);
    case "zen":
      return [{ label: "live", change: {}, active: true }];
    case "custom":
      return [{ label: "text", change: {}, active: true }];
  }
}

/**
 * Makes one choice per value. With a duration of 30, `SECONDS` gives four buttons, and just "30"
 * is active. A value that isn't in the list leaves them all inactive.
 */
function valuesOf<Name extends keyof TypingState>(
  typing: TypingState,
  name: Name,
  values: readonly TypingState[Name][],
): Choice[] {
  return values.map((value) => ({
    label: String(value),
    change: { [name]: value },
    active: typing[name] === value,
  }));
}
