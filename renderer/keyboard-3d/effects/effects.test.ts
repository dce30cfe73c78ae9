/*
 * Checks the light effects of each keyboard family against fixed numbers, without a renderer. One
 * key and one set of lights are given to an effect, and the color and opacity it returns are
 * turned into a short string to compare. Further tests cover the direction of movement, several
 * presses at once, per-key colors and live colors. The clock is a plain number in the lights, so
 * every result can be repeated exactly.
 */
import { Color } from "three";
import { expect, test } from "vitest";
import type { Effect, Lights } from "./effect";
import { heEffect } from "./he";
import { liveEffect } from "./live";
import { proEffect } from "./pro";
import { rSeriesEffect } from "./r-series";
import { viaEffect } from "./via";

const ORANGE = new Color().setRGB(1, 0.5, 0);
/**
 * With full red in one color and only blue in the other, an expected value shows at once how the
 * two were blended. "0.00 0.00 0.20" is the background alone.
 */
const BLUE = new Color().setRGB(0, 0, 0.2);

/** A key of the third row, a moment after its left neighbor was pressed. */
const KEY = { index: 41, logicalX: 0.3, logicalY: 0.7 };

/**
 * The default press is 0.1 seconds old and carries the requested mode, because presses of other
 * modes give no light. Changes are spread last, so they replace the defaults.
 */
function lights(mode: number, changes: Partial<Lights> = {}): Lights {
  return {
    mode,
    time: 7.3,
    level: 0.5,
    rate: 0.9,
    direction: 0,
    rainbow: false,
    foreground: ORANGE,
    background: BLUE,
    keyColors: new Map(),
    events: [{ index: 40, mode, x: 0.25, y: 0.7, startedAt: 7.2, seed: 0.4 }],
    pressTimes: [7.2, 7, 6.5],
    ...changes,
  };
}

function shownBy(effect: Effect, ...given: Parameters<typeof lights>): string {
  // The color is turned into text right away, because some effects return one shared Color that
  // their next call overwrites.
  const { color, opacity } = effect(KEY, lights(...given));
  const channels = color.toArray().map((channel) => channel.toFixed(2));
  return `${channels.join(" ")} at ${opacity.toFixed(3)}`;
}

const EFFECTS = {
  he: heEffect,
  // On these boards mode 0 ignores the rainbow: it stays orange, where the "he" row gives 0.65
  // 0.95 0.21.
  measured: (mode: number) => heEffect(mode, true),
  pro: proEffect,
  via: viaEffect,
};

// Expected values that were calculated without this code
test.each<[keyof typeof EFFECTS, mode: number, rainbow: boolean, shown: string]>([
  ["he", 0, false, "1.00 0.50 0.00 at 0.500"],
  ["he", 0, true, "0.65 0.95 0.21 at 0.500"],
  ["he", 1, false, "0.88 0.44 0.02 at 0.602"],
  ["he", 1, true, "0.23 0.20 0.96 at 0.417"],
  ["he", 2, false, "0.65 0.33 0.07 at 0.507"],
  ["he", 2, true, "0.20 0.96 0.78 at 0.318"],
  ["he", 3, false, "0.00 0.00 0.20 at 0.380"],
  ["he", 3, true, "0.43 0.98 0.22 at 0.275"],
  ["he", 4, true, "0.44 0.17 0.95 at 0.360"],
  ["he", 5, false, "0.00 0.00 0.20 at 0.390"],
  ["he", 7, false, "0.79 0.39 0.04 at 0.585"],
  ["he", 8, true, "0.22 0.85 0.28 at 0.654"],
  ["he", 9, true, "0.45 0.17 0.95 at 0.357"],
  ["he", 10, false, "0.00 0.00 0.20 at 0.050"],
  ["he", 11, false, "0.52 0.26 0.10 at 0.478"],
  ["he", 12, false, "0.92 0.46 0.02 at 0.643"],
  ["he", 16, true, "0.10 0.37 0.23 at 0.437"],
  ["he", 100, false, "0.00 0.00 0.20 at 0.360"],
  ["measured", 0, true, "1.00 0.50 0.00 at 0.500"],
  ["measured", 6, true, "0.06 0.22 0.22 at 0.405"],
  ["measured", 9, true, "0.16 0.08 0.21 at 0.358"],
  ["pro", 1, false, "0.09 0.99 0.95 at 0.500"],
  ["pro", 2, false, "0.09 0.14 0.99 at 0.500"],
  ["pro", 3, false, "1.00 0.50 0.00 at 0.458"],
  ["pro", 4, true, "0.19 0.99 0.09 at 0.500"],
  ["pro", 11, false, "0.58 0.29 0.08 at 0.148"],
  ["pro", 12, true, "0.85 0.34 0.42 at 0.277"],
  ["pro", 14, true, "0.78 0.79 0.25 at 0.251"],
  ["pro", 15, false, "0.14 0.07 0.17 at 0.047"],
  ["pro", 16, true, "0.38 0.98 0.26 at 0.475"],
  ["pro", 20, false, "0.90 0.45 0.02 at 0.267"],
  ["pro", 253, false, "0.00 0.00 0.00 at 0.000"],
  ["via", 2, false, "0.78 1.00 0.00 at 0.500"],
  ["via", 3, false, "1.00 0.69 0.00 at 0.443"],
  ["via", 6, false, "1.00 0.50 0.00 at 0.468"],
  ["via", 9, false, "1.00 0.50 0.00 at 0.352"],
  ["via", 10, false, "0.93 0.50 0.07 at 0.500"],
  ["via", 11, false, "1.00 0.50 0.00 at 0.103"],
  ["via", 17, false, "0.14 0.95 0.98 at 0.500"],
  ["via", 19, false, "0.44 0.14 0.98 at 0.500"],
  ["via", 22, false, "0.98 0.14 0.16 at 0.500"],
  ["via", 23, false, "0.14 0.73 0.98 at 0.500"],
  ["via", 26, false, "0.00 0.35 1.00 at 0.458"],
  ["via", 28, false, "1.00 0.92 0.00 at 0.468"],
  ["via", 33, false, "0.98 0.68 0.22 at 0.406"],
  ["via", 41, false, "0.98 0.68 0.22 at 0.321"],
  ["via", 45, false, "0.67 1.00 0.00 at 0.499"],
])("%s effect %i, rainbow %s: %s", (family, mode, rainbow, shown) => {
  // The mode is passed twice, to choose the effect and to fill the lights. Row "via" 41 by hand:
  // the press is 1.34 * 0.05 = 0.067 away, so its disc gives 1 - 0.067 / 0.22 = 0.695. Fading over
  // 1.15 / 0.9 seconds leaves 0.641, and level 0.5 makes that 0.321.
  expect(shownBy(EFFECTS[family](mode), mode, { rainbow })).toBe(shown);
});

