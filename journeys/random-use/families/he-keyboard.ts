/*
 * Builds the table of settings that random steps change on Hall-effect keyboards, and describes
 * the two models that use it. Each setting operates the page in `choose`, then can be read back
 * from the profile with `stored`, from the keyboard's memory with `held` and sometimes from the
 * page with `shown`. These readers convert to the units of `options`, so that their results can be
 * compared with the chosen value. `sets` names other settings that the same choice touches, by
 * their keys in the table. The page, profiles and memory count travel in steps, so most distances
 * pass through a step length that depends on the model.
 */
import type { ProfileData } from "../../../renderer/core/state/profiles";
import type { Hands } from "../page/hands";
import type { Family, Setting } from "./family";
import { binding, control } from "./he-bindings";
import { BUTTONS, button, showColors } from "./he-buttons";
import {
  CANVAS,
  type Cap,
  CUSTOM,
  DEFAULT_DEPTH,
  deselect,
  entryOf,
  LETTERS,
  type Memory,
  MODES,
  NOT_IN_PROFILES,
  select,
} from "./he-memory";
import { hex, numberOf } from "./keys";

const ACTIONS = { Tab: 0x2b, Esc: 0x29, Space: 0x2c } as const;
/** Keys whose actions the user finds in the search box, without the mouse. */
const SEARCHED: readonly string[] = ["F", "S"];

function remap(cap: Cap, letter: string, layer: "Base" | "Fn"): Setting {
  // Any code outside of ACTIONS becomes "own", the value of Reset. So 0x2b stays 43, while a key's
  // original code, whatever it is, counts as reset.
  const own = (code: number | undefined) =>
    (Object.values(ACTIONS) as unknown[]).includes(code) ? code : "own";
  return {
    at: "Key mapping",
    options: { ...ACTIONS, Reset: "own" },
    choose(hands, option) {
      select(hands, cap, letter);
      hands.tap(".remap-layers button", layer);
      if (option === "Reset") {
        // Reset is tapped only while the page shows it. Otherwise the step ends without a change.
        if (hands.seen(".remap-actions button", "Reset").length > 0)
          hands.tap(".remap-actions button", "Reset");
        return;
      }
      // F and S go through the search box and return here, so they skip the key groups and the
      // apply button below.
      if (SEARCHED.includes(letter)) return hands.search("#remapCommandSearch", option);
      hands.tap("#keyGroups button", option);
      hands.tap('[data-remap-action="apply"]');
    },
    stored(data) {
      const maps = data.keyMaps as Record<string, unknown> | undefined;
      // Profiles call the lower layer "default", while the keyboard's memory calls it "base".
      const action = entryOf(data, maps?.[layer === "Fn" ? "fn" : "default"], letter) as { hidCode?: string };
      // `hidCode` is hexadecimal text, so "2b" gives 43. A key without an entry reads as 0 and
      // therefore as "own", the same as after a reset.
      return own(Number.parseInt(action?.hidCode ?? "0", 16));
    },
    held({ keys }: Memory) {
      // An action in memory starts with its type, followed by its code. A key that memory lacks
      // gets type 0 and no code, which ends as "own".
      const [type = 0, code] = keys[`Key${letter}`]?.[layer === "Fn" ? "fn" : "base"] ?? [];
      // Macros, combos, advanced keys and controller controls lie over the key map, so the code
      // says nothing about the mapping here and the result is null.
      return NOT_IN_PROFILES.includes(type) ? null : own(code);
    },
  };
}

