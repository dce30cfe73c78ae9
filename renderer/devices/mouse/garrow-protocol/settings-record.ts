/*
 * Turns the raw bytes and replies read from a mouse into the settings object that the rest of the
 * program works with. Nothing here talks to the mouse: parseTormakMouseSettings gets all readings
 * at once and picks values out of the flash image by address. It first works out which optional
 * controls the model and firmware support, then uses those flags to switch off parts of the
 * result, and the setters later consult the same flags. The DPI layout follows spec.sensor, so a
 * sensor id found by detectTormakSensorId only has an effect if the caller puts it into the spec
 * before parsing.
 */
import type { MouseCapability } from "../../../registry/mice";
import { clampWhole } from "../../hid/bytes";
import { absentDongleLighting, absentMotor } from "../absent-features";
import { colorText, STAGE_COLORS } from "../colors";
import type {
  ButtonAssignment,
  ButtonTrigger,
  ContextMacro,
  DongleLighting,
  DpiStage,
  KeyContext,
  MotorSettings,
  MouseBattery,
  MouseIdentity,
  MouseLink,
  MouseOption,
  MouseOptions,
  MouseSettings,
} from "../mouse-settings";
import type { MouseSpec } from "../mouse-spec";
import { tormakSensorSpec } from "../sensors";
import { TORMAK_MOUSE_KEY_FUNCTIONS } from "./button-actions";
import { replyData, tormakBlockHasValidChecksum } from "./packet";
import { decodeStageBlock } from "./stage-blocks";
import { storedAction, TORMAK_EEPROM, tormakValueIsSupported } from "./store-map";
import { decodeIndicatorBrightness, decodeMotor, decodeTormakReportRate } from "./value-codes";

/** Everything that is read from the mouse. Null if the mouse lacks the feature or didn't answer. */
export interface GarrowReadings {
  spec: MouseSpec;
  /** The base flash. */
  flash: Uint8Array;
  /** DPI stages of six bytes, if the sensor uses them. */
  sensorDpi: Uint8Array | null;
  /**
   * Read apart from the base flash, with the state at offset 0 and the location at offset 2.
   */
  virtualCenter: Uint8Array | null;
  identity: MouseIdentity;
  connection: MouseLink;
  battery: MouseBattery;
  deviceVersion: string;
  dongleVersion: string;
  profile: number | null;
  /**
   * The whole reply and not just its data, because answeredReply needs the bytes in front to tell
   * whether the command is known.
   */
  motorResponse: Uint8Array | null;
  longDistanceResponse: Uint8Array | null;
  dongleLighting: DongleLighting;
  /**
   * Both lists are indexed by button. A missing or null entry means that there is no shortcut or
   * macro to show.
   */
  advancedActions: { shortcuts: (KeyContext[] | null)[]; macros: (ContextMacro | null)[] };
}

/**
 * Shown for a stage without a valid block if the model has no default values of its own. A stage
 * beyond the end of the list gets 0.
 */
const FALLBACK_DPI = [400, 800, 1600, 3200, 6400, 12000, 24000, 42000];

/** Controls that are only offered if the model has them and the connected firmware stores valid values for them. */
const OPTIONAL_VALUES: readonly (readonly [MouseOption, MouseCapability, readonly number[]])[] = [
  ["buttonOperations", "buttonOperations", [TORMAK_EEPROM.keyOperation]],
  ["debouncePress", "debouncePress", [TORMAK_EEPROM.debouncePress]],
  ["performance", "performance", [TORMAK_EEPROM.performanceState, TORMAK_EEPROM.performanceTime]],
  ["sensorMode", "sensorMode", [TORMAK_EEPROM.sensorMode]],
  ["sleepTime", "softwareSleep", [TORMAK_EEPROM.sleepTime]],
  ["lod", "lod", [TORMAK_EEPROM.lod]],
  ["motionSync", "motionSync", [TORMAK_EEPROM.motionSync]],
  ["angleSnapping", "angleSnapping", [TORMAK_EEPROM.angleSnapping]],
  ["rippleControl", "rippleControl", [TORMAK_EEPROM.rippleControl]],
  ["angleTune", "angleTune", [TORMAK_EEPROM.angleTune, TORMAK_EEPROM.angleTuneState]],
  ["debounceRelease", "debounceRelease", [TORMAK_EEPROM.debounceRelease]],
  ["flywheel", "flywheel", [TORMAK_EEPROM.flywheelState]],
  ["fps20k", "sensorFps20k", [TORMAK_EEPROM.sensorFps20k]],
  ["leftTrigger", "buttonTriggers", [TORMAK_EEPROM.leftTrigger]],
  ["rightTrigger", "buttonTriggers", [TORMAK_EEPROM.rightTrigger]],
  ["wheelDebounce", "wheelDebounce", [TORMAK_EEPROM.wheelDebounce]],
];

