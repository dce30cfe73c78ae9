import type { DeviceFilter } from "../../registry/usb-identities";
import type { KeyboardManager } from "../keyboard-manager";
import { finiteNumber, isObject } from "./numbers";

/**
 * The interface of the Hall-effect keyboards' SDK, a separate module that is loaded at run time. Both the board
 * supplier's module and Studio's own implement it. They answer in different forms, so most answers are `unknown` here,
 * and each has one function that reads all its forms.
 */
export interface HeSdkModule {
  readonly HIDManager: new (options: { deviceFilters: readonly DeviceFilter[] }) => HeSdkManager;
  readonly Key: new () => SdkKey;
  readonly Color: new (r: number, g: number, b: number) => SdkColor;
}

/**
 * A key, created empty by the SDK and filled by the caller. `index` is a layout index until the adapter
 * translates it.
 */
export interface SdkKey {
  index: number;
  name: string;
  code: string;
  code1: number;
  hidCode: number;
  code3: number;
  code4: number;
  width: number;
  height: number;
  x: number | string;
  y: number | string;
  hardwareUnverified?: boolean;
}

export interface Rgb {
  r: number;
  g: number;
  b: number;
}

export interface SdkColor extends Rgb {
  toHex?(): string;
}

/** The four numbers that the firmware stores for a key on one layer. */
export interface FirmwareMapping {
  code1: number;
  hidCode: number;
  code3: number;
  code4: number;
}

export type KeyLayer = "default" | "fn";

/**
 * Trigger settings of a key. Here and in all records below, travel is in whole steps of the keyboard's own
 * unit.
 */
export interface SdkTrigger {
  index: number;
  mode: number;
  travel: number;
  interval1: number;
  interval2: number;
}

export interface TriggerConfig {
  /** Length of a step in millimeters. */
  minUnit?: number;
  /** Length of a step in hundredths of a millimeter; 0 means 10. */
  triggerUnit?: number;
  /** Full travel in steps. */
  maxTriggerTravel?: number;
}

/** One sample of the analog stream; the firmware's slot is row × 22 + col. */
export interface LiveDepthSample {
  row: number;
  col: number;
  travel: number;
}

export interface SdkDeadband {
  index: number;
  deadbandTop: number;
  deadbandBottom: number;
}

/** A switch type that the keyboard offers. */
export interface SwitchType {
  index?: number;
  value?: number;
  title?: string;
  name?: string;
}

export interface KeySwitch {
  index: number;
  switch: number;
}

export interface CalibrationEvent {
  type: "progress" | "keyComplete";
  index?: number;
  keyIndexArray?: Iterable<number>;
  /** A number of keys, not a percentage. */
  progress?: number;
  data?: { keyIndexArray?: Iterable<number>; progress?: number };
}

/** Texts that identify the keyboard, among others its model and its firmware version. */
export interface DeviceData {
  infos?: string | string[] | Map<unknown, string> | Record<string, string>;
}

/**
 * Information that the keyboard reports about itself. If a flag is missing, the firmware doesn't report it.
 */
export interface DeviceInfo {
  isGamePad?: boolean;
  isCustomLight?: boolean;
  isDeadBand?: boolean;
  isSocd?: boolean;
  isMoreSwitch?: boolean;
  isCalibrated?: boolean;
  isRS?: boolean;
  isRKRT?: boolean;
  /** True if the Game Lock latch is on. */
  lockKeyEnable?: boolean;
  /** True if the keyboard supports the six-key limit. */
  isAllAnd6KeySwitch?: boolean;
  is6KeyMode?: boolean;
  lockWin?: boolean;
  lockShiftTab?: boolean;
  lockAltTab?: boolean;
  lockAltF4?: boolean;
}

export interface GameLockRules {
  lockWin: boolean;
  lockShiftTab: boolean;
  lockAltTab: boolean;
  lockAltF4: boolean;
  is6Key: boolean;
}

export interface SdkLighting<Color = Rgb> {
  /** 0 means on, 1 means off. */
  power: number;
  mode: number;
  brightness: number;
  speed: number;
  direction: number;
  fullColor: number;
  foregroundColor: Color;
  backgroundColor: Color;
}

export interface LightingList {
  lightList?: readonly (
    | number
    | { mode?: number; value?: number; id?: number; name?: string; title?: string }
  )[];
  maxBrightness?: number;
  maxSpeed?: number;
}

