/*
 * Builds the strip of lighting buttons from a table of effects and colours. A click turns its row
 * into one choice, applies it and then logs it, while `active` compares the row with the mode in
 * state when the strip is built.
 */
import type { Studio } from "../../core/page";
import { colorFromHex } from "../keys/colors";
import type { ShortcutStrip } from "./shortcut";

/**
 * The effect numbers aren't positions: Ripple is sixth here but sends 8.
 */
const LIGHTING_SHORTCUTS = [
  { label: "Static", effect: 0, color: "#ff5a1f" },
  { label: "Breath", effect: 1, color: "#ffd9c9" },
  { label: "Wave", effect: 2, color: "#ff5a1f" },
  { label: "Neon", effect: 3, color: "#ffd9c9" },
  { label: "Radar", effect: 4, color: "#a4ffcb" },
  { label: "Ripple", effect: 8, color: "#a4ffcb" },
] as const;

export function lightingStrip({ state, page }: Studio): ShortcutStrip {
  return {
    title: "Lighting shortcuts",
    label: "ARGB engine",
    shortcuts: LIGHTING_SHORTCUTS.map(({ label, effect, color }) => ({
      label,
      active: state.lighting.mode === effect,
      async run() {
        const choice = { mode: effect, fullColor: 0, foregroundColor: colorFromHex(color) };
        await page.lighting.chooseLighting(choice);
        page.core.log("Lighting shortcut", label);
      },
    })),
  };
}
