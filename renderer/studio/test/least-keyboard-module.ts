/*
 * Wraps Studio's own board manager and passes calls on to it, but hands back reduced or reshaped
 * answers: numbers as texts, some lists reversed, fields left out or renamed, and many results cut
 * down to `true` or nothing. Most calls go through `#board`, which demands an open device, while
 * the layout, event handlers and disconnecting use the manager directly and work without one. The
 * helpers at the end do the conversions that several methods share.
 */
import { HIDManager as BoardManager, Color, Key } from "../../devices/he-keyboard/board-sdk";
import { mappingsOf } from "../../devices/he-keyboard/board-sdk/key-map";
import type {
  AdvancedKeyPayload,
  CalibrationEvent,
  GameLockRules,
  HeProtocol,
  HeSdkManager,
  HeSdkModule,
  KeyColor,
  KeyLayer,
  KeySwitch,
  MacroSpec,
  SdkDeadband,
  SdkKey,
  SdkLighting,
  SdkSocdRule,
  SdkTrigger,
} from "../../devices/he-keyboard/sdk-types";
import { joinBytes } from "../../devices/hid/bytes";
import type { SdkLayout } from "../../devices/keyboard-manager";

/**
 * The least that a keyboard module answers. On real keyboards, the board supplier's module replaces Studio's own, and may
 * answer less or in other forms. This one is Studio's own without everything that Studio can't count on.
 */

const MACRO = 16;
const COMBO = 19;
const KEY_MAP = 0x18;
const READ_LAYER: Readonly<Record<KeyLayer, number>> = { default: 0x80, fn: 0x82 };

/**
 * The parameters of a manager's method. `Extract` keeps only the function from a member's type,
 * because `Parameters` doesn't accept a member that may also be undefined.
 */
type Call<Name extends keyof HeSdkManager> = Parameters<
  Extract<HeSdkManager[Name], (...values: never[]) => unknown>
>;

/**
 * Holds the board manager in a private field instead of extending it, so that nothing beyond the
 * members listed here can be reached.
 */
class LeastManager implements HeSdkManager {
  /** Key colors are read and written in this layer, whichever one a call names. */
  lightLayer = 0;
  socdData: SdkSocdRule[] = [];
  readonly hidProtocol: HeProtocol;
  readonly #sdk = new BoardManager();
  #device: HIDDevice | null = null;

