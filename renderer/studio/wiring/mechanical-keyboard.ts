/*
 * Builds the ports through which the mechanical keyboards' controller reaches the page. Most of
 * them look up their target at the time of the call, so the profiles and the 3D viewer may appear
 * after the wiring; until then, calls to them do nothing.
 */
import type { Studio } from "../../core/page";
import { errorMessage } from "../../core/texts";
import type { MechanicalWiring } from "../../features/mechanical-keyboard/context";
import { riloLegendLabels } from "../../he-workspace/view/legends";
import { keyboardPageIsOpen } from "../navigation/surfaces";

/** Returns the parts of the page that the mechanical keyboards' controller uses. */
export function wireMechanicalKeyboard(studio: Studio): MechanicalWiring {
  const { state, dom, page } = studio;
  return {
    dom,
    state,
    ports: {
      log: (message, detail) => page.core.log(message, detail),
      isPageOpen: () => keyboardPageIsOpen(state),
      viewOnScreen: () => page.view.effectiveKeyboardView(),
      selectChanged: (select) => page.selects.refresh(select),
      // A getter for the same reason: a plain property would keep what `page.ranges` was at
      // wiring.
      get ranges() {
        return page.ranges;
      },
      factoryReset: () => page.profiles?.factoryResetKeyboard(),
      saveActiveProfile: () => page.profiles?.saveActiveProfile(),
      setSkin: (skin) => page.view.setRiloSkin(skin, { persist: false }),

      onLightingChange: ({ lighting, keyColors, knobLighting }) =>
        state.riloViewer?.setLightingState(lighting, keyColors, knobLighting),
      onSelectionChange: (selected) => state.riloViewer?.setSelected(selected),
      onKeyLegendsChange: () => state.riloViewer?.setKeyLabels(riloLegendLabels(studio)),
      getKeyScreenBounds: (indices) => state.riloViewer?.getKeyScreenBounds(indices, { padding: 0 }),

      async runAction(control, task) {
        // Noted before the control is disabled, since the focus may be gone afterwards. Without a
        // control, nothing is given back.
        const focused = control && globalThis.document?.activeElement;
        if (control) control.disabled = true;
        try {
          // The `await` keeps a rejected task inside this `try`; without it, the control would
          // also be enabled before the task ends.
          return await task();
        } catch (error) {
          // Failures end here: the caller gets false instead of an exception.
          page.core.log(`${page.identity.layoutDisplayName()} action failed`, errorMessage(error));
          return false;
        } finally {
          if (control) control.disabled = false;
          // A disabled control loses the focus. The button that replaces a list is enabled again a moment
          // later.
          if (focused) queueMicrotask(() => giveBackFocus(focused));
        }
      },
    },
  };
}

/**
 * Returns the focus only if nothing else has taken it in the meantime, so a user who moved on
 * isn't pulled back.
 */
function giveBackFocus(element: Element): void {
  const { activeElement } = document;
  const isFree = activeElement === document.body || activeElement === element;
  if (isFree && element instanceof HTMLElement) element.focus();
}