/**
 * Tells apart mice of one model that were built with different sensors. The answer comes from the
 * data: if the area for six-byte stages holds valid blocks, the sensor is a 3955, otherwise it is
 * the one the model declares.
 */
export function detectTormakSensorId(
  spec: MouseSpec,
  flash: Uint8Array,
  sensor3955Dpi: Uint8Array | null,
): string {
  const declared = spec.sensor || "3950";
  if (!spec.sensorCandidates?.includes("3955")) return declared;
  // Only the stages in use have to be valid. The lower limit of 1 also matters because a check
  // over an empty list would succeed and report a 3955 without any evidence.
  const stages = clampWhole(flash[TORMAK_EEPROM.dpiStageCount], 1, spec.dpiStages || 8);
  const blocks = Array.from({ length: stages }, (_, stage) =>
    sensor3955Dpi?.subarray(6 * stage, 6 * stage + 6),
  );
  // The length is tested too, since subarray silently returns a shorter block at the end of the
  // data. With 4 stages in use, bytes 0 to 23 must all be there. Without any data, the blocks are
  // undefined and the declared sensor is returned.
  return blocks.every((block) => block?.length === 6 && tormakBlockHasValidChecksum(block))
    ? "3955"
    : declared;
}

export function parseTormakMouseSettings(readings: GarrowReadings): MouseSettings {
  const { spec, flash, identity, advancedActions } = readings;
  const has = (capability: MouseCapability) => spec.capabilities[capability] === true;
  // An address past the end of the flash image reads as 0, so a short read gives low values
  // instead of undefined ones.
  const at = (address: number) => flash[address] ?? 0;
  // Only an exact 1 counts as on. Any other byte reads as off.
  const isOn = (address: number) => at(address) === 1;
  // Worked out before the result, because the triggers, sensor, flywheel and virtual center below
  // all depend on these flags.
  const optional = optionalControls(readings);
  const operations = at(TORMAK_EEPROM.keyOperation);
  // Identity, connection and battery are copied, so that a later change to the settings doesn't
  // reach the readings. Some zero bytes are replaced by the lowest valid value, such as 10 for the
  // wheel debounce and 1 for lod. The angle is a signed byte: the two shifts carry its top bit
  // through the whole number, so 251 becomes -5 and 30 stays 30. The report rate is capped at what
  // the connection allows, even if the store holds a higher one.
  return {
    modelKey: spec.modelKey,
    identity: { ...identity },
    connection: { ...readings.connection, address: [...readings.connection.address] },
    battery: { ...readings.battery },
    version: { device: readings.deviceVersion || "—", dongle: readings.dongleVersion || "—" },
    hardwareProfile: has("hardwareProfiles") ? readings.profile : null,
    reportRate: Math.min(identity.maxReportRate, decodeTormakReportRate(at(TORMAK_EEPROM.reportRate))),
    dpiStageCount: clampWhole(at(TORMAK_EEPROM.dpiStageCount), 1, spec.dpiStages),
    currentDpiStage: clampWhole(at(TORMAK_EEPROM.currentDpiStage), 0, spec.dpiStages - 1),
    dpiStages: Array.from({ length: spec.dpiStages }, (_, index) => stageAt(readings, index)),
    buttons: {
      leftOperation: (operations & 1) !== 0,
      rightOperation: (operations & 2) !== 0,
      debouncePress: at(TORMAK_EEPROM.debouncePress),
      debounceRelease: at(TORMAK_EEPROM.debounceRelease),
      wheelDebounce: at(TORMAK_EEPROM.wheelDebounce) || 10,
      assignments: Array.from({ length: spec.buttonCount }, (_, index) => assignmentAt(flash, index)),
      shortcuts: Array.from(
        { length: spec.buttonCount },
        (_, index) => advancedActions.shortcuts[index] ?? null,
      ),
      macros: Array.from({ length: spec.buttonCount }, (_, index) => advancedActions.macros[index] ?? null),
      trigger: {
        left: triggerAt(flash, TORMAK_EEPROM.leftTrigger, optional.leftTrigger),
        right: triggerAt(flash, TORMAK_EEPROM.rightTrigger, optional.rightTrigger),
      },
    },
    sensor: {
      id: spec.sensor,
      lod: at(TORMAK_EEPROM.lod) || 1,
      motionSync: isOn(TORMAK_EEPROM.motionSync),
      angleSnapping: isOn(TORMAK_EEPROM.angleSnapping),
      rippleControl: isOn(TORMAK_EEPROM.rippleControl),
      performanceState: isOn(TORMAK_EEPROM.performanceState),
      performanceTime: at(TORMAK_EEPROM.performanceTime),
      mode: at(TORMAK_EEPROM.sensorMode),
      fps20k: Boolean(optional.fps20k) && isOn(TORMAK_EEPROM.sensorFps20k),
      angleTune: {
        supported: Boolean(optional.angleTune),
        enabled: Boolean(optional.angleTune) && isOn(TORMAK_EEPROM.angleTuneState),
        value: (at(TORMAK_EEPROM.angleTune) << 24) >> 24,
      },
    },
    power: {
      sleepTime: at(TORMAK_EEPROM.sleepTime),
      ...longDistance(has("longDistance"), readings.longDistanceResponse),
    },
    flywheel: {
      supported: Boolean(optional.flywheel),
      state: Boolean(optional.flywheel) && isOn(TORMAK_EEPROM.flywheelState),
      maxSpeed: at(TORMAK_EEPROM.flywheelParameters),
      maxSpeedTime: at(TORMAK_EEPROM.flywheelParameters + 1),
      reduceSpeed: at(TORMAK_EEPROM.flywheelParameters + 2),
    },
    virtualCenter: {
      supported: Boolean(optional.virtualCenter),
      state: Boolean(optional.virtualCenter) && readings.virtualCenter?.[0] === 1,
      location: optional.virtualCenter ? (readings.virtualCenter?.[2] ?? 0) : 0,
    },
    motor: has("motor") ? parseMotor(readings.motorResponse) : absentMotor(),
    lighting: {
      supported:
        has("decorationLighting") &&
        tormakBlockHasValidChecksum(
          flash.subarray(TORMAK_EEPROM.decorationLight, TORMAK_EEPROM.decorationLight + 7),
        ),
      state: isOn(TORMAK_EEPROM.decorationLightState),
      mode: at(TORMAK_EEPROM.decorationLight),
      color: colorText(flash, TORMAK_EEPROM.decorationLight + 1),
      speed: Math.min(9, at(TORMAK_EEPROM.decorationLight + 4)),
      brightness: Math.min(9, at(TORMAK_EEPROM.decorationLight + 5)),
      movingOff: isOn(TORMAK_EEPROM.movingLightOff),
    },
    dpiLighting: {
      supported: has("dpiLighting") && tormakValueIsSupported(flash, TORMAK_EEPROM.dpiLightMode),
      state: isOn(TORMAK_EEPROM.dpiLightState),
      mode: at(TORMAK_EEPROM.dpiLightMode) || 1,
      brightness: decodeIndicatorBrightness(at(TORMAK_EEPROM.dpiLightBrightness)),
      speed: at(TORMAK_EEPROM.dpiLightSpeed) || 1,
    },
    dongle: has("dongleLighting") ? readings.dongleLighting : absentDongleLighting(),
    optional,
  };
}

