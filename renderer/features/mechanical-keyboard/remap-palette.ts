import { setText } from "../../core/texts";
import { noSuggestions, suggestionButton } from "../../he-workspace/keymap/suggestions";
import { lineIcon } from "../../ui/line-icon";
import { showSegments } from "../../ui/segments";
import type { KeyAction } from "./action-tables";
import type { MechanicalContext } from "./context";
import { suggestedActions } from "./remap-search";

export interface RemapPalette {
  /** Draws the bar under the keyboard: the selected keys, their layer and their action. */
  renderRemapPalette(): void;
  /** Clears the search. The next redraw shows that. */
  closeRemapSearch(): void;
}

/** Milliseconds that the list stays open after its box loses the focus. */
const LINGER = 100;
const NONE = -1;

const ICONS = {
  clear: "M18 6 6 18M6 6l12 12",
  arrow: "M5 12h14M12 5l7 7-7 7",
  search: "m21 21-4.3-4.3M19 11a8 8 0 1 1-16 0 8 8 0 0 1 16 0Z",
} as const;

/** Markup of the bar. The keyboard's own layers, keys and actions are added later. */
const PALETTE = `
  <div class="segments remap-layers" role="group" aria-label="Keyboard layer"></div>
  <div class="remap-source">
    <p><span>Selected key</span> <strong></strong></p>
    <button type="button" class="icon-button" aria-label="Clear selected keys" title="Clear selection"></button>
  </div>
  <div class="remap-search">
    <label for="mechanicalRemapSearch">Remapped to</label>
    <input id="mechanicalRemapSearch" type="text" role="combobox" autocomplete="off" spellcheck="false"
      aria-autocomplete="list" aria-controls="mechanicalRemapSuggestions" aria-expanded="false">
    <div id="mechanicalRemapSuggestions" class="remap-suggestions" role="listbox" aria-label="Actions" hidden></div>
  </div>
  <div class="remap-actions"><button type="button" class="button is-text">Reset</button></div>`;

