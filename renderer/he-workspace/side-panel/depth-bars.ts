/*
 * Draws a small meter for each key that the trigger section shows, with its depth and set points.
 * `depthBars` builds or reuses the buttons and registers them by key index in `axisButtonCache`.
 * `showDepthBar` finds a bar there, so a single key can be updated without drawing the others.
 */
import type { Studio } from "../../core/page";
import { setText } from "../../core/texts";
import { span } from "../../ui/span";
import { showMeter } from "../trigger/meter";

/** Returns bars with the live depth and set points of some keys. It reuses the bars in `present`. */
export function depthBars(studio: Studio, present: readonly HTMLButtonElement[]): HTMLButtonElement[] {
  const { state, page } = studio;
  return page.trigger.triggerDisplayKeys().map(({ index, name, code }, place) => {
    // Bars are reused by place, not by key, so everything that depends on the key is set again
    // below.
    const bar = present[place] ?? depthBar();
    bar.dataset.index = String(index);
    bar.classList.toggle("is-selected", state.selected.has(index));
    setText(bar.querySelector(".axis-key-name"), name || code);
    // Must come before `showDepthBar`, which does nothing for a key that isn't in the cache.
    state.axisButtonCache.set(index, bar);
    showDepthBar(studio, index);
    return bar;
  });
}

function depthBar(): HTMLButtonElement {
  const bar = document.createElement("button");
  bar.type = "button";
  bar.className = "axis-key";
  bar.append(
    span("axis-key-meter", span("axis-key-release")),
    span("axis-key-info", span("axis-key-name"), span("axis-key-value")),
  );
  return bar;
}

/** Updates a key's bar, if it has one. */
export function showDepthBar({ state, page }: Studio, index: number): void {
  const bar = state.axisButtonCache.get(index);
  if (!bar) return;
  const depth = page.live.depthForKey(index);
  const points = page.trigger.triggerThresholds(index);
  bar.classList.toggle("is-actuated", page.live.keyState(index) === "active");
  showMeter(bar, depth, points);
  setText(bar.querySelector(".axis-key-value"), page.trigger.triggerMmText(depth));
}
