/*
 * Ties each mouse's USB filters and identities to its protocol and the features it has or lacks.
 * The table keyed by model is the source, and `mouseCapabilities` turns its two lists of names
 * into one frozen set of flags per mouse. The array at the end is derived from that table once,
 * when the module loads, and adds the key to each entry. The model registry maps this array to its
 * own records, so a mouse added to the table also reaches the lookups and the device chooser.
 */
import {
  type DeviceFilter,
  PB318_DISPLAY_NAME,
  PB318_MODEL_KEY,
  PB318_USB_FILTERS,
  PB318_USB_IDENTITIES,
  SELKA_DISPLAY_NAME,
  SELKA_MODEL_KEY,
  SELKA_PRODUCT_NAME_PATTERN,
  SELKA_USB_FILTER,
  SELKA_USB_IDENTITIES,
  TORMAK_V2_DISPLAY_NAME,
  TORMAK_V2_MODEL_KEY,
  TORMAK_V2_USB_FILTERS,
  TORMAK_V2_USB_IDENTITIES,
  type UsbIdentity,
} from "./usb-identities";

/**
 * A feature that a mouse model may have. A session offers only those that are `true`. The workspace also
 * distinguishes between `false` and a missing flag.
 */
export type MouseCapability =
  | "activeDpiStageRequired"
  | "advancedActions"
  | "angleSnapping"
  | "angleTune"
  | "buttonOperations"
  | "buttonTriggers"
  | "configurableDpiStages"
  | "debouncePress"
  | "debounceRelease"
  | "decorationLighting"
  | "deepSleep"
  /** Firmware versions and factory information, shown on the overview. */
  | "deviceFacts"
  | "dongleLighting"
  | "dpiColors"
  | "dpiLighting"
  | "extendedLighting"
  | "factoryReset"
  | "flywheel"
  | "haptics"
  | "hardwareProfiles"
  | "independentDpiAxes"
  | "independentDpiStageEnable"
  | "lighting"
  | "lod"
  | "longDistance"
  | "motionSync"
  | "motor"
  | "namedKeys"
  | "oled"
  | "password"
  | "performance"
  | "rippleControl"
  | "sensorFps20k"
  | "sensorMode"
  | "softwareSleep"
  | "virtualCenter"
  | "wheelDebounce";

/**
 * A flag has three states: `true`, `false` and missing. For the Tormak V2 entry, `password` is
 * `true`, `haptics` is `false` and `motionSync` is `undefined`. Code that tests only for truth
 * treats the last two alike, so compare with `false` where the difference matters.
 */
export type MouseCapabilities = Readonly<Partial<Record<MouseCapability, boolean>>>;

/**
 * Builds the flags from names instead of booleans. A name in neither list gets no property at all,
 * so leaving one out is not the same as putting it in `lacks`. Nothing checks that the two lists
 * are disjoint or complete.
 */
function mouseCapabilities(flags: {
  has: readonly MouseCapability[];
  lacks: readonly MouseCapability[];
}): MouseCapabilities {
  // The order of the spreads matters: a name in both lists ends up `false`, because `lacks` is
  // applied last.
  return Object.freeze({
    ...Object.fromEntries(flags.has.map((name) => [name, true])),
    ...Object.fromEntries(flags.lacks.map((name) => [name, false])),
  });
}

/** The protocols that mice have, named after the folders of `devices/mouse/`. */
export type MouseProtocol = "garrow" | "selka" | "tormak-v2";

/**
 * What the table states about one mouse, without its key. The model registry's records take over
 * the name, the filters and four of the capabilities, but not `protocol` or `identities`, so code
 * that needs those two must read them from here.
 */
interface MouseFacts {
  readonly displayName: string;
  readonly protocol: MouseProtocol;
  /** Filters for the device chooser. */
  readonly deviceFilters: readonly DeviceFilter[];
  /** USB identities, with the name if other brands' mice have the same ids. */
  readonly identities: readonly UsbIdentity[];
  /** The mouse's features, for its session, its page and the rail. */
  readonly capabilities: MouseCapabilities;
}