const trigger = (cap: Cap, letter: string): Setting => ({
  at: "Rapid Trigger",
  options: { Hairline: 0.8, Balanced: 1.5, Stable: 2.2, Reset: DEFAULT_DEPTH },
  choose(hands, option) {
    select(hands, cap, letter);
    if (option === "Reset") return hands.tap("#resetTriggerButton");
    hands.tap("#triggerPresetGroup button", option);
    hands.tap("#applyTriggerButton");
  },
  sets: { [`mode of ${letter}`]: MODES["Dual RT"], [`distance of ${letter}`]: null },
  shown(hands, { keys, usbMode }: Memory) {
    // Keys with a game controller's controls show these.
    if (usbMode !== "keyboard") return undefined;
    // The key's cap carries its depth as text. `parseFloat` reads the number at its start and
    // ignores what follows, such as a unit.
    const [points] = hands.seen(`${cap(letter)} .keycap-trigger-points`);
    if (points) return Number.parseFloat(points.textContent ?? "");
    // Keys without Rapid Trigger don't show their depth.
    return keys[`Key${letter}`]?.trigger.mode === MODES.Normal ? undefined : DEFAULT_DEPTH;
  },
  stored(data) {
    // A key without a trigger entry reads as 0 mm, not as the default depth.
    const { travel = 0 } = (entryOf(data, data.triggers, letter) ?? {}) as { travel?: number };
    return Number((travel * Number(data.travelStepMm)).toFixed(2));
  },
  // Takes the step from the model, unlike `distance` and the deadbands, which get it as an
  // argument. An actuation of 15 gives 1.5 mm with steps of 0.1, and so does 150 with steps of
  // 0.01.
  held: ({ keys }: Memory, model) =>
    Number(((keys[`Key${letter}`]?.trigger.actuation ?? 0) * stepOf(model)).toFixed(2)),
});

const triggerMode = (cap: Cap, letter: string): Setting => ({
  at: "Rapid Trigger",
  options: MODES,
  choose(hands, option) {
    select(hands, cap, letter);
    hands.tap(".trigger-mode-choice", option);
    hands.tap("#applyTriggerButton");
  },
  sets: { [`distance of ${letter}`]: null },
  // Stays undefined without an entry, because 0 would mean the Normal mode.
  stored: (data) => (entryOf(data, data.triggers, letter) as { mode?: number } | undefined)?.mode,
  held: ({ keys }: Memory) => keys[`Key${letter}`]?.trigger.mode,
});

const distance = (cap: Cap, letter: string, step: number): Setting => ({
  at: "Rapid Trigger",
  options: { "0.3 mm": 0.3, "0.7 mm": 0.7 },
  choose(hands, option) {
    select(hands, cap, letter);
    // The distance belongs to Dual RT, so this mode is chosen first. That is why `sets` also lists
    // the key's mode.
    hands.tap(".trigger-mode-choice", "Dual RT");
    // The field takes whole steps, not millimeters. With steps of 0.1, 0.3 / 0.1 is
    // 2.9999999999999996 in floating point and must be rounded to 3. With steps of 0.01 the field
    // gets 30.
    hands.type("#triggerReset", Math.round(Number.parseFloat(option) / step));
    hands.tap("#applyTriggerButton");
  },
  sets: { [`mode of ${letter}`]: MODES["Dual RT"] },
  stored(data) {
    const { interval1 = 0 } = (entryOf(data, data.triggers, letter) ?? {}) as { interval1?: number };
    // Rounds to two decimals because 3 * 0.1 is 0.30000000000000004, which wouldn't equal the
    // option's 0.3.
    return Number((interval1 * Number(data.travelStepMm)).toFixed(2));
  },
  // The first distance in memory is the counterpart of `interval1` in profiles.
  held: ({ keys }: Memory) => Number(((keys[`Key${letter}`]?.trigger.distances[0] ?? 0) * step).toFixed(2)),
});

/** Returns the length of a travel step in millimeters. */
const stepOf = (model: string) => (model.startsWith("DT61") ? 0.01 : 0.1);

const deadband = (cap: Cap, letter: string, step: number): Setting => ({
  at: "Performance",
  options: { "0 mm": 0, "0.2 mm": 0.2, "0.4 mm": 0.4 },
  choose(hands, option) {
    select(hands, cap, letter);
    // Typed in steps as well: "0.2 mm" becomes 2 or 20, depending on the model.
    hands.type("#deadbandTop", Math.round(Number.parseFloat(option) / step));
    hands.tap("#applyDeadbandButton");
  },
  stored(data) {
    const list = data.deadband as { index: number; deadbandTop: number }[] | undefined;
    // This list holds objects with an index rather than pairs of number and entry, so `entryOf`
    // can't search it. If the layout lacks the letter, its number is NaN, which equals no index,
    // and the deadband reads as 0.
    const entry = list?.find(({ index }) => index === numberOf(data.layout, letter));
    return Number(((entry?.deadbandTop ?? 0) * Number(data.travelStepMm)).toFixed(2));
  },
  held: ({ keys }: Memory) => Number(((keys[`Key${letter}`]?.deadband.top ?? 0) * step).toFixed(2)),
});