test.each([
  ["right", 0, { x: 1, y: 0 }],
  ["left", 1, { x: -1, y: 0 }],
  ["up", 2, { x: 0, y: -1 }],
  ["down", 3, { x: 0, y: 1 }],
])(
  "direction %s: the wave moves that way, and the laser leaves the pressed key that way",
  (_name, direction, way) => {
    // Finds where the light peaks at a given time, as an offset from the middle between -0.5 and
    // 0.5. Keys are sampled only along the axis of the movement.
    const brightest = (mode: number, time: number) => {
      const press = { index: 0, mode, x: 0.5, y: 0.5, startedAt: 0, seed: 0 };
      const steps = Array.from({ length: 101 }, (_, step) => step / 100 - 0.5);
      const levels = steps.map((step) => {
        const place = {
          index: 1,
          logicalX: 0.5 + step * Math.abs(way.x),
          logicalY: 0.5 + step * Math.abs(way.y),
        };
        return heEffect(mode)(place, lights(mode, { time, rate: 1, direction, events: [press] })).opacity;
      });
      return steps[levels.indexOf(Math.max(...levels))] ?? 0;
    };
    for (const mode of [2, 7]) {
      // One of the two parts of `way` is 0, so their sum is the expected sign. For mode 7 the
      // front moves from 0.78 * 0.25 = 0.195 to 0.39 away from the press.
      expect(Math.sign(brightest(mode, 0.5) - brightest(mode, 0.25)), `effect ${mode}`).toBe(way.x + way.y);
    }
  },
);

test("if several presses reach a key, the strongest lights it", () => {
  const press = { index: 41, mode: 8, x: 0.3, y: 0.7, startedAt: 7.3, seed: 0.1 };
  // The other seed would change the rainbow color if this press won or were blended in. Testing
  // both orders shows that the position in the list doesn't matter.
  const weaker = { ...press, x: 0.36, seed: 0.9 };
  const alone = shownBy(heEffect(8), 8, { rainbow: true, events: [press] });
  expect(shownBy(heEffect(8), 8, { rainbow: true, events: [press, weaker] })).toBe(alone);
  expect(shownBy(heEffect(8), 8, { rainbow: true, events: [weaker, press] })).toBe(alone);
});

test("each family can show per-key colors", () => {
  const keyColors = new Map([[KEY.index, new Color(0x336699)]]);
  const shown = (effect: Effect, mode: number) => shownBy(effect, mode, { keyColors });
  // three.js converts the hex color from sRGB to linear values, so 0x33, 0x66 and 0x99 become
  // 0.03, 0.13 and 0.32. The opacity is 1.05 * 0.5.
  expect(shown(heEffect(10), 10)).toBe("0.03 0.13 0.32 at 0.525");
  expect(shown(proEffect(253), 253)).toBe("0.03 0.13 0.32 at 0.500");
  expect(shown(rSeriesEffect("OVR61", 1), 16)).toBe("0.03 0.13 0.32 at 0.500");
});

test("live colors are shown at full strength, with their brightness as opacity", () => {
  const live = liveEffect({ liveColorGamma: 0.28, opacityScale: 2 });
  const sample = (r: number, g: number, b: number) => ({
    keyColors: new Map([[KEY.index, new Color().setRGB(r, g, b)]]),
  });
  // The peak of 0.5 is scaled up to 1, and the opacity is 0.5 ** 0.28 / 2 = 0.412. Mode 4 counts
  // as static, so the next check skips the power and gets 1 / 2.
  expect(shownBy(live, 1, sample(0.5, 0.25, 0))).toBe("1.00 0.50 0.00 at 0.412");
  expect(shownBy(live, 4, sample(0.5, 0.25, 0))).toBe("1.00 0.50 0.00 at 0.500");
  // A peak of exactly 0.002 still counts as dark.
  expect(shownBy(live, 1, sample(0.002, 0, 0))).toBe("0.00 0.00 0.00 at 0.000");
});
