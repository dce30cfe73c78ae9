/*
 * Converts between a mouse's full settings and the form that a profile stores. profileSettings
 * picks the fields to save. normalizedProfile goes the other way: it starts with the product's
 * defaults, takes over stored values whose type fits, and then corrects stages, buttons and number
 * lists by stricter rules. Bad values are replaced or dropped, not reported. differs compares such
 * data in one direction and isn't used by the other functions here.
 */
import { isRecord, listOf, member, pick } from "../../core/stored";
import type { MouseSide } from "../../devices/mouse/mouse-session";
import type {
  ButtonAssignment,
  DpiStage,
  MouseMacro,
  MouseSettings,
  MouseShortcut,
} from "../../devices/mouse/mouse-settings";
import { normalizeTormakDpi } from "../../devices/mouse/sensors";
import { defaultSettings } from "./default-settings";
import { isPrimaryButton, isPrimaryClick } from "./left-click-lock";
import type { MouseProduct } from "./products";

/** Returns the settings to save in a profile: the user's choices, without facts about one device. */
export function profileSettings(settings: MouseSettings): Record<string, unknown> {
  const { buttons, sensor, power, flywheel, virtualCenter, motor, lighting, dpiLighting, dongle } = settings;
  const trigger = (side: MouseSettings["buttons"]["trigger"][MouseSide]) =>
    pick(side, "point", "fastEnabled", "fastPower", "sound", "tactilePower");
  // Shortcuts, macros and bytes go in by reference, so the deep copy keeps later changes of the
  // live settings out of the saved profile. Bytes and deepSleep are left out when unset.
  return structuredClone({
    ...pick(settings, "reportRate", "dpiStageCount", "currentDpiStage"),
    dpiStages: settings.dpiStages.map((stage) => pick(stage, "index", "x", "y", "color", "enabled")),
    buttons: {
      ...pick(buttons, "leftOperation", "rightOperation"),
      ...pick(buttons, "debouncePress", "debounceRelease", "wheelDebounce"),
      assignments: buttons.assignments.map((assignment) => ({
        ...pick(assignment, "index", "type", "param"),
        ...(assignment.bytes && { bytes: assignment.bytes }),
      })),
      shortcuts: buttons.shortcuts,
      macros: buttons.macros,
      trigger: {
        left: trigger(buttons.trigger.left),
        right: trigger(buttons.trigger.right),
      },
    },
    sensor: {
      ...pick(sensor, "id", "lod", "motionSync", "angleSnapping", "rippleControl"),
      ...pick(sensor, "performanceState", "performanceTime", "mode", "fps20k"),
      angleTune: pick(sensor.angleTune, "enabled", "value"),
    },
    power: {
      sleepTime: power.sleepTime,
      ...(power.deepSleep && { deepSleep: power.deepSleep }),
      longDistance: power.longDistance,
    },
    flywheel: pick(flywheel, "state", "maxSpeed", "maxSpeedTime", "reduceSpeed"),
    virtualCenter: pick(virtualCenter, "state", "location"),
    motor: pick(motor, "mode", "levels", "buttons", "switches"),
    lighting: {
      ...pick(lighting, "state", "mode", "color", "speed", "brightness", "movingOff"),
      extended: lighting.extended ?? {},
    },
    dpiLighting: pick(dpiLighting, "state", "mode", "brightness", "speed"),
    dongle: {
      fourK: pick(dongle.fourK, "mode", "colors"),
      bar: pick(dongle.bar, "mode", "color", "speed", "brightness", "time"),
      threeLed: pick(dongle.threeLed, "modes"),
    },
  });
}

/**
 * Returns complete settings from a profile, which may be old, incomplete or edited elsewhere. `sensor` is the one that
 * the mouse reported.
 */
export function normalizedProfile(
  stored: unknown,
  product: MouseProduct,
  sensor = product.spec.sensor,
): MouseSettings {
  const { spec } = product;
  const standard = defaultSettings(product);
  // This fills in every field of the standard, but checks types only. The steps after it replace
  // the parts that also need ranges, formats or matching bytes.
  const settings = merged(standard, stored);
  const stages = listOf(member(stored, "dpiStages"));
  // The stages are built from the standard list, so the result has at most spec.dpiStages entries,
  // however many are stored. A stage missing from the profile gets its standard values.
  settings.dpiStages = standard.dpiStages
    .slice(0, spec.dpiStages)
    .map((stage, index) => normalizedStage(stage, stages[index], sensor));
  // The spread keeps the merged debounce times, operations and trigger, while the three lists are
  // replaced. Merged lists would fill gaps in a stored action with fields of the standard one.
  settings.buttons = { ...settings.buttons, ...normalizedButtons(standard, stored, product) };
  settings.sensor.id = sensor;

  const { motor, dongle } = settings;
  motor.levels = limited(member(stored, "motor", "levels"), motor.levels, 4);
  motor.buttons = limited(member(stored, "motor", "buttons"), motor.buttons, 2);
  dongle.threeLed.modes = limited(member(stored, "dongle", "threeLed", "modes"), dongle.threeLed.modes, 3);
  return settings;
}

function normalizedStage(standard: DpiStage, stored: unknown, sensor: string): DpiStage {
  const isStored = isRecord(stored);
  // A stored stage that lacks an axis passes undefined on; the standard value is used only if the
  // stage itself isn't a record.
  const dpi = (axis: "x" | "y") => normalizeTormakDpi(sensor, isStored ? stored[axis] : standard[axis]);
  const color = isStored ? String(stored.color).toLowerCase() : "";
  return {
    index: standard.index,
    x: dpi("x"),
    y: dpi("y"),
    color: /^#[0-9a-f]{6}$/.test(color) ? color : standard.color,
    enabled: isStored ? stored.enabled !== false : standard.enabled !== false,
    supported: true,
  };
}