export interface KeyColor {
  index: number;
  color: SdkColor;
}

export interface MacroStep {
  tag: number;
  type: number;
  /** 1 for a press, 0 for a release. */
  state: number;
  key: SdkKey;
  delay: number;
}

export interface MacroSpec {
  key: SdkKey;
  /** `index` is the slot. Without it, the module chooses one, and some modules always do. */
  macroValue: { steps: MacroStep[]; index?: number };
  macroKey: { type: number; count: number };
}

export interface SdkMacro {
  index?: number;
  name?: string;
  steps?: MacroStep[];
}

export type AdvancedKeyType = "DKS" | "MT" | "TGL" | "RS" | "RKRT";

/** One entry of the pool that all advanced keys share. */
export interface AdvancedKeySlot {
  index: number;
  type?: AdvancedKeyType;
  name?: string;
  keys?: Partial<SdkKey>[];
  duration?: number;
  travelPoints?: number[];
  /** Keys of a DKS. Not every SDK reports them. */
  bindings?: DepthBinding[];
}

/** What a DKS does with one of its keys at each travel point. */
export interface DepthBinding {
  slot: number;
  key: SdkKey;
  steps: number[];
}

export type AdvancedKeyPayload =
  | { travelPoints: number[]; bindings: DepthBinding[]; index?: number }
  | { keys: SdkKey[]; duration?: number; index?: number };

/** Two keys, as usages of the HID keyboard page, and the mode that decides which one wins. */
export interface SdkSocdRule {
  index: number;
  keyCode1: number;
  keyCode2: number;
  model: number;
}

/** The slot in the keyboard's memory that has changed. */
export interface Placed<Content> {
  index: number;
  /** The previous content of the slot, which no key used. */
  replaced?: Content;
}

/** Returns the slot that an answer names. Only Studio's own module also reports the slot's previous content. */
export function placed<Content>(answer: unknown): Placed<Content> | null {
  if (!isObject(answer)) return null;
  const { index, advKey, replaced } = answer;
  const slot = finiteNumber(index ?? (isObject(advKey) ? advKey.index : null));
  if (Number.isNaN(slot)) return null;
  return { index: slot, ...(isObject(replaced) && { replaced: replaced as Content }) };
}

/** Returns an answer itself. Some modules put lists into `data`. */
export function unwrapped(answer: unknown): unknown {
  return isObject(answer) && Array.isArray(answer.data) ? answer.data : answer;
}

/** Returns the records in an answer. There are none if it isn't a list. */
export function recordsIn(answer: unknown): Record<string, unknown>[] {
  const list = unwrapped(answer);
  return Array.isArray(list) ? list.filter(isObject) : [];
}

/** Sends and receives raw reports. It exists as long as the manager. */
export interface HeProtocol {
  sendCommand(
    command: number | string,
    subCommand: number | string,
    bytes?: Uint8Array,
    options?: { page?: number; totalPages?: number },
  ): Promise<unknown>;
  on(name: string, handler: (value: never) => void): unknown;
  once(name: string, handler: (...values: never[]) => void, ...rest: unknown[]): unknown;
  emit(name: string, ...values: unknown[]): unknown;
  readonly eventListeners: Map<string, unknown[]>;
  /** Controller targets that the SDK needs to recognize mappings. Studio fills the list. */
  gamePadKeys: unknown[];
  curDevice?: SdkDeviceIdentity;
  /** `flags` has one bit for each Game Lock rule. */
  setPerformanceValue(flags: number, sixKey: boolean): Promise<unknown>;
  /** Sets the USB mode: 0 keyboard, 1 Xbox, 2 Classic. The keyboard disconnects and comes back. */
  setGamePadMode(mode: number): Promise<unknown>;
  disconnect(): unknown;
}

export interface SdkDeviceIdentity {
  pid?: number;
  vid?: number;
  product?: string;
}

export interface HeSdkManager extends KeyboardManager {
  readonly hidProtocol: HeProtocol;
  device?: SdkDeviceIdentity;
  getVersion?(): { sdk: string };
  disconnect?(): unknown;
  destroy?(): unknown;

  // Device
  initData(): Promise<DeviceData>;
  initInfo(): Promise<DeviceInfo>;
  readPollRate(): Promise<unknown>;
  setPollRate(rate: number): Promise<unknown>;
  resetKeyboard(): Promise<unknown>;
  exportProfile(options: { encrypt?: boolean; password?: string }): Promise<Blob>;
  importProfile(
    file: Blob,
    options: { password?: string; resetBeforeImport?: boolean; validateOnly?: boolean },
  ): Promise<unknown>;

