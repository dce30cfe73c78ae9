import { $$ } from "../../core/dom";
import type { Studio } from "../../core/page";
import { errorMessage } from "../../core/texts";
import { isMechanicalFamily } from "../../registry";

export interface WorkspaceTabs {
  /** Opens a section. If it has no panel, none is shown. */
  setTab(tab: string): void;
}

export function createWorkspaceTabs({ state, dom, page }: Studio): WorkspaceTabs {
  /** Deselects the keys that the new section can't change, because it doesn't show them as selected. */
  function pruneSelection(): void {
    const targets = page.selection.getSelectedKeys();
    if (targets.length === state.selected.size) return;
    state.selected = new Set(targets.map(({ index }) => index));
    if (state.selectionAnchorIndex !== null && !state.selected.has(state.selectionAnchorIndex)) {
      state.selectionAnchorIndex = null;
    }
  }

  return {
    setTab(tab) {
      if (page.mechanical && isMechanicalFamily(state.deviceLibrary.family)) {
        page.mechanical.setTab(tab);
        if (tab === "typing") page.typingTest?.show();
        return;
      }
      if (tab !== state.activeTab) state.selectedElsewhere = state.selected.size > 0;
      state.activeTab = tab;
      state.deviceLibrary.lastHeTab = tab;
      state.deviceLibrary.view = "studio";
      dom.deviceHubButton.classList.remove("is-active");
      pruneSelection();
      // Only the key map shows which layer its legends belong to.
      if (tab !== "keymap" && state.layer !== "default") page.selection.setLayer("default");

      document.body.dataset.activeTab = tab;
      for (const button of $$(".rail-button[data-rail-item]")) {
        button.classList.toggle("is-active", button.dataset.railItem === tab);
      }
      for (const panel of $$(".panel[data-panel]")) {
        panel.classList.toggle("is-visible", panel.dataset.panel === tab);
      }
      page.heWorkspace.renderKeyboard();
      if (tab === "typing") page.typingTest?.show();
      void page.live
        .syncLiveTriggerTest()
        .catch((error) => page.core.log("Live depth failed", errorMessage(error)));
    },
  };
}
