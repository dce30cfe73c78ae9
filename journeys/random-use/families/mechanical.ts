/*
 * Builds, for a mechanical keyboard model, a table of named settings that test steps can change
 * and check. A setting's choose works the page through hands, while shown, stored and held read
 * the page, the profile and the keyboard's memory and bring them to the same kind of value. A
 * reading is undefined where its source has nothing to compare, such as the color of a light that
 * is off. Side effects on other settings go into sets, under the names of that same table, with
 * null where no new value is given. The board's firmware and light facts decide which settings a
 * model gets.
 */
import type { ProfileData } from "../../../renderer/core/state/profiles";
import type { Hands } from "../page/hands";
import type { Family, Setting } from "./family";
import { digest, hex, keysOf, numberOf } from "./keys";
import { BOARDS, type Board, inProfile, type LightFacts } from "./mechanical-boards";
import {
  COLORS,
  colorOfHue,
  colorOfRgb,
  type Light,
  PRO,
  R_PRO,
  VIA,
  WIRELESS_R_PRO,
} from "./mechanical-memory";

/** Keys that steps use. */
const LETTERS = ["Q", "W", "F"] as const;
/** The one whose actions the user finds in the search box, without the mouse. */
const SEARCHED = "F";
const CANVAS = "#mechanicalKeyboardCanvas";

/**
 * A layer's number in the firmware is its place here, and the name found there is its key in the
 * profile's keyMaps.
 */
const LAYER_NAMES = ["base", "fn", "layer2", "layer3"];

// ---- Keys

function showLayer(hands: Hands, layer: string): void {
  const buttons = "#mechanicalRemapPalette .remap-layers button";
  // Taps only if the layer isn't the active one yet, so both choose and shown can call this at no
  // cost.
  if (hands.seen(`${buttons}.is-active`, layer).length === 0) hands.tap(buttons, layer);
}

/**
 * Finds a key on the canvas by the same number that the profile uses as the index of its entries.
 */
const cap = (model: string, letter: string) => `${CANVAS} [data-index="${numberOf(model, letter)}"]`;

/**
 * Also runs as the family's tidy step, when there may be nothing to deselect, so it taps only an
 * enabled button.
 */
function deselect(hands: Hands): void {
  if (hands.seen("#mechanicalDeselect:enabled").length > 0) hands.tap("#mechanicalDeselect");
}

/**
 * Clears the selection first, because allKeys and allColors leave theirs behind and the next
 * action is meant for this key alone.
 */
function select(hands: Hands, key: string): void {
  deselect(hands);
  hands.tap(key);
}

/**
 * One letter on one layer. All readings end in the name of an action or in "own", which stands for
 * the key's own function and also for bytes or titles that match no known action.
 */
function remap(model: string, { firmware }: Board, letter: string, layer: string): Setting {
  // The parts are the field names of a profile entry, in the order in which an action lists its
  // bytes.
  const { actions, parts } = firmware;
  const number = firmware.layers[layer] ?? 0;
  const key = cap(model, letter);
  const names = Object.keys(actions);
  // Compares the bytes as joined text, so 1 and 2 become "1,2" and both length and order must
  // agree. Missing bytes count as an empty list.
  const nameOf = (bytes: readonly number[] = []) =>
    names.find((name) => actions[name]?.join() === bytes.join()) ?? "own";
  return {
    at: "Key mapping",
    options: { ...Object.fromEntries(names.map((name) => [name, name])), Reset: "own" },
    sets: { "all keys": null },
    // The palette works on the selected key and the active layer, so both are set before an action
    // is tapped.
    choose(hands, option) {
      select(hands, key);
      showLayer(hands, layer);
      // The button appears once the keyboard has confirmed another action.
      if (option === "Reset") hands.tap("#mechanicalRemapPalette .remap-actions button");
      else if (letter === SEARCHED) hands.search("#mechanicalRemapPalette input", option);
      else hands.tap("#mechanicalKeymapActions button", option);
    },
    // Reading has a side effect: it leaves the page on this layer.
    shown(hands) {
      showLayer(hands, layer);
      // The title names the action after an arrow: "Q → Mute" gives "Mute". A title without an
      // arrow gives an empty text, which ends as "own".
      const [, action = ""] = hands.seen(key)[0]?.title.split(" → ") ?? [];
      return names.includes(action) ? action : "own";
    },
    stored(data) {
      const keys = inProfile(data).keyMaps[LAYER_NAMES[number] ?? ""];
      // Without an entry in the profile the result is undefined, not "own".
      const entry = keys?.find(({ index }) => index === numberOf(model, letter));
      return entry && nameOf(parts.map((part) => entry[part]));
    },
    // The memory is looked up by key code, such as KeyQ, while the profile goes by number.
    held: (memory) => nameOf(firmware.read(memory).layers[number]?.[`Key${letter}`]),
  };
}

