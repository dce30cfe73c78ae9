import type { StudioState } from "../../core/state";

type Palettes = Pick<StudioState, "pendingKey" | "remapCommand" | "remapPalette">;

/** Closes the list under the search box and clears the text. */
export function resetRemapSearch(state: Palettes): void {
  state.remapCommand = { query: "", open: false, activeIndex: 0 };
  state.remapPalette = { ...state.remapPalette, query: "" };
}

/** Clears the staged action. It was chosen for keys and a layer that are no longer selected. */
export function dropStagedRemap(state: Palettes): void {
  state.pendingKey = null;
  resetRemapSearch(state);
}
