/*
 * Builds the markup of the mouse's start section: status tiles, a summary of the buttons, the
 * access code and the factory reset. `stat` makes the read-only tiles, which show a placeholder
 * until other code writes the real text by id. Gates on the tiles and cards let parts disappear
 * that a mouse lacks.
 */
import { MOUSE_IDS } from "../../features/mouse/control-ids";
import { button, card, element, gates, number, panel } from "./controls";

/**
 * `eyebrowIs` and `descriptionIs` put attributes on the heading texts so that they can be found
 * and replaced. The id of the description is a literal, not part of `MOUSE_IDS`. The hardware slot
 * is written out instead of using `stat` because it holds a select, which starts empty and
 * disabled.
 */
export function overviewPanel(): string {
  return panel(
    {
      section: "overview",
      eyebrow: "GARROW PRO",
      eyebrowIs: { "data-mouse-product-name": true },
      title: "Mouse command center",
      description: "Connect by USB cable or the 2.4 GHz receiver. Bluetooth configuration is not supported.",
      descriptionIs: { id: "tormakMouseInlineStatus" },
    },
    element(
      "div",
      { class: "tormak-stat-grid" },
      stat(MOUSE_IDS.deviceFirmware, "Device firmware", "device-firmware"),
      stat(MOUSE_IDS.dongleFirmware, "Dongle firmware", "dongle-firmware"),
      stat(MOUSE_IDS.factoryIdentity, "Factory identity", "factory-identity", "CID — · MID —"),
      element(
        "label",
        { class: "stat mouse-select-stat", ...gates({ capability: true }) },
        element("span", {}, "Hardware slot"),
        element("select", {
          class: "control",
          id: MOUSE_IDS.hardwareProfile,
          "data-mouse-requires-device": true,
          disabled: true,
        }),
      ),
      stat(MOUSE_IDS.activeDpi, "Active DPI", "quick-stats"),
      stat(MOUSE_IDS.activeReportRate, "Polling rate", "quick-stats"),
    ),
    card(
      { title: "Buttons", feature: "button-summary" },
      element("div", { id: MOUSE_IDS.buttonSummary, class: "mouse-button-summary" }),
    ),
    card(
      {
        title: "Device access code",
        note: "Four raw bytes from the device SDK. All-zero is reserved for reading.",
        feature: "password",
      },
      element(
        "div",
        { class: "mouse-bytes" },
        ...MOUSE_IDS.password.map((id, index) =>
          number({ id, caption: `Byte ${index + 1}`, min: 0, max: 255, layout: "field" }),
        ),
      ),
      button(MOUSE_IDS.savePassword, "Save access code"),
    ),
    element(
      "div",
      { class: "mouse-danger-zone", ...gates({ feature: "factory-reset" }) },
      button(MOUSE_IDS.factoryReset, "Factory reset", "is-danger is-wide"),
    ),
  );
}

/**
 * The id is on the inner `strong`, so new text replaces the value and leaves the caption alone.
 * The gate is on the outer element and covers both.
 */
function stat(id: string, caption: string, feature: string, text = "—"): string {
  return element(
    "div",
    { class: "stat", ...gates({ feature }) },
    element("span", {}, caption),
    element("strong", { id }, text),
  );
}