/**
 * A control is offered only if the model has the capability and each of its addresses holds a
 * supported value. One unsupported address is enough to withhold it, as with performance, which
 * needs both its state and its time.
 */
function optionalControls({ spec, flash, virtualCenter }: GarrowReadings): MouseOptions {
  const optional: MouseOptions = Object.fromEntries(
    OPTIONAL_VALUES.map(([option, capability, addresses]) => [
      option,
      spec.capabilities[capability] === true &&
        addresses.every((address) => tormakValueIsSupported(flash, address)),
    ]),
  );
  // The table only covers the flywheel's state. Its three levels and their checksum are tested
  // here as one block of four bytes, which can withdraw the flywheel but never add it.
  const parameters = flash.subarray(TORMAK_EEPROM.flywheelParameters, TORMAK_EEPROM.flywheelParameters + 4);
  optional.flywheel &&= tormakBlockHasValidChecksum(parameters);
  // Not part of the table, because its bytes lie in a separate reading that can be null and has
  // its own offsets.
  optional.virtualCenter =
    spec.capabilities.virtualCenter === true &&
    virtualCenter !== null &&
    tormakValueIsSupported(virtualCenter, 0);
  return optional;
}

/**
 * Reads the DPI and the color of a stage independently. A damaged color block only brings back the
 * default color, while a damaged DPI block marks the stage as unsupported.
 */
