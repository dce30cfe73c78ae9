import { sameBytes } from "../../hid/bytes";
import type { SdkLayout } from "../../keyboard-manager";
import type {
  AdvancedKeyPayload,
  AdvancedKeySlot,
  AdvancedKeyType,
  CalibrationEvent,
  DeviceInfo,
  GameLockRules,
  HeSdkManager,
  KeyColor,
  KeyLayer,
  KeySwitch,
  LiveDepthSample,
  MacroSpec,
  SdkColor,
  SdkDeadband,
  SdkDeviceIdentity,
  SdkKey,
  SdkLighting,
  SdkSocdRule,
  SdkTrigger,
} from "../sdk-types";
import { emptyPoolSlot, POOL_SLOTS, poolSlot, readPool, saveAdvancedKey } from "./advanced-keys";
import { COMMAND, READ, WRITE } from "./commands";
import { deviceInfo, gameLockFlags, gameLockRules, readInfo, readProduct } from "./device-info";
import { dataOf } from "./frames";
import { checkProfile, readProfile, resetBoard, writeProfile } from "./hardware-profile";
import { ADVANCED, COMBO, fnSlots, mappingsOf, readLayer, writeKeys } from "./key-map";
import {
  readColors,
  readEffects,
  readLighting,
  readShownLayer,
  switchLighting,
  writeColors,
  writeLighting,
} from "./lighting";
import { type Board, BoardLink, ForeignKeyboard } from "./link";
import { bindMacro, emptyMacro, readMacros } from "./macros";
import * as performance from "./performance";
import { BoardProtocol } from "./protocol";
import { openFile, sealFile } from "./sealed-file";
import { readSocdPower, readSocdRules, SOCD_SLOTS, writeSocdPower, writeSocdRules } from "./socd";

const DONE = { success: true } as const;
const START = 0x01;
const STOP = 0x00;
/** Milliseconds between two reports of the depth stream: smooth on any display, and cheap. */
const DEPTH_INTERVAL = 4;

/**
 * The studio's side of a Hall-effect keyboard. Keys go by the firmware's slots. Everything is read from the keyboard
 * when it is asked for; each method is one turn on the link, and none calls another through the object, since the
 * page wraps some of them to translate slots.
 */
export class HIDManager implements HeSdkManager {
  readonly hidProtocol: BoardProtocol;
  readonly maxSlots = POOL_SLOTS;
  readonly maxSocdSlots = SOCD_SLOTS;
  device?: SdkDeviceIdentity;
  layout: SdkLayout | null = null;
  /** The colour layer that the next per-key write addresses. */
  lightLayer = 0;
  socdData: SdkSocdRule[] = [];
  readonly #link: BoardLink;
  #info: Uint8Array = new Uint8Array();
  #hearDepth: ((sample: LiveDepthSample) => void) | null = null;
  #hearCalibration: ((event: CalibrationEvent) => void) | null = null;

