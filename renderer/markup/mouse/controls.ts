/*
 * Composes markup as plain strings, from the inside out. Each builder splits its argument into
 * what it draws and the remaining gates, which become data attributes on the outermost element, so
 * that a control disappears together with its caption. Everything ends up in element and
 * attributes, which decide how tags are laid out and which values are written. Card and panel wrap
 * finished children in the same way.
 */
import type { MouseSection } from "../../registry/families";

/** Builders for the controls of the mouse panels. Controls that write to the mouse start disabled. */

export type Attributes = Readonly<Record<string, string | number | boolean | undefined>>;
export type Option = readonly [value: string | number, label: string];

/** Attributes with which the controller shows and hides an element. */
export interface Gates {
  /**
   * Written as the value of its data attribute, whereas a true capability appears as a bare
   * attribute name.
   */
  feature?: string;
  capability?: boolean;
  lightGroup?: string;
}

interface Control extends Gates {
  id: string;
  caption: string;
}

/**
 * Spread after a control's own attributes, so it wins over them. Only button lets its caller
 * override it.
 */
const DEVICE_BOUND: Attributes = { "data-mouse-requires-device": true, disabled: true };

/**
 * True writes the bare name; false and undefined write nothing; 0 and the empty string are kept,
 * so a minimum of 0 survives. Values are inserted unescaped and must not contain double quotes.
 */
export function attributes(values: Attributes): string {
  return Object.entries(values)
    .filter(([, value]) => value !== undefined && value !== false)
    .map(([name, value]) => (value === true ? ` ${name}` : ` ${name}="${value}"`))
    .join("");
}

/**
 * Gates that aren't set stay in the result as undefined and vanish later, in attributes.
 */
export function gates({ feature, capability, lightGroup }: Gates): Attributes {
  return {
    "data-mouse-feature": feature,
    "data-mouse-capability": capability,
    "data-light-group": lightGroup,
  };
}

/**
 * Children are joined as markup without escaping, so text must already be valid HTML. A closing
 * tag is always written, which is why the builders write inputs, which have none, by hand.
 */
export function element(tag: string, values: Attributes, ...children: string[]): string {
  const content = children.join("\n");
  // Plain text stays on one line with its tags, so no line breaks or indents get into it. An
  // element without children also ends here.
  if (!content.includes("<")) return `<${tag}${attributes(values)}>${content}</${tag}>`;
  // Indents each nonempty line by two spaces. Nested elements pass through here once per level,
  // which adds up to the full indent.
  return `<${tag}${attributes(values)}>\n${content.replace(/^(?=.)/gm, "  ")}\n</${tag}>`;
}

export interface Range extends Control {
  min: number;
  max: number;
  step?: number;
  value?: number;
  icon: string;
  /**
   * Every format goes into the mouse's own attribute, but "percent" alone is also written to
   * data-range-format.
   */
  format?: "percent" | "ms" | "degrees" | "sleep" | "minutes";
  /**
   * Wraps the caption in a second span with this id, so that its text can be addressed by itself.
   */
  captionId?: string;
}

export function range({
  id,
  caption,
  captionId,
  min,
  max,
  step,
  value,
  icon,
  format,
  ...gated
}: Range): string {
  return element(
    "label",
    { class: "range-field", ...gates(gated) },
    element("span", {}, captionId ? element("span", { id: captionId }, caption) : caption),
    `<input${attributes({
      type: "range",
      id,
      min,
      max,
      step,
      value: value ?? min,
      "data-range-icon": icon,
      "data-range-format": format === "percent" ? format : undefined,
      "data-mouse-range-format": format,
      ...DEVICE_BOUND,
    })} />`,
  );
}

export function toggle({ id, caption, ...gated }: Control): string {
  return element(
    "label",
    { class: "switch-row", ...gates(gated) },
    element("span", {}, caption),
    `<input${attributes({ type: "checkbox", role: "switch", class: "switch", id, ...DEVICE_BOUND })} />`,
  );
}

