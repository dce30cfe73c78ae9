import type { ProfileData } from "../../../renderer/core/state/profiles";
import type { Hands } from "../page/hands";
import type { Family, Setting } from "./family";
import { hex, numberOf } from "./keys";
import {
  COLORS,
  colorOfHue,
  colorOfRgb,
  type Entry,
  type Firmware,
  type Light,
  PRO,
  R_PRO,
  R_SERIES,
  VIA,
  WIRELESS_R_PRO,
} from "./mechanical-memory";

/** Keys that steps use. */
const LETTERS = ["Q", "W", "F"] as const;
/** The one whose actions the user finds in the search box, without the mouse. */
const SEARCHED = "F";
const CANVAS = "#mechanicalKeyboardCanvas";

interface LightFacts {
  brightest: number;
  fastest: number;
  /** Some effects, with their numbers. */
  effects: Readonly<Record<string, number>>;
  /** True if a chosen color doesn't change the effect to Static. */
  colorKeepsEffect?: boolean;
}

interface Board {
  title: string;
  links?: Family["models"][string]["links"];
  firmware: Firmware;
  light: LightFacts;
  /** The light around the knob, along the edge or behind the logo. */
  accent?: LightFacts;
}

const PRO_EFFECTS = { Static: 4, Breathing: 3, Reactive: 14, Rainbow: 2, "Per-key": 253 };
const ACCENT_EFFECTS = { Static: 4, Breathing: 3, Rainbow: 1 };
const rSeries = (title: string, effects: LightFacts["effects"], links: Board["links"] = [{}]): Board => ({
  title,
  links,
  firmware: R_SERIES,
  light: { brightest: 4, fastest: 4, effects: { Static: 1, Breathing: 2, ...effects } },
});
const CABLE_AND_RECEIVER = [{}, { link: "receiver" }];

/** A run uses neighbors in this table, so these have different firmwares. */
const BOARDS: Readonly<Record<string, Board>> = {
  OV75PROV2: {
    title: "OV75 Pro V2",
    firmware: PRO,
    light: { brightest: 85, fastest: 6, effects: PRO_EFFECTS },
    accent: { brightest: 85, fastest: 6, effects: ACCENT_EFFECTS, colorKeepsEffect: true },
  },
  OVR61: rSeries("OVR61", { Reactive: 14, Rainbow: 4, "Per-key": 16 }),
  VO61PRO: {
    title: "VO61 Pro",
    firmware: VIA,
    light: { brightest: 255, fastest: 255, effects: { Static: 1, Breathing: 5, Reactive: 31, Rainbow: 12 } },
    accent: { brightest: 200, fastest: 4, effects: { Static: 5, Breathing: 4, Rainbow: 1 } },
  },
  VO61PROFACTORY: {
    title: "VO61 Pro",
    links: [{ firmware: "first" }],
    firmware: PRO,
    light: { brightest: 85, fastest: 4, effects: PRO_EFFECTS },
    accent: { brightest: 85, fastest: 4, effects: { Static: 4, Breathing: 2, Rainbow: 1 } },
  },
  OVR87: rSeries("OVR87", { Reactive: 12, Rainbow: 3, "Per-key": 15 }, [{ firmware: "older" }]),
  OV87RPRO: {
    title: "OV87R PRO",
    links: CABLE_AND_RECEIVER,
    firmware: WIRELESS_R_PRO,
    light: { brightest: 160, fastest: 4, effects: PRO_EFFECTS },
    accent: { brightest: 160, fastest: 4, effects: ACCENT_EFFECTS },
  },
  OVR100: rSeries("OVR100", { Reactive: 13, Rainbow: 4, "Per-key": 16 }),
  OV100RPRO: {
    title: "OV100R PRO",
    links: CABLE_AND_RECEIVER,
    firmware: WIRELESS_R_PRO,
    light: { brightest: 180, fastest: 4, effects: PRO_EFFECTS },
  },
  VO61RPRO: {
    title: "VO61R PRO",
    firmware: R_PRO,
    light: { brightest: 120, fastest: 4, effects: PRO_EFFECTS },
  },
};

