/*
 * Connects clicks on the view switches to the page's view, profile and cleanup functions. The
 * handlers take the choice from the clicked element's data attributes or flip a flag in the shared
 * state, then leave the redrawing to the page.
 */
import { bindAll } from "../../core/bind";
import { $$ } from "../../core/dom";
import type { Studio } from "../../core/page";
import { setSkinSelectOpen } from "./skin-select";

/** Binds the switches above the keyboard: 2D or 3D, finish, legends, Clean up mode. */
export function bindView(studio: Studio): void {
  const { state, dom, page } = studio;

  const chooseView = (segment: HTMLElement) => {
    page.view.setKeyboardView(segment.dataset.keyboardView === "3d" ? "3d" : "2d");
  };
  const chooseFinish = (option: HTMLElement) => {
    setSkinSelectOpen(dom, false);
    page.view.setRiloSkin(option.dataset.value ?? "");
  };
  const toggleLegends = () => {
    state.riloLegendsVisible = !state.riloLegendsVisible;
    page.profiles?.scheduleAccountSettingsSave();
    // Reads the flag from the state, so the flag must be flipped first.
    page.view.syncRiloLegends();
  };
  bindAll(studio, [
    ...$$(".view-segment").map((segment) => [segment, "click", () => chooseView(segment)] as const),
    ...$$(".skin-option", dom.skinSelectMenu).map(
      (option) => [option, "click", () => chooseFinish(option)] as const,
    ),
    [dom.riloLegendToggle, "click", toggleLegends],
    [dom.cleanupModeToggle, "click", () => page.cleanup?.toggleCleanupMode()],
  ]);
}