/** All keys on all layers, also on those that the page doesn't show. */
function allKeys(model: string, { firmware }: Board): Setting {
  const { parts, layers } = firmware;
  // Pairs of a key's number and its code. Both digests walk this one list, because they can only
  // agree if the keys come in the same order.
  const keys = [...keysOf(model)];
  return {
    at: "Key mapping",
    options: Object.fromEntries(
      Object.keys(layers).flatMap((layer) => [
        [`Escape on ${layer}`, undefined],
        [`Reset on ${layer}`, undefined],
      ]),
    ),
    sets: {
      "all keys": null,
      ...Object.fromEntries(
        Object.keys(layers).flatMap((layer) => LETTERS.map((letter) => [`${letter} on ${layer}`, null])),
      ),
    },
    choose(hands, option) {
      // "Escape on fn" becomes the action "Escape" and the layer "fn".
      const [action = "", layer = ""] = option.split(" on ");
      // The whole keyboard is selected before the action is tapped, since the palette buttons name
      // no keys themselves.
      if (hands.seen("#mechanicalSelectAll:enabled").length > 0) hands.tap("#mechanicalSelectAll");
      showLayer(hands, layer);
      if (action === "Reset") hands.tap("#mechanicalRemapPalette .remap-actions button");
      else hands.tap("#mechanicalKeymapActions button", action);
    },
    stored(data) {
      // The layers are taken in the order of the profile's own keys. That order has to match the
      // firmware's list of layers, or the digests differ although the keys agree.
      const layers = Object.values(inProfile(data).keyMaps);
      return digest(
        layers.map((entries) =>
          keys.map(([key]) => {
            // A key without an entry leaves undefined in its place, so the keys after it keep
            // their positions in the digest.
            const entry = entries.find(({ index }) => index === key);
            return entry && parts.map((part) => entry[part]);
          }),
        ),
      );
    },
    // The memory may hold more bytes for a key than a profile entry has parts. The rest is cut
    // off, so that it can't change the digest.
    held: (memory) =>
      digest(
        firmware
          .read(memory)
          .layers.map((layer) => keys.map(([, code]) => layer[code]?.slice(0, parts.length))),
      ),
  };
}

