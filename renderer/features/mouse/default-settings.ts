/*
 * Builds a complete settings object from a product's spec alone, without asking a mouse. Two
 * helpers read the capabilities: one counts a feature only if the spec says true, the other unless
 * the spec says false. The motor, triggers and dongle start from the shapes that absent-features
 * supplies, and the motor and triggers then get their own support flag. Each button's assignment
 * comes from the product's list of default ids, with fallbacks if an id or its preset is missing.
 */
import { absentFeatures, absentTriggers } from "../../devices/mouse/absent-features";
import type {
  ButtonAssignment,
  DpiStage,
  MouseOptions,
  MouseSettings,
} from "../../devices/mouse/mouse-settings";
import { normalizeTormakDpi } from "../../devices/mouse/sensors";
import type { MouseCapability } from "../../registry/mice";
import type { MouseProduct } from "./products";

/**
 * Used if the spec brings no DPI values of its own. All eight then become stages, but only the
 * first few are enabled.
 */
const DPI = [400, 800, 1600, 3200, 6400, 12000, 24000, 42000] as const;
/**
 * Stage colors for a spec without its own. The first seven also fill the color lists of the
 * lighting effects.
 */
const COLORS = [
  ...(["#ff3b30", "#32d74b", "#0a84ff", "#bf5af2"] as const),
  ...(["#ff9f0a", "#64d2ff", "#ff375f", "#ffd60a"] as const),
];

/**
 * Returns the factory settings of a mouse. The page shows them before a mouse was read, and uses them for anything that
 * a profile lacks.
 */
