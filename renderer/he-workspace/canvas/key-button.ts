import type { LayoutKey } from "../../registry/key-records";
import { span } from "../../ui/span";
import type { KeyView } from "./key-view";

/** Long words of the key library break here on a narrow cap. */
const WORD_BREAK =
  /(?<=Favor|Direc|For|Re|Desk|Ef|Con|Com|Roll|Ad)(?=ites|tion|ward|fresh|top|fects|vert|puter|back|vanced)/;

export function keyButton({ index, x, y, width, height }: LayoutKey): HTMLButtonElement {
  const button = document.createElement("button");
  button.type = "button";
  button.dataset.index = String(index);
  const box = { left: x, top: y, width, height };
  for (const [side, pixels] of Object.entries(box)) button.style.setProperty(side, `${pixels}px`);
  return button;
}

/** `drawGlyph` gives the markup of a game controller's control. */
export function showKey(
  button: HTMLButtonElement,
  view: KeyView,
  drawGlyph: (control: NonNullable<KeyView["control"]>) => string,
): void {
  button.className = view.classes;
  button.title = view.title;
  button.disabled = !view.enabled;
  button.ariaDisabled = String(!view.enabled);
  button.ariaPressed = String(view.selected);
  button.style.setProperty("--press", `${view.press}%`);

  const parts = [span("keycap-label", ...withBreaks(view.label))];
  if (view.points) parts.push(triggerPoints(view.points));
  if (view.control) {
    const badge = span("keycap-gamepad-badge");
    badge.ariaHidden = "true";
    badge.innerHTML = drawGlyph(view.control);
    parts.push(badge);
  }
  if (view.pair) {
    const { place, edited } = view.pair;
    parts.push(span(edited ? "keycap-pair is-edited" : "keycap-pair", String(place)));
  }
  if (view.color) {
    const paint = span("paint");
    paint.style.setProperty("background-color", view.color);
    parts.push(paint);
  }
  button.replaceChildren(...parts);
}

function triggerPoints({ actuation, rapid }: NonNullable<KeyView["points"]>): HTMLElement {
  const points = span("keycap-trigger-points", rapid ? `${actuation} / ${rapid}` : actuation);
  points.role = "img";
  points.ariaLabel = `Actuation ${actuation} millimeters, Rapid Trigger ${rapid ? `${rapid} millimeters` : "fixed"}`;
  return points;
}

function withBreaks(label: string): (Node | string)[] {
  return label
    .split(WORD_BREAK)
    .flatMap((part, place) => (place ? [document.createElement("wbr"), part] : part));
}