/** The colors of all keys. */
function allColors(model: string, { firmware, light }: Board): Setting {
  // Both digests run over this shorter list, so the mute key and the knob can't cause a
  // difference.
  const keys = [...keysOf(model)].filter(([, code]) => code !== "AudioVolumeMute" && code !== "RotaryKnob");
  return {
    at: "Lighting",
    options: { "#00b8ff": undefined, off: undefined },
    sets: {
      "all colors": null,
      effect: light.effects["Per-key"],
      rainbow: null,
      ...Object.fromEntries(LETTERS.map((letter) => [`color of ${letter}`, null])),
    },
    choose(hands, option) {
      // The step switches to the per-key effect whatever was on before, which is why sets gives
      // the effect a fixed value.
      hands.tap(`#mechanicalLightModes [data-mode="${light.effects["Per-key"]}"]`);
      if (hands.seen("#mechanicalSelectAll:enabled").length > 0) hands.tap("#mechanicalSelectAll");
      const palette = "#mechanicalLightingPalette";
      if (option === "off") hands.tap(`${palette} .palette-foot button`);
      else hands.type(`${palette} input[type=color]`, option);
    },
    stored(data) {
      const { keyColors } = inProfile(data);
      return digest(
        keys.map(([key]) => {
          // As with the key maps, a key without a color stays in the list as undefined.
          const color = keyColors.find(({ index }) => index === key);
          return color && [color.r, color.g, color.b];
        }),
      );
    },
    held: (memory) => digest(keys.map(([, code]) => firmware.read(memory).colors?.[code])),
  };
}

function keyColor(model: string, { firmware, light }: Board, letter: string): Setting {
  // The same letter is found in three ways: by selector on the page, by number in the profile and
  // by code in the memory.
  const key = cap(model, letter);
  const perKey = light.effects["Per-key"];
  const effect = `#mechanicalLightModes [data-mode="${perKey}"]`;
  return {
    at: "Lighting",
    options: { "#ff5a1f": "#ff5a1f", "#00b8ff": "#00b8ff", "#ffffff": "#ffffff" },
    // The effect comes first, then the key, then the swatch, which is meant for the selected key.
    choose(hands, option) {
      hands.tap(effect);
      select(hands, key);
      hands.tap(`#mechanicalLightingPalette [data-swatch="${option}"]`);
    },
    sets: { effect: perKey, rainbow: null, "all colors": null },
    // The color is put together as hex text, because the options are such texts too. A key without
    // an entry gives undefined.
    stored(data) {
      const color = inProfile(data).keyColors.find(({ index }) => index === numberOf(model, letter));
      return color && hex([color.r, color.g, color.b]);
    },
    held: (memory) => hex(firmware.read(memory).colors?.[`Key${letter}`]),
  };
}

// ---- Lights

interface LightControls {
  /**
   * The fields are selectors. This one and the rainbow are checkboxes, read through checked.
   */
  power: string;
  rainbow: string;
  /**
   * The group around the effect buttons. Each button that a step taps carries the effect's number
   * in data-mode.
   */
  effects: string;
  /**
   * This input and the two below are read as undefined while they are disabled.
   */
  brightness: string;
  speed: string;
  color: string;
}
/**
 * The main light, which the profile keeps under lighting.
 */
const LIGHT_CONTROLS: LightControls = {
  power: "#mechanicalLightingPower",
  rainbow: "#mechanicalRainbow",
  effects: "#mechanicalLightModes",
  brightness: "#mechanicalBrightness",
  speed: "#mechanicalSpeed",
  color: "#mechanicalColor",
};
/**
 * The accent light, which the profile keeps under knobLighting and the memory under accent.
 */
const ACCENT_CONTROLS: LightControls = {
  power: "#proKnobLightPower",
  rainbow: "#proKnobLightRainbow",
  effects: "#proKnobLightModes",
  brightness: "#proKnobLightBrightness",
  speed: "#proKnobLightSpeed",
  color: "#proKnobLightColor",
};

/**
 * Gives null if the page doesn't have the control, so the callers read it with optional chaining.
 */
const input = (selector: string) => document.querySelector<HTMLInputElement>(selector);
/**
 * Splits "#10c8ff" at places 1, 3 and 5 into 10, c8 and ff, which are 16, 200 and 255. A missing
 * color gives three times NaN.
 */
const rgbOf = (color = "") => [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16));

/**
 * Builds the same six settings for either light. The prefix keeps their names apart and must also
 * stand before the names in sets, or a step on the accent light would claim to change the main
 * one.
 */
