import { clamp, easeOutCubic, peak, seededNoise } from "./curves";
import type { KeycapRecord, LitPlace } from "./viewer-state";

/** The fall of a keycap into its place: times in milliseconds, lengths in meters of the model, angles in radians. */
export type IntroFall = Pick<
  KeycapRecord,
  | "introDelay"
  | "introDuration"
  | "introHeight"
  | "introDriftZ"
  | "introTiltX"
  | "introTiltZ"
  | "introSettle"
  | "introGlow"
>;

/** With reduced motion, the fall is short, low and straight. */
const FULL = { height: 1, duration: 1, stagger: 1, settle: 1, glow: 1, sway: 1 };
const REDUCED = { height: 0.28, duration: 0.58, stagger: 0.18, settle: 0.32, glow: 0.7, sway: 0 };

/** Returns a key's fall, which is always the same. Together, they form a wave from the far left to the near right. */
export function introFall(
  { index, logicalX, logicalY, isKnob }: LitPlace & { readonly isKnob: boolean },
  boardHeight: number,
  reducedMotion: boolean,
): IntroFall {
  const scale = reducedMotion ? REDUCED : FULL;
  const noise = seededNoise(index * 5.271 + 0.13);
  const wave = 0.72 * logicalX + 0.28 * logicalY;
  const height = Math.max(0.034, 0.84 * boardHeight) * scale.height;
  return {
    introDelay: (wave * 520 + noise * 34 + (isKnob ? 90 : 0)) * scale.stagger,
    introDuration: (780 + seededNoise(index * 8.193) * 90) * scale.duration,
    introHeight: height * (0.94 + 0.13 * logicalY + 0.1 * noise),
    introDriftZ: -0.012 * (0.82 + 0.2 * logicalY + 0.1 * noise) * scale.sway,
    introTiltX: (seededNoise(index * 6.731) - 0.5) * 0.075 * scale.sway,
    introTiltZ: ((0.5 - logicalX) * 0.035 + (seededNoise(index * 9.217) - 0.5) * 0.025) * scale.sway,
    introSettle: 0.0038 * scale.settle,
    introGlow: 0.58 * scale.glow,
  };
}

/** Returns the pose at a share of the fall. The cap lands at three quarters, dips and comes to rest. */
export function introPose(
  { introHeight, introDriftZ, introSettle, introGlow }: IntroFall,
  share: number,
): Pick<KeycapRecord, "introOffset" | "introPlanarZ" | "introPulse"> & { readonly tilt: number } {
  const settling = clamp((share - 0.7) / 0.3);
  const dip = introSettle * Math.sin(Math.PI * settling) * (1 - settling);
  return {
    introOffset: introHeight * (1 - easeOutCubic(share / 0.76)) - dip,
    introPlanarZ: introDriftZ * (1 - easeOutCubic(share / 0.82)),
    introPulse: peak(share, 0.74, 0.18) ** 1.45 * introGlow,
    tilt: 1 - easeOutCubic(share / 0.74),
  };
}
