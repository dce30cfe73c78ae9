import type { LayoutKey } from "../../registry/key-records";
import type { Studio } from "../../studio/core/page";
import type { TriggerThresholds } from "../../studio/core/panels";
import { span } from "../../ui/span";

/** Live depth of some keys against their set points. Samples then change these buttons in place. */
export function depthBars(studio: Studio): HTMLButtonElement[] {
  const { state, page } = studio;
  const thresholds = page.triggerThresholds?.();
  if (!thresholds) return [];
  return (page.triggerDisplayKeys?.() ?? []).map((key) => {
    const bar = depthBar(studio, key, thresholds);
    state.axisButtonCache.set(key.index, bar);
    return bar;
  });
}

function depthBar({ state, page }: Studio, key: LayoutKey, thresholds: TriggerThresholds): HTMLButtonElement {
  const depth = page.depthForKey?.(key.index) ?? 0;
  const bar = document.createElement("button");
  bar.type = "button";
  bar.className = "axis-key";
  bar.dataset.index = String(key.index);
  bar.classList.toggle("is-selected", state.selected.has(key.index));
  bar.classList.toggle("is-actuated", depth >= thresholds.actuation);
  bar.style.setProperty("--depth", `${(depth / thresholds.max) * 100}%`);
  bar.style.setProperty("--actuation", thresholds.actuationPct);
  bar.style.setProperty("--release", thresholds.releasePct);
  bar.append(
    span("axis-key-meter", span("axis-key-release")),
    span(
      "axis-key-info",
      span("axis-key-name", key.name || key.code),
      span("axis-key-value", page.triggerMmText?.(depth) ?? ""),
    ),
  );
  return bar;
}
