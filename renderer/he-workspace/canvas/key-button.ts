import type { LayoutKey } from "../../registry/key-records";
import { span } from "../../ui/span";
import { type KeyContent, type KeyView, pointsText, type TriggerPoints } from "./key-view";

/** Places where combos break on a narrow cap. */
const PART_BREAK = /(?<=\w\+)|(?<=[a-z]\/)(?=[A-Z])/;
/** Places where long words of the key library break, with a hyphen. */
const SYLLABLE_BREAK =
  /(?<=Favor|Direc|For|Re|Desk|Ef|Con|Com|Roll|Ad|Dis|Back|Calcu|Bat|Win)(?=ites|tion|ward|fresh|top|fects|vert|puter|back|vanced|abled|space|lator|tery|dows)/;
const SOFT_HYPHEN = "\u00ad";

/** Legends for the smallest windows, where a cap has room for two letters. */
const SHORT_FORMS: Readonly<Record<string, string>> = {
  Home: "Hm",
  PgUp: "PU",
  PgDn: "PD",
  Left: "←",
  Right: "→",
  Up: "↑",
  Down: "↓",
};

export function keyButton({ index, x, y, width, height }: LayoutKey): HTMLButtonElement {
  const button = document.createElement("button");
  button.type = "button";
  button.tabIndex = -1;
  button.dataset.index = String(index);
  const box = { left: x, top: y, width, height };
  for (const [side, pixels] of Object.entries(box)) button.style.setProperty(side, `${pixels}px`);
  return button;
}

export function showKey(button: HTMLButtonElement, view: KeyView): void {
  change(button, "className", view.classes);
  change(button, "title", view.title);
  change(button, "disabled", !view.enabled);
  change(button, "ariaDisabled", String(!view.enabled));
  change(button, "ariaPressed", String(view.selected));
  button.style.setProperty("--press", `${view.press}%`);
  showKeyPaint(button, view.color);
}

/** Shows the key's own color, or none for "". */
export function showKeyPaint(button: HTMLElement, color: string): void {
  const paint = button.querySelector<HTMLElement>(".paint");
  if (!color) paint?.remove();
  else (paint ?? button.appendChild(span("paint"))).style.setProperty("background-color", color);
}

/** Returns the content of a keycap. `drawGlyph` returns the markup of a game controller's control. */
export function keyContent(
  { label, points, control, pair }: KeyContent,
  drawGlyph: (control: NonNullable<KeyContent["control"]>) => string,
): HTMLElement[] {
  const legend = span("keycap-label", ...withBreaks(label));
  const short = SHORT_FORMS[label];
  if (short) legend.dataset.short = short;
  const parts = [legend];
  if (points) parts.push(triggerPoints(points));
  if (control) {
    const badge = span("keycap-gamepad-badge");
    badge.ariaHidden = "true";
    badge.innerHTML = drawGlyph(control);
    parts.push(badge);
  }
  if (pair) parts.push(span(pair.edited ? "keycap-pair is-edited" : "keycap-pair", String(pair.place)));
  return parts;
}

type Changing = "className" | "title" | "disabled" | "ariaDisabled" | "ariaPressed";

/**
 * Sets a property only if it changes. Most keys stay the same when the keyboard is drawn, and cost the browser nothing.
 */
function change<Name extends Changing>(
  button: HTMLButtonElement,
  name: Name,
  value: HTMLButtonElement[Name],
): void {
  if (button[name] !== value) button[name] = value;
}

function triggerPoints(settings: TriggerPoints): HTMLElement {
  const { actuation, rapid } = settings;
  const points = span("keycap-trigger-points", pointsText(settings));
  points.role = "img";
  points.ariaLabel = `Actuation ${actuation} millimeters, Rapid Trigger ${rapid ? `${rapid} millimeters` : "fixed"}`;
  return points;
}

/** Returns the parts of a legend between the places where it may break. */
export function legendLines(label: string): string[] {
  const hyphenated = label.split(SYLLABLE_BREAK).join("-");
  return hyphenated.split(PART_BREAK).flatMap((part) => part.split(/ |(?<=-)/));
}

function withBreaks(label: string): (Node | string)[] {
  return label
    .split(SYLLABLE_BREAK)
    .join(SOFT_HYPHEN)
    .split(PART_BREAK)
    .flatMap((part, place) => (place ? [document.createElement("wbr"), part] : part));
}

/** Returns the legend of a key without its hyphenation. */
export function shownLegend(button: HTMLElement): string | undefined {
  return button.querySelector(".keycap-label")?.textContent?.replaceAll(SOFT_HYPHEN, "");
}
