import type { StudioState } from "../../studio/core/state";

const ONE_BY_ONE: readonly string[] = ["keymap", "trigger", "gamepad"];

/** Where a key has settings of its own, a click means this key alone; elsewhere it adds to the selection. */
export function keepsOtherKeys({
  activeTab,
  selectedElsewhere,
}: Pick<StudioState, "activeTab" | "selectedElsewhere">): boolean {
  if (activeTab === "lighting" && selectedElsewhere) return false;
  return !ONE_BY_ONE.includes(activeTab);
}
