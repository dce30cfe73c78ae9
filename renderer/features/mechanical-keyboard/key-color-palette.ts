import { showPaletteColor } from "../../he-workspace/lighting/palette";
import type { LayoutKey } from "../../registry/key-records";
import { setText } from "../../studio/core/texts";
import type { MechanicalContext } from "./context";
import { placeBeside } from "./palette-beside";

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
  /** Without a delay: a colour that was chosen, not one that is still being picked. */
  applyColor(color: string, delay?: number): void;
  clearSelection(): void;
}

/** The colours beside the selected keys. */
export function createKeyColorPalette(
  { dom, runtime, parts, ports }: MechanicalContext,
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
    /** Nothing to colour hides it. */
    show(keys: readonly LayoutKey[], color: string): void {
      const [first, ...others] = keys;
      palette.hidden = !first;
      if (!first) return;
      setText(part("[data-lighting-keys]"), others.length > 0 ? `${keys.length} keys` : first.name);
      showPaletteColor(palette, SWATCHES, color);
    },

    place(): void {
      const index = runtime.selectionAnchor;
      const area = palette.parentElement?.getBoundingClientRect();
      if (palette.hidden || index === null || !area) return;
      const in3d = ports.viewOnScreen() === "3d" ? ports.getKeyScreenBounds([index])?.get(index) : undefined;
      const key = in3d ?? parts.keycap(index)?.getBoundingClientRect();
      if (!key) return;
      const { left, top, isLeft, notch } = placeBeside(
        {
          left: key.left - area.left,
          right: key.right - area.left,
          top: key.top - area.top,
          bottom: key.bottom - area.top,
        },
        { width: palette.offsetWidth || 330, height: palette.offsetHeight || 250 },
        area,
      );
      palette.classList.toggle("is-left", isLeft);
      palette.style.setProperty("left", `${left}px`);
      palette.style.setProperty("top", `${top}px`);
      palette.style.setProperty("--palette-notch-top", `${notch}px`);
    },
  };
}

/** It is made like the one of the other keyboards. Only what is chosen here is applied at once. */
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