function lightSettings(
  prefix: string,
  { firmware }: Board,
  { brightest, fastest, effects, colorKeepsEffect }: LightFacts,
  which: "light" | "accent",
): Record<string, Setting> {
  const at = "Lighting";
  const controls = which === "light" ? LIGHT_CONTROLS : ACCENT_CONTROLS;
  const held = (memory: unknown) => firmware.read(memory)[which] as Light;
  // Brings the profile into the shape of the firmware's own reading. A light that is off has
  // effect 0, whatever mode the profile remembers, and a rainbow has no color. If enabled is
  // missing, the light counts as on.
  const stored = (data: ProfileData): Light => {
    const { lighting, knobLighting } = inProfile(data);
    const light = which === "light" ? lighting : knobLighting;
    const { enabled, mode, brightness, speed, colorMode, hue, direction } = light;
    const color = colorMode === firmware.rainbow ? undefined : colorOfHue(hue);
    return { effect: enabled === false ? 0 : mode, brightness, speed, color, direction };
  };
  /** Some boards forget the values of a light that is off. */
  const ifLit = <Value>(light: Light, value: Value) => (light.effect === 0 ? undefined : value);
  // The effects for which the rainbow can be read back. One that the board lacks is undefined here
  // and matches no effect number.
  const colored = [effects.Static, effects.Breathing, effects.Reactive];
  // True for a rainbow, false for a single color, and undefined if the light is off or runs
  // another effect. Static without a color gives true, while Wave gives undefined either way.
  const ifColored = ({ effect, color }: Light) =>
    effect !== 0 && colored.includes(effect) ? color === undefined : undefined;
  // Half is rounded down, in the option's value as well as in the number typed: with a highest
  // value of 5 it is 2.
  const slider = (name: "brightness" | "speed", most: number): Setting => ({
    at,
    options: { half: Math.floor(most / 2), full: most },
    choose: (hands, option) => hands.type(controls[name], option === "half" ? Math.floor(most / 2) : most),
    // A disabled slider gives undefined, but a missing one gives NaN.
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
      sets: { [`${prefix}rainbow`]: null },
      // The option is the effect's name, and the button is found by its number.
      choose: (hands, option) => hands.tap(`${controls.effects} [data-mode="${effects[option]}"]`),
      // If no button is active, the result is 0, the number of a light that is off.
      shown: (hands) => Number(hands.seen(`${controls.effects} .is-active`)[0]?.dataset.mode ?? 0),
      stored: (data) => ifLit(stored(data), stored(data).effect),
      // The keyboard's own keys may choose effects that the studio doesn't offer. It shows another one then.
      held(memory) {
        const { effect } = held(memory);
        const isOffered = document.querySelector(`${controls.effects} [data-mode="${effect}"]`) !== null;
        return effect !== 0 && isOffered ? effect : undefined;
      },
    },
    // Some effects are a rainbow themselves, and others can't show one.
    [`${prefix}rainbow`]: {
      at,
      options: { on: true, off: false },
      sets: { [`${prefix}effect`]: null },
      choose(hands, option) {
        hands.flip(controls.rainbow, option === "on");
      },
      shown: () => (input(controls.rainbow)?.disabled ? undefined : input(controls.rainbow)?.checked),
      stored: (data) => ifColored(stored(data)),
      // The accent light's effects ignore what these keyboards store.
      held: (memory) => (firmware === VIA || which === "accent" ? undefined : ifColored(held(memory))),
    },
    [`${prefix}brightness`]: slider("brightness", brightest),
    [`${prefix}speed`]: slider("speed", fastest),
    [`${prefix}color`]: {
      at,
      options: Object.fromEntries(Object.keys(COLORS).map((color) => [color, color])),
      // Types the value that COLORS has for the name. On an accent light without colorKeepsEffect,
      // the step also moves the effect to Static.
      choose: (hands, option) => hands.type(controls.color, COLORS[option as keyof typeof COLORS]),
      ...(which === "accent" && !colorKeepsEffect && { sets: { [`${prefix}effect`]: effects.Static } }),
      // The options are names of colors, so the typed value is turned back into a name before it
      // is compared.
      shown: () =>
        input(controls.color)?.disabled ? undefined : colorOfRgb(rgbOf(input(controls.color)?.value)),
      stored: (data) => ifLit(stored(data), stored(data).color),
      held: (memory) =>
        input(controls.color)?.disabled ? undefined : ifLit(held(memory), held(memory).color),
    },
  };
}