function stageAt({ spec, flash, sensorDpi }: GarrowReadings, index: number): DpiStage {
  const { dpiBytes } = tormakSensorSpec(spec.sensor);
  // Sensors with six-byte stages have them in a separate reading, the others in the base flash. If
  // that reading is missing, the empty array stands in for it and the block comes out empty.
  const source = dpiBytes === 6 ? (sensorDpi ?? new Uint8Array()) : flash.subarray(TORMAK_EEPROM.dpiValue);
  // With six bytes per stage, index 2 covers bytes 12 to 17.
  const block = source.subarray(dpiBytes * index, dpiBytes * (index + 1));
  const colorAddress = TORMAK_EEPROM.dpiColor + 4 * index;
  const color = flash.subarray(colorAddress, colorAddress + 4);
  const supported = tormakBlockHasValidChecksum(block);
  const dpi = (spec.defaultDpiValues ?? FALLBACK_DPI)[index] ?? 0;
  // An unsupported stage still shows default values, so the list keeps its full length.
  // setCurrentDpiStage and setDpiStage refuse such a stage, because they test the supported flag.
  return {
    index,
    ...(supported ? decodeStageBlock(spec.sensor, block) : { x: dpi, y: dpi }),
    color: tormakBlockHasValidChecksum(color)
      ? colorText(color)
      : ((spec.defaultDpiColors ?? STAGE_COLORS)[index] ?? "#000000"),
    supported,
  };
}

function assignmentAt(flash: Uint8Array, index: number): ButtonAssignment {
  const { block, type, param } = storedAction(flash, index);
  // Type and param are passed on even if the checksum fails, so supported has to be checked before
  // they are relied on.
  const assignment = { index, type, param, supported: tormakBlockHasValidChecksum(block) };
  // The param of a DPI lock is the sensor's code, not a DPI, so only its bytes can be written back.
  return type === TORMAK_MOUSE_KEY_FUNCTIONS.dpiLock
    ? { ...assignment, bytes: Array.from(block.subarray(0, 3)) }
    : assignment;
}

/** Reads a main button's trigger point, rapid trigger and tactile feedback, which are two bytes apart. */
function triggerAt(flash: Uint8Array, address: number, supported = false): ButtonTrigger {
  // The gaps in the pattern skip the bytes between the values, so the three are taken from offsets
  // 0, 2 and 4.
  const [point = 0, , fast = 0, , tactile = 0] = flash.subarray(address);
  // The top bit is the switch and the low bits are the level, as setButtonLevel writes them. A
  // fast byte of 0x85 means on with power 5, and 0x05 means off with the same power kept.
  return {
    supported,
    point,
    fastEnabled: fast >= 0x80,
    fastPower: fast & 0x7f,
    sound: tactile >= 0x80,
    tactilePower: tactile & 0x0f,
    route: 0,
  };
}

/**
 * The setting counts as supported only if the model has the capability and the mouse gave a usable
 * answer. Without such an answer it is reported as off.
 */
function longDistance(capable: boolean, reply: Uint8Array | null) {
  const answered = answeredReply(reply);
  return {
    longDistance: answered !== null && replyData(answered)[0] !== 0,
    longDistanceSupported: capable && answered !== null,
  };
}

/**
 * No usable answer gives the same result as a model without a motor, so callers needn't tell the
 * two apart.
 */
export function parseMotor(reply: Uint8Array | null): MotorSettings {
  const answered = answeredReply(reply);
  return answered ? decodeMotor(replyData(answered)) : absentMotor();
}

/**
 * Takes one reply for each kind of receiver light, and any of them may be null. The result has the
 * same shape either way, and supported tells which parts are real.
 */
export function parseDongleLighting(
  fourK: Uint8Array | null,
  bar: Uint8Array | null,
  threeLed: Uint8Array | null,
): DongleLighting {
  // A missing reply becomes an empty array, so the lookups below fall back to 0 and need no null
  // checks.
  const data = [fourK, bar, threeLed].map((reply) => (reply ? replyData(reply) : new Uint8Array()));
  const [rgb = new Uint8Array(), strip = new Uint8Array(), leds = new Uint8Array()] = data;
  // The first data byte of the 4K and bar replies is the mode. For 4K, three colors of three bytes
  // follow at 1, 4 and 7. For the bar, one color is at 1 to 3, then speed, brightness and time.
  return {
    fourK: {
      supported: answeredReply(fourK) !== null,
      mode: rgb[0] ?? 0,
      colors: [1, 4, 7].map((offset) => colorText(rgb, offset)),
    },
    bar: {
      supported: answeredReply(bar) !== null,
      mode: strip[0] ?? 0,
      color: colorText(strip, 1),
      speed: strip[4] ?? 0,
      brightness: strip[5] ?? 0,
      time: strip[6] ?? 0,
    },
    threeLed: { supported: answeredReply(threeLed) !== null, modes: [0, 1, 2].map((led) => leds[led] ?? 0) },
  };
}

/** Returns the reply, or null if there was none or the firmware doesn't know the command. */
function answeredReply(reply: Uint8Array | null): Uint8Array | null {
  // A 1 in the second byte marks a command that the firmware doesn't know. Such a reply must not
  // be decoded as settings, or the feature would look supported.
  return reply && reply[1] !== 1 ? reply : null;
}
