import { findEnabledOption, findTypedOption } from "./option-search";

const SEARCH_PAUSE_MS = 900;

interface Mirror {
  select: HTMLSelectElement;
  root: HTMLElement;
  button: HTMLButtonElement;
  menu: HTMLElement;
  search: string;
  searchTimer: number;
  originalTabIndex: string | null;
  observer: MutationObserver;
  listeners: AbortController;
}

/**
 * Shows every native `select.control` as a button with a list box of its own look. The native select stays
 * the one source of truth: a choice here sets its value and emits its events.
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
    button.addEventListener("keydown", (event) => handleKey(mirror, event));
    // A click on the list's own edge must not count as one on the label around it.
    menu.addEventListener("click", (event) => event.preventDefault());
    select.addEventListener("change", () => refresh(select), { signal });
    // A click on the label's text focuses the native select, which nobody can see.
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
    showActiveOption(mirror);
  }

  /** Only an open list has them: the page has thousands, and most are never looked at. */
  function showOptions(mirror: Mirror): void {
    const { select, menu } = mirror;
    const options = isOpen(mirror) ? [...select.options] : [];
    menu.replaceChildren(
      ...options.map((option) => {
        const item = createOptionButton(option);
        item.addEventListener("click", () => {
          mirror.search = "";
          // The option goes with the list, and the next key press should still be for this select.
          mirror.button.focus();
          if (choose(select, option)) setOpen(mirror, false);
        });
        return item;
      }),
    );
  }

  /** Sets the native select as a person would; false when the option can't be chosen. */
  function choose(select: HTMLSelectElement, option: HTMLOptionElement | undefined): boolean {
    if (!option || option.disabled) return false;
    select.selectedIndex = option.index;
    select.dispatchEvent(new Event("input", { bubbles: true }));
    select.dispatchEvent(new Event("change", { bubbles: true }));
    refresh(select);
    return true;
  }

  function setOpen(mirror: Mirror, open: boolean): void {
    if (open === isOpen(mirror)) return;
    if (open) close(mirror.root);
    mirror.root.classList.toggle("is-open", open);
    mirror.button.ariaExpanded = String(open);
    showOptions(mirror);
    // In the top layer the list is cut off by no panel or dialog around it.
    if (mirror.root.isConnected) mirror.menu.togglePopover({ force: open, source: mirror.button });
    showActiveOption(mirror);
  }

  function close(except: Element | null = null): void {
    for (const mirror of mirrors.values()) {
      if (mirror.root !== except && isOpen(mirror)) setOpen(mirror, false);
    }
  }

  function handleKey(mirror: Mirror, event: KeyboardEvent): void {
    if (event.metaKey || event.ctrlKey || event.altKey) return;
    // The list itself is no stop on the way to the next field.
    if (event.key === "Tab") setOpen(mirror, false);
    // Escape closes the open list first; only the next one is for the dialog around it.
    if (event.key === "Escape" && isOpen(mirror)) event.stopPropagation();
    const { select } = mirror;
    const options = [...select.options];
    const step = (option: HTMLOptionElement | undefined) => {
      if (!option) return;
      setOpen(mirror, true);
      choose(select, option);
    };
    const keys: Record<string, () => void> = {
      Escape: () => setOpen(mirror, false),
      Enter: () => setOpen(mirror, !isOpen(mirror)),
      " ": () => setOpen(mirror, !isOpen(mirror)),
      ArrowDown: () => step(findEnabledOption(options, select.selectedIndex, 1)),
      ArrowUp: () => step(findEnabledOption(options, select.selectedIndex, -1)),
      Home: () => step(findEnabledOption(options, -1, 1)),
      End: () => step(findEnabledOption(options, -1, -1)),
      Backspace: () => setSearch(mirror, mirror.search.slice(0, -1)),
    };
    const command = keys[event.key];
    if (command) command();
    else if (event.key.length === 1) {
      setSearch(mirror, mirror.search + event.key);
      step(findTypedOption(options, mirror.search));
    } else return;
    event.preventDefault();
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
  return { select, root, button, menu, search: "", searchTimer: 0, originalTabIndex, observer, listeners };
}

function createOptionButton(option: HTMLOptionElement): HTMLButtonElement {
  const item = document.createElement("button");
  item.type = "button";
  item.className = "enhanced-select-option";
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

function showActiveOption({ menu }: Mirror): void {
  menu.querySelector(".is-active")?.scrollIntoView({ block: "nearest" });
}

/** What is typed counts as one word until the person pauses. */
function setSearch(mirror: Mirror, search: string): void {
  mirror.search = search;
  clearTimeout(mirror.searchTimer);
  mirror.searchTimer = window.setTimeout(() => {
    mirror.search = "";
  }, SEARCH_PAUSE_MS);
}

function labelText(select: HTMLSelectElement): string {
  // Asking for `labels` first would search the whole page.
  const label = select.closest("label") ?? select.labels[0];
  const caption = label?.contains(select) ? label.querySelector(":scope > span") : label;
  return select.ariaLabel ?? caption?.textContent?.trim() ?? "";
}
