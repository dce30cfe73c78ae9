/*
 * Builds the markup of the polling section: a row of rate buttons and a group of sleep and
 * performance settings. The buttons are made from `RATES`, start disabled and unpressed, and carry
 * their rate in a data attribute for the controller to read.
 */
import { MOUSE_IDS } from "../../features/mouse/control-ids";
import { element, panel, range, toggle } from "./controls";

/**
 * The first item is the rate in hertz and goes into `data-mouse-poll-rate`; the second is only the
 * text shown, so "8K" stands for 8000.
 */
const RATES = [
  [125, "125 Hz"],
  [250, "250 Hz"],
  [500, "500 Hz"],
  [1000, "1K"],
  [2000, "2K"],
  [4000, "4K"],
  [8000, "8K"],
] as const;

/**
 * Deep sleep starts at 1, while the sleep timer and the performance duration allow 0. The duration
 * and the "Maximum performance" toggle name the same feature, so they are gated together.
 */
export function pollingPanel(): string {
  return panel(
    {
      section: "polling",
      eyebrow: "Polling",
      title: "Mouse performance",
      description: "Only polling rates supported by the active mouse and connection are shown.",
    },
    element(
      "div",
      {
        class: "segments mouse-poll-rates",
        id: MOUSE_IDS.pollRates,
        role: "group",
        "aria-label": "Polling rate",
      },
      ...RATES.map(([rate, text]) =>
        element(
          "button",
          { type: "button", "data-mouse-poll-rate": rate, "aria-pressed": "false", disabled: true },
          text,
        ),
      ),
    ),
    element(
      "div",
      { class: "mouse-options", id: MOUSE_IDS.pollingExtras },
      range({
        id: MOUSE_IDS.sleepTime,
        caption: "Sleep timer",
        min: 0,
        max: 255,
        value: 3,
        icon: "sleep",
        format: "sleep",
        feature: "sleep-time",
      }),
      range({
        id: MOUSE_IDS.deepSleep,
        caption: "Deep sleep",
        min: 1,
        max: 60,
        value: 10,
        icon: "deep-sleep",
        format: "minutes",
        feature: "deep-sleep",
      }),
      range({
        id: MOUSE_IDS.performanceTime,
        caption: "Performance duration",
        min: 0,
        max: 255,
        value: 6,
        icon: "speed",
        feature: "performance",
      }),
      toggle({ id: MOUSE_IDS.performanceState, caption: "Maximum performance", feature: "performance" }),
      toggle({ id: MOUSE_IDS.longDistance, caption: "Long-distance mode", capability: true }),
    ),
  );
}