export function createRemapPalette(context: MechanicalContext): RemapPalette {
  const { state, dom, ports, model, runtime, parts } = context;
  const { mechanicalRemapPalette: palette } = dom;
  palette.role = "group";
  palette.ariaLabel = "Remap keys";
  palette.innerHTML = PALETTE;
  const part = <Part extends HTMLElement>(selector: string) => palette.querySelector(selector) as Part;
  const layers = part(".remap-layers");
  const source = part(".remap-source strong");
  const clear = part<HTMLButtonElement>(".remap-source > button");
  const search = part<HTMLInputElement>(".remap-search > input");
  const list = part(".remap-suggestions");
  const reset = part<HTMLButtonElement>(".remap-actions > button");
  clear.append(lineIcon(ICONS.clear));
  part(".remap-source").after(lineIcon(ICONS.arrow));
  search.after(lineIcon(ICONS.search));
  let drawnLayers = "";
  let choices: KeyAction[] = [];
  /** Action that Enter chooses. There is none until the user types or presses an arrow key. */
  let marked = NONE;

  function showLayers(): void {
    const options = model.layers();
    const labels = options.map(({ label }) => label);
    if (labels.join() !== drawnLayers) layers.replaceChildren();
    drawnLayers = labels.join();
    const shown = options.findIndex(({ layer }) => layer === runtime.layer);
    showSegments(layers, labels, shown, (place) => parts.showLayer(model.layers()[place]?.layer ?? 0));
  }

  function showSuggestions(): void {
    const { remapOpen: open, remapQuery, actionGroup } = runtime;
    const current = parts.selectedAction()?.id;
    choices = open ? suggestedActions(parts.actionGroups(), remapQuery, actionGroup) : [];
    marked = Math.min(marked, choices.length - 1);
    const options = choices.map((action, place) => {
      const { name: label, group } = action;
      const option = suggestionButton({
        ...{ id: optionId(place), label, place: group, offer: "Apply" },
        ...{ isCurrent: action.id === current, isMarked: place === marked },
      });
      option.addEventListener("click", () => choose(action));
      return option;
    });
    list.replaceChildren(...options);
    if (open && choices.length === 0) list.append(noSuggestions("Try another key or category."));
    list.hidden = !open;
    search.ariaExpanded = String(open);
    search.setAttribute("aria-activedescendant", marked === NONE ? "" : optionId(marked));
  }

  function choose(action: KeyAction): void {
    closeList();
    void parts.chooseRemapAction(action);
  }

  function openList(query: string): void {
    runtime.remapOpen = true;
    runtime.remapQuery = query;
    marked = query ? 0 : NONE;
    search.value = query;
    showSuggestions();
  }

  /** Returns the name of the current action. A single key also shows factory actions that aren't in the list. */
  function currentAction(mixed: string): string {
    const action = parts.selectedAction();
    if (action) return action.name;
    const [key, ...others] = parts.selectedKeys();
    if (!key) return "";
    return others.length > 0 ? mixed : (new Map(parts.keyLegends()).get(key.index)?.action ?? "");
  }

  function closeList(): void {
    closeRemapSearch();
    search.value = currentAction("");
    showSuggestions();
  }

  function closeRemapSearch(): void {
    runtime.remapOpen = false;
    runtime.remapQuery = "";
  }

  /**
   * Closes the list after a while, but not during a press: the actions next to the keyboard must not be redrawn under
   * the pointer.
   */
  function closeListSoon(): void {
    setTimeout(() => {
      if (document.activeElement === search) return;
      if (document.querySelector(":active")) closeListSoon();
      else if (runtime.remapOpen) closeList();
    }, LINGER);
  }

  function moveMark(step: number): void {
    if (!runtime.remapOpen) {
      openList("");
      return;
    }
    const start = marked === NONE && step < 0 ? 0 : marked;
    if (choices.length > 0) marked = (start + step + choices.length) % choices.length;
    showSuggestions();
    list.children[marked]?.scrollIntoView({ block: "nearest" });
  }

  /** Moves the focus back to the key for keyboard users. */
  function backToKey(): void {
    search.blur();
    parts.keycap(runtime.selectionAnchor ?? -1)?.focus({ preventScroll: true });
  }

  const keys: Readonly<Record<string, () => unknown>> = {
    ArrowDown: () => moveMark(1),
    ArrowUp: () => moveMark(-1),
    Enter() {
      const option = runtime.remapOpen && marked !== NONE ? list.children[marked] : null;
      if (!(option instanceof HTMLElement)) return;
      // While the keyboard gets a profile, clicks wait.
      option.click();
      closeList();
      backToKey();
    },
    Escape() {
      closeList();
      backToKey();
    },
  };

  function pressKey(event: KeyboardEvent): void {
    const act = event.isComposing ? undefined : keys[event.key];
    if (!act) return;
    event.preventDefault();
    event.stopPropagation();
    act();
  }

  clear.addEventListener("click", () => {
    backToKey();
    parts.clearSelection();
  });
  reset.addEventListener("click", async () => {
    await ports.runAction(reset, () => parts.resetSelectedRemap());
    // The button is hidden now and has lost the focus.
    if (document.activeElement === document.body) backToKey();
  });
  search.addEventListener("focus", () => openList(""));
  search.addEventListener("click", () => runtime.remapOpen || openList(""));
  search.addEventListener("input", () => openList(search.value));
  search.addEventListener("blur", closeListSoon);
  search.addEventListener("keydown", pressKey);
  // Keep the focus in the box while the user chooses an action from its list.
  list.addEventListener("mousedown", (event) => event.preventDefault());

  return {
    closeRemapSearch,

    renderRemapPalette() {
      palette.hidden = state.activeTab !== "keymap";
      if (palette.hidden) return;
      const selected = parts.selectedKeys();
      const [first, ...others] = selected;
      const name = others.length > 0 ? `${selected.length} keys` : (first?.name ?? "No key selected");
      palette.classList.toggle("is-empty", !first);
      showLayers();
      setText(source, name);
      source.title = name;
      clear.hidden = !first;

      search.disabled = !first;
      search.placeholder = first ? "Search actions" : "Select a key first";
      // Keep the text that the user is typing.
      if (!runtime.remapOpen) search.value = currentAction("Mixed mappings");
      showSuggestions();
      reset.hidden = selected.every((key) => parts.hasDefaultMapping(key, runtime.layer));
    },
  };
}

function optionId(place: number): string {
  return `mechanicalRemapOption${place}`;
}
