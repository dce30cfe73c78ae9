import { findEnabledOption, findTypedOption } from "./option-search";

const SEARCH_PAUSE_MS = 900;

interface Mirror {
  select: HTMLSelectElement;
  root: HTMLElement;
  button: HTMLButtonElement;
  menu: HTMLElement;
  /** The option in an open list that Enter would choose. */
  mark: HTMLOptionElement | undefined;
  search: string;
  searchTimer: number;
  originalTabIndex: string | null;
  observer: MutationObserver;
  listeners: AbortController;
}

/**
 * Shows every native `select.control` as a button with a custom list. The native select keeps the value: a
 * choice sets it and fires its events. Keys only move a mark in the list until the user presses Enter or
 * Space, because many choices are written to a device at once.
 */
export function createEnhancedSelectController() {
  const mirrors = new Map<HTMLSelectElement, Mirror>();

  function enhanceAll(root: ParentNode = document): void {
    for (const select of root.querySelectorAll<HTMLSelectElement>("select.control")) {
      if (!mirrors.has(select)) enhance(select);
    }
  }

  function enhance(select: HTMLSelectElement): void {
    const mirror = createMirror(select, () => refresh(select));
    mirrors.set(select, mirror);
    const { button, root, menu, listeners } = mirror;
    const { signal } = listeners;
    button.addEventListener("click", (event) => {
      event.stopPropagation();
      setOpen(mirror, !isOpen(mirror));
    });
    root.addEventListener("keydown", (event) => handleKey(mirror, event));
    // Otherwise a click on the list's edge would count as a click on the label around it.
    menu.addEventListener("click", (event) => event.preventDefault());
    select.addEventListener("change", () => refresh(select), { signal });
    // A click on the label's text focuses the native select, which isn't visible.
    select.addEventListener("focus", () => button.focus(), { signal });
    select.classList.add("is-enhanced-native");
    select.tabIndex = -1;
    select.ariaHidden = "true";
    select.after(root);
    refresh(select);
  }

  function refresh(select: HTMLSelectElement): void {
    const mirror = mirrors.get(select);
    if (!mirror) return;
    const { button, menu } = mirror;
    const label = labelText(select);
    const shown = select.selectedOptions[0] ?? select.options[0];
    button.disabled = select.disabled;
    button.textContent = shown?.label ?? "";
    button.ariaLabel = label ? `${label}: ${button.textContent}` : null;
    menu.ariaLabel = label || null;
    showOptions(mirror);
    showMark(mirror);
  }

  /**
   * Fills an open list and empties a closed one, because the page has thousands of options and most are never
   * viewed.
   */
  function showOptions(mirror: Mirror): void {
    const { select, menu } = mirror;
    const options = isOpen(mirror) ? [...select.options] : [];
    menu.replaceChildren(
      ...options.map((option) => {
        const item = createOptionButton(option);
        item.addEventListener("click", () => choose(mirror, option));
        item.addEventListener("pointermove", () => {
          if (option.disabled || mirror.mark === option) return;
          mirror.mark = option;
          showMark(mirror, false);
        });
        return item;
      }),
    );
  }

  /** Closes the list and sets the native select as the user would there. Does nothing for a disabled option. */
  function choose(mirror: Mirror, option: HTMLOptionElement | undefined): void {
    if (!option || option.disabled) return;
    const { select } = mirror;
    mirror.search = "";
    setOpen(mirror, false);
    select.selectedIndex = option.index;
    select.dispatchEvent(new Event("input", { bubbles: true }));
    select.dispatchEvent(new Event("change", { bubbles: true }));
    refresh(select);
  }

  function setOpen(mirror: Mirror, open: boolean): void {
    if (open === isOpen(mirror)) return;
    const { root, button, menu, select } = mirror;
    if (open) close(root);
    // Move the focus to the button, or it would be lost with the list.
    else if (menu.contains(document.activeElement)) button.focus({ preventScroll: true });
    root.classList.toggle("is-open", open);
    button.ariaExpanded = String(open);
    mirror.mark = open ? select.selectedOptions[0] : undefined;
    showOptions(mirror);
    // In the top layer, no panel or dialog can cut off the list.
    if (root.isConnected) menu.togglePopover({ force: open, source: button });
    showMark(mirror);
    // Screen readers read the marked option of the focused list.
    if (open) menu.focus({ preventScroll: true });
  }

  function close(except: Element | null = null): void {
    for (const mirror of mirrors.values()) {
      if (mirror.root !== except && isOpen(mirror)) setOpen(mirror, false);
    }
  }

  function handleKey(mirror: Mirror, event: KeyboardEvent): void {
    if (event.metaKey || event.ctrlKey || event.altKey) return;
    // Tab goes from the list to the next field.
    if (event.key === "Tab") setOpen(mirror, false);
    // Escape closes only the open list. The next one closes the dialog around it.
    if (event.key === "Escape" && isOpen(mirror)) event.stopPropagation();
    const options = [...mirror.select.options];
    const markFrom = (start: number | undefined, direction: 1 | -1) =>
      moveTo(mirror, findEnabledOption(options, start ?? -1, direction));
    const current = () => (isOpen(mirror) ? mirror.mark?.index : mirror.select.selectedIndex);
    const chooseOrOpen = () => {
      if (isOpen(mirror)) choose(mirror, mirror.mark);
      else setOpen(mirror, true);
    };
    const keys: Record<string, () => void> = {
      Escape: () => setOpen(mirror, false),
      Enter: chooseOrOpen,
      " ": chooseOrOpen,
      ArrowDown: () => markFrom(current(), 1),
      ArrowUp: () => markFrom(current(), -1),
      Home: () => markFrom(-1, 1),
      End: () => markFrom(-1, -1),
      Backspace: () => setSearch(mirror, mirror.search.slice(0, -1)),
    };
    const command = keys[event.key];
    if (command) command();
    else if (event.key.length === 1) {
      setSearch(mirror, mirror.search + event.key);
      moveTo(mirror, findTypedOption(options, mirror.search));
    } else return;
    event.preventDefault();
  }

  /** Marks an option, if one was found, and opens the list. */
  function moveTo(mirror: Mirror, option: HTMLOptionElement | undefined): void {
    if (!option) return;
    setOpen(mirror, true);
    mirror.mark = option;
    showMark(mirror);
  }

  function destroy(root: Document | Element = document): void {
    for (const [select, mirror] of mirrors) {
      if (root !== document && select.isConnected && !root.contains(select)) continue;
      clearTimeout(mirror.searchTimer);
      mirror.observer.disconnect();
      mirror.listeners.abort();
      mirror.root.remove();
      select.classList.remove("is-enhanced-native");
      select.ariaHidden = null;
      if (mirror.originalTabIndex === null) select.removeAttribute("tabindex");
      else select.setAttribute("tabindex", mirror.originalTabIndex);
      mirrors.delete(select);
    }
  }

  return Object.freeze({ enhanceAll, refresh, close, destroy });
}