/** The direction of an effect that moves across the keyboard. */
const direction = ({ firmware, light }: Board): Setting => {
  // A direction only counts while the given effect runs. Otherwise the result is undefined, even
  // if an older direction is still stored.
  const ifMoving = (light: Light, effect: number | undefined) =>
    light.effect === effect ? light.direction : undefined;
  return {
    at: "Lighting",
    options: { 0: 0, 1: 1 },
    sets: { effect: light.effects.Wave, rainbow: null },
    choose(hands, option) {
      // Wave has to run for the direction to count, so it is chosen before the button is tapped.
      hands.tap(`#mechanicalLightModes [data-mode="${light.effects.Wave}"]`);
      // Option 0 is the first button, as nth-child counts from 1.
      hands.tap(`#mechanicalDirectionGroup button:nth-child(${Number(option) + 1})`);
    },
    // An active last button gives 1, an inactive one 0, and a missing one NaN.
    shown: (hands) =>
      Number(hands.seen("#mechanicalDirectionGroup button:last-child")[0]?.classList.contains("is-active")),
    stored: (data) => {
      const { mode, direction } = inProfile(data).lighting;
      // The cast covers for a light with two fields, which are the only ones that ifMoving reads.
      return ifMoving({ effect: mode, direction } as Light, light.effects.Wave);
    },
    held: (memory) => ifMoving(firmware.read(memory).light, light.effects.Wave),
  };
};

// ---- Macros

const MACRO_KEYS = { 1: 0x1e, Escape: 0x29, Tab: 0x2b };

/** Returns true if the page reports that the keyboard didn't take the macros. They are kept for the next connection. */
const hasUnsavedMacros = () => document.querySelector("#mechanicalMacroStatus[data-state=error]") !== null;

/** The first step of a macro. */
function macro({ firmware }: Board, slot: number): Setting {
  // Slots count from 0, but nth-child from 1, so slot 1 is the second tab.
  const tab = `#mechanicalMacroSlots button:nth-child(${slot + 1})`;
  // Profile and memory go through the same decoder, both as plain arrays.
  const firstKey = (macros: ArrayLike<number>) => firmware.firstKey([...Array.from(macros)], slot);
  return {
    at: "Macros",
    options: { ...MACRO_KEYS, nothing: 0 },
    sets: { "all macros": null },
    choose(hands, option) {
      // The clear button and the timeline belong to the open tab, so the tab comes first.
      hands.tap(tab);
      const clear = "#mechanicalClearMacro:enabled";
      // The page may not show a step yet that was added while it gets its profile. Then there is nothing to clear.
      if (option === "nothing") return hands.tap(clear);
      // Old steps have to go first. Otherwise the new key would come after them, and the readings
      // look at the first step only.
      if (hands.seen(clear).length > 0) hands.tap(clear);
      hands.pick("label:has(#mechanicalMacroAction)", option);
      hands.tap("#mechanicalAddMacroAction");
    },
    shown(hands) {
      if (hasUnsavedMacros()) return undefined;
      // Reading opens the tab too, and leaves it open.
      hands.tap(tab);
      // The first step's text is looked up among the options: "Tab" gives 0x2b. An empty timeline
      // or a key that isn't listed gives 0, the same as "nothing".
      const key = hands.seen("#mechanicalMacroTimeline strong")[0]?.textContent ?? "";
      return MACRO_KEYS[key as keyof typeof MACRO_KEYS] ?? 0;
    },
    // While the page reports unsaved macros the profile is ahead of the keyboard, so null replaces
    // its value.
    stored: (data) => (hasUnsavedMacros() ? null : firstKey(inProfile(data).macroData)),
    held: (memory) => firstKey(firmware.read(memory).macros),
  };
}

