/*
 * Brings the model's name in the header and the list of options in line with the layout and
 * connection in the state. Nothing here watches the state, so syncLayoutSelect has to be called
 * after either of them changes.
 */
import { $, $$, type StudioDom } from "../../core/dom";
import type { Studio } from "../../core/page";
import { setText } from "../../core/texts";
import { modelSupports } from "../../registry";

/** The keyboard's name in the header of its workspace. Its button opens the device library. */
export interface LayoutSelect {
  syncLayoutSelect(): void;
}

/** Closes the list of models. It never opens, because the device library has replaced it. */
export function setLayoutSelectOpen(
  { layoutSelect, layoutSelectButton }: Pick<StudioDom, "layoutSelect" | "layoutSelectButton">,
  _open: boolean,
): void {
  layoutSelect.classList.remove("is-open");
  // The attribute is removed instead of set to "false", because the button has no list to expand.
  layoutSelectButton.removeAttribute("aria-expanded");
}

export function createLayoutSelect({ state, dom, page }: Studio): LayoutSelect {
  return {
    syncLayoutSelect() {
      const options = $$<HTMLButtonElement>(".select-option", dom.layoutSelectMenu);
      const shown = options.find((option) => option.dataset.value === state.layoutName);
      // Takes data-label first, then the option's span, then its whole text. Without a matching
      // option, or if the text is blank, the layout's display name is used.
      const label = shown && (shown.dataset.label || $("span", shown)?.textContent || shown.textContent);
      setText(dom.layoutSelectLabel, label?.trim() || page.identity.layoutDisplayName());
      dom.layoutSelectButton.disabled = false;
      dom.layoutSelectButton.removeAttribute("aria-disabled");
      dom.layoutSelectButton.title = "Open Orvanta Studio devices";
      setLayoutSelectOpen(dom, false);

      for (const option of options) {
        const { connected } = state;
        const unreleased = modelSupports(option.dataset.value, "launchLocked");
        // A connected keyboard locks every option, including the active one, and its reason takes
        // precedence over "Locked until launch." in the title.
        const locked = connected || unreleased;
        setText($("small", option), connected ? "Connected" : unreleased ? "Locked" : "");
        option.classList.toggle("is-active", option === shown);
        option.ariaSelected = String(option === shown);
        option.classList.toggle("is-disabled", locked);
        option.disabled = locked;
        option.ariaDisabled = String(locked);
        option.title = connected
          ? "Disconnect the keyboard before previewing another model."
          : unreleased
            ? "Locked until launch."
            : "";
      }
    },
  };
}
