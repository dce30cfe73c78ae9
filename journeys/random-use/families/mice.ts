/*
 * Describes three mice by the values they offer and by how their memory is decoded, and builds
 * from that the settings that test steps can change and check. The decoders in MICE turn each
 * memory layout into one common shape, so most settings are written once for all models. A step
 * acts on the page in choose, and then the page (shown), the profile (stored) and the decoded
 * memory (held) can be compared in the same units. Further tables add what only one model has. An
 * undefined reading means that there is nothing to compare.
 */
import type { ProfileData } from "../../../renderer/core/state/profiles";
import type { Hands } from "../page/hands";
import type { Family, Setting } from "./family";
import { hex } from "./keys";

/** Settings by the names that the steps use. */
type Values = Record<string, unknown>;
type Bytes = readonly number[];

/**
 * What the shared settings need to know about a model. A new mouse needs both decoders, with
 * results in the units of the page's options.
 */
interface Mouse {
  title: string;
  links?: Family["models"][string]["links"];
  /**
   * The values to choose from, the same list for each stage.
   */
  dpis: readonly number[];
  /**
   * In reports per second, like the decoded rate.
   */
  rates: readonly number[];
  /** Lift-off distances, with their values in a profile. */
  liftOff?: Readonly<Record<string, number>>;
  /** The field for the time in which a click can't bounce, and its name in a profile. */
  debounce: readonly [field: string, name: string];
  /**
   * Names of the onboard slots as the page lists them. Without them, the mouse gets no "hardware
   * slot" setting.
   */
  slots?: readonly string[];
  /** Actions of buttons, with the bytes that begin them in the mouse. */
  actions: Readonly<Record<string, Bytes>>;
  /** Returns the delay of the first step in the forward button's macro, if it plays one. */
  // biome-ignore lint/suspicious/noExplicitAny: each mouse has its own memory
  macroDelay(memory: any): number | undefined;
  /** Reads the mouse's memory. */
  // biome-ignore lint/suspicious/noExplicitAny: each mouse has its own memory
  held(memory: any): {
    rate: number;
    /**
     * The first three stages, as plain DPI numbers.
     */
    dpis: unknown[];
    /**
     * The first five buttons. Place 3 is the back button and place 4 the forward button.
     */
    buttons: Bytes[];
    /**
     * The keys must be the names that flag() gets. A name that is missing here reads as undefined.
     */
    switches: Values;
    /**
     * Red, green and blue of the first DPI stage.
     */
    color: Bytes;
    debounce: number;
    sleep?: number | undefined;
    light?: number | undefined;
    liftOff?: number | undefined;
  };
}

/**
 * Makes a plain array of a byte array or of an object with numbers as keys, in ascending order.
 * Something undefined becomes an empty array, which the decoders rely on when a macro doesn't
 * exist.
 */
const bytes = (view: object | undefined) => Object.values(view ?? {}) as number[];
/**
 * Only the beginning has to match: the bytes 17, 4, 0, 0 are "Middle click" where that action is
 * 17, 4. The first match wins, and macros, having no entry, end as "other".
 */
const nameOf = ({ actions }: Mouse, action: Bytes) =>
  Object.keys(actions).find((name) => actions[name]?.every((byte, place) => byte === action[place])) ??
  "other";

