import { effectTable, FIXED_RAINBOW, PER_KEY } from "../lighting-effect";

/** Backlight effects of all three R-Pro boards. */
export const R_PRO_LIGHTING = effectTable([
  [0, "Off", ""],
  [1, "Spectrum flow", "BSC"],
  [2, "Color cycle", "BS", FIXED_RAINBOW],
  [3, "Breathing", "BSC"],
  [4, "Static", "BC"],
  [5, "Snowfall", "BSC"],
  [6, "Ripple", "BSC"],
  [7, "Spin", "BSC"],
  [8, "Meteor", "BSC"],
  [9, "Chase", "BSC"],
  [10, "Fountain", "BSC"],
  [11, "Wings", "BSC"],
  [12, "Bloom", "BS", FIXED_RAINBOW],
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
