/*
 * Builds the mouse's button page as a single panel: assignments first, then the action editor, the
 * two Hall click cards and the debounce options. The tables at the top supply the values and
 * labels of the selects in the Hall click cards. The assignment list is only an empty container
 * with an id. Feature and capability marks on the options let each one be shown or hidden
 * separately.
 */
import { MOUSE_IDS } from "../../features/mouse/control-ids";
import { actionEditorCard } from "./action-editor";
import { card, element, panel, range, select, toggle } from "./controls";

/**
 * Values count from 0 while labels count from 25: 0 shows "25" and 9 shows "250".
 */
const TRIGGER_POINTS = Array.from({ length: 10 }, (_, value) => [value, `${(value + 1) * 25}`] as const);
/**
 * Unlike the trigger points, these values start at 1: 1 shows "25" and 5 shows "125". The same
 * label thus has a different value in each table, and the two can't be swapped.
 */
const RELEASE_DISTANCES = Array.from(
  { length: 5 },
  (_, value) => [value + 1, `${(value + 1) * 25}`] as const,
);
/**
 * The first number of each pair is the option's value, with 0 for no waveform.
 */
const WAVEFORMS = [
  [0, "Off"],
  [1, "Wave 1"],
  [2, "Wave 2"],
  [3, "Wave 3"],
  [4, "Wave 4"],
  [5, "Wave 5"],
] as const;

/**
 * The press debounce gives its caption an id, so the wording can be changed later. The wheel
 * debounce sets no value and therefore starts at its minimum of 10, while the other two start at
 * 8.
 */
export function buttonsPanel(): string {
  return panel(
    {
      section: "buttons",
      eyebrow: "Buttons",
      title: "Button assignments",
      description:
        "Physical button maps stay isolated from keyboard keymaps and from every other mouse model.",
    },
    element(
      "div",
      { class: "mouse-assignments" },
      element("p", { class: "mouse-note" }, "Choose one hardware action for each physical control."),
      element("div", { id: MOUSE_IDS.assignments }),
    ),
    actionEditorCard(),
    element(
      "div",
      { class: "mouse-hall-clicks", id: MOUSE_IDS.hallClicks },
      hallClickCard("Left Hall click", MOUSE_IDS.leftHallClick),
      hallClickCard("Right Hall click", MOUSE_IDS.rightHallClick),
    ),
    element(
      "div",
      { class: "mouse-options" },
      toggle({ id: MOUSE_IDS.leftOperation, caption: "Left advance mode", feature: "button-operation" }),
      toggle({ id: MOUSE_IDS.rightOperation, caption: "Right advance mode", feature: "button-operation" }),
      range({
        id: MOUSE_IDS.debouncePress,
        caption: "Press debounce",
        captionId: MOUSE_IDS.debouncePressCaption,
        min: 0,
        max: 30,
        value: 8,
        icon: "press",
        format: "ms",
        feature: "debounce-press",
      }),
      range({
        id: MOUSE_IDS.debounceRelease,
        caption: "Release debounce",
        min: 0,
        max: 30,
        value: 8,
        icon: "release",
        format: "ms",
        capability: true,
      }),
      range({
        id: MOUSE_IDS.debounceWheel,
        caption: "Wheel debounce",
        min: 10,
        max: 100,
        icon: "speed",
        format: "ms",
        feature: "debounce-wheel",
      }),
    ),
  );
}

/**
 * Either side's group of ids fits, so one function serves both cards and their controls can't
 * drift apart.
 */
type HallClickIds = typeof MOUSE_IDS.leftHallClick | typeof MOUSE_IDS.rightHallClick;

/**
 * The capability mark sits on the whole card, so its controls need no gates of their own.
 */
function hallClickCard(title: string, ids: HallClickIds): string {
  return card(
    { title, capability: true },
    element(
      "div",
      { class: "field-row" },
      element("span", {}, "Live route"),
      element("output", { id: ids.route }, "0/255"),
    ),
    select({ id: ids.point, caption: "Trigger point", options: TRIGGER_POINTS }),
    toggle({ id: ids.rapid, caption: "Rapid trigger" }),
    select({ id: ids.release, caption: "Release distance", options: RELEASE_DISTANCES }),
    select({ id: ids.waveform, caption: "Tactile waveform", options: WAVEFORMS }),
    toggle({ id: ids.sound, caption: "Click sound" }),
  );
}