export function defaultSettings(product: MouseProduct): MouseSettings {
  const { spec } = product;
  // A capability that the spec doesn't mention counts as missing here.
  const has = (name: MouseCapability) => spec.capabilities[name] === true;
  // A capability that the spec doesn't mention counts as present here. A spec silent about both
  // gets a release debounce of 8, but a motor that isn't supported.
  const mayHave = (name: MouseCapability) => spec.capabilities[name] !== false;
  // A default of 0 counts as not given, just like a missing one. The result never exceeds what the
  // mouse has: without a default, a mouse with 3 stages gets min(4, 3) = 3.
  const stageCount = Math.min(spec.defaultDpiStages || 4, spec.dpiStages);
  const colors = (spec.defaultDpiColors ?? COLORS).map(String);
  // Both effects below spread this list into an array of their own, so changing the colors of one
  // leaves the other alone.
  const effectColors = COLORS.slice(0, 7);
  const absent = absentFeatures();
  const triggers = absentTriggers();
  // The left trigger serves as the template for both sides. The right side gets a copy, so the two
  // can be changed separately.
  const trigger = { ...triggers.left, supported: has("buttonTriggers"), point: 4, fastPower: 1 };
  return {
    modelKey: spec.modelKey,
    identity: {
      cid: 0,
      mid: 0,
      type: 0,
      wired: spec.connection?.wired ?? false,
      maxReportRate: spec.connection?.maxReportRate ?? 8000,
    },
    connection: { online: false, address: [0, 0, 0] },
    battery: { level: null, charging: false, voltage: null },
    version: { device: "—", dongle: "—" },
    password: [0, 0, 0, 0],
    hardwareProfile: mayHave("hardwareProfiles") ? 0 : null,
    reportRate: 1000,
    dpiStageCount: stageCount,
    currentDpiStage: spec.defaultDpiStage ?? 0,
    dpiStages: (spec.defaultDpiValues ?? DPI).map((value, index): DpiStage => {
      // Both axes start with the same value, fitted to the sensor rather than taken raw from the
      // list.
      const dpi = normalizeTormakDpi(spec.sensor, value);
      // A stage beyond the end of the color list becomes white. With 8 values and a count of 4,
      // stages 0 to 3 are enabled and 4 to 7 are listed but off.
      const color = colors[index] ?? "#ffffff";
      return { index, x: dpi, y: dpi, color, enabled: index < stageCount, supported: true };
    }),
    buttons: {
      leftOperation: false,
      rightOperation: false,
      debouncePress: 8,
      debounceRelease: mayHave("debounceRelease") ? 8 : 0,
      wheelDebounce: 10,
      assignments: Array.from({ length: spec.buttonCount }, (_, index) => defaultAssignment(product, index)),
      shortcuts: new Array(spec.buttonCount).fill(null),
      macros: new Array(spec.buttonCount).fill(null),
      trigger: { left: trigger, right: { ...trigger } },
    },
    sensor: {
      id: spec.sensor,
      name: spec.sensorName ?? `PAW${spec.sensor}`,
      typeCode: 0,
      direction: 0,
      lod: 1,
      motionSync: false,
      angleSnapping: false,
      rippleControl: false,
      performanceState: false,
      performanceTime: 6,
      mode: 0,
      fps20k: false,
      angleTune: { supported: has("angleTune"), enabled: false, value: 0 },
    },
    power: {
      sleepTime: spec.sleep?.minHalfMinutes ?? 3,
      deepSleep: spec.deepSleep ? 10 : 0,
      longDistance: false,
      longDistanceSupported: has("longDistance"),
    },
    flywheel: { supported: has("flywheel"), state: false, maxSpeed: 2, maxSpeedTime: 2, reduceSpeed: 2 },
    virtualCenter: { supported: has("virtualCenter"), state: false, location: 100 },
    motor: { ...absent.motor, supported: has("motor") },
    lighting: {
      supported: has("decorationLighting"),
      state: true,
      mode: 2,
      color: "#ff0000",
      speed: 3,
      brightness: 3,
      movingOff: false,
      extended: {
        flowSpeed: 2,
        flowBrightness: 4,
        flowDirection: false,
        breathingSpeed: 2,
        breathingBrightness: 4,
        breathingColorCount: 1,
        breathingColors: [...effectColors],
        breathingCycleSpeed: 2,
        breathingCycleBrightness: 4,
        neonSpeed: 2,
        neonBrightness: 4,
        mixedBrightness: 4,
        mixedColors: [...effectColors],
        blinkSpeed: 2,
        blinkBrightness: 4,
        blinkColors: ["#ff0000", "#0000ff"],
        scrollSpeed: 2,
        scrollBrightness: 4,
        waveSpeed: 2,
        waveBrightness: 4,
      },
    },
    dpiLighting: { supported: has("dpiLighting"), state: true, mode: 1, brightness: 5, speed: 3 },
    dongle: absent.dongle,
    optional: {
      ...(Object.fromEntries(OPTIONS.map((name) => [name, mayHave(name)])) as MouseOptions),
      sleepTime: mayHave("softwareSleep"),
      deepSleep: has("deepSleep"),
      dpiLightMode: true,
      dpiStageEnable: has("independentDpiStageEnable"),
      extendedLighting: has("extendedLighting"),
      password: has("password"),
    },
  };
}

/** Features with the same name among the capabilities and the options. */
const OPTIONS = [
  "buttonOperations",
  "debouncePress",
  "debounceRelease",
  "wheelDebounce",
  "performance",
  "sensorMode",
] as const;

/**
 * An index without a default id counts as "disabled". If no preset has the id, the last preset of
 * the list is taken, and with an empty list the type of the disabled function with param 0.
 */
function defaultAssignment(product: MouseProduct, index: number): ButtonAssignment {
  const { assignments, defaultAssignmentIds, spec } = product;
  const id = defaultAssignmentIds[index] ?? "disabled";
  const preset = assignments.find((preset) => preset.id === id) ?? assignments.at(-1);
  // The bytes are copied because the preset belongs to the product and would otherwise change
  // along with this assignment. Whether the button is supported depends on its own index, not on
  // its place in the spec's list.
  return {
    index,
    type: preset?.type ?? product.functions.disabled,
    param: preset?.param ?? 0,
    ...(preset?.bytes && { bytes: [...preset.bytes] }),
    supported: spec.buttons.some((button) => button.index === index),
  };
}