  // Travel, deadband, switches, calibration
  getTriggerConfig(): Promise<TriggerConfig>;
  readTriggerData(keys: SdkKey[]): Promise<unknown>;
  setTrigger(list: SdkTrigger[]): Promise<unknown>;
  resetTrigger(keys: SdkKey[]): Promise<unknown>;
  openTriggerTest?(
    keys: SdkKey[],
    handler: (sample: Record<keyof LiveDepthSample, unknown>) => void,
  ): Promise<unknown>;
  closeTriggerTest?(): Promise<unknown>;
  readDeadBand(keys: SdkKey[]): Promise<unknown>;
  setDeadBand(list: SdkDeadband[], keys: SdkKey[]): Promise<unknown>;
  resetDeadBand(keys: SdkKey[]): Promise<unknown>;
  getAxisList(): Promise<unknown>;
  getDefaultAxisList?(): Promise<unknown>;
  initKeyAxis(): Promise<unknown>;
  setKeyAxis(list: KeySwitch[]): Promise<unknown>;
  startAllKey(handler: (event: CalibrationEvent) => void): Promise<unknown>;
  stopAllKey(): Promise<unknown>;

  // Key map, macros, advanced keys. `getLayoutKey` makes the keyboard send its raw pages
  getFnKey(): Promise<unknown>;
  getLayoutKey(layer: KeyLayer): Promise<unknown>;
  setKey(
    entries: { index: number; key: SdkKey }[],
    layer: KeyLayer,
    options?: { refresh?: boolean; all?: boolean },
  ): Promise<unknown>;
  setComboKey(record: { keyIndex: number; keys: SdkKey[]; layer: KeyLayer }): Promise<unknown>;
  initMacroValue(): Promise<unknown>;
  setMacroValue(spec: MacroSpec, layer: KeyLayer): Promise<unknown>;
  delMacroValue(slot: number): Promise<unknown>;
  readonly maxSlots?: number;
  initAdvancedKeys(): Promise<unknown>;
  saveDKS(payload: AdvancedKeyPayload): Promise<unknown>;
  saveMT(payload: AdvancedKeyPayload): Promise<unknown>;
  saveTGL(payload: AdvancedKeyPayload): Promise<unknown>;
  saveRS(payload: AdvancedKeyPayload): Promise<unknown>;
  setAdvancedKeys(record: { key: SdkKey; advKey: { index: number }; layer: KeyLayer }): Promise<unknown>;
  delKey(slot: number): Promise<unknown>;

  // Lighting. `false` is the main light
  /** The layer whose key colors are read and written next. Set it before each call. */
  lightLayer: number;
  getLightingList(side: false): Promise<unknown>;
  getLighting(side: false): Promise<unknown>;
  setLighting(record: SdkLighting<SdkColor>, side: false): Promise<unknown>;
  openLighting(side: false): Promise<unknown>;
  closedLighting(side: false): Promise<unknown>;
  initCustomNumber(): Promise<unknown>;
  initCustomLightValue(layer: number): Promise<unknown>;
  /** Writes key colors. Slots that aren't in the list turn black. */
  setCustomLighting(list: KeyColor[]): Promise<unknown>;

  // SOCD and Game Lock
  readonly maxSocdSlots?: number;
  socdData: SdkSocdRule[];
  initSocdPower(): Promise<unknown>;
  setSocdPower(on: boolean): Promise<unknown>;
  initSocdData(): Promise<unknown>;
  setSocdData(list: SdkSocdRule[], deviceType: string): Promise<unknown>;
  getSocdByIndex(slot: number): Promise<unknown>;
  getWinLock(): Promise<unknown>;
  setWinLock(rules: Partial<GameLockRules>): Promise<unknown>;
}

/** Returns what the device data says about the keyboard, in the keyboard's order. */
export function deviceTexts(data: DeviceData | null): string[] {
  const { infos = [] } = data ?? {};
  if (typeof infos === "string") return [infos];
  return infos instanceof Map ? [...infos.values()] : Object.values(infos);
}

/** Returns true for managers of the Hall-effect SDK. Only they have a protocol object. */
export function isHeSdkManager(manager: KeyboardManager | null): manager is HeSdkManager {
  return Boolean(manager && "hidProtocol" in manager);
}
