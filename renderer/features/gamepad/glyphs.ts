/*
 * Draws a control as a small SVG in a box of 36 units. The group in `meta` picks the kind of
 * drawing and the end of `code` picks a direction; together they choose the CSS classes and the
 * function in `DRAWINGS`. The label is escaped once, before it reaches those functions, and they
 * insert it as it is.
 */
import type { MappedKey } from "../../core/state/keys";
import { escapeHtml } from "../../core/texts";

type Control = Pick<MappedKey, "code" | "meta" | "shortLabel" | "name">;
type Direction = "up" | "right" | "down" | "left";

/**
 * The first match wins, and a group that matches nothing becomes a plain button. The stick pattern
 * has no anchors, so it takes "Left stick", but it is case-sensitive and leaves "Stick press" to
 * its own entry.
 */
const GROUP_KINDS: readonly (readonly [groups: RegExp, kind: GlyphKind])[] = [
  [/^Face$/, "face"],
  [/^(?:D-pad|Hat)$/, "dpad"],
  [/^Stick press$/, "stick-press"],
  [/stick/, "stick"],
  [/^Trigger$/, "trigger"],
  [/^Bumper$/, "bumper"],
  [/^Menu$/, "menu"],
  [/^(?:Axis|Rotation)$/, "axis"],
];

type GlyphKind =
  "face" | "dpad" | "stick-press" | "stick" | "trigger" | "bumper" | "menu" | "axis" | "button";

/**
 * Compared with the end of the code in lower case: "moveForward" gives `up`, and "buttonA" gives
 * no direction.
 */
const DIRECTIONS: readonly (readonly [ending: string, direction: Direction])[] = [
  ["up", "up"],
  ["down", "down"],
  ["left", "left"],
  ["right", "right"],
  ["forward", "up"],
  ["backward", "down"],
];

/** Directions from the center of the box of 36 units. */
const OFFSETS: Readonly<Record<Direction, readonly [x: number, y: number]>> = {
  up: [0, -1],
  right: [1, 0],
  down: [0, 1],
  left: [-1, 0],
};

function gamepadGlyphType({ meta = "" }: Control): GlyphKind {
  return GROUP_KINDS.find(([groups]) => groups.test(meta))?.[1] ?? "button";
}

function gamepadDirection({ code = "" }: Control): Direction | "" {
  const text = code.toLowerCase();
  return DIRECTIONS.find(([ending]) => text.endsWith(ending))?.[1] ?? "";
}

/** Returns a drawing of the control, for keycaps and lists. */
export function gamepadGlyphMarkup(control: Control): string {
  const kind = gamepadGlyphType(control);
  const direction = gamepadDirection(control);
  // A new drawing must use this escaped label, because the markup is put together as plain text.
  const label = escapeHtml(control.shortLabel || control.name || "");
  const classes = ["gamepad-glyph", `is-${kind}`, ...(direction ? [`is-${direction}`] : [])];
  const drawing = DRAWINGS[kind](direction, label);
  return `<span class="${classes.join(" ")}"><svg viewBox="0 0 36 36" aria-hidden="true" focusable="false">${drawing}</svg></span>`;
}

const PAD = '<circle class="glyph-line" cx="18" cy="18" r="16"/>';
const FACE = '<circle class="glyph-mark" cx="18" cy="18" r="17"/>';

const DRAWINGS: Readonly<Record<GlyphKind, (direction: Direction | "", label: string) => string>> = {
  stick: (direction) => `${PAD}${dot(6, direction)}`,
  "stick-press": () => `${PAD}${dot(10)}`,
  dpad: (direction) =>
    `<path class="glyph-line" d="M12 2h12v10h10v12H24v10H12V24H2V12h10z"/>${direction ? arm(direction) : ""}`,
  // Drops the leading word, so "Button 3" becomes "3" and gets the large single letter.
  face: (_direction, label) => `${FACE}${letter(label.replace(/^Button\s*/, ""))}`,
  button: (_direction, label) => `${FACE}${letter(label)}`,
  trigger: (_direction, label) =>
    '<rect class="glyph-line" x="4" y="2" width="28" height="32" rx="7"/>' +
    `<path class="glyph-mark" d="M3 13V9a8 8 0 0 1 8-8h14a8 8 0 0 1 8 8v4z"/>${name(label, 28)}`,
  bumper: (_direction, label) =>
    '<rect class="glyph-line" x="1" y="6" width="34" height="24" rx="7"/>' +
    `<path class="glyph-mark" d="M0 14v-1a8 8 0 0 1 8-8h20a8 8 0 0 1 8 8v1z"/>${name(label, 26)}`,
  menu: () =>
    '<rect class="glyph-line" x="2" y="5" width="32" height="26" rx="7"/>' +
    '<path class="glyph-mark" d="M16 11.5h12v2.5H16zM16 16.75h12v2.5H16zM16 22h12v2.5H16z"/>' +
    '<circle class="glyph-mark" cx="10" cy="18" r="2.5"/>',
  axis: (direction, label) => `${PAD}${direction ? gamepadArrowMarkup(direction) : ""}${name(label, 22)}`,
};

/**
 * Moves the dot 8 units from the center: `up` gives 18, 10. With a radius of 6 it reaches 14 units
 * out and stays inside the ring of 16.
 */
function dot(radius: number, direction: Direction | "" = ""): string {
  const [x, y] = direction ? OFFSETS[direction] : [0, 0];
  return `<circle class="glyph-mark" cx="${18 + x * 8}" cy="${18 + y * 8}" r="${radius}"/>`;
}

/**
 * Lays a square of 14 over one arm of the cross. For `right` it starts at 22, 11 and ends at 36,
 * 25, one unit beyond the outline on its three outer sides.
 */
function arm(direction: Direction): string {
  const [x, y] = OFFSETS[direction];
  return `<rect class="glyph-mark" x="${11 + x * 11}" y="${11 + y * 11}" width="14" height="14"/>`;
}

/** Returns an arrow that points outward from the pad's edge. */
function gamepadArrowMarkup(direction: Direction): string {
  const turn = { up: 0, right: 90, down: 180, left: 270 }[direction];
  return `<path class="glyph-mark" d="M18 2.5l4.5 5h-9z" transform="rotate(${turn} 18 18)"/>`;
}

/**
 * Two characters, such as "LT", still count as letters here; three or more get the word style.
 */
function name(label: string, baseline: number): string {
  return text("glyph-name", label, baseline, label.length > 2);
}

/**
 * A single character sits 2 units lower than a word.
 */
function letter(label: string): string {
  const isWord = label.length > 1;
  return text("glyph-letter", label, isWord ? 22.5 : 24.5, isWord);
}

function text(className: string, label: string, baseline: number, isWord: boolean): string {
  return `<text class="${className}${isWord ? " is-word" : ""}" x="18" y="${baseline}">${label}</text>`;
}