const lowerDeadband = (cap: Cap, letter: string, step: number): Setting => ({
  at: "Performance",
  options: { "0 mm": 0, "0.3 mm": 0.3 },
  choose(hands, option) {
    select(hands, cap, letter);
    // The lower end has a field and a button of its own kind: the field differs from the upper
    // deadband's, but the apply button is the same one.
    hands.type("#deadbandBottom", Math.round(Number.parseFloat(option) / step));
    hands.tap("#applyDeadbandButton");
  },
  stored(data) {
    const list = data.deadband as { index: number; deadbandBottom: number }[] | undefined;
    const entry = list?.find(({ index }) => index === numberOf(data.layout, letter));
    return Number(((entry?.deadbandBottom ?? 0) * Number(data.travelStepMm)).toFixed(2));
  },
  held: ({ keys }: Memory) => Number(((keys[`Key${letter}`]?.deadband.bottom ?? 0) * step).toFixed(2)),
});

/** An SOCD rule for the keys with these usages. */
const socdRule = (first: number, second: number, choose: Setting["choose"]): Setting => {
  // The order of the keys counts: a rule for 0x04 and 0x07 doesn't match one saved as 0x07 and
  // 0x04. The empty default covers empty rule slots in memory, which are null and have no keys.
  const isRule = (keys: readonly unknown[] = []) => keys[0] === first && keys[1] === second;
  return {
    at: "SOCD",
    options: { saved: true },
    sets: { SOCD: true },
    choose,
    stored({ socdList }) {
      const rules = socdList as { keyCode1: number; keyCode2: number }[] | undefined;
      // Gives undefined, not false, if the profile has no list of rules at all.
      return rules?.some(({ keyCode1, keyCode2 }) => isRule([keyCode1, keyCode2]));
    },
    held: ({ socd }: Memory) => socd.rules.some((rule) => isRule(rule?.keys)),
  };
};

/** Saves a rule of the user's own, for W and S. */
async function saveOwnRule(hands: Hands): Promise<void> {
  const { tap, pick, until, seen } = hands;
  // A new rule can be started only while its button is enabled. Enable is tapped just when it
  // isn't, and the wait below lets the page catch up before the next tap.
  if (seen("#newSocdButton:enabled").length === 0) tap(".axis-shortcut", "Enable");
  await until(() => seen("#newSocdButton:enabled").length > 0);
  tap("#newSocdButton");
  // W must come first and S second, because the setting for W and S looks for usages 0x1a and 0x16
  // in this order.
  pick(".socd-editor .field:has(#socdKey1)", "W");
  pick(".socd-editor .field:has(#socdKey2)", "S");
  tap("#applySocdButton");
}

