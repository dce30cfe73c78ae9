/*
 * Changes settings that the mouse keeps in its store, such as DPI stages, sensor options, buttons
 * and lighting. A setter first refuses what the model or the last settings read rule out, then
 * fits the numbers into range, writes them through the session and returns what it applied.
 * Several setters consult session.lastSettings, so polling rate, DPI stages, sensor options,
 * debounce and angle tuning are refused until the settings have been read once. Changes that span
 * several addresses go through writeStore, which keeps their order and ties them to one mouse.
 * They are not atomic: a failure leaves the earlier writes in place.
 */
import type { MouseCapability } from "../../../registry/mice";
import { clampByte, clampWhole, littleEndian } from "../../hid/bytes";
import { TormakProtocolError } from "../errors";
import type { DebounceKind, MouseSide, SensorSettingName, StageChange } from "../mouse-session";
import type {
  ButtonAction,
  DpiLighting,
  FlywheelSettings,
  MouseLighting,
  VirtualCenterSettings,
} from "../mouse-settings";
import { encodeTormakDpi, normalizeTormakDpi, tormakSensorSpec } from "../sensors";
import { TORMAK_MOUSE_KEY_FUNCTIONS } from "./button-actions";
import { checkedBlock, valuePair } from "./packet";
import type { TormakMouseSession } from "./session";
import { encodeStageBlock, stageBlockAddress } from "./stage-blocks";
import { TORMAK_EEPROM } from "./store-map";
import {
  encodeIndicatorBrightness,
  encodeTormakReportRate,
  garrowColorBytes,
  normalizeGarrowColor,
  snapReportRate,
} from "./value-codes";

type StoreWrite = readonly [address: number, bytes: readonly number[]];

/** Writes the values in this order and reads each one back. Stops if another mouse is connected. */
async function writeStore(session: TormakMouseSession, writes: readonly StoreWrite[]): Promise<void> {
  // Taken once before the first write, so that the later checks compare against the mouse the
  // sequence began with and not whichever is connected by then.
  const checkDevice = session.sameDevice();
  for (const [address, bytes] of writes) {
    // Each write awaits the mouse, which leaves time for a swap, so the check is repeated in front
    // of every one.
    checkDevice();
    await session.writeEeprom(address, bytes);
  }
}

/**
 * Takes any value and tests its truthiness, so an optional chain that ends in undefined counts as
 * a refusal. The assertion signature also narrows types after the call.
 */
function refuseUnless(allowed: unknown, message: string): asserts allowed {
  if (!allowed) throw new TormakProtocolError(message);
}

/**
 * The rate must be within the maximum of the current connection and, if the model lists its rates,
 * be one of them. With a maximum of 1000, a rate of 2000 is refused even if the model lists it.
 * Without settings there is no maximum and every rate is refused.
 */
export async function setPollRate(session: TormakMouseSession, rate: number): Promise<number> {
  const { pollingRates } = session.spec;
  const highest = session.lastSettings?.identity.maxReportRate;
  refuseUnless(
    highest && rate <= highest && (!pollingRates || pollingRates.includes(Number(rate))),
    "This polling rate is not verified for the model and connection.",
  );
  await session.writeValue(TORMAK_EEPROM.reportRate, encodeTormakReportRate(rate));
  return snapReportRate(rate);
}

/**
 * Updates lastSettings in place, because setCurrentDpiStage compares its index with the count held
 * there. After a change from 4 to 6 stages, index 5 passes that comparison without a new read.
 */
export async function setDpiStageCount(session: TormakMouseSession, count: number): Promise<number> {
  session.requireCapability("configurableDpiStages", "changing the DPI stage count");
  const written = await session.setSimpleValue(TORMAK_EEPROM.dpiStageCount, count, 1, session.spec.dpiStages);
  // The user may select a stage of the new range before the settings are read again.
  if (session.lastSettings) session.lastSettings.dpiStageCount = written;
  return written;
}

export async function setCurrentDpiStage(session: TormakMouseSession, index: number): Promise<number> {
  const stage = Math.round(Number(index));
  const { dpiStages = [], dpiStageCount = 0 } = session.lastSettings ?? {};
  // Stages count from 0, so with 4 stages in use the last valid index is 3. A negative index finds
  // no stage and NaN fails the comparison, so both are refused.
  refuseUnless(
    stage < dpiStageCount && dpiStages[stage]?.supported,
    "This DPI stage is not available on the mouse.",
  );
  await session.writeValue(TORMAK_EEPROM.currentDpiStage, stage);
  return stage;
}

/**
 * Without a y value, both axes get the x value. The returned DPI values are normalized for the
 * sensor and can therefore differ from the requested ones.
 */
