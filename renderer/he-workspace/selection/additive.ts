import type { StudioState } from "../../core/state";

const ONE_BY_ONE: readonly string[] = ["keymap", "trigger", "gamepad"];

/**
 * Returns whether a click keeps the other keys selected. In sections where each key has its own settings, it selects
 * only the clicked one.
 */
export function keepsOtherKeys({ activeTab }: Pick<StudioState, "activeTab">): boolean {
  return !ONE_BY_ONE.includes(activeTab);
}