/**
 * Returns a select next to its caption, or below it as a `field`. Without options, the controller fills it. A
 * `selfGated` select depends on more than the connection, so the rule for all device controls doesn't apply to it.
 */
export function select(
  control: Control & { options?: readonly Option[]; layout?: "field-row" | "field"; selfGated?: boolean },
): string {
  // What remains in gated is the gates. An empty option list yields an empty select.
  const { id, caption, options = [], layout = "field-row", selfGated, ...gated } = control;
  return element(
    "label",
    { class: layout, ...gates(gated) },
    element("span", {}, caption),
    element(
      "select",
      { class: "control", id, ...(selfGated ? { disabled: true } : DEVICE_BOUND) },
      ...options.map(([value, label]) => element("option", { value }, label)),
    ),
  );
}

export function number(
  control: Control & { min: number; max: number; value?: number; layout?: "field-row" | "field" },
): string {
  // Without a value, the field starts at its minimum, so it never starts empty.
  const { id, caption, min, max, value = min, layout = "field-row", ...gated } = control;
  return element(
    "label",
    { class: layout, ...gates(gated) },
    element("span", {}, caption),
    `<input${attributes({
      type: "number",
      class: "text-input",
      id,
      min,
      max,
      value,
      inputmode: "numeric",
      ...DEVICE_BOUND,
    })} />`,
  );
}

export function color({ id, caption, ...gated }: Control): string {
  return element(
    "label",
    { class: "field-row", ...gates(gated) },
    element("span", {}, caption),
    colorInput(id),
  );
}

/** Returns a row of colors. Each is named by the caption and its number. */
export function palette(caption: string, ids: readonly string[]): string {
  return element(
    "div",
    { class: "mouse-palette" },
    ...ids.map((id, index) => colorInput(id, `${caption} ${index + 1}`)),
  );
}

/**
 * In a palette the label names the input. For a single color it is undefined and left out, as the
 * surrounding label element already provides the name.
 */
function colorInput(id: string, label?: string): string {
  return `<input${attributes({ type: "color", id, value: "#000000", "aria-label": label, ...DEVICE_BOUND })} />`;
}

/**
 * The caller's values come last and can replace any attribute, even the device binding. Gates also
 * come in this way, since button takes no gates argument. The trim removes the space left when no
 * look is given.
 */
export function button(id: string, text: string, look = "", values: Attributes = {}): string {
  return element(
    "button",
    { type: "button", class: `button ${look}`.trim(), id, ...DEVICE_BOUND, ...values },
    text,
  );
}

export interface Card extends Gates {
  id?: string;
  title: string;
  note?: string;
}

/**
 * Without a note, no paragraph is written, rather than an empty one.
 */
export function card({ id, title, note, ...gated }: Card, ...children: string[]): string {
  return element(
    "section",
    { class: "panel-section", id, ...gates(gated) },
    element("h3", {}, title),
    ...(note ? [element("p", { class: "mouse-note" }, note)] : []),
    ...children,
  );
}

export interface Panel {
  section: MouseSection;
  eyebrow: string;
  title: string;
  description: string;
  /**
   * Extra attributes for the eyebrow, spread after its class; a class given here would replace it.
   */
  eyebrowIs?: Attributes;
  descriptionIs?: Attributes;
}

/**
 * All panels but "overview" start hidden. The heading's id is derived from the section and labels
 * the panel, so a page may hold only one panel per section, or the ids would clash.
 */
export function panel(head: Panel, ...children: string[]): string {
  const { section, title } = head;
  const titleId = `tormakMouse-${section}-title`;
  return element(
    "section",
    {
      class: "device-panel is-visible",
      "data-mouse-panel": section,
      "aria-labelledby": titleId,
      hidden: section !== "overview",
    },
    element(
      "header",
      { class: "panel-head" },
      element("p", { class: "eyebrow", ...head.eyebrowIs }, head.eyebrow),
      element("h2", { id: titleId }, title),
      element("p", { ...head.descriptionIs }, head.description),
    ),
    ...children,
  );
}
