import type { DebounceKind, MouseSession, MouseSide, SensorSettingName, StageChange } from "../mouse-session";
import type {
  ButtonAction,
  ContextMacro,
  DongleLighting,
  DpiLighting,
  FlywheelSettings,
  KeyContext,
  MotorSettings,
  MouseLighting,
  MouseSettings,
  VirtualCenterSettings,
} from "../mouse-settings";
import * as blocks from "./button-blocks";
import * as commands from "./device-commands";
import { createStatusFollower } from "./follow-status";
import { TORMAK_COMMANDS } from "./packet";
import * as reader from "./read-settings";
import * as setters from "./setters";
import { TORMAK_EEPROM } from "./store-map";
import { type GarrowSessionOptions, GarrowTransport } from "./transport";

export function createTormakMouseSession(options: GarrowSessionOptions): TormakMouseSession {
  return new TormakMouseSession(options);
}

/**
 * The session of the Garrow PRO and related mice. Always call the session's own members, because some are replaced at
 * run time: to lock the primary button, or to keep a diagnosis from writing.
 */
export class TormakMouseSession extends GarrowTransport implements MouseSession {
  protected override readonly followStatus = createStatusFollower(this);

  // Reading

  readIdentity() {
    return reader.readIdentity(this);
  }

  readOnline() {
    return reader.readOnline(this);
  }

  readBattery() {
    return reader.readBattery(this);
  }

  readVersion(command: number = TORMAK_COMMANDS.version) {
    return reader.readVersion(this, command);
  }

  readProfile() {
    return reader.readProfile(this);
  }

  /** Returns whether the mouse is awake. While it sleeps, its receiver answers for it. */
  async isAwake(): Promise<boolean> {
    return (await this.readOnline()).online;
  }

  /** Returns whether the user has switched the profile on the mouse since the last read. */
  async hasOtherProfile(): Promise<boolean> {
    const known = this.lastSettings?.hardwareProfile;
    return typeof known === "number" && (await this.readProfile()) !== known;
  }

  readDongleLighting() {
    return reader.readDongleLighting(this);
  }

  /** Always reads from the mouse, because the session keeps no settings to reuse. */
  readSettings(_options?: { fresh?: boolean }): Promise<MouseSettings> {
    return reader.readSettings(this);
  }

  sensorId(): string {
    return this.lastSettings?.sensor.id ?? this.activeSensorId;
  }

  // Settings of the store

  setPollRate(rate: number) {
    return setters.setPollRate(this, rate);
  }

  setDpiStageCount(count: number) {
    return setters.setDpiStageCount(this, count);
  }

  setCurrentDpiStage(index: number) {
    return setters.setCurrentDpiStage(this, index);
  }

  setDpiStage(index: number, stage: StageChange) {
    return setters.setDpiStage(this, index, stage);
  }

  setButtonOperation(side: MouseSide, advanced: boolean) {
    return setters.setButtonOperation(this, side, advanced);
  }

  setSensorSetting(name: SensorSettingName, value: unknown) {
    return setters.setSensorSetting(this, name, value);
  }

  setAngleTune(value: number, enabled = true) {
    return setters.setAngleTune(this, value, enabled);
  }

  setDebounce(kind: DebounceKind, value: number) {
    return setters.setDebounce(this, kind, value);
  }

  setButtonTrigger(side: MouseSide, value: number) {
    return setters.setButtonTrigger(this, side, value);
  }

  async setButtonFastTrigger(side: MouseSide, enabled: boolean, power: number) {
    return { enabled, power: await setters.setButtonLevel(this, side, "fast", enabled, power) };
  }

  async setButtonTactile(side: MouseSide, sound: boolean, power: number) {
    return { sound, power: await setters.setButtonLevel(this, side, "tactile", sound, power) };
  }

  setFlywheel(flywheel: Omit<FlywheelSettings, "supported">) {
    return setters.setFlywheel(this, flywheel);
  }

  setVirtualCenter(center: Omit<VirtualCenterSettings, "supported">) {
    return setters.setVirtualCenter(this, center);
  }

  setDecorationLighting(lighting: Partial<MouseLighting>) {
    return setters.setDecorationLighting(this, lighting);
  }

  setDpiLighting(lighting: Partial<DpiLighting>) {
    return setters.setDpiLighting(this, lighting);
  }

  /** Sets the sleep time in units of 10 seconds. 0 means never. */
  setSleepTime(value: number) {
    return this.setSimpleValue(TORMAK_EEPROM.sleepTime, value);
  }

  // Buttons: a shortcut or macro block only plays once its button has that action

  setButtonAssignment(index: number, assignment: ButtonAction) {
    return setters.setButtonAssignment(this, index, assignment);
  }

  readShortcut(index: number) {
    return blocks.readShortcut(this, index);
  }

  setShortcut(index: number, contexts: KeyContext[]) {
    return blocks.setShortcut(this, index, contexts);
  }

  readMacro(index: number) {
    return blocks.readMacro(this, index);
  }

  setMacro(index: number, macro: ContextMacro) {
    return blocks.setMacro(this, index, macro);
  }

  clearMacro(index: number) {
    return blocks.clearMacro(this, index);
  }

  // Device commands

  setProfile(index: number) {
    return commands.setProfile(this, index);
  }

  setMotor(motor: Omit<MotorSettings, "supported">) {
    return commands.setMotor(this, motor);
  }

  setLongDistance(enabled: boolean) {
    return commands.setLongDistance(this, enabled);
  }

  setDongle4kLighting(lighting: Omit<DongleLighting["fourK"], "supported">) {
    return commands.setDongle4kLighting(this, lighting);
  }

  setDongleBarLighting(lighting: Omit<DongleLighting["bar"], "supported">) {
    return commands.setDongleBarLighting(this, lighting);
  }

  setDongleLedMode(index: number, mode: number) {
    return commands.setDongleLedMode(this, index, mode);
  }

  enterPairing(cid = 0) {
    return commands.enterPairing(this, cid);
  }

  readPairingState() {
    return commands.readPairingState(this);
  }

  /** Pairs the receiver with a mouse in pairing mode. */
  pair(cid = 0, options: { timeoutMs?: number; intervalMs?: number } = {}) {
    return commands.pair(this, cid, options);
  }

  setOledPicture(bytes: ArrayLike<number>) {
    return commands.setOledPicture(this, bytes);
  }

  async restoreOledPicture(): Promise<true> {
    this.requireCapability("oled", "an OLED display");
    await this.sendCommand(TORMAK_COMMANDS.restoreOledPicture);
    return true;
  }
}
