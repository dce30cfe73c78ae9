import type { Studio } from "../../core/page";

/** Events to block. Sliders and keys react as soon as the pointer is down. */
const PRESSES = ["pointerdown", "mousedown", "touchstart", "click"];

/** Blocks clicks while the user wipes the keyboard and mouse, except on the switch that ends the mode. */
export function bindCleanupGuard({ state, dom }: Studio): void {
  const guard = (event: Event) => {
    if (!state.cleanupModeActive && !state.cleanupModeBusy) return;
    if (event.composedPath().includes(dom.cleanupModeToggle)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  for (const type of PRESSES) document.addEventListener(type, guard, { capture: true, passive: false });
}
