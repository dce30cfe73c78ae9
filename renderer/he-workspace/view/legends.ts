/*
 * Builds the text and markup that the 3D view lays over the keys. Mechanical keyboards bring their
 * legends from their own workspace, and only size and inheritance classes are added here. For
 * other keyboards, heLegend combines the key's label or gamepad glyph with its trigger points.
 * Both paths return a map by layout index.
 */
import type { Studio } from "../../core/page";
import type { MappedKey } from "../../core/state/keys";
import type { KeyLegend } from "../../core/state/view";
import { escapeHtml } from "../../core/texts";
import { isMechanicalFamily } from "../../registry";
import { getDisplayKey } from "../keys/display";
import { getActionLabel, getKeyLabel } from "../keys/labels";

const USUAL_KEY_WIDTH = 35;

/** Returns the legends that the 3D view shows over the keys, by layout index. */
export function riloLegendLabels(studio: Studio): Map<number, KeyLegend> {
  const { state, page } = studio;
  const keys = state.layout?.keys ?? [];
  if (!page.mechanical || !isMechanicalFamily(state.deviceLibrary.family)) {
    return new Map(keys.map((key) => [key.index, heLegend(studio, key)]));
  }
  const widths = new Map(keys.map(({ index, width }) => [index, width]));
  const legends = new Map<number, KeyLegend>();
  for (const [index, { text, action, title, isInherited }] of page.mechanical.keyLegends()) {
    // A missing or zero width counts as 35, which is below both width limits and so adds no class.
    const size = sizeClasses(text, widths.get(index) || USUAL_KEY_WIDTH);
    const className = [...size, ...(isInherited ? ["is-inherited"] : [])].join(" ");
    legends.set(index, { className, html: escapeHtml(text), label: action, title });
  }
  return legends;
}

function heLegend({ state, page }: Studio, key: Parameters<typeof getDisplayKey>[1]): KeyLegend {
  const shown = getDisplayKey(state, key);
  // Empty or zero points are filtered out before joining, so an actuation of 1.2 without a rapid
  // value gives 1.2 and no slash.
  const trigger = page.trigger.triggerPointValues(key.index);
  const points = trigger
    ? `<span class="key-trigger-points">${[trigger.actuation, trigger.rapid].filter(Boolean).join(" / ")}</span>`
    : "";
  const marks = points ? ["has-trigger-points"] : [];

  if (shown.gamepadMode) {
    const glyph = page.gamepad?.gamepadGlyphMarkup(shown as MappedKey) ?? "";
    return {
      className: ["is-gamepad", ...marks].join(" "),
      html: glyph + points,
      label: getActionLabel(shown),
      title: shown.name ?? "",
    };
  }
  const text = getKeyLabel(shown);
  // The viewer takes the legend as HTML, so special characters in a label must be escaped to show
  // as text.
  const html = escapeHtml(text);
  const action = getActionLabel(shown);
  return {
    className: [...sizeClasses(text, key.width), ...marks].join(" "),
    html: points ? `<span class="key-legend-text">${html}</span>${points}` : html,
    label: action,
    title: action,
  };
}

/**
 * The width classes add up: a width of 100 gives both is-wide-key and is-extra-wide-key, 52 only
 * the first. Six characters make a text compact, five don't.
 */
function sizeClasses(text: string, width: number): string[] {
  return [
    ...(text.length > 5 ? ["is-compact"] : []),
    ...(width >= 52 ? ["is-wide-key"] : []),
    ...(width >= 100 ? ["is-extra-wide-key"] : []),
  ];
}
