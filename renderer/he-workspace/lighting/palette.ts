/*
 * Fills the small palette beside the selected keys with their number or name, their shared color
 * and a note while that color is only previewed. Each render first lets `KeyPainting` end previews
 * on deselected keys, then reads the selection and its color from the result. The swatches are
 * created once and only re-marked afterwards.
 */
import type { Studio } from "../../core/page";
import { setText } from "../../core/texts";
import { lightingTargetKeys } from "../keys/roles";
import { NOT_APPLIED } from "../trigger/panel";
import type { KeyPainting } from "./painting";

const KEY_LIGHT_SWATCHES = [
  "#ff5a1f",
  "#f31eb9",
  "#a4ffcb",
  "#4aa3ff",
  "#ffe66d",
  "#f5f1eb",
  "#7c3cff",
  "#00ffd5",
];

export interface LightingPalette {
  /** Updates the colors next to the selected keys. */
  renderLightingPalette(): void;
}

export function createLightingPalette({ state, dom, page }: Studio, painting: KeyPainting): LightingPalette {
  const { lightingPalette: palette } = dom;
  const part = (selector: string) => palette.querySelector(selector);

  return {
    renderLightingPalette() {
      // Must come first, even when nothing is selected: it restores the colors of deselected keys,
      // and the caption and color below depend on what remains of the preview.
      painting.settleLightingPreview();
      const keys = state.activeTab === "lighting" ? lightingTargetKeys(state) : [];
      const [first, ...others] = keys;
      palette.hidden = !first;
      if (!first) return;
      const several = others.length > 0;
      setText(part("[data-lighting-keys]"), several ? `${keys.length} keys` : first.name || first.code);
      setText(part('[data-lighting-action="apply"]'), several ? "Apply keys" : "Apply key");
      const isPending = painting.isPreviewingKeyColors();
      setText(part("[data-lighting-caption]"), isPending ? NOT_APPLIED : "Selected color");
      // Keys with different colors have no common one, so the foreground color is shown for them.
      showPaletteColor(palette, KEY_LIGHT_SWATCHES, painting.selectedLightingColor(keys));
      page.canvas.schedulePalettePosition();
    },
  };
}

/** Shows a color in the palette: in its picker, in its text and on the matching swatch. */
export function showPaletteColor(palette: HTMLElement, swatches: readonly string[], color: string): void {
  const part = <Part extends HTMLElement>(selector: string) => palette.querySelector(selector) as Part;
  const group = part(".lighting-swatches");
  // Later renders keep the existing buttons, so a focused swatch stays focused.
  if (group.childElementCount === 0) group.append(...swatches.map(swatch));
  for (const button of group.querySelectorAll<HTMLElement>("[data-swatch]")) {
    // Compares exact text: "#FF5A1F" would not mark the swatch "#ff5a1f".
    const isShown = button.dataset.swatch === color;
    button.classList.toggle("is-active", isShown);
    button.ariaPressed = String(isShown);
  }
  palette.style.setProperty("--key-light-color", color);
  setText(part("[data-lighting-color]"), color.toUpperCase());
  part<HTMLInputElement>("[data-lighting-exact]").value = color;
}

function swatch(color: string): HTMLButtonElement {
  const button = document.createElement("button");
  button.type = "button";
  button.dataset.swatch = color;
  button.ariaLabel = `Use ${color}`;
  button.style.setProperty("--swatch", color);
  return button;
}
