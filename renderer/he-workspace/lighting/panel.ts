/*
 * Draws the lighting controls from the page's state: effect buttons, sliders, switches, color
 * fields, layer buttons and preset tiles. Rendering only reads `state.lighting` and the reported
 * lists, so it can be repeated after each change. Effect buttons are rebuilt only when their
 * labels change. Presets don't write anything themselves but hand their keys and color to
 * `KeyPainting`.
 */
import type { Studio } from "../../core/page";
import { CUSTOM_LIGHT_MODE } from "../../devices/he-keyboard/light-effects";
import { followArrows } from "../keymap/arrow-focus";
import { normalizeColorHex } from "../keys/colors";
import { type LightEffect, offeredEffects } from "./offered-effects";
import type { KeyPainting } from "./painting";

/**
 * A named group of key codes with one color. A keyboard may lack some of the codes.
 */
interface LightingPreset {
  readonly label: string;
  readonly codes: readonly string[];
  readonly color: string;
}

const LIGHTING_PRESETS: readonly LightingPreset[] = [
  { label: "WASD", codes: ["KeyW", "KeyA", "KeyS", "KeyD"], color: "#ff5a1f" },
  { label: "Arrows", codes: ["ArrowUp", "ArrowLeft", "ArrowDown", "ArrowRight"], color: "#4aa3ff" },
  { label: "MOBA", codes: ["KeyQ", "KeyW", "KeyE", "KeyR", "KeyD", "KeyF"], color: "#a4ffcb" },
  { label: "Numbers", codes: ["Digit1", "Digit2", "Digit3", "Digit4", "Digit5"], color: "#ffe66d" },
];

/**
 * The top of a slider when the keyboard doesn't report its own.
 */
const USUAL_MAXIMUM = 4;

export interface LightingPanel {
  renderLightingControls(): void;
  renderLightingLayerControls(): void;
  renderLightingPresets(): void;
  /** Lights the preset's keys that this keyboard has. */
  applyLightingPreset(label: string): Promise<void>;
}

export function createLightingPanel({ state, dom, page }: Studio, painting: KeyPainting): LightingPanel {
  // Set at the first render of the effects and called after each one, so the arrow keys are
  // attached to the group once.
  let settleEffects: (() => void) | null = null;

  function renderEffects(): void {
    const { lightModes: group } = dom;
    const { mode } = state.lighting;
    // Always offer per-key colors, so that users can return to them after trying an effect.
    const always = state.deviceInfo?.isCustomLight ? [mode, CUSTOM_LIGHT_MODE] : [mode];
    // The current mode is among those always offered, so a button can be marked even if the
    // keyboard's list omits it.
    const effects = offeredEffects(state.lightingLists.main, always);
    // Keep the buttons while the effects are the same, so that they keep the focus.
    const drawn = [...group.children].map(({ textContent }) => textContent).join();
    // The text of the buttons is compared with the new labels, so a mode button must contain
    // nothing but its label.
    if (drawn !== effects.map(({ label }) => label).join()) group.replaceChildren(...effects.map(modeButton));
    mark(group, "value", mode);
    settleEffects ??= followArrows(group);
    // Runs after the buttons were replaced and marked, so that it meets the current ones.
    settleEffects();
  }

  function showSlider(slider: HTMLInputElement, value: number, reported: number | undefined): void {
    // A reported 0 becomes 1, and no report gives 4. The limit is set before the value, because a
    // range input clamps to its maximum: a 6 would turn into 4 while the old limit is 4.
    slider.max = String(Math.max(1, reported ?? USUAL_MAXIMUM));
    page.ranges.setRangeValue(slider, value);
  }

  return {
    renderLightingControls() {
      const { power, brightness, speed, direction, fullColor, foregroundColor, backgroundColor } =
        state.lighting;
      const { maxBrightness, maxSpeed } = state.lightingLists.main ?? {};
      // Power counts backwards: 0 means that the lights are on, and any other value dims the
      // panel.
      dom.lightModes.closest(".panel")?.classList.toggle("is-lighting-off", power !== 0);
      renderEffects();
      mark(dom.directionGroup, "direction", direction);
      showSlider(dom.lightBrightness, brightness, maxBrightness);
      showSlider(dom.lightSpeed, speed, maxSpeed);
      dom.lightingPower.checked = power === 0;
      dom.fullColorToggle.checked = fullColor === 1;
      dom.foregroundColor.value = normalizeColorHex(foregroundColor);
      dom.backgroundColor.value = normalizeColorHex(backgroundColor);
      page.view.syncRiloLighting();
    },

    renderLightingLayerControls: () => mark(dom.lightingLayerGroup, "lightLayer", state.customLightLayer),

    renderLightingPresets: () => dom.lightingPresetGroup.replaceChildren(...LIGHTING_PRESETS.map(presetTile)),

    async applyLightingPreset(label) {
      const preset = LIGHTING_PRESETS.find((each) => each.label === label);
      if (!preset) return;
      // Codes that the layout lacks are dropped. If none remain, `applyKeyLighting` logs that the
      // preset was skipped and writes nothing.
      const keys = preset.codes.flatMap((code) => state.layout?.keys.find((key) => key.code === code) ?? []);
      await painting.applyKeyLighting(keys, preset.color, `${label} lighting`);
    },
  };
}

/** Marks the button whose data attribute has this value. */
function mark(group: HTMLElement, attribute: string, value: number): void {
  // `attribute` is the camel-case name from `dataset`, so "lightLayer" reads `data-light-layer`.
  // If no button has the value, all are unmarked.
  for (const button of group.querySelectorAll("button")) {
    const active = button.dataset[attribute] === String(value);
    button.classList.toggle("is-active", active);
    button.ariaPressed = String(active);
  }
}

function modeButton({ mode, label }: LightEffect): HTMLButtonElement {
  const button = document.createElement("button");
  button.type = "button";
  button.className = "mode-choice";
  // `mark` finds the active effect by this value.
  button.dataset.value = String(mode);
  button.textContent = label;
  return button;
}

function presetTile({ label, codes, color }: LightingPreset): HTMLButtonElement {
  const tile = document.createElement("button");
  tile.type = "button";
  tile.className = "preset-tile";
  tile.dataset.preset = label;
  tile.style.setProperty("--preset-color", color);
  const count = document.createElement("small");
  // Counts the preset's codes, not the keys that the connected keyboard has.
  count.textContent = `${codes.length} keys`;
  tile.append(label, " ", count);
  return tile;
}