function createMirror(select: HTMLSelectElement, onMutation: () => void): Mirror {
  const root = document.createElement("div");
  root.className = "enhanced-select";
  const button = document.createElement("button");
  button.type = "button";
  button.className = "enhanced-select-button";
  button.ariaHasPopup = "listbox";
  button.ariaExpanded = "false";
  const menu = document.createElement("div");
  menu.className = "enhanced-select-menu";
  menu.role = "listbox";
  menu.popover = "manual";
  menu.tabIndex = -1;
  root.append(button, menu);
  const observer = new MutationObserver(onMutation);
  observer.observe(select, {
    childList: true,
    subtree: true,
    attributes: true,
    attributeFilter: ["selected", "disabled", "label"],
  });
  const originalTabIndex = select.getAttribute("tabindex");
  const listeners = new AbortController();
  return {
    select,
    root,
    button,
    menu,
    mark: undefined,
    search: "",
    searchTimer: 0,
    originalTabIndex,
    observer,
    listeners,
  };
}

function createOptionButton(option: HTMLOptionElement): HTMLButtonElement {
  const item = document.createElement("button");
  item.type = "button";
  item.className = "enhanced-select-option";
  // Unique, because only one list is open at a time.
  item.id = `enhancedSelectOption${option.index}`;
  item.role = "option";
  item.tabIndex = -1;
  item.disabled = option.disabled;
  item.dataset.value = option.value;
  item.ariaSelected = String(option.selected);
  item.classList.toggle("is-active", option.selected);
  item.textContent = option.label;
  return item;
}

function isOpen(mirror: Mirror): boolean {
  return mirror.root.classList.contains("is-open");
}

/**
 * Shows the mark in an open list. It stays on its option when the list is redrawn, even with new elements.
 */
function showMark(mirror: Mirror, scrolls = true): void {
  const { select, menu, mark } = mirror;
  const options = [...menu.children];
  if (options.length === 0) return;
  if (!mark || !select.contains(mark)) {
    mirror.mark = [...select.options].find(({ value }) => value === mark?.value) ?? select.selectedOptions[0];
  }
  const marked = options[mirror.mark?.index ?? -1];
  for (const item of options) item.classList.toggle("is-marked", item === marked);
  if (marked) menu.setAttribute("aria-activedescendant", marked.id);
  else menu.removeAttribute("aria-activedescendant");
  // The list must not scroll while the user points at it.
  if (scrolls) marked?.scrollIntoView({ block: "nearest" });
}

/** Remembers the typed characters as one word until the user pauses. */
function setSearch(mirror: Mirror, search: string): void {
  mirror.search = search;
  clearTimeout(mirror.searchTimer);
  mirror.searchTimer = window.setTimeout(() => {
    mirror.search = "";
  }, SEARCH_PAUSE_MS);
}

function labelText(select: HTMLSelectElement): string {
  // Reading `labels` searches the whole page, so try this first.
  const label = select.closest("label") ?? select.labels[0];
  const caption = label?.contains(select) ? label.querySelector(":scope > span") : label;
  const isShown = (node: Node) => !(node instanceof HTMLElement && node.hidden);
  const shown = [...(caption?.childNodes ?? [])].filter(isShown).map((node) => node.textContent);
  return select.ariaLabel ?? shown.join("").trim();
}
