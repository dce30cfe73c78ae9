/*
 * Builds the markup of the DPI section as an HTML string: a toolbar of column captions, an empty
 * container for the stage rows, and a block of sensor options. No device is read here. The ids
 * from `MOUSE_IDS` and the capability and feature flags passed to the helpers are the links by
 * which other code can find, fill and gate these elements.
 */
import { tormakSensorSpec } from "../../devices/mouse/sensors";
import { MOUSE_IDS } from "../../features/mouse/control-ids";
import { element, panel, range, select, toggle } from "./controls";

/** Lift-off levels of the most common sensor. They are shown until the controller knows the mouse's own. */
const LIFT_OFF = tormakSensorSpec("").lod;

/**
 * Pairs of option value and caption. The values are not list positions, and 256 does not fit in
 * one byte, so code that handles the chosen mode must not treat it as either.
 */
const SENSOR_MODES = [
  [0, "LP"],
  [1, "HP"],
  [256, "Corded / forced"],
] as const;

/**
 * The second item becomes the caption's `data-mouse-feature`. "Stage" and "Color" have none, so
 * destructuring in `dpiPanel` gives undefined for them.
 */
const COLUMNS = [
  ["Stage"],
  ["On", "dpi-stage-enable"],
  ["X DPI", "dpi-x-label"],
  ["DPI", "dpi-single-label"],
  ["Y DPI", "dpi-y-axis"],
  ["Color"],
] as const;

export function dpiPanel(): string {
  return panel(
    {
      section: "dpi",
      eyebrow: "DPI",
      title: "Sensor stages",
      description: "Independent X/Y DPI, stage colors, lift-off distance, and model-safe sensor encoding.",
    },
    element(
      "div",
      { class: "mouse-dpi" },
      element(
        "div",
        { class: "tormak-dpi-toolbar", id: MOUSE_IDS.dpiToolbar },
        ...COLUMNS.map(([caption, feature]) => element("span", { "data-mouse-feature": feature }, caption)),
      ),
      element("div", { class: "tormak-dpi-stages", id: MOUSE_IDS.dpiStages }),
      element("p", { class: "mouse-note" }, "Select any row to make that stage active."),
    ),
    element(
      "div",
      { class: "mouse-options" },
      select({ id: MOUSE_IDS.lod, caption: "Lift-off distance", options: LIFT_OFF, capability: true }),
      select({
        id: MOUSE_IDS.sensorMode,
        caption: "Sensor mode",
        options: SENSOR_MODES,
        feature: "sensor-mode",
        selfGated: true,
      }),
      toggle({ id: MOUSE_IDS.motionSync, caption: "Motion Sync", capability: true }),
      toggle({ id: MOUSE_IDS.angleSnapping, caption: "Angle snapping", capability: true }),
      toggle({ id: MOUSE_IDS.rippleControl, caption: "Ripple control", capability: true }),
      toggle({ id: MOUSE_IDS.fps20k, caption: "20K sensor FPS", capability: true }),
      toggle({ id: MOUSE_IDS.angleTune, caption: "Angle tune", capability: true }),
      range({
        id: MOUSE_IDS.angleOffset,
        caption: "Angle offset",
        min: -30,
        max: 30,
        value: 0,
        icon: "actuation",
        format: "degrees",
        capability: true,
      }),
    ),
  );
}
