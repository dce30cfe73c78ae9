import { twinkle } from "../curves";
import type { LitPlace } from "../viewer-state";
import { DARK, type Effect, hue, type Lights, tinted } from "./effect";
import { fromMiddle, raindrop, swell } from "./place";
import { pressedAmount } from "./pro-presses";

/** A key's brightness, and the difference between its color and the chosen one. */
interface Shade {
  readonly brightness?: number;
  readonly turn?: number;
  readonly saturation?: number;
}

const shaded =
  (shade: (place: LitPlace, run: number) => Shade): Effect =>
  (place, { foreground, level, rate, time }) => {
    const { brightness = 1, turn = 0, saturation = 0 } = shade(place, rate * time);
    return { color: tinted(foreground, turn, saturation), opacity: level * brightness };
  };

/** Returns an effect with a rainbow along a path across the board. */
const rainbow =
  (way: (place: LitPlace) => number, pace: number): Effect =>
  (place, { level, rate, time }) => ({
    color: hue(way(place) - pace * rate * time, 0.96, 0.56),
    opacity: level,
  });

const breath = (run: number) => 0.16 + 0.84 * (0.5 + 0.5 * Math.sin(2.25 * run));
const wave = ({ logicalX: x, logicalY: y }: LitPlace, run: number) => swell(x + 0.14 * y - 0.2 * run);
const pinwheel = (place: LitPlace, run: number) => swell(fromMiddle(place).angle - 0.14 * run);
const spiral = (place: LitPlace, run: number) => {
  const { angle, distance } = fromMiddle(place);
  return swell(angle + 0.72 * distance - 0.14 * run);
};
const hueWave = (amount: number): Shade => ({ turn: 0.28 * amount - 0.14, brightness: 0.74 + 0.26 * amount });

const rain = shaded((place, run) => ({ brightness: 0.05 + 0.95 * raindrop(place, run, 0.17).amount }));
const colorfulRain =
  (width: number): Effect =>
  (place, { level, rate, time }) => {
    const { column, amount } = raindrop(place, rate * time, 0.17, width);
    return { color: hue(0.11 * column + 0.04 * time, 0.95, 0.58), opacity: level * (0.05 + 0.95 * amount) };
  };

const starlight = (tint: (star: number) => Shade) =>
  shaded(({ index }, run) => {
    const star = twinkle(1.91 * index, 0.42 * run);
    return { ...tint(star), brightness: star > 0.88 ? star : 0.08 };
  });

const spectrum = rainbow(({ logicalX: x, logicalY: y }) => 0.76 * x + 0.18 * y, 0.12);
const beacon = rainbow((place) => 1.5 * fromMiddle(place).distance, 0.15);

function reaction(shape: "disc" | "ring", color: "chosen" | "rainbow"): Effect {
  const colorOf = ({ index }: LitPlace, { foreground, time }: Lights) =>
    color === "chosen" ? foreground : hue(0.037 * index + 0.08 * time, 0.95, 0.6);
  return (place, lights) => ({
    color: colorOf(place, lights),
    opacity: lights.level * pressedAmount(place, lights, shape),
  });
}

const SOLID: Effect = (_place, { foreground, level }) => ({ color: foreground, opacity: level });

