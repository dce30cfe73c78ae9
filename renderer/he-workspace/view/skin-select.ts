import type { StudioDom } from "../../core/dom";
import { $$ } from "../../core/dom";
import type { Studio } from "../../core/page";
import { setText } from "../../core/texts";
import { normalizeRiloSkin, riloSkinLabel, riloSkinsForLayout } from "./finishes";

/** The list of the 3D model's finishes. */
export interface SkinSelect {
  /**
   * Chooses the keyboard's finish. Set `persist` to false if it was just loaded from the place where it would be saved.
   */
  setRiloSkin(skin: string, options?: { persist?: boolean }): void;
  syncSkinSelect(): void;
}

export function setSkinSelectOpen(dom: StudioDom, open: boolean): void {
  dom.skinSelect.classList.toggle("is-open", open);
  dom.skinSelectButton.ariaExpanded = String(open);
}

export function createSkinSelect({ state, dom, page }: Studio, canShowRilo3dView: () => boolean): SkinSelect {
  function syncSkinSelect(): void {
    const available = canShowRilo3dView();
    dom.skinSelect.hidden = !available;
    dom.skinSelectButton.disabled = !available;
    if (!available) setSkinSelectOpen(dom, false);

    state.riloSkin = normalizeRiloSkin(state.riloSkin, state.layoutName);
    setText(dom.skinSelectLabel, riloSkinLabel(state.riloSkin, state.layoutName));
    const labels = new Map(riloSkinsForLayout(state.layoutName));
    for (const option of $$(".skin-option", dom.skinSelectMenu)) {
      const id = option.dataset.value ?? "";
      const label = labels.get(id);
      const current = id === state.riloSkin;
      option.hidden = label === undefined;
      if (label) setText(option, label);
      option.classList.toggle("is-active", current);
      option.ariaSelected = String(current);
    }
  }

  return {
    syncSkinSelect,

    setRiloSkin(skin, { persist = true } = {}) {
      const before = state.riloSkin;
      state.riloSkin = normalizeRiloSkin(skin, state.layoutName);
      syncSkinSelect();
      state.riloViewer?.setSkin(state.riloSkin, { retry: persist });
      if (state.riloSkin === before) return;
      // The device list has a card for each finish, and the next start opens the current one.
      if (state.connected) page.hub.renderDeviceHub();
      if (!persist) return;
      page.profiles?.saveActiveProfile();
      if (state.connected) void page.profiles?.rememberConnectedPeripheral();
    },
  };
}