function normalizedButtons({ buttons }: MouseSettings, stored: unknown, product: MouseProduct) {
  const entries = (name: string) => listOf(member(stored, "buttons", name));
  const [assignments, shortcuts, macros] = ["assignments", "shortcuts", "macros"].map(entries) as [
    unknown[],
    unknown[],
    unknown[],
  ];
  const result = {
    assignments: buttons.assignments.map((standard, index) => {
      const assignment = normalizedAssignment(standard, assignments[index]);
      return product.migrateAssignment?.(assignment) ?? assignment;
    }),
    shortcuts: buttons.shortcuts.map((_, index) => shortcutOf(shortcuts[index], product)),
    macros: buttons.macros.map((_, index) => macroOf(macros[index], product)),
  };
  // This runs after migration, so an old action that migrates to a left click is accepted. Without
  // this step, a stored profile could leave the mouse with no left click. The button's shortcut
  // and macro are cleared too, since they came with the rejected action.
  for (const [index, standard] of buttons.assignments.entries()) {
    const isLocked = isPrimaryButton(product.spec, index);
    if (!isLocked || isPrimaryClick(product, result.assignments[index])) continue;
    result.assignments[index] = standard;
    result.shortcuts[index] = null;
    result.macros[index] = null;
  }
  return result;
}

/**
 * Returns a stored action. The standard action's bytes are dropped, because bytes belong to the action that they were
 * stored with.
 */
function normalizedAssignment(standard: ButtonAssignment, stored: unknown): ButtonAssignment {
  if (!isRecord(stored) || !isNumber(stored.type)) return standard;
  const { index, supported } = standard;
  // A missing param becomes 0 instead of the standard one, because that value belongs to another
  // action.
  const param = isNumber(stored.param) ? stored.param : 0;
  const bytes = listOf(stored.bytes);
  // One bad entry drops the whole list: [0x11, "4"] yields no bytes property at all.
  const hasBytes = bytes.length > 0 && bytes.every(isNumber);
  return { index, type: stored.type, param, ...(hasBytes && { bytes: [...bytes] as number[] }), supported };
}

/**
 * With named keys, a shortcut is one object with modifiers and key; otherwise it is a list of type
 * and value pairs. An empty list counts as no shortcut and gives null.
 */
function shortcutOf(stored: unknown, { namedKeys }: MouseProduct): MouseShortcut | null {
  const fits = namedKeys
    ? hasNumbers(stored, ["modifiers", "key"])
    : isListOf(stored, (context) => hasNumbers(context, ["type", "value"]));
  return fits ? structuredClone(stored as MouseShortcut) : null;
}

/**
 * One event or context without its numbers drops the whole macro, so a button never gets part of
 * it. Fields outside the check, such as a name, are copied as stored.
 */
function macroOf(stored: unknown, { namedKeys }: MouseProduct): MouseMacro | null {
  const fits = namedKeys
    ? isListOf(member(stored, "events"), (event) => hasNumbers(event, ["code", "delay"]))
    : isListOf(member(stored, "contexts"), (context) =>
        hasNumbers(context, ["status", "type", "value", "delay"]),
      );
  return fits ? structuredClone(stored as MouseMacro) : null;
}

/** Returns as many numbers as the standard has. Anything that isn't a number counts as 0. */
function limited(stored: unknown, standard: readonly number[], max: number): number[] {
  const values = listOf(stored);
  return standard.map((value, index) => {
    // With a maximum of 4, the stored [7, -1, 2.5] becomes [4, 0, 2.5]. Text such as "loud" gives
    // NaN and so 0, while an entry beyond the end of the stored list keeps the standard value.
    const wanted = index < values.length ? Number(values[index]) || 0 : value;
    return Math.min(max, Math.max(0, wanted));
  });
}

/** Returns the standard with all stored values of the right type. */
function merged<Value>(standard: Value, stored: unknown): Value {
  // The standard sets the length: extra stored entries are dropped and missing ones filled in.
  if (Array.isArray(standard)) {
    const values = listOf(stored);
    return standard.map((value, index) => merged(value, values[index])) as Value;
  }
  if (isRecord(standard)) {
    return Object.fromEntries(
      Object.entries(standard).map(([name, value]) => [name, merged(value, member(stored, name))]),
    ) as Value;
  }
  // typeof null is "object", so a standard of null accepts any stored object, and a stored null
  // must be ruled out separately. NaN and infinite numbers are refused.
  const isUsable = typeof stored === typeof standard && (typeof stored !== "number" || isNumber(stored));
  return isUsable && stored !== null ? (stored as Value) : standard;
}

function isListOf(value: unknown, fits: (item: unknown) => boolean): boolean {
  return Array.isArray(value) && value.length > 0 && value.every(fits);
}

function isNumber(value: unknown): value is number {
  return typeof value === "number" && Number.isFinite(value);
}

function hasNumbers(value: unknown, names: readonly string[]): boolean {
  return isRecord(value) && names.every((name) => isNumber(value[name]));
}

/** Returns whether `held` lacks anything in `wanted`. */
export function differs(held: unknown, wanted: unknown): boolean {
  if (typeof wanted !== "object" || wanted === null) return held !== wanted;
  if (typeof held !== "object" || held === null) return true;
  // Lists must match in length, whereas an object may hold more than is wanted: { a: 1, b: 2 }
  // lacks nothing of { a: 1 }.
  if (Array.isArray(wanted) && wanted.length !== (held as unknown[]).length) return true;
  return Object.entries(wanted).some(([name, value]) =>
    differs((held as Record<string, unknown>)[name], value),
  );
}
