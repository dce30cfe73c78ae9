import type { Studio } from "../../core/page";
import { parseDec, parseHex } from "../../devices/he-keyboard/numbers";
import { keyOptionLibrary, type LibraryKey } from "../keys/library";

type Filter = (key: LibraryKey) => boolean;

export interface KeySelects {
  /**
   * Fills a select with the key library, by name. Each option's value is the action's code. Without `value` the chosen
   * action stays. `blankLabel` adds an option that chooses nothing.
   */
  populateKeySelect(select: HTMLSelectElement, value?: string, blankLabel?: string, filter?: Filter): void;
  refreshKeySelects(): void;
}

/** Returns whether an action is a usage of the keyboard page. Combos and opposing keys can only store those. */
const isPlainKey = (key: LibraryKey) => parseDec(key.code1) === 0;
const isModifier = (key: LibraryKey) => {
  const usage = parseHex(key.hidCode);
  return isPlainKey(key) && usage >= 0xe0 && usage <= 0xe7;
};

export function createKeySelects({ state, dom, page }: Studio): KeySelects {
  /** Choices in each select. Unchanged ones stay, because the selects have thousands of options together. */
  const offers = new WeakMap<HTMLSelectElement, string>();

  function populateKeySelect(
    select: HTMLSelectElement,
    value = "",
    blankLabel = "",
    filter: Filter = () => true,
  ): void {
    const kept = value || select.value;
    const choices = keyOptionLibrary(state)
      .filter(filter)
      .map(({ name, code }) => [name || code, code]);
    if (blankLabel) choices.unshift([blankLabel, ""]);
    const offer = JSON.stringify(choices);
    if (offers.get(select) !== offer) {
      select.replaceChildren(...choices.map(([name, code]) => new Option(name, code)));
      offers.set(select, offer);
    }
    const chosen = choices.findIndex(([, code]) => code === kept);
    select.selectedIndex = Math.max(chosen, 0);
    page.selects.refresh(select);
  }

  /** "None" is a choice too, so keep the current value once the list has had options. */
  function refill(select: HTMLSelectElement, first: string, ...offer: [blankLabel: string, filter?: Filter]) {
    populateKeySelect(select, select.options.length > 0 ? select.value : first, ...offer);
  }

  return {
    populateKeySelect,

    refreshKeySelects() {
      refill(dom.macroKeySelect, "KeyS", "");
      refill(dom.socdKey1, "KeyA", "", isPlainKey);
      refill(dom.socdKey2, "KeyD", "", isPlainKey);
      refill(dom.comboKey1, "ControlLeft", "", isModifier);
      refill(dom.comboKey2, "", "None", isModifier);
      refill(dom.comboKey3, "KeyC", "None", isPlainKey);
      page.advanced.refreshAdvancedKeySelects();
      page.selects.enhanceAll();
    },
  };
}