  constructor() {
    const { hidProtocol: protocol } = this.#sdk;
    this.hidProtocol = {
      eventListeners: protocol.eventListeners,
      gamePadKeys: [],
      once: (name, handler) => void protocol.once(name, handler),
      emit: (name, ...values) => protocol.emit(name, ...values),
      on: (name, handler) => {
        // Listeners for `reportData` get an `ArrayBuffer` instead of a byte array. The protocol
        // registers this wrapper, not the handler that was passed in.
        const heard = (value: unknown) => handler((name === "reportData" ? asBuffer(value) : value) as never);
        protocol.on(name, heard);
      },
      sendCommand: (command, sub, bytes) => nothing(this.#board.hidProtocol.sendCommand(command, sub, bytes)),
      setPerformanceValue: (...rules) => nothing(this.#board.hidProtocol.setPerformanceValue(...rules)),
      setGamePadMode: (mode) => nothing(this.#board.hidProtocol.setGamePadMode(mode)),
      disconnect: () => protocol.disconnect(),
    };
  }

  /** Throws at once if no keyboard is open. */
  get #board(): BoardManager {
    // Checked at each use, so a device that closes later is noticed too. In a plain arrow function
    // such as `setPollRate` the error is thrown at the call itself; in an async method it rejects
    // the promise.
    if (!this.#device?.opened) throw new Error("No device is open.");
    return this.#sdk;
  }

  /** The device that was opened last, even after it has disconnected. */
  get hidDevice(): HIDDevice | null {
    return this.#device;
  }

  /**
   * Translates the event name `disconnect` to the board manager's `disconnected`. Names other than
   * these two are ignored without an error.
   */
  on(name: string, handler: (value?: unknown) => void): void {
    if (name === "disconnect") this.#sdk.on("disconnected", handler);
    if (name === "winLockChanged") this.#sdk.on(name, (rules) => handler(withSixKeyMode(rules)));
  }

  setLayout = (layout: SdkLayout) => this.#sdk.setLayout(layout);

  async openDevice(device: HIDDevice): Promise<HIDDevice | null> {
    // If opening rejects, the previous device stays in the field. If it answers null, the field is
    // cleared, and `#board` throws from then on.
    this.#device = await this.#sdk.openDevice(device);
    return this.#device;
  }

  // Device
  initData = async () => ({ infos: new Map((await this.#board.initData()).infos.entries()) });
  async initInfo() {
    // The named fields are taken out only so that `features` goes back without them.
    const { is6KeyMode, isCalibrated, lockWin, lockShiftTab, lockAltTab, lockAltF4, ...features } =
      await this.#board.initInfo();
    return features;
  }
  readPollRate = async () => asTexts(await this.#board.readPollRate());
  setPollRate = (rate: number) => nothing(this.#board.setPollRate(rate));
  resetKeyboard = () => nothing(this.#board.resetKeyboard());
  exportProfile = (options: object) => this.#board.exportProfile(options);
  importProfile = (file: Blob, options: object) => yes(this.#board.importProfile(file, options));

  // Travel, deadband, switches, calibration
  async getTriggerConfig() {
    const { triggerUnit, maxTriggerTravel } = await this.#board.getTriggerConfig();
    return { triggerUnit, maxTriggerTravel };
  }
  async readTriggerData(keys: SdkKey[]) {
    // The reversed order means that callers must match triggers by `index`, not by position. If
    // the board answers for keys 4 and 7, the result starts with index "7", as text.
    const triggers = await this.#board.readTriggerData(keys);
    return triggers
      .toReversed()
      .map(({ index, mode, travel, interval1 }) => asTexts({ index, mode, travel, interval: interval1 }));
  }
  setTrigger = (list: SdkTrigger[]) => yes(this.#board.setTrigger(list));
  resetTrigger = (keys: SdkKey[]) => yes(this.#board.resetTrigger(keys));
  readDeadBand = async (keys: SdkKey[]) => (await this.#board.readDeadBand(keys)).toReversed().map(asTexts);
  setDeadBand = (list: SdkDeadband[], keys: SdkKey[]) => nothing(this.#board.setDeadBand(list, keys));
  resetDeadBand = (keys: SdkKey[]) => yes(this.#board.resetDeadBand(keys));
  /**
   * Resolves with nothing. The switches can be had from `getDefaultAxisList`, which asks the
   * board's own `getAxisList`.
   */
  getAxisList = async () => {};
  getDefaultAxisList = async () =>
    (await this.#board.getAxisList()).map(({ index, title }) => ({ value: index, name: title }));
  initKeyAxis = async () =>
    (await this.#board.initKeyAxis()).map((key) => ({ index: key.index, switchIndex: key.switch }));
  setKeyAxis = (list: KeySwitch[]) => yes(this.#board.setKeyAxis(list));
  /**
   * The key indexes arrive as a set inside `data`, so `[3, 3, 5]` is reported as 3 and 5.
   */
  startAllKey = (handler: (event: CalibrationEvent) => void) =>
    yes(
      this.#board.startAllKey(({ type, keyIndexArray }) =>
        handler({ type, data: { keyIndexArray: new Set(keyIndexArray) } }),
      ),
    );
  stopAllKey = () => yes(this.#board.stopAllKey());

  // Key map, macros, advanced keys
  getFnKey = async () => ({ fnKeyLayout: (await this.#board.getFnKey()).fnKeys });
  async getLayoutKey(layer: KeyLayer) {
    // Asks the board's protocol directly, because `sendCommand` of this class's own `hidProtocol`
    // drops the answer. The pages are joined before they are decoded as one map.
    const pages = await this.#board.hidProtocol.sendCommand(KEY_MAP, READ_LAYER[layer]);
    return mappingsOf(joinBytes(...pages));
  }
  setKey = (entries: { index: number; key: SdkKey }[], layer: KeyLayer) =>
    yes(this.#board.setKey(entries, layer));
  /** Stores the keys in its own order. */
  setComboKey({ keyIndex, keys, layer }: Call<"setComboKey">[0]): Promise<void> {
    // Codes 4, 5 and 6 are stored as 6, 5 and 4; with only 4 and 5, `code4` is 0. Of more than
    // three keys, the last three are kept. `map` has made a new array, so `reverse` leaves the
    // caller's list alone.
    const [hidCode = 0, code3 = 0, code4 = 0] = keys.map((key) => key.hidCode).reverse();
    return this.#storeAction(keyIndex, layer, { code1: COMBO, hidCode, code3, code4 });
  }
  /** Doesn't report what a macro's steps do. */
  async initMacroValue() {
    const { macros } = await this.#board.initMacroValue();
    // One empty object for each step, so the number of steps can still be read.
    return { readMacroList: macros.map(({ index, steps }) => ({ index, steps: steps.map(() => ({})) })) };
  }
  /** Stores the number of the macro's slot in its own way. */
  async setMacroValue(spec: MacroSpec, layer: KeyLayer): Promise<true> {
    // The slot is known only once the board has stored the macro, so the key is written second:
    // slot 2 gives 0x82. If that second write fails, the macro stays stored.
    const { index } = await this.#board.setMacroValue(spec, layer);
    return yes(this.#storeAction(spec.key.index, layer, { code1: MACRO, hidCode: 0x80 + index }));
  }
  delMacroValue = (slot: number) => yes(this.#board.delMacroValue(slot));
  async initAdvancedKeys() {
    const pool = await this.#board.initAdvancedKeys();
    return {
      data: pool.map(({ index, type, keys, duration, travelPoints }) => {
        // The type is reported only as part of the name, not as a field of its own.
        return { index, name: `${type} ${index}`, keys, duration, travelPoints };
      }),
    };
  }
  saveDKS = this.#saver("saveDKS");
  saveMT = this.#saver("saveMT");
  saveTGL = this.#saver("saveTGL");
  saveRS = this.#saver("saveRS");
  setAdvancedKeys = (record: Call<"setAdvancedKeys">[0]) => yes(this.#board.setAdvancedKeys(record));
  delKey = (slot: number) => yes(this.#board.delKey(slot));

  // Lighting
  async getLightingList() {
    const { lightList = [] } = await this.#board.getLightingList();
    return { lightList: lightList.map((value) => ({ value })) };
  }
  async getLighting() {
    // The colors are separated first, because `asTexts` would apply `String` to them instead of
    // `toHex`.
    const { foregroundColor, backgroundColor, ...numbers } = await this.#board.getLighting();
    const colors = { foregroundColor: foregroundColor.toHex(), backgroundColor: backgroundColor.toHex() };
    return { ...asTexts(numbers), ...colors };
  }
  setLighting = (record: SdkLighting) => nothing(this.#board.setLighting(record));
  openLighting = () => nothing(this.#board.openLighting());
  closedLighting = () => nothing(this.#board.closedLighting());
  initCustomNumber = async () => {};
  async initCustomLightValue() {
    const colors = await this.#board.initCustomLightValue(this.lightLayer);
    // Keyed by key index instead of listed. If an index came twice, the later color would win.
    return { keysColor1: Object.fromEntries(colors.map(({ index, color }) => [index, color.toHex()])) };
  }
  setCustomLighting(list: KeyColor[]): Promise<void> {
    // The board's call takes only the list, so the layer has to be set on its manager before the
    // write.
    this.#sdk.lightLayer = this.lightLayer;
    return nothing(this.#board.setCustomLighting(list));
  }

  // SOCD and Game Lock
  initSocdPower = async () => (await this.#board.initSocdPower()).power;
  setSocdPower = (on: boolean) => nothing(this.#board.setSocdPower(on));
  initSocdData = async () => (await this.#board.initSocdData()).map(asStored);
  setSocdData = (list: SdkSocdRule[], type: string) => nothing(this.#board.setSocdData(list, type));
  async getSocdByIndex(slot: number) {
    const rule = await this.#board.getSocdByIndex(slot);
    return rule ? asStored(rule.data) : undefined;
  }
  getWinLock = async () => withSixKeyMode(await this.#board.getWinLock());
  setWinLock = (rules: Partial<GameLockRules>) => nothing(this.#board.setWinLock(rules));

  /**
   * Makes one save method that answers with nothing but the slot's index. Private methods exist
   * before fields are initialized, so the fields above can call this, and `#board` is looked up
   * only when a save runs.
   */
  #saver(name: "saveDKS" | "saveMT" | "saveTGL" | "saveRS") {
    return async (payload: AdvancedKeyPayload) => ({
      advKey: { index: (await this.#board[name](payload)).index },
    });
  }

  #storeAction(index: number, layer: KeyLayer, action: Partial<SdkKey>): Promise<void> {
    // Fields that the action doesn't name keep the values of a new `Key`.
    return nothing(this.#board.setKey([{ index, key: Object.assign(new Key(), action) }], layer));
  }
}

export const LEAST_KEYBOARD_MODULE = { HIDManager: LeastManager, Key, Color } satisfies HeSdkModule;

/**
 * Hides what the board answered, even a `false`. A rejection still reaches the caller.
 */
async function yes(answer: Promise<unknown>): Promise<true> {
  await answer;
  return true;
}

async function nothing(answer: Promise<unknown>): Promise<void> {
  await answer;
}

/**
 * Converts the values one level deep: `{ index: 7 }` becomes `{ index: "7" }`, and a missing value
 * becomes the text "undefined".
 */
function asTexts(numbers: object): Record<string, string> {
  return Object.fromEntries(Object.entries(numbers).map(([name, number]) => [name, String(number)]));
}

/**
 * Used for the answer of `getWinLock` and for the `winLockChanged` event, so both name the field
 * `is6KeyMode`.
 */
function withSixKeyMode(all: unknown) {
  const { is6Key, ...rules } = all as GameLockRules;
  return { ...rules, is6KeyMode: is6Key };
}

/** Returns a rule with the usages that the firmware stores. For Backslash as the second key, that is another one. */
function asStored({ index, model, keyCode1, keyCode2 }: SdkSocdRule) {
  return { index, model, key1: { hidCode: keyCode1 }, key2: { hidCode: keyCode2 === 49 ? 50 : keyCode2 } };
}

function asBuffer(report: unknown): { data: ArrayBuffer } {
  // `slice` copies just the bytes in view. Without it, `buffer` would be the whole underlying
  // buffer: for a view of 4 bytes in a buffer of 8, all 8.
  return { data: (report as { data: Uint8Array<ArrayBuffer> }).data.slice().buffer };
}
