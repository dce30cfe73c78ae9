import { bindAll } from "../core/bind";
import type { Studio } from "../core/page";

/** The Hall-effect keyboard's sliders show their value as they move; their panels do the rest. */
export function bindSliders(studio: Studio): void {
  const { dom, page } = studio;
  const sliders = [
    dom.triggerTravel,
    dom.triggerReset,
    dom.deadbandTop,
    dom.deadbandBottom,
    dom.lightBrightness,
    dom.lightSpeed,
  ];
  bindAll(
    studio,
    sliders.map((slider) => [slider, "input", () => page.ranges.updateRangeProgress(slider)]),
  );
}