const MICE: Readonly<Record<string, Mouse>> = {
  PB318: {
    title: "OV GARROW PRO",
    links: [{ link: "receiver" }, {}],
    dpis: [400, 850, 1600, 5000, 30100],
    rates: [1000, 2000, 4000, 8000],
    liftOff: { "0.7 mm": 1, "0.9 mm": 2 },
    debounce: ["#tormakMouseDebouncePress", "debouncePress"],
    slots: ["Profile 1", "Profile 2"],
    actions: { "Middle click": [1, 4, 0], Back: [1, 8, 0], Forward: [1, 16, 0], Disabled: [0, 0, 0] },
    macroDelay({ stores, profile }) {
      const store = bytes(stores[profile]);
      // Macros have 384 bytes each from 0x300 on, and this is the one at place 4, the forward
      // button's: 768 + 1536 = 2304.
      const macro = 0x300 + 4 * 384;
      // 0x70 is the forward button's first byte, 0x60 + 4 * 4, and 6 there means a macro. The
      // delay has its high byte first: 1 and 44 give 300.
      return store[0x70] === 6 ? (store[macro + 35] ?? 0) * 256 + (store[macro + 36] ?? 0) : undefined;
    },
    held({ stores, profile }) {
      // Everything below is read from the active slot's store.
      const store = bytes(stores[profile]);
      const at = (place: number) => store[place] ?? 0;
      // A stage takes four bytes. Bits 2 and 3 of the upper part extend the low byte, and bits 0
      // and 1 each double the result. A low byte of 44 with an upper part of 5 gives (44 + 256 +
      // 1) * 50 * 2 = 30100.
      const dpi = (stage: number) => {
        const top = at(14 + 4 * stage) & 15;
        return (at(12 + 4 * stage) + ((top >> 2) & 3) * 256 + 1) * 50 * (top & 1 ? 2 : 1) * (top & 2 ? 2 : 1);
      };
      // The rate byte is read in two ways. Below 16 it divides 1000, so 2 gives 500. From 16 on it
      // counts steps of 125, so 32 gives 4000. Buttons take four bytes each from 0x60, of which
      // the first three are kept.
      return {
        rate: at(0) >= 16 ? at(0) * 125 : 1000 / at(0),
        dpis: [0, 1, 2].map(dpi),
        buttons: [0, 1, 2, 3, 4].map((button) => store.slice(0x60 + 4 * button, 0x63 + 4 * button)),
        switches: {
          MotionSync: at(0xab) === 1,
          AngleSnapping: at(0xaf) === 1,
          RippleControl: at(0xb1) === 1,
        },
        color: store.slice(44, 47),
        debounce: at(0xa9),
        liftOff: at(10),
      };
    },
  },
  TORMAK_V2: {
    title: "OV TORMAK V2",
    links: [{ firmware: "readable" }],
    dpis: [400, 900, 1600, 5000, 12000],
    rates: [125, 250, 500, 1000],
    liftOff: { "1 mm": 1, "2 mm": 2 },
    debounce: ["#tormakMouseDebounceRelease", "debounceRelease"],
    slots: ["Profile 1", "Profile 2"],
    actions: { "Middle click": [17, 4], Back: [17, 8], Forward: [17, 16], Disabled: [80, 1] },
    macroDelay({ profiles, profile, macros }) {
      // The forward button's four bytes start at 16. For a macro, the second one is the macro's
      // place.
      const [type, slot = 0] = bytes(profiles[profile].buttons).slice(16);
      // This runs before the type is checked, so for another action the place may not exist. The
      // array is just empty then, and the result goes unused.
      const macro = bytes(macros[slot]);
      // Only the lower four bits of byte 3 belong to the delay: 0x81 and 44 give 256 + 44 = 300.
      return type === 0x70 ? ((macro[3] ?? 0) & 15) * 256 + (macro[4] ?? 0) : undefined;
    },
    held({ profiles, profile, short }) {
      const light = bytes(profiles[profile].lighting);
      const buttons = bytes(profiles[profile].buttons);
      // The first value, skipped here, is the lift-off distance, which is read below.
      const [, angle, ripple, motion] = short[27];
      // The rate is a place counted from 1 in the lower four bits: 4 gives 1000, and 0 gives 0. A
      // DPI byte of 3 means (3 + 1) * 100 = 400. The last three switches are inverted: a set bit
      // means off, so a cleared one reads as true.
      return {
        rate: [125, 250, 500, 1000][((light[2] ?? 0) & 15) - 1] ?? 0,
        dpis: [0, 1, 2].map((stage) => ((light[5 + stage] ?? 0) + 1) * 100),
        buttons: [0, 1, 2, 3, 4].map((button) => buttons.slice(4 * button, 4 * button + 4)),
        switches: {
          MotionSync: !!motion,
          AngleSnapping: !!angle,
          RippleControl: !!ripple,
          DpiStage3: ((light[4] ?? 0) & 4) === 0,
          DpiLightState: ((light[114] ?? 0) & 1) === 0,
          LightingState: ((light[114] ?? 0) & 2) === 0,
        },
        light: light[45],
        color: light.slice(21, 24),
        debounce: short[26][0],
        liftOff: short[27][0],
      };
    },
  },
  SELKA: {
    title: "OV SELKA",
    dpis: [400, 850, 1600, 5000, 16000],
    rates: [125, 250, 500, 1000],
    debounce: ["#tormakMouseDebouncePress", "debouncePress"],
    actions: { "Middle click": [4], Back: [5], Forward: [6], Disabled: [1] },
    // Byte 15 of table 8 is where the forward button's three bytes begin, 3 + 3 * 4. The macro's
    // delay is kept in tens of milliseconds, so 20 gives 200.
    macroDelay: ({ tables, macros }) =>
      bytes(tables[8])[15] === 0x12 ? (bytes(macros[5])[26] ?? 0) * 10 : undefined,
    held({ tables }) {
      // Tables that are missing become empty arrays, so the readings below fall back to 0.
      const [dpi = [], times = [], polling = [], buttons = []] = [4, 5, 6, 8].map((table) =>
        bytes(tables[table]),
      );
      // The rate is 1000 divided by the byte, with 0 for one that isn't listed. A DPI value is
      // split over two rows of bytes: 64 and 6 give 64 + 256 * 6 = 1600. One byte holds two
      // switches, motion sync in its upper half and ripple control in its lower. The debounce is
      // stored halved, so 4 means 8.
      return {
        rate: { 1: 1000, 2: 500, 4: 250, 8: 125 }[polling[3] ?? 0] ?? 0,
        dpis: [0, 1, 2].map((stage) => (dpi[8 + stage] ?? 0) + 256 * (dpi[16 + stage] ?? 0)),
        buttons: [0, 1, 2, 3, 4].map((button) => buttons.slice(3 + 3 * button, 6 + 3 * button)),
        switches: {
          MotionSync: (dpi[4] ?? 0) >> 4 === 1,
          AngleSnapping: ((dpi[3] ?? 0) & 15) === 1,
          RippleControl: ((dpi[4] ?? 0) & 15) === 1,
        },
        color: dpi.slice(25, 28),
        debounce: (times[10] ?? 0) * 2,
        sleep: times[9],
      };
    },
  },
};