export async function setDpiStage(
  session: TormakMouseSession,
  index: number,
  { x, y = x, color }: StageChange,
): Promise<{ x: number; y: number; color: string }> {
  const stage = Math.round(Number(index));
  // Compares with the number of stages the model has, not with the count in use, so a stage that
  // is currently switched out can still be edited.
  refuseUnless(
    stage < session.spec.dpiStages && session.lastSettings?.dpiStages[stage]?.supported,
    "This DPI stage is unavailable on the connected firmware.",
  );
  // The sensor decides both where a stage block lies and how it is encoded, so the address and the
  // bytes must come from the same sensor id.
  const sensor = session.sensorId();
  const writes: StoreWrite[] = [[stageBlockAddress(sensor, stage), encodeStageBlock(sensor, x, y)]];
  if (color && session.spec.capabilities.dpiColors === true) {
    // Each stage color takes four bytes, which stageAt checks as one block. Stage 2 therefore
    // starts 8 bytes after the first color.
    writes.push([TORMAK_EEPROM.dpiColor + 4 * stage, checkedBlock(garrowColorBytes(color))]);
  }
  await writeStore(session, writes);
  return {
    x: normalizeTormakDpi(sensor, x),
    y: normalizeTormakDpi(sensor, y),
    color: normalizeGarrowColor(color),
  };
}

/**
 * Both buttons share one byte, so this reads it, changes the bit of one side and writes it back.
 * Writing a fresh value instead would reset the other side.
 */
export async function setButtonOperation(
  session: TormakMouseSession,
  side: MouseSide,
  advanced: boolean,
): Promise<boolean> {
  session.requireWritable(TORMAK_EEPROM.keyOperation, 2);
  // Taken before the read and called after it, so that the bits read from one mouse are never
  // written to another.
  const checkDevice = session.sameDevice();
  const [held = 0] = await session.readEeprom(TORMAK_EEPROM.keyOperation, 2);
  const bit = side === "right" ? 2 : 1;
  checkDevice();
  // The left button has bit 1 and the right one bit 2. If 1 is held, turning the right side on
  // stores 3, and turning the left side off after that stores 2.
  await session.writeValue(TORMAK_EEPROM.keyOperation, advanced ? held | bit : held & ~bit);
  return Boolean(advanced);
}

/**
 * Describes a setting that is a single number at one address, so that one code path can check and
 * write any of them.
 */
interface SimpleValue {
  address: number;
  max: number;
  min?: number;
  capability: MouseCapability;
  /** The flag that says whether the connected firmware stores the value. By default, the capability's name. */
  option?: "fps20k";
}

/**
 * The two performance settings share a capability and are therefore offered or refused together.
 * The range of lod is only the outer limit, because setSensorSetting also asks the sensor which
 * levels it has.
 */
const SENSOR_VALUES: Readonly<Record<SensorSettingName, SimpleValue>> = {
  lod: { address: TORMAK_EEPROM.lod, min: 1, max: 5, capability: "lod" },
  motionSync: { address: TORMAK_EEPROM.motionSync, max: 1, capability: "motionSync" },
  angleSnapping: { address: TORMAK_EEPROM.angleSnapping, max: 1, capability: "angleSnapping" },
  rippleControl: { address: TORMAK_EEPROM.rippleControl, max: 1, capability: "rippleControl" },
  performanceState: { address: TORMAK_EEPROM.performanceState, max: 1, capability: "performance" },
  performanceTime: { address: TORMAK_EEPROM.performanceTime, max: 255, capability: "performance" },
  sensorMode: { address: TORMAK_EEPROM.sensorMode, max: 1, capability: "sensorMode" },
  fps20k: { address: TORMAK_EEPROM.sensorFps20k, max: 1, capability: "sensorFps20k", option: "fps20k" },
};

/**
 * The lower limit of 10 for the wheel matches the parser, which reports 10 when the stored byte is
 * 0.
 */
const DEBOUNCE_VALUES: Readonly<Record<DebounceKind, SimpleValue>> = {
  press: { address: TORMAK_EEPROM.debouncePress, max: 30, capability: "debouncePress" },
  release: { address: TORMAK_EEPROM.debounceRelease, max: 30, capability: "debounceRelease" },
  wheel: { address: TORMAK_EEPROM.wheelDebounce, min: 10, max: 100, capability: "wheelDebounce" },
};

/**
 * Looks up the flag that optionalControls worked out when the settings were parsed. The capability
 * speaks for the model, this flag for the connected firmware. The key has to match an option name
 * there, which is why fps20k names its own. Without settings, nothing is offered.
 */
function isOffered(session: TormakMouseSession, { option, capability }: SimpleValue): boolean {
  const flags: Partial<Record<string, boolean>> = session.lastSettings?.optional ?? {};
  return flags[option ?? capability] === true;
}