interface StoredLight {
  enabled?: boolean;
  mode: number;
  brightness: number;
  speed: number;
  colorMode: number;
  hue: number;
}
interface StoredKeyboard {
  keyMaps: Record<string, Entry[]>;
  keyColors: { index: number; r: number; g: number; b: number }[];
  macroData: number[];
  lighting: StoredLight;
  knobLighting: StoredLight;
  settings: Record<string, unknown>;
}
const inProfile = ({ mechanical }: ProfileData) => mechanical as unknown as StoredKeyboard;
const LAYER_NAMES = ["base", "fn", "layer2", "layer3"];

// ---- Keys

function showLayer(hands: Hands, layer: string): void {
  const buttons = "#mechanicalRemapPalette .remap-layers button";
  if (hands.seen(`${buttons}.is-active`, layer).length === 0) hands.tap(buttons, layer);
}

const cap = (model: string, letter: string) => `${CANVAS} [data-index="${numberOf(model, letter)}"]`;

function deselect(hands: Hands): void {
  if (hands.seen("#mechanicalDeselect:enabled").length > 0) hands.tap("#mechanicalDeselect");
}

function select(hands: Hands, key: string): void {
  deselect(hands);
  hands.tap(key);
}

function remap(model: string, { firmware }: Board, letter: string, layer: string): Setting {
  const { actions, parts } = firmware;
  const number = firmware.layers[layer] ?? 0;
  const key = cap(model, letter);
  const names = Object.keys(actions);
  const nameOf = (bytes: readonly number[] = []) =>
    names.find((name) => actions[name]?.join() === bytes.join()) ?? "own";
  return {
    at: "Key mapping",
    options: { ...Object.fromEntries(names.map((name) => [name, name])), Reset: "own" },
    choose(hands, option) {
      select(hands, key);
      showLayer(hands, layer);
      // The button appears once the keyboard has confirmed another action.
      if (option === "Reset") hands.tap("#mechanicalRemapPalette .remap-actions button");
      else if (letter === SEARCHED) hands.search("#mechanicalRemapPalette input", option);
      else hands.tap("#mechanicalKeymapActions button", option);
    },
    shown(hands) {
      showLayer(hands, layer);
      const [, action = ""] = hands.seen(key)[0]?.title.split(" → ") ?? [];
      return names.includes(action) ? action : "own";
    },
    stored(data) {
      const keys = inProfile(data).keyMaps[LAYER_NAMES[number] ?? ""];
      const entry = keys?.find(({ index }) => index === numberOf(model, letter));
      return entry && nameOf(parts.map((part) => entry[part]));
    },
    held: (memory) => nameOf(firmware.read(memory).layers[number]?.[`Key${letter}`]),
  };
}

function keyColor(model: string, { firmware, light }: Board, letter: string): Setting {
  const key = cap(model, letter);
  const perKey = light.effects["Per-key"];
  const effect = `#mechanicalLightModes [data-mode="${perKey}"]`;
  return {
    at: "Lighting",
    options: { "#ff5a1f": "#ff5a1f", "#00b8ff": "#00b8ff", "#ffffff": "#ffffff" },
    choose(hands, option) {
      hands.tap(effect);
      select(hands, key);
      hands.tap(`#mechanicalLightingPalette [data-swatch="${option}"]`);
    },
    sets: { effect: perKey },
    stored(data) {
      const color = inProfile(data).keyColors.find(({ index }) => index === numberOf(model, letter));
      return color && hex([color.r, color.g, color.b]);
    },
    held: (memory) => hex(firmware.read(memory).colors?.[`Key${letter}`]),
  };
}

// ---- Lights

interface LightControls {
  power: string;
  effects: string;
  brightness: string;
  speed: string;
  color: string;
}
const LIGHT_CONTROLS: LightControls = {
  power: "#mechanicalLightingPower",
  effects: "#mechanicalLightModes",
  brightness: "#mechanicalBrightness",
  speed: "#mechanicalSpeed",
  color: "#mechanicalColor",
};
const ACCENT_CONTROLS: LightControls = {
  power: "#proKnobLightPower",
  effects: "#proKnobLightModes",
  brightness: "#proKnobLightBrightness",
  speed: "#proKnobLightSpeed",
  color: "#proKnobLightColor",
};