/**
 * Just the parts of a mouse's profile that the settings here read. The cast in inProfile checks
 * nothing, so a renamed field would only show up as undefined.
 */
interface StoredMouse {
  currentDpiStage: number;
  reportRate: number;
  /**
   * Only an explicit false in enabled counts as off.
   */
  dpiStages: { x: number; color: string; enabled?: boolean }[];
  buttons: Values & {
    /**
     * An action is given either by its bytes or by a type with a 16-bit parameter.
     */
    assignments: { type: number; param: number; bytes?: number[] }[];
    /**
     * The place is the button's number. The steps are in contexts or in events, and null stands
     * for no macro.
     */
    macros: ({ contexts?: { delay: number }[]; events?: { delay: number }[] } | null)[];
  };
  sensor: Values;
  power: Values;
  lighting: Values;
  dpiLighting: Values;
}
const inProfile = ({ tormakMouse }: ProfileData) => tormakMouse as StoredMouse;

/** Returns true if a second mouse of the model was plugged in. The profile takes over its active stage. */
function hadTwin(model: string): boolean {
  // The twin counts while it is plugged in and also later, as long as its simulated memory is in
  // the local storage.
  const twin = `${model}:2`;
  return simulator.devices().some(({ id }) => id === twin) || `simulator:memory:${twin}` in localStorage;
}

/**
 * Keeps the values as they are and only makes texts of the keys: 400 becomes "400": 400. The
 * readings can then be compared as numbers.
 */
const byText = (values: readonly unknown[]) =>
  Object.fromEntries(values.map((value) => [String(value), value]));

/**
 * Stages count from 0 and rows from 1, so stage 2 is the third row.
 */
const stageRow = (stage: number) => `#tormakMouseDpiStages .tormak-dpi-row:nth-child(${stage + 1})`;

function dpi(mouse: Mouse, stage: number): Setting {
  const field = `${stageRow(stage)} [type=number]`;
  return {
    at: "DPI",
    options: byText(mouse.dpis),
    choose: (hands, option) => hands.type(field, option),
    // Gives NaN if the field isn't there, which equals no option.
    shown: (hands) => Number((hands.seen(field)[0] as HTMLInputElement | undefined)?.value),
    stored: (data) => inProfile(data).dpiStages[stage]?.x,
    held: (memory) => mouse.held(memory).dpis[stage],
  };
}

