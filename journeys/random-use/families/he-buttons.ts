/*
 * Describes buttons as settings without a value of their own. Their options map to undefined, and
 * `stored` and `held` return undefined too; what a click changes is listed in `sets` under the
 * names of other settings. `allOf` writes such a list for the letters, with names like "depth of"
 * and the letter. A new button therefore needs its side effects in `sets`, spelled exactly like
 * the settings they belong to.
 */
import type { Hands } from "../page/hands";
import type { Setting } from "./family";
import { CUSTOM, DEFAULT_DEPTH, deselect, LETTERS, MODES } from "./he-memory";

/** Returns what all letters' settings of a kind become. */
const allOf = (kind: string, value: unknown) =>
  Object.fromEntries(LETTERS.map((letter) => [`${kind} of ${letter}`, value]));

/** A button that changes several settings, or none. */
export const button = (
  at: string,
  options: readonly string[],
  choose: Setting["choose"],
  sets: Readonly<Record<string, unknown>> = {},
): Setting => ({
  at,
  options: Object.fromEntries(options.map((option) => [option, undefined])),
  choose,
  sets,
  stored: () => undefined,
  held: () => undefined,
});

/**
 * Tapping the summary of an open drawer would close it, so a visible element from the inside tells
 * that no tap is needed.
 */
const openDrawer = ({ seen, tap }: Hands, name: string, inside: string) => {
  if (seen(inside).length === 0) tap(".drawer-summary", name);
};

/** Shows a layer of key colors. */
export async function showColors(hands: Hands, layer: string): Promise<void> {
  // Evaluated again at each call: once to skip a needless tap, then by `until` to wait for the
  // layer to become active.
  const shown = () => hands.seen("#lightingLayerGroup .is-active", layer).length > 0;
  openDrawer(hands, "Advanced", "#readCustomLightingButton");
  if (!shown()) hands.tap("#lightingLayerGroup button", layer);
  await hands.until(shown);
}

/** Buttons of a Hall-effect keyboard's page, with what they change. */
export const BUTTONS: Readonly<Record<string, Setting>> = {
  "all keys' triggers": button(
    "Rapid Trigger",
    ["Hairline"],
    (hands) => {
      // The preset applies to the selected keys, so the selection comes first. It is removed at
      // the end so that later steps don't change these keys by accident.
      hands.tap("#triggerSelectAllButton");
      hands.tap("#triggerPresetGroup button", "Hairline");
      hands.tap("#applyTriggerButton");
      deselect(hands);
    },
    { ...allOf("depth", 0.8), ...allOf("mode", MODES["Dual RT"]), ...allOf("distance", null) },
  ),
  "Reset Triggers": button(
    "Performance",
    ["clicked twice"],
    (hands) => {
      hands.tap("#resetAllTriggerButton");
      hands.tap("#resetAllTriggerButton");
    },
    { ...allOf("depth", DEFAULT_DEPTH), ...allOf("mode", MODES["Dual RT"]), ...allOf("distance", 0.5) },
  ),
  "Reset Deadband": button("Performance", ["clicked"], (hands) => hands.tap("#resetDeadbandButton"), {
    ...allOf("deadband", 0),
    ...allOf("lower deadband", 0),
  }),
  "a reading": button("Performance", ["#readDeviceButton", "#readDeadbandButton"], (hands, option) =>
    hands.tap(option),
  ),
  "a reading of SOCD": button("SOCD", ["Read"], (hands, option) => hands.tap(".axis-shortcut", option)),
  "a reading of macros": button("Key mapping", ["Read"], (hands, option) => {
    const drawer = '[data-advanced-remap="macro"]';
    if (hands.seen(`${drawer}[open]`).length === 0) hands.tap(`${drawer} summary`);
    hands.tap(`${drawer} button`, option);
  }),
  "a reading of key colors": button("Lighting", ["Read Custom Layer"], (hands) => {
    // The button lies inside the drawer, which must be open before the tap.
    openDrawer(hands, "Advanced", "#readCustomLightingButton");
    hands.tap("#readCustomLightingButton");
  }),
  "the color layer": button(
    "Lighting",
    ["Layer 1", "Layer 2"],
    (hands, option) => {
      openDrawer(hands, "Advanced", "#readCustomLightingButton");
      hands.tap("#lightingLayerGroup button", option);
    },
    // The profile also records the layer, and the other one's colors.
    { "color of Q on Layer 2": null },
  ),
  "a lighting preset": button(
    "Lighting",
    ["WASD"],
    async (hands, option) => {
      // The preset colors the layer that is shown, and `sets` names colors on Layer 2. Without
      // waiting for that layer, they could end up on the other one.
      await showColors(hands, "Layer 2");
      hands.tap("#lightingPresetGroup button", option);
    },
    {
      effect: CUSTOM,
      "color of the effect": "#ff5a1f",
      RAINBOW: 0,
      "color of W on Layer 2": "#ff5a1f",
      "color of S on Layer 2": "#ff5a1f",
    },
  ),
  calibration: button("Performance", ["start", "stop"], (hands, option) => {
    openDrawer(hands, "Calibration", "#startCalibrationButton");
    // The option is part of the button's id: "start" taps `#startCalibrationButton`.
    hands.tap(`#${option}CalibrationButton`);
  }),
  "Clean up mode": button("Key mapping", ["clicked"], (hands) => hands.tap("#cleanupModeToggle")),
};
