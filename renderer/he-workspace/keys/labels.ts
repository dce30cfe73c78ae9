import type { ShownKey } from "./display";

/** Short names for actions whose names are too long for a cap. */
const KEY_LEGEND_ALIASES: Readonly<Record<string, string>> = {
  MediaPlayPause: "Play",
  MediaTrackPrevious: "Prev",
  MediaTrackNext: "Next",
  AudioVolumeMute: "Mute",
  AudioVolumeUp: "Vol +",
  AudioVolumeDown: "Vol -",
  LaunchMediaPlayer: "Media",
  LaunchApplication1: "Computer",
  LaunchApplication2: "Calc",
  BrowserHome: "Web Home",
  BrowserSearch: "Search",
  BrowserForward: "Forward",
  BrowserBack: "Back",
  BrowserFavorites: "Favorites",
  BrowserRefresh: "Refresh",
  BrowserStop: "Stop",
  MouseLeft: "Mouse L",
  MouseRight: "Mouse R",
  MouseMiddle: "Mouse M",
  MouseForward: "Mouse F",
  MouseBack: "Mouse B",
  MouseScrollUp: "Wheel +",
  MouseScrollDown: "Wheel -",
  Desktop: "Desktop",
  CloseWindows: "Close",
  LockKeyboard: "Key Lock",
  FullListLight: "Effects",
  BrightnessAdd: "Bright +",
  BrightnessSub: "Bright -",
  SpeedAdd: "Speed +",
  SpeedSub: "Speed -",
  DirectionCycle: "Direction",
  FullColor: "Color",
  ForegroundColor: "FG Color",
  BackgroundColor: "BG Color",
  CloseAllLight: "Lights Off",
};

/**
 * Returns a combo's name for a cap, without the sides of modifiers. If there is a third key, the first two are single
 * letters.
 */
function comboLegend(name: string): string {
  return name.replace(/\b[LR]-/g, "").replace(/^(\w)\w*\+(\w)\w*\+(?=.)/, "$1+$2+");
}

/** Longest label that fits a cap without shortening "Arrow". */
const FITTING_LENGTH = 9;

/** Returns the name of an action. Only controls of a game controller have a short label. */
export function getActionLabel(key: ShownKey): string {
  return key.shortLabel || key.name || key.code || "None";
}

/** Returns the name of an action, short enough for a keycap. */
export function getKeyLabel(key: ShownKey): string {
  const alias = KEY_LEGEND_ALIASES[key.code ?? ""];
  if (alias) return alias;
  const label = getActionLabel(key);
  if (key.code === "Combo") return comboLegend(label);
  return label.length > FITTING_LENGTH ? label.replace("Arrow", "") : label;
}