function button(mouse: Mouse, number: number): Setting {
  // Number 3, the back button, is the fourth label.
  const field = `#tormakMouseAssignments > label:nth-child(${number + 1})`;
  return {
    at: "Buttons",
    options: { ...byText(Object.keys(mouse.actions)), "Macro (edit below)": undefined },
    choose: (hands, option) => hands.pick(field, option),
    shown(hands) {
      const [list] = hands.seen(`${field} .enhanced-select-button`);
      // The list's text may go on after the action's name, so its beginning is compared. A macro
      // matches no name and gives "other".
      const text = list?.textContent?.trim() ?? "";
      return Object.keys(mouse.actions).find((name) => text.startsWith(name)) ?? "other";
    },
    stored(data) {
      const { type = 0, param = 0, bytes } = inProfile(data).buttons.assignments[number] ?? {};
      // Without bytes, the parameter is split with its low byte first: type 1 with 4 becomes 1, 4,
      // 0, which the first mouse calls "Middle click".
      return nameOf(mouse, bytes ?? [type, param % 256, param >> 8]);
    },
    held: (memory) => nameOf(mouse, mouse.held(memory).buttons[number] ?? []),
  };
}

/** Types of the action "Macro" in the mice's profiles. */
const MACRO_TYPES = [0x06, 0x70, 0x12];

/** Returns the delay of a macro's first step, which stands for the whole macro. */
function macro(mouse: Mouse): Setting {
  // Finds the element directly around a control, which is what hands.pick gets for a list.
  const list = (id: string) => `:has(> #tormakMouse${id})`;
  const step = "#tormakMouseMacroContexts .tormak-context-row";
  return {
    at: "Buttons",
    options: byText([100, 200]),
    sets: { "forward button": "other" },
    // The button and the kind of action come first, as the step's fields belong to them. A step is
    // added only if there is none yet, so that repeated use doesn't make the macro longer. Saving
    // comes last and takes all of it at once.
    choose(hands, option) {
      hands.pick(list("ActionButton"), "Forward side button");
      hands.pick(list("ActionKind"), "Macro");
      if (hands.seen(step).length === 0) hands.tap("#tormakMouseAddMacroEvent");
      hands.type(`${step} [data-step=delay]`, option);
      hands.tap("#tormakMouseSaveAction");
    },
    stored(data) {
      const { assignments, macros } = inProfile(data).buttons;
      const [first] = macros[4]?.contexts ?? macros[4]?.events ?? [];
      // The macro may still be in the profile after the button got another action. It only counts
      // while the button plays it, just as in macroDelay.
      return MACRO_TYPES.includes(assignments[4]?.type ?? 0) ? first?.delay : undefined;
    },
    held: (memory) => mouse.macroDelay(memory),
  };
}

/**
 * By default, one name leads to all places: "MotionSync" is #tormakMouseMotionSync on the page,
 * motionSync in the profile's sensor and MotionSync among the decoded switches. A setting that
 * lies elsewhere passes its own selector or reading.
 */
function flag(
  mouse: Mouse,
  name: string,
  control = `#tormakMouse${name}`,
  stored: Setting["stored"] = (data) => inProfile(data).sensor[name.charAt(0).toLowerCase() + name.slice(1)],
): Setting {
  const isOn = () => document.querySelector<HTMLInputElement>(control)?.checked;
  return {
    at: "DPI",
    options: { on: true, off: false },
    choose(hands, option) {
      hands.flip(control, option === "on");
    },
    shown: isOn,
    stored,
    held: (memory) => mouse.held(memory).switches[name],
  };
}

/** Returns the settings that each onboard slot may have separately. */
function ofSlot(mouse: Mouse): string[] {
  // These must be spelled like the keys of the tables below. A mouse may lack some of them: the
  // first one has slots but no "stage 3".
  const ofSome = ["lift-off distance", "stage 3", "lighting", "DPI indicator", "light effect"];
  return [...Object.keys(settings(mouse)), ...ofSome];
}

