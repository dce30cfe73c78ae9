import { setText } from "../../core/texts";
import { placePalette } from "../../he-workspace/canvas/key-palettes";
import type { Box } from "../../he-workspace/canvas/palette-place";
import { showPaletteColor } from "../../he-workspace/lighting/palette";
import type { LayoutKey } from "../../registry/key-records";
import type { MechanicalContext } from "./context";

const SWATCHES: readonly string[] = [
  "#ff5a1f",
  "#ff2f55",
  "#a855f7",
  "#4f7cff",
  "#00b8ff",
  "#00d18f",
  "#f5d90a",
  "#ffffff",
];
const OFF = "#000000";

export interface KeyColorPaletteActions {
  /** Applies a color after `delay`. Leave it out for a finished choice, and set it while the user is still picking. */
  applyColor(color: string, delay?: number): void;
  clearSelection(): void;
}

/** Creates the color palette next to the selected keys. */
export function createKeyColorPalette(
  { dom, state, runtime, parts, ports }: MechanicalContext,
  { applyColor, clearSelection }: KeyColorPaletteActions,
) {
  const palette = dom.mechanicalLightingPalette;
  fill(palette, dom.lightingPalette);
  const part = (selector: string) => palette.querySelector(selector);

  palette.addEventListener("click", ({ target }) => {
    const button = target instanceof Element ? target.closest("button") : null;
    if (!button) return;
    const { swatch, lightingAction } = button.dataset;
    if (lightingAction === "close") clearSelection();
    else applyColor(swatch ?? OFF);
  });
  palette.addEventListener("keydown", ({ key }) => {
    if (key === "Escape") clearSelection();
  });
  palette.addEventListener("input", ({ target }) => {
    if (target instanceof HTMLInputElement) applyColor(target.value, 180);
  });

  return {
    /** Shows the palette for these keys, or hides it if there are none. */
    show(keys: readonly LayoutKey[], color: string): void {
      const [first, ...others] = keys;
      palette.hidden = !first;
      if (!first) return;
      setText(part("[data-lighting-keys]"), others.length > 0 ? `${keys.length} keys` : first.name);
      showPaletteColor(palette, SWATCHES, color);
    },

    place(): void {
      if (palette.hidden) return;
      const keys = state.layout?.keys.map(({ index }) => index) ?? [];
      const in3d = ports.viewOnScreen() === "3d" ? ports.getKeyScreenBounds(keys) : undefined;
      const boxes = new Map<number, Box>();
      for (const index of keys) {
        const box = in3d?.get(index) ?? parts.keycap(index)?.getBoundingClientRect();
        if (box) boxes.set(index, box);
      }
      placePalette(palette, boxes, [...runtime.selected], runtime.selectionAnchor ?? -1);
    },
  };
}

/** Copies the palette of Hall-effect keyboards. Here colors are applied at once, and there is an Off button. */
function fill(palette: HTMLElement, model: HTMLElement): void {
  palette.replaceChildren(...(model.cloneNode(true) as HTMLElement).children);
  palette.role = "group";
  palette.ariaLabel = "Key colors";
  palette.querySelector(".lighting-swatches")?.replaceChildren();
  const off = document.createElement("button");
  off.type = "button";
  off.className = "button";
  off.textContent = "Turn selected keys off";
  palette.querySelector(".palette-foot")?.replaceChildren(off);
}