/** The whole memory of macros. Only the third one has steps that aren't just a key. */
const allMacros = ({ firmware }: Board): Setting => ({
  at: "Macros",
  options: { "Hold down": undefined, "Let go": undefined, "Wait 300 ms": undefined, Remove: undefined },
  sets: { "all macros": null },
  choose(hands, option) {
    const press = "#mechanicalMacroPressField label";
    // Works in the third slot, so its steps stay clear of the two slots that have settings of
    // their own.
    hands.tap("#mechanicalMacroSlots button:nth-child(3)");
    if (option === "Remove") return hands.tap("#mechanicalMacroTimeline button");
    if (option === "Wait 300 ms") return hands.type("#mechanicalMacroTimeline input", 300);
    hands.pick(press, option);
    hands.tap("#mechanicalAddMacroAction");
    // Puts the field back, because macro() adds its steps without setting it and would otherwise
    // add a "Hold down" or "Let go".
    hands.pick(press, "Press and let go");
  },
  // The digest covers every slot. That's why macro() lists this setting in its sets too.
  stored: (data) => (hasUnsavedMacros() ? null : digest(inProfile(data).macroData)),
  held: (memory) => digest([...Array.from(firmware.read(memory).macros)]),
});

// ---- Settings

function sleepTime({ firmware }: Board, control: string, name: string): Setting {
  // Times are in seconds, so "5 minutes" is 300. The name must be the same in the profile's
  // settings and in the firmware's. On the page, an empty field or 0 reads as undefined.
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

/**
 * A checkbox whose state has the same name in the profile's settings and in the firmware's.
 */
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

/**
 * Compared by identity, so a board has to use one of these very objects to get the settings that
 * depend on them.
 */
const PRO_FIRMWARES = [PRO, R_PRO, WIRELESS_R_PRO];

/**
 * The keys of this table are the names that sets and presses refer to, so renaming one means
 * changing it there as well.
 */
function settings(model: string, board: Board): Record<string, Setting> {
  const { firmware, light, accent } = board;
  // Two layers would give six settings here, from "Q on" the first layer to "F on" the second.
  const remaps = Object.keys(firmware.layers).flatMap((layer) =>
    LETTERS.map((letter) => [`${letter} on ${layer}`, remap(model, board, letter, layer)]),
  );
  // These are built for every board, but only go into the table below if the board has a per-key
  // effect.
  const colors = LETTERS.map((letter) => [`color of ${letter}`, keyColor(model, board, letter)]);
  return {
    ...Object.fromEntries(remaps),
    "all keys": allKeys(model, board),
    ...(light.effects["Per-key"] && { ...Object.fromEntries(colors), "all colors": allColors(model, board) }),
    ...lightSettings("", board, light, "light"),
    ...(accent && lightSettings("accent ", board, accent, "accent")),
    "all macros": allMacros(board),
    "first macro": macro(board, 0),
    "second macro": macro(board, 1),
    ...(light.effects.Wave && { direction: direction(board) }),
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

/**
 * The presses list, for keys pressed on the keyboard itself, the settings that they may change
 * without the page. Each name must match one in the settings table.
 */
export const MECHANICAL_KEYBOARDS: Family = {
  models: BOARDS,
  settings: (model) => settings(model, BOARDS[model] as Board),
  faults: ["lose-reply", "lose-request", "late-reply", "double-reply", "refuse-write", "ignore-write"],
  presses: {
    "Fn+ArrowUp": ["brightness"],
    "Fn+KeyS": ["Mac mode"],
    "Fn+MetaLeft": ["Win key lock"],
    "Fn+PageUp": ["accent light", "accent effect", "accent rainbow"],
  },
  tidy: deselect,
};