const input = (selector: string) => document.querySelector<HTMLInputElement>(selector);
const rgbOf = (color = "") => [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16));

function lightSettings(
  prefix: string,
  { firmware }: Board,
  { brightest, fastest, effects, colorKeepsEffect }: LightFacts,
  which: "light" | "accent",
): Record<string, Setting> {
  const at = "Lighting";
  const controls = which === "light" ? LIGHT_CONTROLS : ACCENT_CONTROLS;
  const held = (memory: unknown) => firmware.read(memory)[which] as Light;
  const stored = (data: ProfileData): Light => {
    const { lighting, knobLighting } = inProfile(data);
    const light = which === "light" ? lighting : knobLighting;
    const { enabled, mode, brightness, speed, colorMode, hue } = light;
    const color = colorMode === firmware.rainbow ? undefined : colorOfHue(hue);
    return { effect: enabled === false ? 0 : mode, brightness, speed, color };
  };
  /** Some boards forget the values of a light that is off. */
  const ifLit = <Value>(light: Light, value: Value) => (light.effect === 0 ? undefined : value);
  const slider = (name: "brightness" | "speed", most: number): Setting => ({
    at,
    options: { half: Math.floor(most / 2), full: most },
    choose: (hands, option) => hands.type(controls[name], option === "half" ? Math.floor(most / 2) : most),
    shown: () => (input(controls[name])?.disabled ? undefined : Number(input(controls[name])?.value)),
    stored: (data) => ifLit(stored(data), stored(data)[name]),
    // Effects that don't use the value disable its slider. Each keyboard may have another one then.
    held: (memory) => (input(controls[name])?.disabled ? undefined : ifLit(held(memory), held(memory)[name])),
  });
  return {
    [`${prefix}light`]: {
      at,
      options: { on: true, off: false },
      choose(hands, option) {
        hands.flip(controls.power, option === "on");
      },
      shown: () => input(controls.power)?.checked,
      stored: (data) => stored(data).effect !== 0,
      held: (memory) => held(memory).effect !== 0,
    },
    [`${prefix}effect`]: {
      at,
      options: effects,
      choose: (hands, option) => hands.tap(`${controls.effects} [data-mode="${effects[option]}"]`),
      shown: (hands) => Number(hands.seen(`${controls.effects} .is-active`)[0]?.dataset.mode ?? 0),
      stored: (data) => ifLit(stored(data), stored(data).effect),
      // The keyboard's own keys may choose effects that the studio doesn't offer. It shows another one then.
      held(memory) {
        const { effect } = held(memory);
        const isOffered = document.querySelector(`${controls.effects} [data-mode="${effect}"]`) !== null;
        return effect !== 0 && isOffered ? effect : undefined;
      },
    },
    [`${prefix}brightness`]: slider("brightness", brightest),
    [`${prefix}speed`]: slider("speed", fastest),
    [`${prefix}color`]: {
      at,
      options: Object.fromEntries(Object.keys(COLORS).map((color) => [color, color])),
      choose: (hands, option) => hands.type(controls.color, COLORS[option as keyof typeof COLORS]),
      ...(which === "accent" && !colorKeepsEffect && { sets: { [`${prefix}effect`]: effects.Static } }),
      shown: () =>
        input(controls.color)?.disabled ? undefined : colorOfRgb(rgbOf(input(controls.color)?.value)),
      stored: (data) => ifLit(stored(data), stored(data).color),
      held: (memory) =>
        input(controls.color)?.disabled ? undefined : ifLit(held(memory), held(memory).color),
    },
  };
}

// ---- Macros

const MACRO_KEYS = { 1: 0x1e, Escape: 0x29, Tab: 0x2b };

/** Returns true if the page reports that the keyboard didn't take the macros. They are kept for the next connection. */
const hasUnsavedMacros = () => document.querySelector("#mechanicalMacroStatus[data-state=error]") !== null;

