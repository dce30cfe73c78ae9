import type { Studio } from "../core/page";

/** A slider and a key follow the pointer as soon as it is down. */
const PRESSES = ["pointerdown", "mousedown", "touchstart", "click"];

/** While a person wipes the keyboard, and the mouse with it, only the switch that ends the mode can be pressed. */
export function bindCleanupGuard({ state, dom }: Studio): void {
  const guard = (event: Event) => {
    if (!state.cleanupModeActive && !state.cleanupModeBusy) return;
    if (event.composedPath().includes(dom.cleanupModeToggle)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  for (const type of PRESSES) document.addEventListener(type, guard, { capture: true, passive: false });
}
