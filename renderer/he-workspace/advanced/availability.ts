import type { Studio } from "../../core/page";
import { setText } from "../../core/texts";
import {
  ADVANCED_REMAPS,
  advancedRemapSupported,
  advancedRemapUnavailableMessage,
} from "../../devices/he-keyboard/advanced-remaps";
import { getSelectedKeys } from "../keys/roles";

type Control = HTMLSelectElement | HTMLInputElement | HTMLButtonElement;

/** Shows which advanced remaps the connected keyboard supports. */
export interface AdvancedRemapAvailability {
  renderAdvancedRemapAvailability(): void;
  /** Disables the buttons that bind a single key while several are selected. */
  renderBindButtons(): void;
  advancedRemapUnavailable(id: string): boolean;
  /** Removes the ticks from the buttons, so that they can be pressed for the next key or settings. */
  endAdvancedTicks(): void;
  /** Sets a control's state. The title explains it. */
  setAdvancedControlDisabled(control: Control, disabled: boolean, title?: string): void;
}

export function createAdvancedRemapAvailability({ state, dom, page }: Studio): AdvancedRemapAvailability {
  /** Returns false while another model is on screen: the connected keyboard says nothing about that one. */
  const advancedRemapUnavailable = (id: string) =>
    state.deviceInfoLayout === state.layoutName && !advancedRemapSupported(id, state.deviceInfo);

  function setAdvancedControlDisabled(control: Control, disabled: boolean, title = ""): void {
    control.disabled = disabled;
    const label = control.closest("label");
    label?.classList.toggle("is-disabled", disabled);
    for (const element of [control, label]) {
      if (title) element?.setAttribute("title", title);
      else element?.removeAttribute("title");
    }
    if (control instanceof HTMLSelectElement) page.selects.refresh(control);
  }

  function renderBindButtons(): void {
    const isOne = getSelectedKeys(state).length <= 1;
    setText(dom.advancedRemapsNote, isOne ? STAY : ONE_KEY);
    for (const button of dom.advancedRemaps.querySelectorAll<HTMLButtonElement>(BIND_BUTTONS)) {
      const id = button.closest<HTMLElement>("[data-advanced-remap]")?.dataset.advancedRemap ?? "";
      if (page.core.buttonFeedbackActive(button) || advancedRemapUnavailable(id)) continue;
      setAdvancedControlDisabled(button, !isOne, isOne ? "" : ONE_KEY);
    }
  }

  return {
    advancedRemapUnavailable,
    setAdvancedControlDisabled,
    renderBindButtons,

    renderAdvancedRemapAvailability() {
      const message = advancedRemapUnavailableMessage(page.identity.deviceDisplayName());
      for (const { id } of ADVANCED_REMAPS) {
        const drawer = dom.advancedRemaps.querySelector(`[data-advanced-remap="${id}"]`);
        const unavailable = advancedRemapUnavailable(id);
        drawer?.classList.toggle("is-unsupported", unavailable);
        for (const block of drawer?.querySelectorAll<HTMLElement>(".drawer-body > *") ?? []) {
          const isNote = "advancedRemapNote" in block.dataset;
          if (isNote) setText(block, unavailable ? message : "");
          block.hidden = unavailable !== isNote;
        }
        for (const control of drawer?.querySelectorAll<Control>(CONTROLS) ?? []) {
          if (page.core.buttonFeedbackActive(control)) continue;
          setAdvancedControlDisabled(control, unavailable, unavailable ? message : "");
        }
      }
      page.advanced.renderMacroModes();
      renderBindButtons();
    },

    endAdvancedTicks() {
      const ticked = dom.advancedRemaps.querySelectorAll(".is-done");
      for (const button of ticked) page.core.clearButtonFeedback(button);
      if (ticked.length > 0) page.advanced.renderAdvancedRemapAvailability();
    },
  };
}

const STAY = "These stay on the keyboard, whichever profile is active";
const ONE_KEY = "Select a single key to assign one of these";

const BIND_BUTTONS = '#applyComboButton, #applyMacroButton, [data-advanced-action="bind"]';

/** Controls of a drawer. The styled copies of selects follow their selects. */
const CONTROLS = ".drawer-body :is(select, input, button):not(.enhanced-select *)";