/** Settings that only some mice have. */
function settingsOfSome(mouse: Mouse): Record<string, Setting> {
  // Leaves out the settings for which the mouse has no data, as spreading undefined adds nothing.
  const { liftOff, slots } = mouse;
  return {
    ...(liftOff && {
      "lift-off distance": {
        at: "DPI",
        options: liftOff,
        choose: (hands, option) => hands.pick(":has(> #tormakMouseLod)", option),
        stored: (data) => inProfile(data).sensor.lod,
        held: (memory) => mouse.held(memory).liftOff,
      },
    }),
    ...(slots && {
      "hardware slot": {
        at: "Overview",
        options: Object.fromEntries(slots.map((slot) => [slot, undefined])),
        // The profile moves to this slot and gets its settings.
        sets: Object.fromEntries(ofSlot(mouse).map((name) => [name, null])),
        choose: (hands, option) => hands.pick(":has(> #tormakMouseHardwareProfile)", option),
        // The slot itself isn't compared. The step shows in the settings that it touches.
        stored: () => undefined,
        held: () => undefined,
      },
    }),
  };
}

function settings(mouse: Mouse): Record<string, Setting> {
  // The mice differ in which debounce time is used, press or release, so the selector and the
  // profile's name come as a pair.
  const [debounceField, debounceName] = mouse.debounce;
  return {
    "DPI of stage 1": dpi(mouse, 0),
    "DPI of stage 2": dpi(mouse, 1),
    "DPI of stage 3": dpi(mouse, 2),
    // The mouse may have another one than the profile, because a button on the mouse changes it too.
    "active DPI stage": {
      at: "DPI",
      options: { 1: 0, 2: 1 },
      // The options count from 1 like the page, but their values from 0 like the profile: "2"
      // stands for 1 and taps the second row.
      choose: (hands, option) => hands.tap(`${stageRow(Number(option) - 1)} button`),
      stored: (data) => (hadTwin(data.layout) ? undefined : inProfile(data).currentDpiStage),
      held: () => undefined,
    },
    // This also switches the stage on.
    "stage 3 as the active one": {
      at: "DPI",
      options: { chosen: undefined },
      sets: { "active DPI stage": 2, "stage 3": true },
      // There is no reading of its own. The outcome is checked through the two settings in sets,
      // where 2 means the third stage.
      choose: (hands) => hands.tap(`${stageRow(2)} button`),
      stored: () => undefined,
      held: () => undefined,
    },
    "color of stage 1": {
      at: "DPI",
      options: { "#10c8ff": "#10c8ff", "#ffd100": "#ffd100" },
      // Only the first stage's color is tested, because that is the only one the decoders return.
      choose: (hands, option) => hands.type(`${stageRow(0)} [type=color]`, option),
      stored: (data) => inProfile(data).dpiStages[0]?.color,
      held: (memory) => hex([...mouse.held(memory).color]),
    },
    "click debounce": {
      at: "Buttons",
      options: byText([4, 8, 12]),
      choose: (hands, option) => hands.type(debounceField, option),
      stored: (data) => inProfile(data).buttons[debounceName],
      held: (memory) => mouse.held(memory).debounce,
    },
    "back button": button(mouse, 3),
    "forward button": button(mouse, 4),
    "macro of the forward button": macro(mouse),
    "motion sync": flag(mouse, "MotionSync"),
    "angle snapping": flag(mouse, "AngleSnapping"),
    "ripple control": flag(mouse, "RippleControl"),
    "polling rate": {
      at: "Polling rate",
      options: byText(mouse.rates),
      choose: (hands, option) => hands.tap(`[data-mouse-poll-rate="${option}"]`),
      // If no rate is marked as pressed, this gives NaN.
      shown: (hands) =>
        Number(hands.seen("#tormakMousePollRates [aria-pressed=true]")[0]?.dataset.mousePollRate),
      stored: (data) => inProfile(data).reportRate,
      held: (memory) => mouse.held(memory).rate,
    },
  };
}

