import type { Studio } from "../../core/page";
import type { LightingState } from "../../core/state/he-settings";
import type { SettingResult } from "../setting-write";
import type { HeldLighting } from "./held-lighting";

/** Changes of the effect that are being written. Reads must not replace them on the page. */
export interface LightingEdits {
  /** Changes the effect on the page. Returns the record to write. */
  edit(patch: Partial<LightingState>): LightingState;
  /** Ends an edit and saves the profile. If the keyboard refused the edit, the page shows what the keyboard has. */
  settle(edited: LightingState, result: SettingResult<HeldLighting>): void;
  isUnderWay(): boolean;
}

export function createLightingEdits({ state, page }: Studio): LightingEdits {
  let latest: LightingState | null = null;
  /** The keyboard's lighting before the current edits. */
  let former = state.lighting;

  return {
    isUnderWay: () => latest !== null,

    edit(patch) {
      if (!latest) former = state.lighting;
      latest = { ...state.lighting, ...patch };
      state.lighting = latest;
      return latest;
    },

    settle(edited, { taken, refused, held }) {
      if (taken) former = edited;
      if (latest !== edited) return;
      latest = null;
      if (refused && state.lighting === edited) {
        // The full color value that the keyboard reports isn't the user's choice.
        state.lighting = { ...former, ...held, fullColor: former.fullColor };
        page.lighting.renderLightingControls();
        page.sidePanel.renderAxisBars();
      }
      page.profiles?.saveActiveProfile();
    },
  };
}