const color = (cap: Cap, letter: string, layer: 0 | 1): Setting => ({
  at: "Lighting",
  options: { "#ff5a1f": "#ff5a1f", "#f31eb9": "#f31eb9", "#a4ffcb": "#a4ffcb" },
  async choose(hands, option) {
    // Layers count from 0 in code and memory but from 1 on the page, so layer 0 opens "Layer 1".
    await showColors(hands, `Layer ${layer + 1}`);
    // `select` returns early if the key is already the only one selected. Clearing the selection
    // first makes it tap the key again.
    deselect(hands);
    select(hands, cap, letter);
    await hands.until(() => hands.seen(".lighting-swatches button").length > 0, 500);
    // The `i` ignores case, so "#ff5a1f" also finds a label written as "#FF5A1F".
    hands.tap(`.lighting-swatches [aria-label="Use ${option}" i]`);
    hands.tap('[data-lighting-action="apply"]');
  },
  // The effect gets the key's color.
  sets: { effect: CUSTOM, "color of the effect": null, RAINBOW: 0 },
  shown(hands, { lighting }: Memory) {
    // The caps are read only while the Custom effect is active and the keyboard is on this layer.
    // Otherwise their paint says nothing about this setting, and the result is undefined.
    const isShown = lighting.layer === layer && hands.seen("#lightModes .is-active", "Custom").length > 0;
    const { backgroundColor = "" } =
      document.querySelector<HTMLElement>(`${cap(letter)} .paint`)?.style ?? {};
    // The browser gives colors as text such as "rgb(255, 90, 31)". Its three numbers become
    // "#ff5a1f", and a cap without a color counts as black.
    return isShown ? hex(backgroundColor.match(/\d+/g)?.map(Number) ?? [0, 0, 0]) : undefined;
  },
  stored(data) {
    const other = data.otherLayerColors as { layer: number; colors: unknown } | undefined;
    // A profile keeps the colors of the layer in use in `keyColors` and those of another layer in
    // `otherLayerColors`. If neither belongs to this layer, nothing is known about it. A key
    // missing from the right list is black.
    const isShown = data.customLightLayer === layer;
    if (!isShown && other?.layer !== layer) return undefined;
    return entryOf(data, isShown ? data.keyColors : other?.colors, letter) ?? hex([0, 0, 0]);
  },
  // Other effects leave the key colors on the keyboard as they are.
  held: ({ keys, lighting }: Memory) =>
    lighting.effect === CUSTOM && lighting.layer === layer
      ? hex(keys[`Key${letter}`]?.colors[layer])
      : undefined,
});

/** A setting of the effect, in a profile and in the keyboard. */
const light = (
  options: Setting["options"],
  choose: Setting["choose"],
  saved: (lighting: Record<string, unknown>) => unknown,
  held: (lighting: Memory["lighting"]) => unknown,
): Setting => ({
  at: "Lighting",
  options,
  choose(hands, option) {
    // Each effect setting starts without selected keys, whatever an earlier step left selected.
    deselect(hands);
    return choose(hands, option);
  },
  // The check lets the `saved` functions read fields directly; a profile without lighting gives
  // undefined.
  stored: ({ lighting }) => lighting && saved(lighting as Record<string, unknown>),
  held: ({ lighting }: Memory) => held(lighting),
});
/**
 * Relies on the color's properties being in the order red, green, blue: 16, 200 and 255 become
 * "#10c8ff". A missing color gives a bare "#", which equals no option.
 */
const rgb = (color: unknown) => hex(Object.values((color ?? {}) as Record<string, number>));

/**
 * Profiles and memory don't always agree on form: `power` is 0 in a profile while the light is on,
 * whereas memory has a boolean. RAINBOW can be checked only in profiles, as `Memory` has no field
 * for it.
 */
const LIGHTS: Readonly<Record<string, Setting>> = {
  "the light": light(
    { on: true, off: false },
    (hands, option) => hands.flip("#lightingPower", option === "on"),
    ({ power }) => power === 0,
    ({ on }) => on,
  ),
  brightness: light(
    { 0: 0, 2: 2, 4: 4 },
    (hands, option) => hands.type("#lightBrightness", option),
    (lighting) => lighting.brightness,
    (lighting) => lighting.brightness,
  ),
  "speed of the effect": light(
    { 0: 0, 2: 2, 4: 4 },
    (hands, option) => hands.type("#lightSpeed", option),
    (lighting) => lighting.speed,
    (lighting) => lighting.speed,
  ),
  "color of the effect": light(
    { "#10c8ff": "#10c8ff", "#ffd100": "#ffd100" },
    (hands, option) => hands.type("#foregroundColor", option),
    (lighting) => rgb(lighting.foregroundColor),
    (lighting) => hex(lighting.foreground),
  ),
  direction: light(
    { Right: 0, Left: 1, Up: 2 },
    (hands, option) => hands.tap(`#directionGroup [aria-label="${option}"]`),
    (lighting) => lighting.direction,
    (lighting) => lighting.direction,
  ),
  background: light(
    { "#0000ff": "#0000ff", "#ffffff": "#ffffff" },
    (hands, option) => hands.type("#backgroundColor", option),
    (lighting) => rgb(lighting.backgroundColor),
    (lighting) => hex(lighting.background),
  ),
  RAINBOW: light(
    { on: 1, off: 0 },
    (hands, option) => hands.flip("#fullColorToggle", option === "on"),
    (lighting) => lighting.fullColor,
    () => undefined,
  ),
};
const effectOf = ({ lighting }: ProfileData) => (lighting as { mode?: number } | undefined)?.mode;

