import type { PageClock } from "./clock";

/** Thrown if a user couldn't do this now, for example because a control is hidden, disabled or covered. */
export class Impossible extends Error {}

export interface Hands {
  /** Clicks the first control that can be seen. `text` is the whole text of the control, or how it begins. */
  tap(selector: string, text?: string): void;
  /** Switches a checkbox on or off. Throws if it already is, because users do nothing then. */
  flip(selector: string, isOn: boolean): void;
  /** Types into a field and leaves it. */
  type(selector: string, value: string | number): void;
  /** Finds something in a search box, chooses it with Enter and applies it with a second one. */
  search(selector: string, text: string): void;
  /** Chooses an option of one of the page's own lists. */
  pick(field: string, option: string): void;
  /** Returns the elements that can be seen. */
  seen(selector: string, text?: string): HTMLElement[];
  /** Lets time pass until something is there, as a user would wait for it. */
  until(isSo: () => unknown, within?: number): Promise<void>;
}

const STEP_MS = 20;

export function createHands(clock: PageClock): Hands {
  function seen(selector: string, text = ""): HTMLElement[] {
    return [...document.querySelectorAll<HTMLElement>(selector)].filter(
      (element) =>
        element.checkVisibility({ visibilityProperty: true }) &&
        (element.textContent ?? "").trim().startsWith(text),
    );
  }

  function find(selector: string, text = ""): HTMLElement {
    const found = seen(selector, text);
    const [element] = [...found.filter((each) => each.textContent?.trim() === text), ...found];
    if (!element) throw new Impossible(`there is no ${selector} ${text}`);
    if (element.matches(":disabled, [aria-disabled=true], [inert] *")) {
      throw new Impossible(`${selector} ${text} is disabled`);
    }
    return element;
  }

  /** Closes a dialog or a notice in front of the element. Throws if something else covers it. */
  function uncovered(element: HTMLElement): HTMLElement {
    element.scrollIntoView({ block: "center", inline: "center", behavior: "instant" });
    const { left, top, width, height } = element.getBoundingClientRect();
    const there = () => document.elementFromPoint(left + width / 2, top + height / 2);
    const label = element.closest("label");
    const isReached = (there: Element | null) =>
      there !== null && (element.contains(there) || there.contains(element) || label?.contains(there));
    if (!isReached(there()))
      there()
        ?.closest(".modal-overlay, .notice")
        ?.querySelector<HTMLElement>(':is([aria-label^="Close"], [aria-label^="Dismiss"])')
        ?.click();
    if (isReached(there())) return element;
    throw new Impossible(`something covers ${element.outerHTML.slice(0, 80)}`);
  }

  function tap(selector: string, text?: string): void {
    const element = uncovered(find(selector, text));
    element.focus();
    element.click();
  }

  function enterText(selector: string, text: string): HTMLInputElement {
    const field = uncovered(find(selector)) as HTMLInputElement;
    field.focus();
    field.value = text;
    field.dispatchEvent(new InputEvent("input", { bubbles: true }));
    return field;
  }

  return {
    seen,
    tap,

    flip(selector, isOn) {
      const { checked } = find(selector) as HTMLInputElement;
      if (checked === isOn) throw new Impossible(`${selector} already is ${isOn ? "on" : "off"}`);
      tap(selector);
    },

    type(selector, value) {
      const field = enterText(selector, String(value));
      field.dispatchEvent(new Event("change", { bubbles: true }));
      field.blur();
    },

    search(selector, text) {
      const field = enterText(selector, text);
      const enter = () => new KeyboardEvent("keydown", { key: "Enter", bubbles: true });
      for (let times = 0; times < 2; times += 1) field.dispatchEvent(enter());
    },

    pick(field, option) {
      tap(`${field} .enhanced-select-button`);
      tap(`${field} .enhanced-select-option`, option);
    },

    async until(isSo, within = 3000) {
      for (let waited = 0; !isSo(); waited += STEP_MS) {
        if (waited >= within) throw new Impossible(`this never became true: ${isSo}`);
        await clock.pass(STEP_MS);
      }
    },
  };
}