/** The 61-size PRO on VIA firmware. Each effect has either a rainbow or one color. */
const EFFECTS: ReadonlyMap<number, Effect> = new Map<number, Effect>([
  [0, () => DARK],
  [1, SOLID],
  [2, shaded(({ logicalX: x }) => ({ turn: x > 0.25 && x < 0.75 ? 0.12 : -0.08 }))], // Split color
  [3, shaded(({ logicalY: y }) => ({ turn: 0.16 * (y - 0.5), brightness: 0.62 + 0.38 * y }))], // Vertical gradient
  [4, shaded(({ logicalX: x }) => ({ turn: 0.16 * (x - 0.5), brightness: 0.62 + 0.38 * x }))], // Horizontal gradient
  [5, shaded((_place, run) => ({ brightness: breath(run) }))], // Breathing
  [
    6, // Saturation wave
    shaded((place, run) => {
      const amount = wave(place, run);
      return { saturation: 0.35 * amount - 0.16, brightness: 0.74 + 0.26 * amount };
    }),
  ],
  [7, shaded((place, run) => ({ brightness: 0.2 + 0.8 * wave(place, run) }))], // Brightness wave
  [8, shaded((place, run) => ({ saturation: 0.34 * pinwheel(place, run) - 0.16 }))], // Saturation pinwheel
  [9, shaded((place, run) => ({ brightness: 0.18 + 0.82 * pinwheel(place, run) }))], // Brightness pinwheel
  [10, shaded((place, run) => ({ saturation: 0.34 * spiral(place, run) - 0.16 }))], // Saturation spiral
  [11, shaded((place, run) => ({ brightness: 0.18 + 0.82 * spiral(place, run) }))], // Brightness spiral
  [12, spectrum],
  [13, spectrum], // Rainbow wave
  [14, rainbow(({ logicalY: y }) => 0.82 * y, 0.1)], // Vertical rainbow
  [15, rainbow(({ logicalX: x }) => 1.15 * Math.abs(x - 0.5), 0.12)], // Rainbow inward
  [16, rainbow(({ logicalX: x }) => 1.7 * Math.abs(x - 0.5), 0.12)], // Dual rainbow inward
  [17, rainbow(({ logicalX: x, logicalY: y }) => 0.72 * (x + Math.abs(y - 0.5)), 0.13)], // Rainbow chevron
  [18, rainbow((place) => fromMiddle(place).angle, 0.12)], // Rainbow pinwheel
  [19, rainbow((place) => fromMiddle(place).angle + 0.82 * fromMiddle(place).distance, 0.14)], // Rainbow spiral
  [20, beacon], // Dual beacon
  [21, beacon], // Rainbow beacon
  [22, rainbow((place) => 2 * fromMiddle(place).angle + 0.5 * fromMiddle(place).distance, 0.14)], // Rainbow pinwheels
  [23, rainbow((place) => 5 * fromMiddle(place).angle + fromMiddle(place).distance, 0.1)], // Flower bloom
  [24, rain], // Raindrops
  [25, colorfulRain(0.07)], // Jellybean rain
  [26, shaded((_place, run) => ({ turn: 0.08 * run, brightness: breath(run) }))], // Hue breathing
  [27, shaded((_place, run) => hueWave(swell(0.5 + 0.5 * Math.sin(0.75 * run))))], // Hue pendulum
  [28, shaded((place, run) => hueWave(wave(place, run)))], // Hue wave
  [29, colorfulRain(0.12)], // Pixel flow
  [30, rain], // Digital rain
  [31, reaction("disc", "chosen")], // Reactive
  [32, reaction("ring", "chosen")], // Reactive wide
  [33, reaction("ring", "rainbow")], // Reactive multiwide
  [34, reaction("disc", "chosen")], // Reactive cross
  [35, reaction("disc", "rainbow")], // Reactive multicross
  [36, reaction("ring", "chosen")], // Reactive nexus
  [37, reaction("ring", "rainbow")], // Reactive multinexus
  [38, reaction("ring", "rainbow")], // Splash
  [39, reaction("ring", "rainbow")], // Multi splash
  [40, reaction("disc", "chosen")], // Solid splash
  [41, reaction("disc", "rainbow")], // Solid multi splash
  [42, starlight(() => ({}))],
  [43, starlight((star) => ({ turn: star > 0.5 ? 0.16 : -0.08 }))], // Dual-hue starlight
  [44, starlight((star) => ({ saturation: 0.42 * star - 0.2 }))], // Dual-saturation starlight
  [
    45, // River flow
    shaded(({ logicalX: x, logicalY: y }, run) => hueWave(swell(x + 0.42 * y - 0.2 * run))),
  ],
]);

export function viaEffect(mode: number): Effect {
  return EFFECTS.get(mode) ?? SOLID;
}
