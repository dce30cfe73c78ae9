/*
 * Draws the category tabs and action buttons beside the keyboard, and marks the active tab and the
 * staged action. Clicking a tab changes the palette in the shared state and renders again, while
 * clicking an action hands it to the page's keymap. Each render compares the wanted groups with
 * those drawn last, so buttons stay in place while that list is the same, and only their marks are
 * updated.
 */
import type { Studio } from "../../core/page";
import { getActionLabel } from "../keys/labels";
import { keyIdentity, type LibraryKey } from "../keys/library";
import { actionButton, actionSection } from "./action-chips";
import { followArrows } from "./arrow-focus";
import { actionPlace, REMAP_CATEGORIES, remapKeyGroups } from "./remap-search";

export interface KeyPanel {
  /** Draws the actions next to the keyboard, by category and group. */
  renderKeyGroups(): void;
}

export function createKeyPanel({ state, dom, page }: Studio): KeyPanel {
  let chips: { key: LibraryKey; button: HTMLButtonElement }[] = [];
  let drawn = "";
  let filter = "";
  let settleTabs: (() => void) | null = null;
  let settleChips: (() => void) | null = null;

  function drawCategories(): void {
    const tabs = REMAP_CATEGORIES.map(({ id, label }) => {
      const tab = actionButton(label, () => {
        state.remapPalette = { ...state.remapPalette, group: id };
        renderKeyGroups();
      });
      tab.role = "tab";
      return tab;
    });
    dom.keymapCategories.replaceChildren(...tabs);
  }

  function chip(key: LibraryKey): HTMLButtonElement {
    const button = actionButton(getActionLabel(key), () =>
      page.keymap.stageRemapForSelection(key, "Key mapping skipped"),
    );
    button.title = key.code.startsWith("Numpad") ? `${key.name} · ${actionPlace(key)}` : key.name || key.code;
    chips.push({ key, button });
    return button;
  }

  function drawGroups(groups: ReturnType<typeof remapKeyGroups>): void {
    // Emptied first because `chip` adds each new button to this list. Buttons from the last
    // drawing would otherwise still be marked after leaving the page.
    chips = [];
    const sections = groups.map(({ title, keys }) => actionSection(title, keys.map(chip)));
    const { keyGroups } = dom;
    const { scrollTop, scrollHeight } = keyGroups;
    keyGroups.replaceChildren(...(sections.length > 0 ? sections : [nothingFound()]));
    // Recently used actions are added at the top. Keep the scroll position relative to what the user is looking at.
    const sameFilter = filter === JSON.stringify(state.remapPalette);
    // A user at 120 px in a list that grows from 900 to 940 px lands at 160, on the same buttons.
    // A list at 0 stays at the top, and a changed palette starts there too.
    keyGroups.scrollTop = sameFilter && scrollTop > 0 ? scrollTop + keyGroups.scrollHeight - scrollHeight : 0;
    filter = JSON.stringify(state.remapPalette);
  }

  function renderKeyGroups(): void {
    settleTabs ??= followArrows(dom.keymapCategories);
    settleChips ??= followArrows(dom.keyGroups);
    if (dom.keymapCategories.childElementCount === 0) drawCategories();
    // Tabs are matched by position, which works because they are drawn once, in the order of
    // `REMAP_CATEGORIES`.
    for (const [position, { id }] of REMAP_CATEGORIES.entries()) {
      const tab = dom.keymapCategories.children[position] as HTMLElement;
      tab.classList.toggle("is-active", id === state.remapPalette.group);
      tab.ariaSelected = String(id === state.remapPalette.group);
    }
    settleTabs();

    // If only the staged action changes, keep the buttons, and with them focus and scroll position.
    const groups = remapKeyGroups(state);
    const wanted = groups.map(({ title, keys }) => [title, ...keys.map(({ code }) => code)].join()).join(";");
    // No groups give "", the same as the initial `drawn`, so the check for missing chips is what
    // gets the note drawn on the first call.
    if (wanted !== drawn || chips.length === 0) drawGroups(groups);
    drawn = wanted;
    const staged = state.pendingKey && keyIdentity(state.pendingKey);
    for (const { key, button } of chips) {
      const active = keyIdentity(key) === staged;
      button.classList.toggle("is-active", active);
      button.ariaPressed = String(active);
    }
    settleChips();
  }

  return { renderKeyGroups };
}

function nothingFound(): HTMLElement {
  const note = document.createElement("p");
  note.className = "key-groups-empty";
  const title = document.createElement("strong");
  title.textContent = "No matching actions";
  note.append(title, "Try another search or choose a different category.");
  return note;
}
