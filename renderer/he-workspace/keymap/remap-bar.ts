import { bindAll } from "../../core/bind";
import type { Studio } from "../../core/page";
import type { Remap } from "./remap";

/** Binds the buttons of the bar under the keyboard, where the user assigns actions to keys. */
export function bindRemapBar(studio: Studio, { clearPendingRemap }: Pick<Remap, "clearPendingRemap">): void {
  const { state, dom, page } = studio;

  const actions: Readonly<Record<string, () => unknown>> = {
    deselect: () => page.selection.closeKeyPalette(),
    reset: () => page.keymap.resetKeyMapping(),
    clear: clearPendingRemap,
    apply: () => page.keymap.applyKeyMapping(),
  };

  function press({ target }: MouseEvent): unknown {
    const button = target instanceof Element && target.closest("button");
    if (!button) return;
    const { remapLayer, remapAction = "" } = button.dataset;
    if (remapLayer && remapLayer !== state.layer)
      return page.selection.setLayer(remapLayer === "fn" ? "fn" : "default");
    // Disabled until the bar is drawn again.
    if (remapAction === "apply" || remapAction === "reset") button.disabled = true;
    return actions[remapAction]?.();
  }

  bindAll(studio, [[dom.remapPalette, "click", press]]);
}