/**
 * The names made here are the table's keys, and `sets` refers to them as text, as in "mode of Q".
 * Rename both together, or the references point to nothing.
 */
const forLetters = (name: (letter: string) => string, make: (letter: string) => Setting) =>
  Object.fromEntries(LETTERS.map((letter) => [name(letter), make(letter)]));

const isController = (seen: Hands["seen"]) => seen("#gamepadPowerToggle:checked").length > 0;

/**
 * `step` is the length of a travel step in millimeters and goes to the distances and both
 * deadbands.
 */
const settings = (cap: Cap, step: number): Readonly<Record<string, Setting>> => ({
  ...forLetters(
    (letter) => `${letter} on Base`,
    (letter) => remap(cap, letter, "Base"),
  ),
  ...forLetters(
    (letter) => `${letter} on Fn`,
    (letter) => remap(cap, letter, "Fn"),
  ),
  ...forLetters(
    (letter) => `depth of ${letter}`,
    (letter) => trigger(cap, letter),
  ),
  ...forLetters(
    (letter) => `mode of ${letter}`,
    (letter) => triggerMode(cap, letter),
  ),
  ...forLetters(
    (letter) => `color of ${letter} on Layer 1`,
    (letter) => color(cap, letter, 0),
  ),
  ...forLetters(
    (letter) => `color of ${letter} on Layer 2`,
    (letter) => color(cap, letter, 1),
  ),
  ...forLetters(
    (letter) => `deadband of ${letter}`,
    (letter) => deadband(cap, letter, step),
  ),
  ...forLetters(
    (letter) => `distance of ${letter}`,
    (letter) => distance(cap, letter, step),
  ),
  ...forLetters(
    (letter) => `lower deadband of ${letter}`,
    (letter) => lowerDeadband(cap, letter, step),
  ),
  ...BUTTONS,
  "macro on D": binding(cap, "D", "macro"),
  "macro on Q": binding(cap, "Q", "macro"),
  "Mod-Tap on E": binding(cap, "E", "mt"),
  "Toggle on W": binding(cap, "W", "tgl"),
  "RS on J": binding(cap, "J", "rs"),
  SOCD: {
    at: "SOCD",
    options: { Enable: true, Disable: false },
    choose: (hands, option) => hands.tap(".axis-shortcut", option),
    stored: ({ socdPower }) => socdPower,
    held: ({ socd }: Memory) => socd.on,
  },
  "SOCD of A and D": socdRule(0x04, 0x07, (hands) => hands.tap(".axis-shortcut", "WASD")),
  "SOCD of the arrow keys": socdRule(0x50, 0x4f, (hands) => hands.tap(".axis-shortcut", "Arrows")),
  "SOCD of W and S": socdRule(0x1a, 0x16, saveOwnRule),
  "SOCD of both at once": {
    at: "SOCD",
    options: { saved: undefined },
    // The second shortcut is tapped without waiting for the first. The step has no value of its
    // own; its results are the settings in `sets`.
    choose({ tap }) {
      tap(".axis-shortcut", "WASD");
      tap(".axis-shortcut", "Arrows");
    },
    sets: { SOCD: true, "SOCD of A and D": true, "SOCD of the arrow keys": true },
    stored: () => undefined,
    held: () => undefined,
  },
  "all SOCD rules": {
    at: "SOCD",
    options: { "replaced by one for W and S": undefined },
    async choose(hands) {
      hands.tap(".axis-shortcut", "Clear");
      // Clear only asks; the shortcut with the question as its text confirms.
      hands.tap(".axis-shortcut", "Delete all rules?");
      // Waits until the old rules are gone from the page, so that the new one is added to an empty
      // list.
      await hands.until(() => hands.seen("[data-socd-select]").length === 0);
      await saveOwnRule(hands);
    },
    sets: {
      SOCD: true,
      "SOCD of A and D": false,
      "SOCD of the arrow keys": false,
      "SOCD of W and S": true,
    },
    stored: () => undefined,
    held: () => undefined,
  },
  ...LIGHTS,
  effect: {
    at: "Lighting",
    options: { Static: 0, Wave: 2, Neon: 3, Custom: CUSTOM },
    choose: (hands, option) => hands.tap("#lightModes button", option),
    shown: (hands) =>
      ({ Static: 0, Wave: 2, Neon: 3, Custom: CUSTOM })[
        hands.seen("#lightModes .is-active")[0]?.textContent?.trim() ?? ""
      ],
    stored: effectOf,
    held: ({ lighting }: Memory) => lighting.effect,
  },
  "game controller": {
    at: "Gamepad",
    options: { on: true, off: undefined },
    async choose({ tap, seen, until }, option) {
      // Does nothing if the toggle already has the wanted state, since a tap would reverse it.
      if (isController(seen) === (option === "on")) return;
      tap("#gamepadPowerToggle");
      if (option === "on") tap('[data-gamepad-mode="xbox"]');
      const approve = "#gamepadTransitionConnectButton:enabled";
      const isOver = () => seen("#gamepadTransitionOverlay").length === 0;
      // The overlay has to appear first. Without this wait, the next one could find no overlay yet
      // and take the change for finished.
      await until(() => !isOver());
      // The change either asks for a connection or ends by itself. In the second case there is
      // nothing to approve, and the step returns.
      await until(() => seen(approve).length > 0 || isOver(), 20_000);
      if (isOver()) return;
      // The keyboard restarts as another USB device.
      tap(approve);
      await until(() => document.querySelector("dialog.simulated-chooser"));
      // Picks the last device in the simulator's list, or null if the list is empty.
      simulator.choose(simulator.devices().at(-1) ?? null);
      await until(isOver, 20_000);
    },
    // The first time, the profile gets the mode's controls. Keys that are remapped then lose theirs.
    stored: () => null,
    held: () => undefined,
  },
  "control on Q": control(cap, "Q"),
  "control on J": control(cap, "J"),
  "controls of all keys": button(
    "Gamepad",
    ["#gamepadPresetButton", "#gamepadReadButton"],
    (hands, option) => hands.tap(option),
    {
      "control on Q": null,
      "control on J": null,
    },
  ),
  "polling rate": {
    at: "Performance",
    ofDevice: true,
    options: { "1K": 1, "2K": 2, "4K": 4, "8K": 8 },
    choose: (hands, option) => hands.tap("#pollRateGroup button", option),
    // "4K" gives 4, like the option's value. Without an active button the result is NaN.
    shown: (hands) => Number.parseInt(hands.seen("#pollRateGroup .is-active")[0]?.textContent ?? "", 10),
    stored: ({ pollRate }) => pollRate,
    held: ({ pollRate }: Memory) => pollRate,
  },
});

export const HE_KEYBOARDS: Family = {
  models: {
    VE75VIRADU: { title: "RI75 RO" },
    DT61USQMHMHEPLRGB: { title: "VO61HE-PL" },
  },
  // Keys are found by their number in the model's layout. A letter that the layout lacks gives NaN
  // in the selector, which then matches no numbered key. The step is 0.01 mm for DT61USQMHMHEPLRGB
  // and 0.1 mm for VE75VIRADU.
  settings: (model) =>
    settings((letter) => `${CANVAS} .keycap[data-index="${numberOf(model, letter)}"]`, stepOf(model)),
  faults: [
    "lose-reply",
    "lose-request",
    "late-reply",
    "double-reply",
    "refuse-write",
    "forgotten-write",
    "busy",
  ],
  tidy: deselect,
};