/** The first step of a macro. */
function macro({ firmware }: Board, slot: number): Setting {
  const tab = `#mechanicalMacroSlots button:nth-child(${slot + 1})`;
  const firstKey = (macros: ArrayLike<number>) => firmware.firstKey([...Array.from(macros)], slot);
  return {
    at: "Macros",
    options: { ...MACRO_KEYS, nothing: 0 },
    choose(hands, option) {
      hands.tap(tab);
      const clear = "#mechanicalClearMacro:enabled";
      // The page may not show a step yet that was added while it gets its profile. Then there is nothing to clear.
      if (option === "nothing") return hands.tap(clear);
      if (hands.seen(clear).length > 0) hands.tap(clear);
      hands.pick("label:has(#mechanicalMacroAction)", option);
      hands.tap("#mechanicalAddMacroAction");
    },
    shown(hands) {
      if (hasUnsavedMacros()) return undefined;
      hands.tap(tab);
      const key = hands.seen("#mechanicalMacroTimeline strong")[0]?.textContent ?? "";
      return MACRO_KEYS[key as keyof typeof MACRO_KEYS] ?? 0;
    },
    stored: (data) => (hasUnsavedMacros() ? null : firstKey(inProfile(data).macroData)),
    held: (memory) => firstKey(firmware.read(memory).macros),
  };
}

// ---- Settings

function sleepTime({ firmware }: Board, control: string, name: string): Setting {
  return {
    at: "Settings",
    options: { "5 minutes": 300, "10 minutes": 600, "30 minutes": 1800 },
    choose: (hands, option) => hands.pick(`label:has(${control})`, option),
    // Some firmware doesn't report it.
    shown: () => Number(input(control)?.value) || undefined,
    stored: (data) => inProfile(data).settings[name],
    held: (memory) => firmware.read(memory).settings[name],
  };
}

function flag({ firmware }: Board, control: string, name: string): Setting {
  return {
    at: "Settings",
    options: { on: true, off: false },
    choose(hands, option) {
      hands.flip(control, option === "on");
    },
    shown: () => input(control)?.checked,
    stored: (data) => inProfile(data).settings[name],
    held: (memory) => firmware.read(memory).settings[name],
  };
}

const keyDelay = ({ firmware }: Board): Setting => ({
  at: "Settings",
  options: { 0: 0, 1: 1, 3: 3 },
  choose: (hands, option) => hands.type("#proScanDelay", option),
  shown: () => Number(input("#proScanDelay")?.value),
  stored: (data) => inProfile(data).settings.scanDelay,
  held: (memory) => firmware.read(memory).settings.scanDelay,
});

const PRO_FIRMWARES = [PRO, R_PRO, WIRELESS_R_PRO];

function settings(model: string, board: Board): Record<string, Setting> {
  const { firmware, light, accent } = board;
  const remaps = Object.keys(firmware.layers).flatMap((layer) =>
    LETTERS.map((letter) => [`${letter} on ${layer}`, remap(model, board, letter, layer)]),
  );
  const colors = LETTERS.map((letter) => [`color of ${letter}`, keyColor(model, board, letter)]);
  return {
    ...Object.fromEntries(remaps),
    ...(light.effects["Per-key"] && Object.fromEntries(colors)),
    ...lightSettings("", board, light, "light"),
    ...(accent && lightSettings("accent ", board, accent, "accent")),
    "first macro": macro(board, 0),
    "second macro": macro(board, 1),
    ...(firmware !== VIA && { "sleep time": sleepTime(board, "#mechanicalSleepTime", "autoSleepTime") }),
    ...(PRO_FIRMWARES.includes(firmware) && {
      "deep sleep": sleepTime(board, "#proDeepSleepTime", "deepSleepTime"),
      "N-key rollover": flag(board, "#proNKeyRollover", "nKeyRollover"),
      "Mac mode": flag(board, "#proMacMode", "macMode"),
      "Win key lock": flag(board, "#proWinLock", "winLock"),
      "key delay": keyDelay(board),
    }),
  };
}

export const MECHANICAL_KEYBOARDS: Family = {
  models: BOARDS,
  settings: (model) => settings(model, BOARDS[model] as Board),
  faults: ["lose-reply", "lose-request", "late-reply", "double-reply", "refuse-write", "ignore-write"],
  presses: {
    "Fn+ArrowUp": ["brightness"],
    "Fn+KeyS": ["Mac mode"],
    "Fn+PageUp": ["accent light", "accent effect"],
  },
  tidy: deselect,
};
