/*
 * Offers the actions that the selected keys can get, in groups, with a row of group buttons as a
 * filter. A render reads the selection and the groups from `parts`, rebuilds buttons only if what
 * they offer has changed, and then updates the marks and disabled states of the buttons that are
 * there. A click on an action goes to `parts.chooseRemapAction`. A click on a group sets
 * `runtime.actionGroup`, which the suggestions in the bar under the keyboard also follow.
 */
import { setText } from "../../core/texts";
import type { MacroEvent } from "../../devices/mechanical-manager";
import { actionButton, actionSection } from "../../he-workspace/keymap/action-chips";
import { followArrows } from "../../he-workspace/keymap/arrow-focus";
import { type KeyAction, macroSlotOf } from "./action-tables";
import type { MechanicalContext } from "./context";

export interface RemapPanel {
  /** Draws the list of actions next to the keyboard, by group. */
  renderRemapPanel(): void;
}

export function createRemapPanel(context: MechanicalContext): RemapPanel {
  const { dom, runtime, parts } = context;
  const { mechanicalKeymapCategories: categories, mechanicalKeymapActions: list } = dom;
  const settleCategories = followArrows(categories);
  const settleChips = followArrows(list);
  let chips: { action: KeyAction; button: HTMLButtonElement }[] = [];
  let drawnCategories = "";
  let drawnList = "";

  function chooseGroup(name: string): void {
    // A second click on the chosen group removes the filter: null shows the actions of all groups.
    runtime.actionGroup = runtime.actionGroup === name ? null : name;
    renderRemapPanel();
  }

  function drawCategories(names: readonly string[]): void {
    const buttons = names.map((name) => actionButton(name, () => chooseGroup(name)));
    categories.replaceChildren(...buttons);
  }

  function chip(action: KeyAction): HTMLButtonElement {
    const button = actionButton(action.name, () => parts.chooseRemapAction(action));
    chips.push({ action, button });
    return button;
  }

  function drawList(groups: ReturnType<typeof parts.actionGroups>): void {
    // `chip` refills this array while the sections are built, so it must be emptied first.
    // Otherwise later renders would go on updating buttons that have left the page.
    chips = [];
    list.replaceChildren(...groups.map(({ name, actions }) => actionSection(name, actions.map(chip))));
    list.scrollTop = 0;
  }

  /** Draws the panel. While the actions are the same, it keeps the buttons, and with them focus and scroll position. */
  function renderRemapPanel(): void {
    const keys = parts.selectedKeys();
    const title = keys.length > 1 ? `${keys.length} keys` : (keys[0]?.name ?? "Choose an action");
    setText(dom.mechanicalKeymapTitle, title);

    const groups = parts.actionGroups();
    const names = groups.map(({ name }) => name);
    if (names.join() !== drawnCategories) drawCategories(names);
    drawnCategories = names.join();
    for (const button of categories.querySelectorAll("button")) {
      // The chosen group is recognized by the button's text, so that text must be exactly the
      // group's name.
      mark(button, button.textContent === runtime.actionGroup);
    }
    settleCategories();

    const shown = groups.filter(({ name }) => runtime.actionGroup === null || name === runtime.actionGroup);
    const offered = shown.flatMap(({ actions }) => actions.map(({ id, name }) => id + name)).join();
    if (offered !== drawnList) drawList(shown);
    drawnList = offered;
    // Without a common action this is undefined, and no button gets the mark.
    const current = parts.selectedAction()?.id;
    const isUsable = keys.length > 0;
    // If no button can have the focus, keyboard users scroll the list itself.
    if (isUsable) list.removeAttribute("tabindex");
    else list.tabIndex = 0;
    for (const { action, button } of chips) {
      const slot = macroSlotOf(action);
      // A macro can gain or lose its steps while the list stays the same, so this runs on each
      // render and not only in `drawList`.
      if (slot !== null) showMacroSlot(button, runtime.macros[slot] ?? []);
      button.disabled = !isUsable;
      mark(button, action.id === current);
    }
    settleChips();
  }

  return { renderRemapPanel };
}

function showMacroSlot(button: HTMLElement, events: readonly MacroEvent[]): void {
  button.classList.toggle("has-steps", events.length > 0);
  button.title = events.length > 0 ? "" : "This macro is empty";
}

function mark(button: HTMLElement, on: boolean): void {
  button.classList.toggle("is-active", on);
  button.ariaPressed = String(on);
}
