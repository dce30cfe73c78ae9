import type { StudioState } from "../../studio/core/state";

type Palettes = Pick<StudioState, "pendingKey" | "remapCommand" | "remapPalette">;

/** The list under the search box closes, and what was typed goes. */
export function resetRemapSearch(state: Palettes): void {
  state.remapCommand = { query: "", open: false, activeIndex: 0 };
  state.remapPalette = { ...state.remapPalette, query: "" };
}

/** An action that was chosen for the keys and the layer of that moment. */
export function dropStagedRemap(state: Palettes): void {
  state.pendingKey = null;
  resetRemapSearch(state);
}
