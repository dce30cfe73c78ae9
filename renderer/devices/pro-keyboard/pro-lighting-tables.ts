/*
 * Holds the effects that each board's backlight and accent light offer, as data that
 * pro-series-lighting.ts picks by model. A row gives an effect's number, its label, letters for
 * the controls it has and, for some, extra flags. The 61-size backlights go through withTones,
 * which adds the menu group to each row. The numbers are the ones exchanged with the keyboard, so
 * the same label may have another number on another board.
 */
import { effectTable, FIXED_RAINBOW, type LightingEffect, PER_KEY } from "../lighting-effect";

/**
 * Also the table for a model key that has none of its own. Numbers jump from 20 to 253, so a row
 * has to be found by its mode and not by its position.
 */
export const OV75_PRO_V2_BACKLIGHT = effectTable([
  [0, "Off", ""],
  [1, "Spectrum flow", "BSC", FIXED_RAINBOW],
  [2, "Color cycle", "BSC", FIXED_RAINBOW],
  [3, "Breathing", "BSC"],
  [4, "Static", "BC"],
  [5, "Snowfall", "BSC"],
  [6, "Ripple", "BSC"],
  [7, "Spin", "BSC"],
  [8, "Meteor", "BSC"],
  [9, "Chase", "BSC"],
  [10, "Fountain", "BSC"],
  [11, "Wings", "BSC"],
  [12, "Bloom", "BSC"],
  [13, "Raindrop", "BSC"],
  [14, "Reactive", "BSC"],
  [15, "Sweep", "BSC"],
  [16, "Pulse", "BSC"],
  [17, "Dual wave", "BSC"],
  [18, "Cross wave", "BSC"],
  [19, "Dual ripple", "BSC"],
  [20, "Touch ripple", "BSC"],
  [253, "Per-key", "B", PER_KEY],
]);

/** Groups in the effect menu of the 61-size boards, in order. */
export const VO61_PRO_LIGHTING_GROUPS = Object.freeze([
  Object.freeze({ id: "single", label: "Single color" }),
  Object.freeze({ id: "multi", label: "Multi-tone" }),
  Object.freeze({ id: "rainbow", label: "Rainbow" }),
]);

/** The same effects and numbers as on the 75-size board. */
export const VO61_PRO_FACTORY_BACKLIGHT = withTones(OV75_PRO_V2_BACKLIGHT, "single", {
  multi: [17, 18],
  rainbow: [1, 2],
});

/**
 * Positions in VIA_LABELS. The list is used twice: to leave out the color control and to choose
 * the "rainbow" group, so the two can't disagree.
 */
const VIA_RAINBOWS = [12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 25, 29, 38, 39];
/**
 * Order matters: a label inserted in the middle would shift the number of every later effect, and
 * the mode lists would then point at the wrong ones.
 */
const VIA_LABELS = [
  ...["Off", "Static", "Split color", "Vertical gradient", "Horizontal gradient", "Breathing"],
  ...["Saturation wave", "Brightness wave", "Saturation pinwheel", "Brightness pinwheel"],
  ...["Saturation spiral", "Brightness spiral", "Spectrum", "Rainbow wave", "Vertical rainbow"],
  ...["Rainbow inward", "Dual rainbow inward", "Rainbow chevron", "Rainbow pinwheel", "Rainbow spiral"],
  ...["Dual beacon", "Rainbow beacon", "Rainbow pinwheels", "Flower bloom", "Raindrops", "Jellybean rain"],
  ...["Hue breathing", "Hue pendulum", "Hue wave", "Pixel flow", "Digital rain", "Reactive"],
  ...["Reactive wide", "Reactive multiwide", "Reactive cross", "Reactive multicross", "Reactive nexus"],
  ...["Reactive multinexus", "Splash", "Multi splash", "Solid splash", "Solid multi splash", "Starlight"],
  ...["Dual-hue starlight", "Dual-saturation starlight", "River flow"],
];

/** Effects of the VIA firmware. Their positions are their numbers. */
export const VO61_PRO_BACKLIGHT = withTones(
  effectTable(
    VIA_LABELS.map((label, mode) => {
      if (mode === 0) return [mode, label, ""];
      if (mode === 1) return [mode, label, "BC"];
      if (!VIA_RAINBOWS.includes(mode)) return [mode, label, "BSC"];
      // No "C", because these effects bring their own colors. Only "Spectrum", number 12, gets
      // rainbowToggle, which proSeriesRainbowMode looks for before it settles for a fixed rainbow.
      return [
        mode,
        label,
        "BS",
        { fixedRainbow: true, ...(label === "Spectrum" && { rainbowToggle: true }) },
      ];
    }),
  ),
  "multi",
  {
    single: [1, 5, 6, 7, 8, 9, 10, 11, 31, 32, 33, 34, 35, 36, 37, 40, 41, 42, 45],
    rainbow: VIA_RAINBOWS,
  },
);

/**
 * The ring around the knob. It has no effect 0, which means that the light was turned off with the keyboard's
 * own keys.
 */
export const OV75_PRO_V2_KNOB_LIGHT = effectTable([
  [1, "Rainbow Swirl", "BSC", { mix: true }],
  [2, "Spectrum Flow", "BS", FIXED_RAINBOW],
  [3, "Breathing", "BSC", { mix: true }],
  [4, "Static", "BC"],
]);

export const OV87_R_PRO_LOGO_LIGHT = effectTable([
  [1, "Spectrum", "BSC"],
  [2, "Breathing", "BSC"],
  [3, "Color cycle", "BSC"],
  [4, "Static", "BC"],
]);

/**
 * The firmware also has 2, a wave in one color, and 3, a spectrum. They look too much like the others to be
 * offered.
 */
export const VO61_PRO_EDGE_LIGHT_CONTROLS = effectTable([
  [1, "Rainbow wave", "BS", FIXED_RAINBOW],
  [4, "Breathing", "BSC"],
  [5, "Static", "BC"],
]);

/**
 * Not interchangeable with the table above: 4 is static here but breathing there.
 */
export const VO61_PRO_FACTORY_EDGE_LIGHT_CONTROLS = effectTable([
  [1, "Rainbow", "BS", FIXED_RAINBOW],
  [2, "Breathing", "BSC"],
  [4, "Static", "BC"],
]);

/**
 * Copies the table and gives each row a tone. Modes that no list names get the usual one: 24,
 * "Raindrops", is in neither VIA list and becomes "multi". The source rows stay unchanged, as the
 * 75-size board shares them and has no groups.
 */
function withTones(
  table: readonly LightingEffect[],
  usual: string,
  modesByTone: Readonly<Record<string, readonly number[]>>,
): readonly LightingEffect[] {
  const toneOf = (mode: number) =>
    Object.keys(modesByTone).find((tone) => modesByTone[tone]?.includes(mode)) ?? usual;
  return Object.freeze(table.map((row) => Object.freeze({ ...row, tone: toneOf(row.mode) })));
}