/** All mice by model key, in the order in which they are listed. */
export const MICE_BY_KEY = Object.freeze({
  [PB318_MODEL_KEY]: {
    displayName: PB318_DISPLAY_NAME,
    protocol: "garrow",
    deviceFilters: PB318_USB_FILTERS,
    identities: PB318_USB_IDENTITIES,
    capabilities: mouseCapabilities({
      has: [
        "advancedActions",
        "deviceFacts",
        "factoryReset",
        "hardwareProfiles",
        "configurableDpiStages",
        "debouncePress",
        "debounceRelease",
        "dpiColors",
        "lod",
        "motionSync",
        "angleSnapping",
        "rippleControl",
      ],
      lacks: [
        "lighting",
        "angleTune",
        "buttonOperations",
        "buttonTriggers",
        "decorationLighting",
        "dpiLighting",
        "dongleLighting",
        "flywheel",
        "haptics",
        "longDistance",
        "motor",
        "oled",
        "sensorFps20k",
        "performance",
        "sensorMode",
        "softwareSleep",
        "virtualCenter",
        "wheelDebounce",
      ],
    }),
  },
  [TORMAK_V2_MODEL_KEY]: {
    displayName: TORMAK_V2_DISPLAY_NAME,
    protocol: "tormak-v2",
    deviceFilters: TORMAK_V2_USB_FILTERS,
    identities: TORMAK_V2_USB_IDENTITIES,
    capabilities: mouseCapabilities({
      has: [
        "advancedActions",
        "decorationLighting",
        "dpiLighting",
        "independentDpiStageEnable",
        "password",
        "extendedLighting",
      ],
      lacks: [
        "deviceFacts",
        "factoryReset",
        "angleTune",
        "buttonOperations",
        "buttonTriggers",
        "dongleLighting",
        "flywheel",
        "haptics",
        "longDistance",
        "motor",
        "oled",
        "sensorFps20k",
        "softwareSleep",
        "virtualCenter",
        "wheelDebounce",
      ],
    }),
  },
  [SELKA_MODEL_KEY]: {
    displayName: SELKA_DISPLAY_NAME,
    protocol: "selka",
    deviceFilters: [SELKA_USB_FILTER],
    identities: SELKA_USB_IDENTITIES.map((identity) => ({
      ...identity,
      namePattern: SELKA_PRODUCT_NAME_PATTERN,
    })),
    capabilities: mouseCapabilities({
      has: [
        "activeDpiStageRequired",
        "advancedActions",
        "angleSnapping",
        "debouncePress",
        "deepSleep",
        "dpiColors",
        "independentDpiStageEnable",
        "motionSync",
        "namedKeys",
        "rippleControl",
        "softwareSleep",
      ],
      lacks: [
        "deviceFacts",
        "angleTune",
        "buttonOperations",
        "buttonTriggers",
        "configurableDpiStages",
        "debounceRelease",
        "decorationLighting",
        "dpiLighting",
        "dongleLighting",
        "extendedLighting",
        "factoryReset",
        "flywheel",
        "hardwareProfiles",
        "haptics",
        "independentDpiAxes",
        "lighting",
        "lod",
        "longDistance",
        "motor",
        "oled",
        "password",
        "performance",
        "sensorFps20k",
        "sensorMode",
        "virtualCenter",
        "wheelDebounce",
      ],
    }),
  },
} satisfies Record<string, MouseFacts>);

/**
 * `satisfies` checks the table's entries without widening its type to `Record<string,
 * MouseFacts>`, so this type is still derived from the table's own keys.
 */
export type MouseModelKey = keyof typeof MICE_BY_KEY;

/**
 * The facts together with their key, so that an entry can be passed around without the table.
 */
export interface MouseRecord extends MouseFacts {
  readonly modelKey: MouseModelKey;
}

/**
 * `Object.entries` types its keys as plain strings, hence the cast. The freeze covers only the
 * record's own properties: the arrays of filters and identities are the same objects as in the
 * table, so callers must copy them before changing anything.
 */
export const MICE: readonly MouseRecord[] = Object.entries(MICE_BY_KEY).map(([modelKey, facts]) =>
  Object.freeze({ modelKey: modelKey as MouseModelKey, ...facts }),
);
