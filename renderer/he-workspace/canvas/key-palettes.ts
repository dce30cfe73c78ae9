import type { Studio } from "../../core/page";
import type { StudioState } from "../../core/state";
import { getSelectedKeys } from "../keys/roles";
import { type Box, fitsBelow, palettePlace } from "./palette-place";

/** Places the open floating palettes next to the selected keys. */
export function placeKeyPalettes({ state, dom, page }: Studio): void {
  const selected = getSelectedKeys(state).map(({ index }) => index);
  for (const palette of [dom.triggerPalette, dom.lightingPalette]) {
    if (palette.hidden || selected.length === 0) continue;
    const buttons = state.keyButtonCache;
    const in3d = page.view.isRilo3dActive()
      ? state.riloViewer?.getKeyScreenBounds(buttons.keys())
      : undefined;
    const boxes = [...buttons].map(
      ([index, button]) => [index, in3d?.get(index) ?? button.getBoundingClientRect()] as const,
    );
    placePalette(palette, new Map(boxes), selected, paletteAnchor(state, selected));
  }
}

/**
 * Places a palette in the stage around it and points its notch at the anchor. `boxes` holds the positions of all keys
 * in the window, by layout index.
 */
export function placePalette(
  palette: HTMLElement,
  boxes: ReadonlyMap<number, Box>,
  selected: readonly number[],
  anchor: number,
): void {
  const stage = palette.parentElement?.getBoundingClientRect();
  const size = { width: palette.offsetWidth, height: palette.offsetHeight };
  if (!size.width || !size.height || !stage?.width || !stage.height) return;
  const boxOf = (index: number) => boxes.get(index) ?? [];
  const [first, ...more] = selected.flatMap(boxOf).map((box) => relativeTo(stage, box));
  if (!first) return;

  const others = [...boxes.keys()].filter((index) => !selected.includes(index)).flatMap(boxOf);
  // Don't cover the switches under the keyboard either, unless the window is too low for a palette below them.
  const switches = [...(palette.parentElement?.querySelectorAll(".keyboard-toggles") ?? [])]
    .map((row) => relativeTo(stage, row.getBoundingClientRect()))
    .filter((row) => fitsBelow(row, size, stage));
  const { side, left, top, notch } = palettePlace(
    size,
    stage,
    [first, ...more],
    boxes.has(anchor) ? relativeTo(stage, boxes.get(anchor) as Box) : first,
    [...others.map((box) => relativeTo(stage, box)), ...switches],
  );
  const acrossTop = side === "above" || side === "below";
  for (const name of ["left", "above", "below"]) palette.classList.toggle(`is-${name}`, side === name);
  palette.style.setProperty("left", `${left}px`);
  palette.style.setProperty("top", `${top}px`);
  palette.style.setProperty(acrossTop ? "--palette-notch-left" : "--palette-notch-top", `${notch}px`);
  palette.style.removeProperty(acrossTop ? "--palette-notch-top" : "--palette-notch-left");
}

/** Returns the key that the user touched last and that is still selected. */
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
