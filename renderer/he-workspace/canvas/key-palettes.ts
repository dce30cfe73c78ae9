import type { LayoutKey } from "../../registry/key-records";
import type { Studio } from "../../studio/core/page";
import type { StudioState } from "../../studio/core/state";
import { getSelectedKeys } from "../keys/roles";
import { type Box, palettePlace } from "./palette-place";

/** The floating palettes that are open go beside the keys they act on. */
export function placeKeyPalettes(studio: Studio): void {
  const { state, dom } = studio;
  const selected = getSelectedKeys(state);
  for (const palette of [dom.triggerPalette, dom.lightingPalette]) {
    if (!palette.hidden && selected.length > 0) placeBeside(studio, palette, selected);
  }
}

function placeBeside({ state, dom, page }: Studio, palette: HTMLElement, selected: LayoutKey[]): void {
  const stage = dom.keyboardWrap.getBoundingClientRect();
  const size = { width: palette.offsetWidth, height: palette.offsetHeight };
  if (!size.width || !size.height || !stage.width || !stage.height) return;

  const indexes = selected.map(({ index }) => index);
  const in3d = page.view.isRilo3dActive() ? state.riloViewer?.getKeyScreenBounds(indexes) : undefined;
  const boxes = new Map<number, Box>();
  for (const index of indexes) {
    const bounds = in3d?.get(index) ?? state.keyButtonCache.get(index)?.getBoundingClientRect();
    if (bounds) boxes.set(index, relativeTo(stage, bounds));
  }
  const [first, ...others] = boxes.values();
  if (!first) return;

  const anchor = boxes.get(paletteAnchor(state, indexes)) ?? first;
  const { side, left, top, notch } = palettePlace(size, stage, [first, ...others], anchor);
  const acrossTop = side === "above" || side === "below";
  for (const name of ["left", "above", "below"]) palette.classList.toggle(`is-${name}`, side === name);
  palette.style.setProperty("left", `${left}px`);
  palette.style.setProperty("top", `${top}px`);
  palette.style.setProperty(acrossTop ? "--palette-notch-left" : "--palette-notch-top", `${notch}px`);
  palette.style.removeProperty(acrossTop ? "--palette-notch-top" : "--palette-notch-left");
}

/** The key that the person touched last, as far as it is still selected. */
function paletteAnchor(state: StudioState, indexes: readonly number[]): number {
  const latestFirst = [state.selectionAnchorIndex ?? -1, ...[...state.selected].reverse()];
  return latestFirst.find((index) => indexes.includes(index)) ?? -1;
}

function relativeTo(stage: DOMRect, { left, right, top, bottom }: Box): Box {
  return {
    left: left - stage.left,
    right: right - stage.left,
    top: top - stage.top,
    bottom: bottom - stage.top,
  };
}