export async function setSensorSetting(
  session: TormakMouseSession,
  name: SensorSettingName,
  value: unknown,
): Promise<number> {
  // A plain lookup would also find inherited names such as "constructor", so only the table's own
  // keys are accepted.
  if (!Object.hasOwn(SENSOR_VALUES, name)) throw new Error(`Unknown sensor setting: ${name}.`);
  const setting = SENSOR_VALUES[name];
  session.requireCapability(setting.capability, name);
  refuseUnless(isOffered(session, setting), "This sensor control is unavailable on the connected firmware.");
  // The levels form a list and not a range, so a distance between two of them is refused here
  // instead of being rounded to a neighbor.
  const levels = tormakSensorSpec(session.sensorId()).lod.map(([level]) => level);
  refuseUnless(name !== "lod" || levels.includes(Number(value)), "Unsupported lift-off distance.");
  return session.setSimpleValue(setting.address, value, setting.min, setting.max);
}

/**
 * Makes the same checks in the same order as setSensorSetting: known name, capability of the
 * model, then support by the connected firmware.
 */
export async function setDebounce(
  session: TormakMouseSession,
  kind: DebounceKind,
  value: number,
): Promise<number> {
  if (!Object.hasOwn(DEBOUNCE_VALUES, kind)) throw new Error(`Unknown debounce setting: ${kind}.`);
  const setting = DEBOUNCE_VALUES[kind];
  session.requireCapability(setting.capability, `${kind} debounce`);
  refuseUnless(
    isOffered(session, setting),
    "This debounce control is unavailable on the connected firmware.",
  );
  return session.setSimpleValue(setting.address, value, setting.min, setting.max);
}

export async function setAngleTune(session: TormakMouseSession, value: number, enabled: boolean) {
  session.requireCapability("angleTune", "angle tuning");
  refuseUnless(
    session.lastSettings?.sensor.angleTune.supported,
    "Angle tuning is unavailable on the connected firmware.",
  );
  const angle = clampWhole(value, -30, 30);
  const writes: StoreWrite[] = [[TORMAK_EEPROM.angleTuneState, valuePair(enabled ? 1 : 0)]];
  // A negative angle is stored as its low byte: -5 becomes 251, and the parser turns it back into
  // -5. When tuning is switched off, only the state is written and the stored angle stays as it
  // was.
  if (enabled) writes.push([TORMAK_EEPROM.angleTune, valuePair(angle & 0xff)]);
  await writeStore(session, writes);
  return { enabled, value: angle };
}

const TRIGGER_ADDRESSES: Readonly<Partial<Record<string, number>>> = {
  "left.trigger": TORMAK_EEPROM.leftTrigger,
  "left.fast": TORMAK_EEPROM.leftFastTrigger,
  "left.tactile": TORMAK_EEPROM.leftTactile,
  "right.trigger": TORMAK_EEPROM.rightTrigger,
  "right.fast": TORMAK_EEPROM.rightFastTrigger,
  "right.tactile": TORMAK_EEPROM.rightTactile,
};

/**
 * The table is typed as partial, so a combination that is absent from it comes back as undefined
 * and has to be caught before it is used as an address.
 */
function pairAddress(side: MouseSide, kind: "trigger" | "fast" | "tactile"): number {
  const address = TRIGGER_ADDRESSES[`${side}.${kind}`];
  if (address === undefined) throw new Error(`Unknown mouse button setting: ${side}.${kind}.`);
  return address;
}

export async function setButtonTrigger(session: TormakMouseSession, side: MouseSide, value: number) {
  session.requireCapability("buttonTriggers", "Hall clicks");
  return session.setSimpleValue(pairAddress(side, "trigger"), value, 0, 9);
}

/** Sets a button's level. For rapid trigger and tactile feedback, the top bit of the level is their switch. */
export async function setButtonLevel(
  session: TormakMouseSession,
  side: MouseSide,
  kind: "fast" | "tactile",
  on: boolean,
  level: number,
): Promise<number> {
  session.requireCapability("buttonTriggers", "Hall clicks");
  const power = clampWhole(level, 0, 5);
  // Switching off keeps the level in the low bits: level 3 is stored as 0x83 when on and as 0x03
  // when off. triggerAt takes the byte apart again.
  await session.writeValue(pairAddress(side, kind), (on ? 0x80 : 0) + power);
  return power;
}

