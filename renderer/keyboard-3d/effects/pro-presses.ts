import { clamp, ringPulse } from "../curves";
import type { LitPlace } from "../viewer-state";
import type { Lights } from "./effect";

/** Returns how strongly presses light a key. Each press makes a disc that fades, or a ring that grows. */
export function pressedAmount(place: LitPlace, lights: Lights, shape: "disc" | "ring"): number {
  const { events, mode, time, rate } = lights;
  const life = (shape === "ring" ? 1.8 : 1.15) / rate;
  const amounts = events.map((press) => {
    const age = time - press.startedAt;
    if (press.mode !== mode || age < 0 || age > life) return 0;
    const distance = Math.hypot(1.34 * (place.logicalX - press.x), place.logicalY - press.y);
    const light =
      shape === "ring"
        ? ringPulse(distance, 0.62 * rate * age, 0.075 + 0.018 * age)
        : clamp(1 - distance / 0.22);
    return light * (1 - age / life);
  });
  return Math.max(0, ...amounts);
}