/** Only this mouse can have an active stage that is off. */
const TORMAK_SETTINGS: Readonly<Record<string, Setting>> = {
  "stage 3 as the active one, and switched off": {
    at: "DPI",
    options: { chosen: undefined },
    sets: { "active DPI stage": 2, "stage 3": false },
    choose({ tap, seen }) {
      tap(`${stageRow(2)} button`);
      // Looks at the checkbox only after the tap, since choosing the stage switches it on. Without
      // the check for a checked box, the second tap could switch the stage on instead of off.
      if (seen(`${stageRow(2)} .tormak-dpi-enabled:checked`).length > 0)
        tap(`${stageRow(2)} .tormak-dpi-enabled`);
    },
    stored: () => undefined,
    held: () => undefined,
  },
  "stage 3": flag(
    MICE.TORMAK_V2 as Mouse,
    "DpiStage3",
    `${stageRow(2)} .tormak-dpi-enabled`,
    (data) => inProfile(data).dpiStages[2]?.enabled !== false,
  ),
  lighting: {
    ...flag(MICE.TORMAK_V2 as Mouse, "LightingState", undefined, (data) => inProfile(data).lighting.state),
    at: "Lighting",
  },
  "DPI indicator": {
    ...flag(MICE.TORMAK_V2 as Mouse, "DpiLightState", undefined, (data) => inProfile(data).dpiLighting.state),
    at: "Lighting",
  },
  "light effect": {
    at: "Lighting",
    options: { Neon: 5, Wave: 9 },
    // The list is picked by name, while profile and memory hold the number.
    choose: (hands, option) => hands.pick(":has(> #tormakMouseLightingMode)", option),
    stored: (data) => inProfile(data).lighting.mode,
    held: (memory) => MICE.TORMAK_V2?.held(memory).light,
  },
};

/**
 * The values in sets use the units of the readings, not the page's labels. Active stage 1 is thus
 * the second one, with 800 DPI, and a lift-off distance of 1 is "0.7 mm".
 */
const GARROW_SETTINGS: Readonly<Record<string, Setting>> = {
  "factory reset": {
    at: "Overview",
    options: { done: undefined },
    sets: {
      "DPI of stage 1": 400,
      "DPI of stage 2": 800,
      "DPI of stage 3": 1600,
      "active DPI stage": 1,
      "color of stage 1": "#ff0000",
      "click debounce": 8,
      "back button": "Back",
      "forward button": "Forward",
      "motion sync": false,
      "angle snapping": false,
      "ripple control": false,
      "polling rate": 1000,
      "lift-off distance": 1,
    },
    choose(hands) {
      // The reset takes two taps on the same button.
      for (let click = 0; click < 2; click += 1) hands.tap("#tormakMouseFactoryReset");
    },
    stored: () => undefined,
    held: () => undefined,
  },
};

/**
 * Unlike the debounce, the time is the same number in the profile and in the memory, so nothing is
 * converted.
 */
const SELKA_SETTINGS: Readonly<Record<string, Setting>> = {
  "sleep timer": {
    at: "Polling rate",
    options: byText([7, 20]),
    choose: (hands, option) => hands.type("#tormakMouseSleepTime", option),
    stored: (data) => inProfile(data).power.sleepTime,
    held: (memory) => MICE.SELKA?.held(memory).sleep,
  },
};

/**
 * The slot names in presses are worked out as soon as the module loads, so MICE has to be defined
 * above. An empty list stands for an action that changes no setting.
 */
export const MICE_IN_USE: Family = {
  models: MICE,
  // A condition that is false spreads to nothing, so each extra table reaches only its own model.
  settings: (model) => ({
    ...settings(MICE[model] as Mouse),
    ...settingsOfSome(MICE[model] as Mouse),
    ...(model === "PB318" && GARROW_SETTINGS),
    ...(model === "SELKA" && SELKA_SETTINGS),
    ...(model === "TORMAK_V2" && TORMAK_SETTINGS),
  }),
  faults: ["lose-reply", "lose-request", "late-reply", "double-reply", "refuse-write", "ignore-write"],
  presses: {
    dpi: ["active DPI stage"],
    "dpi-up": ["active DPI stage"],
    "dpi-down": ["active DPI stage"],
    profile: ofSlot(MICE.TORMAK_V2 as Mouse),
    move: [],
    power: [],
  },
  // Returns the key in MICE of the connected mouse on the page. The result is empty if the
  // workspace isn't seen, the badge doesn't say connected or the title is unknown.
  shownModel(hands: Hands) {
    if (hands.seen("#tormakMouseWorkspace").length === 0) return "";
    if (!document.querySelector("#tormakMouseConnectionBadge.is-connected")) return "";
    const name = document.querySelector("#tormakMouseDeviceName")?.textContent?.trim();
    // The page shows a title, not a key, so the titles must be unique and match the page's text
    // exactly: "OV SELKA" gives "SELKA".
    return Object.keys(MICE).find((model) => MICE[model]?.title === name) ?? "";
  },
};