export async function setFlywheel(
  session: TormakMouseSession,
  { state, maxSpeed, maxSpeedTime, reduceSpeed }: Omit<FlywheelSettings, "supported">,
) {
  session.requireCapability("flywheel", "smart flywheel controls");
  // The three levels form one block with a shared checksum, so they are always written together.
  // If that checksum doesn't match, optionalControls stops offering the flywheel.
  const levels = [maxSpeed, maxSpeedTime, reduceSpeed].map((level) => clampWhole(level, 0, 4));
  await writeStore(session, [
    [TORMAK_EEPROM.flywheelState, valuePair(state ? 1 : 0)],
    [TORMAK_EEPROM.flywheelParameters, checkedBlock(levels)],
  ]);
  return { state: Boolean(state), maxSpeed: levels[0], maxSpeedTime: levels[1], reduceSpeed: levels[2] };
}

export async function setVirtualCenter(
  session: TormakMouseSession,
  { state, location }: Omit<VirtualCenterSettings, "supported">,
) {
  session.requireCapability("virtualCenter", "virtual-center controls");
  await writeStore(session, [
    [TORMAK_EEPROM.virtualCenter, valuePair(state ? 1 : 0)],
    [TORMAK_EEPROM.virtualCenterLocation, valuePair(location)],
  ]);
  return { state: Boolean(state), location: clampByte(location) };
}

/**
 * Raw bytes, if there are at least three, take precedence over type and param. assignmentAt
 * supplies them for a DPI lock, so that such an assignment can be restored exactly.
 */
export async function setButtonAssignment(
  session: TormakMouseSession,
  index: number,
  { type = 0, param = 0, bytes }: ButtonAction,
): Promise<{ type: number; param: number }> {
  const { dpiLock, lightingSwitch, profileSwitch } = TORMAK_MOUSE_KEY_FUNCTIONS;
  session.requireButton(index);
  const action = bytes?.[0] ?? type;
  if (action === lightingSwitch) session.requireCapability("decorationLighting", "lighting assignments");
  if (action === profileSwitch) session.requireCapability("hardwareProfiles", "profile assignments");
  // For a DPI lock, param is a DPI value and must become the code of the current sensor. Other
  // actions store param as it is.
  const stored = action === dpiLock ? encodeTormakDpi(session.sensorId(), param).encoded : param;
  const block =
    bytes && bytes.length >= 3
      ? bytes.slice(0, 3).map(clampByte)
      : [clampByte(type), ...littleEndian(clampWhole(stored, 0, 0xffff))];
  // Each button has four bytes, so button 3 starts 12 bytes after the first one.
  await session.writeEeprom(TORMAK_EEPROM.keyFunction + 4 * index, checkedBlock(block));
  return { type, param };
}

/**
 * Replaces the whole lighting block without reading the old one, so a field that the caller leaves
 * out isn't kept from the mouse.
 */
export async function setDecorationLighting(
  session: TormakMouseSession,
  { state, mode, color, speed, brightness, movingOff }: Partial<MouseLighting>,
) {
  session.requireCapability("decorationLighting", "decoration lighting");
  const next = {
    mode: clampWhole(mode, 0, 6),
    color: normalizeGarrowColor(color),
    speed: clampWhole(speed, 0, 9),
    brightness: clampWhole(brightness, 0, 9),
    movingOff: Boolean(movingOff),
  };
  // Mode 0 counts as off, even if the caller asks for the light to be on.
  const on = Boolean(state) && next.mode !== 0;
  // The parser relies on this order: mode at offset 0, color at 1 to 3, speed at 4 and brightness
  // at 5.
  const block = [next.mode, ...garrowColorBytes(color), next.speed, next.brightness];
  await writeStore(session, [
    [TORMAK_EEPROM.decorationLight, checkedBlock(block)],
    [TORMAK_EEPROM.decorationLightState, valuePair(on ? 1 : 0)],
    [TORMAK_EEPROM.movingLightOff, valuePair(next.movingOff ? 1 : 0)],
  ]);
  return { state: on, ...next };
}

export async function setDpiLighting(
  session: TormakMouseSession,
  { state, mode, brightness, speed }: Partial<DpiLighting>,
) {
  session.requireCapability("dpiLighting", "indicator customization");
  const next = {
    mode: clampWhole(mode, 1, 2),
    brightness: clampWhole(brightness, 1, 10),
    speed: clampWhole(speed, 1, 10),
  };
  // The state comes last, so the light is only switched after its mode, brightness and speed are
  // stored. Brightness has its own encoding in the store, while the caller gets the plain level
  // from 1 to 10 back.
  await writeStore(session, [
    [TORMAK_EEPROM.dpiLightMode, valuePair(next.mode)],
    [TORMAK_EEPROM.dpiLightBrightness, valuePair(encodeIndicatorBrightness(next.brightness))],
    [TORMAK_EEPROM.dpiLightSpeed, valuePair(next.speed)],
    [TORMAK_EEPROM.dpiLightState, valuePair(state ? 1 : 0)],
  ]);
  return { state: Boolean(state), ...next };
}
