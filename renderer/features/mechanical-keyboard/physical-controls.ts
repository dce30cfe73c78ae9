/*
 * Fills the guide section of the page with either a note about the board's switches or the
 * manual's Fn shortcuts and indicator meanings. The returned function can be called on every
 * render: it compares the model and note with those shown last and rebuilds the section only if
 * they differ. The helpers below it turn a guide into drawers, and those into rows of a
 * description list.
 */
import { rSeriesPhysicalGuide } from "../../devices/mechanical-keyboard/r-series-physical-guide";
import type { GuideItem, PhysicalGuide } from "../../devices/physical-guide";
import { vo61PhysicalGuide } from "../../devices/pro-keyboard/vo61-physical-guide";
import { OV87_R_PRO_LAYOUT, OV100_R_PRO_LAYOUT } from "../../registry";
import type { MechanicalContext } from "./context";

/** Instructions for the switches on the board. */
const SWITCH_NOTES: Readonly<Record<string, (mode: string) => string>> = {
  [OV87_R_PRO_LAYOUT]: (mode) =>
    `Use the keyboard's Mac / Windows switch for your system. Current mode: ${mode}. Configure through Cable, or select 2.4 GHz with the R87 USB receiver connected. Studio reconnects when the connection changes. Bluetooth supports typing; use Cable or the receiver to change settings in Studio.`,
  [OV100_R_PRO_LAYOUT]: (mode) =>
    `Use the Mac / Windows switch for your system. Current mode: ${mode}. Configure through Cable or select 2.4 GHz with the R100 receiver connected. Bluetooth supports typing; use Cable or the receiver to change settings in Studio.`,
};

/** Returns a function that explains the settings that only the keyboard's own keys and switches can change. */
export function createPhysicalControls({ dom, model, runtime }: MechanicalContext): () => void {
  const section = dom.mechanicalPhysicalGuide;
  // The text compared with this contains at least a space, so the first call always fills the
  // section.
  let shown = "";

  return function renderPhysicalControls() {
    // Until a configuration has been read, the note says Windows.
    const mode = runtime.config?.macMode ? "Mac" : "Windows";
    const note = SWITCH_NOTES[model.key()]?.(mode);
    // Keep groups open that the user has opened.
    const wanted = `${model.key()} ${note ?? ""}`;
    // Rebuilding creates new `details` elements, which would return each drawer to its initial
    // state. A change of mode gets past this check only on boards whose note mentions it.
    if (shown === wanted) return;
    shown = wanted;
    const guide = vo61PhysicalGuide(model.key()) ?? rSeriesPhysicalGuide(model.key());
    section.hidden = !note && !guide;
    // A note takes precedence, so a board that has one doesn't get the shortcuts here. With
    // neither, the hidden section is emptied too, and nothing of the former model stays in it.
    if (note) section.replaceChildren(element("h3", "Physical switches"), element("p", note));
    else section.replaceChildren(...(guide ? guideParts(guide) : []));
  };
}

function guideParts({ sourceUrl, groups, indicators, batteryIndicators }: PhysicalGuide): HTMLElement[] {
  const eyebrow = element("p", "Physical controls");
  eyebrow.className = "eyebrow";
  const manual = Object.assign(element("a", "Open manual"), {
    href: sourceUrl,
    target: "_blank",
    rel: "noopener noreferrer",
  });
  const meanings = [
    ...indicators.map(({ name, meaning }) => row([element("kbd", name)], [meaning])),
    ...batteryIndicators.map(({ color, meaning }) => row([batteryLight(color)], [meaning])),
  ];
  // Only the first group starts open. The drawer of meanings is left out if the guide has neither
  // indicators nor battery lights.
  return [
    element("header", eyebrow, element("h3", "Fn shortcuts"), manual),
    ...groups.map(({ title, items }, place) => drawer(title, items.map(shortcut), place === 0)),
    ...(meanings.length > 0 ? [drawer("Indicator meanings", meanings)] : []),
  ];
}

function drawer(title: string, rows: readonly HTMLElement[], open = false): HTMLElement {
  const summary = element("summary", element("span", title), element("b", String(rows.length)));
  summary.className = "drawer-summary";
  const details = element("details", summary, element("dl", ...rows));
  details.className = "compact-drawer";
  details.open = open;
  return details;
}

function shortcut({ keys, label, note }: GuideItem): HTMLElement {
  // Puts a plus sign before each key but the first: two keys become key, "+", key.
  const combination = keys.flatMap((key, place) => [...(place > 0 ? ["+"] : []), element("kbd", key)]);
  return row(combination, [label, ...(note ? [element("small", note)] : [])]);
}

function row(term: readonly (Node | string)[], meaning: readonly (Node | string)[]): HTMLElement {
  return element("div", element("dt", ...term), element("dd", ...meaning));
}

/**
 * The element has no text, so the role and label tell screen readers which color it shows.
 */
function batteryLight(color: string): HTMLElement {
  const light = element("i");
  light.className = "light";
  light.dataset.color = color;
  light.role = "img";
  light.ariaLabel = `Battery light ${color}`;
  return light;
}

/**
 * Strings are appended as text nodes, so markup characters in a guide appear literally.
 */
function element<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  ...content: readonly (Node | string)[]
): HTMLElementTagNameMap[Tag] {
  const made = document.createElement(tag);
  made.append(...content);
  return made;
}