  constructor() {
    this.#link = new BoardLink({
      report: (data) => this.hidProtocol.emit("reportData", { data }),
      unasked: (bytes) => this.#hear(bytes),
      left: () => {
        this.#hearDepth = null;
        this.#hearCalibration = null;
        this.hidProtocol.emit("disconnected");
      },
    });
    this.hidProtocol = new BoardProtocol(this.#link);
  }

  // Session

  get hidDevice(): HIDDevice | null {
    return this.#link.device;
  }

  getSDKVersion(): string {
    return "hid-manager 1.0.11 build 20260429";
  }

  /** "disconnected" when the keyboard leaves the bus, "winLockChanged" when Game Lock changes at the keyboard. */
  on(name: string, handler: (value?: unknown) => void): () => void {
    return this.hidProtocol.on(name, handler);
  }

  setLayout(layout: SdkLayout): void {
    this.layout = layout;
  }

  /** Sends nothing: a device that never answers opens like any other. */
  async openDevice(device: HIDDevice | null): Promise<HIDDevice | null> {
    if (!device) return null;
    await this.#link.open(device);
    this.device = { vid: device.vendorId, pid: device.productId, product: device.productName };
    this.hidProtocol.curDevice = this.device;
    return device;
  }

  async close(): Promise<void> {
    await this.#link.close();
  }

  // Device

  initData(): Promise<{ infos: string[] }> {
    return this.#turn("initData", async (board) => ({ infos: await readProduct(board) }));
  }

  initInfo(): Promise<DeviceInfo> {
    return this.#turn("initInfo", async (board) => {
      this.#info = await readInfo(board);
      return deviceInfo(this.#info, await board.knowsOpenCommands());
    });
  }

  readPollRate(): Promise<{ pollRate: number }> {
    return this.#turn("readPollRate", async (board) => {
      const [pollRate = 0] = await board.read(COMMAND.pollRate, READ);
      return { pollRate };
    });
  }

  setPollRate(pollRate: number): Promise<{ pollRate: number }> {
    return this.#turn("setPollRate", async (board) => {
      await board.write(COMMAND.pollRate, WRITE, [pollRate]);
      return { pollRate };
    });
  }

  resetKeyboard(): Promise<true> {
    return this.#turn("resetKeyboard", resetBoard).then(() => true);
  }

  async exportProfile({ encrypt = false, password = "" }): Promise<Blob> {
    if (encrypt && !password) throw new Error("Enter a password to encrypt the export.");
    const profile = await this.#turn("exportProfile", readProfile);
    const file = await sealFile(profile, encrypt ? password : "");
    return new Blob([file], { type: "application/octet-stream" });
  }

  /** Checks the whole file before it changes anything. */
  async importProfile(
    file: Blob,
    { password = "", resetBeforeImport = false, validateOnly = false } = {},
  ): Promise<typeof DONE> {
    const profile = await openFile(new Uint8Array(await file.arrayBuffer()), password);
    return this.#turn("importProfile", async (board) => {
      await checkProfile(board, profile);
      if (!validateOnly) await writeProfile(board, profile, resetBeforeImport);
      return DONE;
    });
  }

  // Travel, deadband, switches, calibration

  getTriggerConfig() {
    return this.#turn("getTriggerConfig", performance.readTravel);
  }

  readTriggerData(keys: SdkKey[]): Promise<SdkTrigger[]> {
    return this.#turn("readTriggerData", (board) => performance.readTriggers(board, keys));
  }

  setTrigger(list: SdkTrigger[]) {
    return this.#do("setTrigger", (board) => performance.writeTriggers(board, list));
  }

  resetTrigger(keys: SdkKey[]) {
    return this.#do("resetTrigger", (board) => performance.resetTriggers(board, keys));
  }

  /** The keyboard streams all its sensors, also those that are no key of their own. */
  openTriggerTest(_keys: SdkKey[], handler: (sample: LiveDepthSample) => void) {
    return this.#do("openTriggerTest", async (board) => {
      await board.write(COMMAND.depth, START, [DEPTH_INTERVAL]);
      this.#hearDepth = handler;
    });
  }

  async closeTriggerTest() {
    if (!this.hidDevice) return DONE;
    return this.#do("closeTriggerTest", async (board) => {
      this.#hearDepth = null;
      await board.write(COMMAND.depth, STOP);
    });
  }

  readDeadBand(keys: SdkKey[]): Promise<SdkDeadband[]> {
    return this.#turn("readDeadBand", (board) => performance.readDeadbands(board, keys));
  }

  /** Gives what the keyboard holds for all `keys` afterwards. */
  setDeadBand(list: SdkDeadband[], keys: SdkKey[]): Promise<SdkDeadband[]> {
    return this.#turn("setDeadBand", async (board) => {
      await performance.writeDeadbands(board, list);
      return performance.readDeadbands(board, keys);
    });
  }

  resetDeadBand(keys: SdkKey[]) {
    return this.#do("resetDeadBand", (board) => performance.resetDeadbands(board, keys));
  }

  getAxisList() {
    return this.#turn("getAxisList", performance.readSwitchTypes);
  }

  initKeyAxis(): Promise<KeySwitch[]> {
    return this.#turn("initKeyAxis", performance.readSwitches);
  }

  setKeyAxis(list: KeySwitch[]) {
    return this.#do("setKeyAxis", (board) => performance.writeSwitches(board, list));
  }

  startAllKey(handler: (event: CalibrationEvent) => void) {
    return this.#do("startAllKey", async (board) => {
      await board.write(COMMAND.calibration, START);
      this.#hearCalibration = handler;
    });
  }

  stopAllKey() {
    return this.#do("stopAllKey", async (board) => {
      await board.write(COMMAND.calibration, STOP);
      this.#hearCalibration = null;
    });
  }

  // Key map, macros, advanced keys

  getFnKey(): Promise<{ fnKeys: { index: number }[] }> {
    return this.#turn("getFnKey", async (board) => ({
      fnKeys: fnSlots(await readLayer(board, "default")).map((index) => ({ index })),
    }));
  }

  async getLayoutKey(layer: KeyLayer) {
    const map = await this.#turn("getLayoutKey", (board) => readLayer(board, layer));
    await eventDispatched();
    return { recKeys: mappingsOf(map) };
  }

  setKey(entries: { index: number; key: SdkKey }[], layer: KeyLayer) {
    return this.#do("setKey", (board) => writeKeys(board, layer, entries));
  }

  setComboKey({ keyIndex, keys, layer }: { keyIndex: number; keys: SdkKey[]; layer: KeyLayer }) {
    return this.#do("setComboKey", async (board) => {
      if (keys.length < 2 || keys.length > 3) throw new Error("A combo takes two or three keys.");
      if (keys.some(({ code1 }) => code1 !== 0)) throw new Error("A combo takes plain keys only.");
      // The tuple's form is an open one, though it travels in the key map.
      if (!(await board.knowsOpenCommands())) throw new ForeignKeyboard();
      const [hidCode = 0, code3 = 0, code4 = 0] = keys.map((key) => key.hidCode);
      await writeKeys(board, layer, [{ index: keyIndex, key: { code1: COMBO, hidCode, code3, code4 } }]);
    });
  }

  initMacroValue() {
    return this.#turn("initMacroValue", async (board) => {
      const macros = await readMacros(board);
      return { macros, recMacros: new Map(macros.map((macro) => [macro.index, macro])) };
    });
  }

  setMacroValue(spec: MacroSpec, layer: KeyLayer): Promise<{ index: number }> {
    return this.#turn("setMacroValue", async (board) => ({ index: await bindMacro(board, spec, layer) }));
  }

  delMacroValue(slot: number) {
    return this.#turn("delMacroValue", async (board) => {
      await emptyMacro(board, slot);
      return { macros: await readMacros(board) };
    });
  }

  initAdvancedKeys(): Promise<AdvancedKeySlot[]> {
    return this.#turn("initAdvancedKeys", readPool);
  }

  saveDKS(payload: AdvancedKeyPayload): Promise<{ index: number }> {
    return this.#saveAdvancedKey("saveDKS", "DKS", payload);
  }

  saveMT(payload: AdvancedKeyPayload): Promise<{ index: number }> {
    return this.#saveAdvancedKey("saveMT", "MT", payload);
  }

  saveTGL(payload: AdvancedKeyPayload): Promise<{ index: number }> {
    return this.#saveAdvancedKey("saveTGL", "TGL", payload);
  }

  saveRS(payload: AdvancedKeyPayload): Promise<{ index: number }> {
    return this.#saveAdvancedKey("saveRS", "RS", payload);
  }

  setAdvancedKeys(record: { key: SdkKey; advKey: { index: number }; layer: KeyLayer }) {
    return this.#do("setAdvancedKeys", async (board) => {
      const slot = poolSlot(record.advKey.index);
      const key = { code1: ADVANCED, hidCode: slot, code3: slot, code4: 0 };
      await writeKeys(board, record.layer, [{ index: record.key.index, key }]);
    });
  }

  delKey(slot: number): Promise<{ data: AdvancedKeySlot[] }> {
    return this.#turn("delKey", async (board) => {
      await emptyPoolSlot(board, slot);
      return { data: await readPool(board) };
    });
  }

  // Lighting

  getLightingList() {
    return this.#turn("getLightingList", readEffects);
  }

  getLighting() {
    return this.#turn("getLighting", readLighting);
  }

  setLighting(lighting: SdkLighting<SdkColor>) {
    return this.#do("setLighting", (board) => writeLighting(board, lighting));
  }

  openLighting() {
    return this.#do("openLighting", (board) => switchLighting(board, true));
  }

  closedLighting() {
    return this.#do("closedLighting", (board) => switchLighting(board, false));
  }

  initCustomNumber(): Promise<{ layer: number }> {
    return this.#turn("initCustomNumber", async (board) => ({ layer: await readShownLayer(board) }));
  }

  initCustomLightValue(layer: number) {
    return this.#turn("initCustomLightValue", (board) => readColors(board, layer));
  }

  setCustomLighting(list: KeyColor[]) {
    const layer = this.lightLayer;
    return this.#do("setCustomLighting", (board) => writeColors(board, layer, list));
  }

  // SOCD and Game Lock

  initSocdPower(): Promise<{ power: boolean }> {
    return this.#turn("initSocdPower", async (board) => ({ power: await readSocdPower(board) }));
  }

  setSocdPower(power: boolean): Promise<{ power: boolean }> {
    return this.#turn("setSocdPower", async (board) => {
      await writeSocdPower(board, power);
      return { power };
    });
  }

  initSocdData(): Promise<SdkSocdRule[]> {
    return this.#turn("initSocdData", async (board) => {
      this.socdData = await readSocdRules(board);
      return this.socdData;
    });
  }

  setSocdData(list: SdkSocdRule[], deviceType = "us"): Promise<{ data: SdkSocdRule[] }> {
    return this.#turn("setSocdData", async (board) => {
      await writeSocdRules(board, list, deviceType);
      this.socdData = list;
      return { data: list };
    });
  }

  getSocdByIndex(slot: number): Promise<{ data: SdkSocdRule } | null> {
    return this.#turn("getSocdByIndex", async (board) => {
      const data = (await readSocdRules(board)).find(({ index }) => index === slot);
      return data ? { data } : null;
    });
  }

  getWinLock(): Promise<GameLockRules> {
    return this.#turn("getWinLock", async (board) => gameLockRules(await readInfo(board)));
  }

  /** Rules that aren't named stay as the keyboard has them. */
  setWinLock(rules: Partial<GameLockRules>): Promise<GameLockRules> {
    return this.#turn("setWinLock", async (board) => {
      const all = { ...gameLockRules(await readInfo(board)), ...rules };
      await board.write(COMMAND.gameLock, WRITE, [gameLockFlags(all), Number(all.is6Key)]);
      return all;
    });
  }

  #turn<T>(name: string, operation: (board: Board) => Promise<T>): Promise<T> {
    return this.#link.turn(name, operation);
  }

  async #do(name: string, operation: (board: Board) => Promise<void>): Promise<typeof DONE> {
    await this.#link.turn(name, operation);
    return DONE;
  }

  #saveAdvancedKey(name: string, type: AdvancedKeyType, payload: AdvancedKeyPayload) {
    return this.#turn(name, async (board) => ({ index: await saveAdvancedKey(board, type, payload) }));
  }

  #hear(bytes: Uint8Array): void {
    const data = dataOf(bytes);
    if (bytes[0] === COMMAND.info) this.#hearInfo(data.slice());
    if (bytes[1] !== READ) return;
    if (bytes[0] === COMMAND.depth)
      for (const sample of performance.depthSamples(data)) this.#hearDepth?.(sample);
    if (bytes[0] === COMMAND.calibration) this.#hearCalibration?.(performance.calibrationProgress(data));
  }

  /** Also the answers to the firmware updater's questions pass here; only a change is news. */
  #hearInfo(info: Uint8Array): void {
    if (sameBytes(info, this.#info)) return;
    this.#info = info;
    this.hidProtocol.emit("winLockChanged", gameLockRules(info));
  }
}

/**
 * Between two listeners of an event, the browser already runs what waits for a promise. Whoever captures reports
 * beside the SDK hears the last one only after the SDK has, and stops listening when the SDK's read resolves.
 */
function eventDispatched(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}
