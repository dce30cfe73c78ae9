import type { Studio } from "../core/page";

/** While a person wipes the keyboard, and the mouse with it, only the switch that ends the mode takes clicks. */
export function bindCleanupGuard({ state, dom }: Studio): void {
  const guard = (event: MouseEvent) => {
    if (!state.cleanupModeActive && !state.cleanupModeBusy) return;
    if (event.composedPath().includes(dom.cleanupModeToggle)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  document.addEventListener("click", guard, { capture: true });
}
