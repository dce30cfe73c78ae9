/*
 * Fills the strip under the keyboard according to the open section. `renderAxisBars` gets either
 * depth bars or a list of shortcuts, turns shortcuts into buttons and passes them to `show`, which
 * changes the page only if the buttons differ. Buttons are reused between drawings, and `shown`
 * links each one to its latest shortcut.
 */
import { $$ } from "../../core/dom";
import type { Studio } from "../../core/page";
import { errorMessage, setText } from "../../core/texts";
import { isSecondClick } from "../../ui/second-click";
import { span } from "../../ui/span";
import { depthBars } from "./depth-bars";
import { gamepadStrip } from "./gamepad";
import { keymapStrip } from "./keymap";
import { lightingStrip } from "./lighting";
import { performanceStrip } from "./performance";
import type { Shortcut, ShortcutStrip } from "./shortcut";
import { socdStrip } from "./socd";

export interface SidePanel {
  /** Draws the strip under the keyboard: live depth in the trigger section, shortcuts in the others. */
  renderAxisBars(): void;
}

/** Strips by section. All other sections show that of the key map. */
const STRIPS: Readonly<Record<string, (studio: Studio) => ShortcutStrip>> = {
  lighting: lightingStrip,
  performance: performanceStrip,
  socd: socdStrip,
  gamepad: gamepadStrip,
};

export function createSidePanel(studio: Studio): SidePanel {
  const { state, dom, page } = studio;

  /** What each button on the page does now. */
  const shown = new WeakMap<Element, Shortcut>();

  function newButton(label: string): HTMLButtonElement {
    const button = document.createElement("button");
    button.type = "button";
    button.className = "axis-shortcut";
    button.append(span("", label));
    button.addEventListener("click", (event) => {
      // Looked up at the click and not when the button is made, since a later drawing may have
      // given the button a new shortcut.
      const { question, feedback, run } = shown.get(button) as Shortcut;
      // With a question, the action only runs once `isSecondClick` accepts the click.
      if (question && !isSecondClick(button, question, event)) return;
      void (feedback ? page.core.runButtonFeedback(button, run, renderAxisBars) : attempt(run));
    });
    return button;
  }

  /** Returns the shortcut's button. It stays while the strip is drawn again, with its question and its progress. */
  function shortcutButton(shortcut: Shortcut, place: number): HTMLButtonElement {
    const { label, active = false, disabled = false, feedback = false } = shortcut;
    const present = dom.axisBars.children[place];
    // Both place and label must match. When "Gamepad: Off" becomes "Gamepad: On", a new button is
    // made, so a question asked for the old action can't confirm the new one.
    const isSame = present instanceof HTMLButtonElement && shown.get(present)?.label === label;
    const button = isSame ? present : newButton(label);
    shown.set(button, shortcut);
    button.classList.toggle("is-active", active);
    button.classList.toggle("feedback-button", feedback);
    // While feedback is running, the button's disabled state is left alone.
    if (!page.core.buttonFeedbackActive(button)) button.disabled = disabled;
    return button;
  }

  async function attempt(run: Shortcut["run"]): Promise<void> {
    try {
      // Inside the `try`, `await` covers actions that throw at once as well as those whose promise
      // is rejected.
      await run();
    } catch (error) {
      page.core.log("Action failed", errorMessage(error));
    }
  }

  function show(title: string, label: string, kind: string, buttons: HTMLButtonElement[]): void {
    const { axisBars } = dom;
    const present = [...axisBars.children];
    setText(dom.axisTitle, title);
    setText(dom.axisLabel, label);
    axisBars.className = `axis-bars ${kind}`;
    // Inserting the same buttons again would take them out of the page for a moment, and the
    // focused one would lose its focus.
    if (present.length === buttons.length && buttons.every((button, place) => button === present[place]))
      return;
    // Must be read before the buttons are replaced. It is -1 if the focus is elsewhere; otherwise
    // the new button at the same place gets it, if there is one.
    const focused = present.indexOf(document.activeElement as Element);
    axisBars.replaceChildren(...buttons);
    // Keep the focus for keyboard users.
    if (focused >= 0) buttons[focused]?.focus();
  }

  function renderAxisBars(): void {
    // Bars from the last drawing may be gone or belong to other keys. `depthBars` fills the cache
    // again, and in other sections it stays empty.
    state.axisButtonCache.clear();
    if (state.activeTab === "trigger" && state.layout) {
      show("Analog depth", "Trigger tuning", "is-trigger", depthBars(studio, $$(".axis-key", dom.axisBars)));
      return;
    }
    // The trigger section has no strip of its own, so without a layout it shows that of the key
    // map.
    const { title, label, shortcuts } = (STRIPS[state.activeTab] ?? keymapStrip)(studio);
    show(title, label, "is-shortcuts", shortcuts.map(shortcutButton));
  }

  return { renderAxisBars };
}
