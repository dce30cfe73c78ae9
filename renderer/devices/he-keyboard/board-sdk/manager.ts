import { sameBytes } from "../../hid/bytes";
import type { SdkLayout } from "../../keyboard-manager";
import type {
  CalibrationEvent,
  HeSdkManager,
  KeyColor,
  LiveDepthSample,
  SdkDeviceIdentity,
  SdkKey,
  SdkSocdRule,
} from "../sdk-types";
import { ADVANCED_KEYS, POOL_SLOTS } from "./advanced-keys";
import { COMMAND, DONE, READ } from "./commands";
import { DEVICE, gameLockRules } from "./device-info";
import { dataOf } from "./frames";
import { checkProfile, readProfile, writeProfile } from "./hardware-profile";
import { KEY_MAP } from "./key-map";
import { LIGHTING, writeColors } from "./lighting";
import { type Board, BoardLink } from "./link";
import { MACRO_MEMORY } from "./macros";
import { calibrationProgress, depthSamples, PERFORMANCE } from "./performance";
import { BoardProtocol } from "./protocol";
import { openFile, sealFile } from "./sealed-file";
import { SOCD, SOCD_SLOTS } from "./socd";

/**
 * Members of the manager that need only the keyboard. Each call is one turn on the link. They don't call each
 * other through the manager, because the page wraps some of them to translate slots.
 */
const OPERATIONS = {
  ...DEVICE,
  ...PERFORMANCE,
  ...KEY_MAP,
  ...MACRO_MEMORY,
  ...ADVANCED_KEYS,
  ...LIGHTING,
  ...SOCD,
};

type Operations = typeof OPERATIONS;
type Calls = {
  [Name in keyof Operations]: Operations[Name] extends (board: Board, ...values: infer Values) => infer Answer
    ? (...values: Values) => Answer
    : never;
};

const START = 0x01;
const STOP = 0x00;
/**
 * Milliseconds between two reports of the depth stream. This is smooth on any display and causes little load.
 */
const DEPTH_INTERVAL = 4;

/** Connects Studio to a Hall-effect keyboard. Keys are identified by the firmware's slots here. */
class BoardManager {
  readonly hidProtocol: BoardProtocol;
  readonly maxSlots = POOL_SLOTS;
  readonly maxSocdSlots = SOCD_SLOTS;
  device?: SdkDeviceIdentity;
  layout: SdkLayout | null = null;
  /** The color layer that the next write of key colors changes. */
  lightLayer = 0;
  /** The rules that the page wrote last. The current ones are always read from the keyboard. */
  socdData: SdkSocdRule[] = [];
  readonly #link: BoardLink;
  #info: Uint8Array = new Uint8Array();
  #hearDepth: ((sample: LiveDepthSample) => void) | null = null;
  #hearCalibration: ((event: CalibrationEvent) => void) | null = null;

  constructor() {
    this.#link = new BoardLink({
      heard: (bytes, isAnswer) => this.#hear(bytes, isAnswer),
      left: () => {
        this.#hearDepth = null;
        this.#hearCalibration = null;
        this.hidProtocol.emit("disconnected");
      },
    });
    this.hidProtocol = new BoardProtocol(this.#link);
    const calls = Object.entries<(board: Board, ...values: never[]) => Promise<unknown>>(OPERATIONS).map(
      ([name, operation]) => [
        name,
        (...values: never[]) => this.#link.turn(name, (board) => operation(board, ...values)),
      ],
    );
    Object.assign(this, Object.fromEntries(calls));
  }

  get hidDevice(): HIDDevice | null {
    return this.#link.device;
  }

  getSDKVersion(): string {
    return "hid-manager 1.0.11 build 20260429";
  }

  /** Listens to "disconnected", or to "winLockChanged" when Game Lock changes on the keyboard. */
  on(name: string, handler: (value?: unknown) => void): () => void {
    return this.hidProtocol.on(name, handler);
  }

  setLayout(layout: SdkLayout): void {
    this.layout = layout;
  }

  /** Opens the device without sending anything, so that this also works if it never answers. */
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

  /** Starts the depth stream. The keyboard reports all its sensors, even those without a key of their own. */
  openTriggerTest(_keys: SdkKey[], handler: (sample: LiveDepthSample) => void): Promise<typeof DONE> {
    return this.#link.turn("openTriggerTest", async (board) => {
      await board.write(COMMAND.depth, START, [DEPTH_INTERVAL]);
      this.#hearDepth = handler;
      return DONE;
    });
  }

  async closeTriggerTest(): Promise<typeof DONE> {
    if (!this.hidDevice) return DONE;
    return this.#link.turn("closeTriggerTest", async (board) => {
      this.#hearDepth = null;
      await board.write(COMMAND.depth, STOP);
      return DONE;
    });
  }

  startAllKey(handler: (event: CalibrationEvent) => void): Promise<typeof DONE> {
    return this.#link.turn("startAllKey", async (board) => {
      await board.write(COMMAND.calibration, START);
      this.#hearCalibration = handler;
      return DONE;
    });
  }

  stopAllKey(): Promise<typeof DONE> {
    return this.#link.turn("stopAllKey", async (board) => {
      await board.write(COMMAND.calibration, STOP);
      this.#hearCalibration = null;
      return DONE;
    });
  }

  setCustomLighting(list: KeyColor[]): Promise<typeof DONE> {
    const layer = this.lightLayer;
    return this.#link.turn("setCustomLighting", async (board) => {
      await writeColors(board, layer, list);
      return DONE;
    });
  }

  async exportProfile({ encrypt = false, password = "" }): Promise<Blob> {
    if (encrypt && !password) throw new Error("Enter a password to encrypt the export.");
    const profile = await this.#link.turn("exportProfile", readProfile);
    const file = await sealFile(profile, encrypt ? password : "");
    return new Blob([file], { type: "application/octet-stream" });
  }

  /** Checks the whole file before it changes anything. */
  async importProfile(
    file: Blob,
    { password = "", resetBeforeImport = false, validateOnly = false } = {},
  ): Promise<typeof DONE> {
    const profile = await openFile(new Uint8Array(await file.arrayBuffer()), password);
    return this.#link.turn("importProfile", async (board) => {
      await checkProfile(board, profile);
      if (!validateOnly) await writeProfile(board, profile, resetBeforeImport);
      return DONE;
    });
  }

  #hear(bytes: Uint8Array<ArrayBuffer>, isAnswer: boolean): void {
    this.hidProtocol.emit("reportData", { data: bytes });
    const data = dataOf(bytes);
    if (bytes[0] === COMMAND.info) this.#hearInfo(data, isAnswer);
    if (bytes[1] !== READ) return;
    if (bytes[0] === COMMAND.depth) for (const sample of depthSamples(data)) this.#hearDepth?.(sample);
    if (bytes[0] === COMMAND.calibration) this.#hearCalibration?.(calibrationProgress(data));
  }

  /**
   * Reports a change of Game Lock. Answers to the firmware updater also arrive here, so only changes count.
   */
  #hearInfo(info: Uint8Array, isAnswer: boolean): void {
    const isNews = !isAnswer && this.#info.length > 0 && !sameBytes(info, this.#info);
    this.#info = info;
    if (isNews) this.hidProtocol.emit("winLockChanged", gameLockRules(info));
  }
}

export type HIDManager = BoardManager & Calls;
export const HIDManager = BoardManager as unknown as new () => HIDManager satisfies new () => HeSdkManager;
