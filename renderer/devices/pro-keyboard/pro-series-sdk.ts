import { byteSum, spans } from "../hid/bytes";
import { NamedListeners } from "../hid/listeners";
import { pause } from "../hid/pause";
import type { SdkLayout } from "../keyboard-manager";
import { KeyboardPort } from "../keyboard-port";
import type {
  AccentLightingState,
  KeyboardSettings,
  KeyColorEntry,
  ManagerEvents,
  MechanicalKeyEntry,
  MechanicalLightingState,
  MechanicalManager,
} from "../mechanical-manager";
import { sealedWrites } from "../sealed-writes";
import { emptyMacroHeader } from "./macro-image";
import { DEVICE_INFO_BYTES, PROTOCOL_V2, type ProDeviceInfo, parseDeviceInfo } from "./pro-device-info";
import {
  COMMAND,
  DATA_AT,
  judgeReply,
  type ProRequest,
  repeatsRequest,
  requestFrame,
  SessionExpired,
} from "./pro-frames";
import {
  readAccentLight,
  readBacklight,
  readConfig,
  writeAccentLight,
  writeBacklight,
  writeSettings,
} from "./pro-function-block";
import {
  colorEntries,
  isKeySlot,
  KEY_SLOT_COUNT,
  keyBytes,
  keyEntries,
  patchColors,
  patchKeys,
  SLOT_BYTES,
  TABLE_BYTES,
} from "./pro-key-tables";
import { PRO_SERIES_MACRO_MEMORY_BYTES, PRO_SERIES_MACRO_SLOT_COUNT } from "./pro-series-macros";

export { hsvBytesToRgb, rgbToHsvBytes } from "../hsv-bytes";
export { Key } from "../mechanical-manager";

/** The stored speed runs backwards from here. */
export const SPEED_RAW_MAX = 6;

const FUNCTION_BYTES = 59;
const FIRST_FUNCTION_BYTES = 47;
const FUNCTION_WRITE_BYTES = 64;
const RETRY_PAUSE = 100;
/** The boards answer before they apply a written function block, and until then still hold the one before. */
const APPLY_TIME = 150;

/** What the way to the keyboard allows. */
export interface Transport {
  reportBytes: number;
  /** Data bytes in a frame, read or written. */
  readChunkBytes: number;
  /** Least time from one frame sent to the next. */
  commandIntervalMs: number;
  replyTimeoutMs: number;
  stopCommunicationOnClose: boolean;
}

export const CABLE: Transport = {
  reportBytes: 64,
  readChunkBytes: 56,
  commandIntervalMs: 0,
  replyTimeoutMs: 1800,
  stopCommunicationOnClose: true,
};

/** Drives a PRO keyboard by cable. */
export class HIDManager extends NamedListeners<ManagerEvents> implements MechanicalManager {
  readonly protocolFamily: string = "ov-pro";
  layout: SdkLayout | null = null;
  macroMemoryBytes = PRO_SERIES_MACRO_MEMORY_BYTES;
  macroSlotCount = PRO_SERIES_MACRO_SLOT_COUNT;
  protected transport = CABLE;
  protected readonly port = new KeyboardPort({
    deviceLabel: () => this.deviceLabel(),
    report: (bytes) => this.receive(bytes),
    removed: () => {
      this.port.device = null;
      this.emit("disconnected", undefined);
    },
  });
  /** Neither this nor the light matrix ever changes. */
  #deviceInfo: ProDeviceInfo | null = null;
  #lightMatrix: Uint8Array | null = null;
  #lastAccentMode = 0;
  #lastSent = Number.NEGATIVE_INFINITY;

  get hidDevice(): HIDDevice | null {
    return this.port.device;
  }

  get functionQueue(): Promise<void> {
    return this.port.edits.idle;
  }

  setLayout(layout: SdkLayout): void {
    this.layout = layout;
  }

  deviceLabel(): string {
    return this.layout?.product || "OV Pro keyboard";
  }

  getSDKVersion(): string {
    return "ov-pro-webhid-7";
  }

  async openDevice(device?: HIDDevice | null): Promise<HIDDevice | null> {
    if (!device) return null;
    await this.port.open(device);
    await this.startCommunication();
    return device;
  }

  async close(): Promise<void> {
    if (!this.hidDevice?.opened || !this.transport.stopCommunicationOnClose) return this.port.close();
    // In one turn of the queue, so that no command waiting behind it reopens the session.
    return this.port.commands.run(async () => {
      await this.transmit({ command: COMMAND.endSession }).catch(() => {});
      await this.port.close();
    });
  }

  // Frames

  startCommunication(): Promise<Uint8Array> {
    return this.exchange({ command: COMMAND.startSession });
  }

  /** One frame with its reply. When the session had expired, the same turn of the queue starts it again. */
  exchange(request: ProRequest, timeout?: number): Promise<Uint8Array> {
    return this.port.commands.run(async () => {
      try {
        return await this.transmit(request, timeout);
      } catch (error) {
        if (!(error instanceof SessionExpired) || !this.restartsSession(request)) throw error;
        await this.transmit({ command: COMMAND.startSession }, timeout);
        return this.transmit(request, timeout);
      }
    });
  }

  protected restartsSession({ command }: ProRequest): boolean {
    return command !== COMMAND.startSession;
  }

  protected sessionExpired(): SessionExpired {
    return new SessionExpired(`${this.deviceLabel()} needs a new configuration session.`);
  }

  /** Sends a frame at once; only a turn of the command queue may do so. */
  protected async transmit(
    request: ProRequest,
    timeout = this.transport.replyTimeoutMs,
  ): Promise<Uint8Array> {
    const { command } = request;
    for (let early = this.#tooEarly(); early > 0; early = this.#tooEarly()) await pause(early);
    this.#lastSent = performance.now();
    return this.port.ask(requestFrame(request, this.transport.reportBytes), {
      within: timeout,
      timeoutText: `${this.deviceLabel()} did not answer command 0x${command.toString(16).toUpperCase()}.`,
      echoes: (frame) => repeatsRequest(frame, request),
      judge: (frame) => {
        const verdict = judgeReply(frame, command);
        if (verdict === "expired") throw this.sessionExpired();
        return verdict === "answer" ? frame : undefined;
      },
    });
  }

  #tooEarly(): number {
    return this.#lastSent + this.transport.commandIntervalMs - performance.now();
  }

  protected receive(bytes: Uint8Array): void {
    this.port.replies.offer(bytes);
  }

  async readBytes(command: number, total: number): Promise<Uint8Array<ArrayBuffer>> {
    const bytes = new Uint8Array(total);
    for (const { offset, length } of spans(total, this.transport.readChunkBytes)) {
      const reply = await this.readChunk({ command, offset, length });
      bytes.set(reply.subarray(DATA_AT, DATA_AT + length), offset);
    }
    return bytes;
  }

  protected async readChunk(request: ProRequest): Promise<Uint8Array> {
    try {
      return await this.exchange(request);
    } catch (error) {
      if (!this.hidDevice?.opened) throw error;
      await pause(RETRY_PAUSE);
      return this.exchange(request);
    }
  }

  /** `recordBytes` keeps records of that size whole, should the write be cut off between two frames. */
  async writeBytes(command: number, bytes: Uint8Array, recordBytes = 1): Promise<void> {
    const { readChunkBytes } = this.transport;
    for (const { offset, length } of spans(bytes.length, readChunkBytes - (readChunkBytes % recordBytes))) {
      await this.exchange({ command, offset, length, data: bytes.subarray(offset, offset + length) });
    }
  }

  /** An edit of several frames, in a session that was just started, with no other edit in between. */
  protected edit<T>(task: () => Promise<T>): Promise<T> {
    return this.port.edits.run(async () => {
      await this.startCommunication();
      return task();
    });
  }

  // Settings and lights, all in the function block

  protected readInfoBytes(): Promise<Uint8Array> {
    return this.readBytes(COMMAND.deviceInfo, DEVICE_INFO_BYTES);
  }

  async readDeviceInfo(): Promise<ProDeviceInfo> {
    if (!this.#deviceInfo) {
      this.#deviceInfo = parseDeviceInfo(await this.readInfoBytes());
      this.macroSlotCount = this.#deviceInfo.macroUnits || PRO_SERIES_MACRO_SLOT_COUNT;
    }
    return this.#deviceInfo;
  }

  async readFuncInfo(): Promise<Uint8Array<ArrayBuffer>> {
    const { protocol } = await this.readDeviceInfo();
    return this.readBytes(
      COMMAND.readFunctions,
      protocol >= PROTOCOL_V2 ? FUNCTION_BYTES : FIRST_FUNCTION_BYTES,
    );
  }

  async writeFuncInfo(block: Uint8Array): Promise<void> {
    const bytes = new Uint8Array(FUNCTION_WRITE_BYTES);
    bytes.set(block.subarray(0, FUNCTION_BYTES));
    await this.writeFunctions(bytes);
  }

  protected async writeFunctions(block: Uint8Array): Promise<void> {
    await this.writeBytes(COMMAND.writeFunctions, block);
    await pause(APPLY_TIME);
  }

  protected async patchFunctions(update: (block: Uint8Array) => void): Promise<void> {
    const block = await this.readFuncInfo();
    update(block);
    await this.writeFuncInfo(block);
  }

  /** The number from which each zone's stored speed runs backwards. */
  protected async fastest(): Promise<{ backlight: number; accent: number }> {
    return { backlight: SPEED_RAW_MAX, accent: SPEED_RAW_MAX };
  }

  async getKeyboardConfig() {
    const info = await this.readDeviceInfo();
    return readConfig(info, await this.readFuncInfo());
  }

  /** Everything in the function block from one read, after the edits queued before. */
  readFunctionState() {
    return this.port.edits.run(async () => {
      const info = await this.readDeviceInfo();
      const { backlight, accent } = await this.fastest();
      const block = await this.readFuncInfo();
      return {
        config: readConfig(info, block),
        lighting: readBacklight(block, backlight),
        knobLighting: this.#accentLight(block, accent),
      };
    });
  }

  async updateSettings(settings: KeyboardSettings): Promise<boolean> {
    await this.edit(() =>
      this.patchFunctions((block) => {
        if (writeSettings(block, settings)) return;
        throw new Error(`${this.deviceLabel()} does not store sleep times.`);
      }),
    );
    return true;
  }

  setAutoSleepTime(seconds: number): Promise<boolean> {
    return this.updateSettings({ autoSleepTime: seconds });
  }

  async readLighting(): Promise<MechanicalLightingState> {
    const { backlight } = await this.fastest();
    return readBacklight(await this.readFuncInfo(), backlight);
  }

  /** The effect is part of the lighting record. */
  async setLightingEffect(_mode: number): Promise<boolean> {
    return true;
  }

  async writeLighting(lighting: MechanicalLightingState): Promise<void> {
    const { backlight } = await this.fastest();
    await this.edit(() => this.patchFunctions((block) => writeBacklight(block, lighting, backlight)));
  }

  async readKnobLighting(): Promise<AccentLightingState> {
    const { accent } = await this.fastest();
    return this.#accentLight(await this.readFuncInfo(), accent);
  }

  async writeKnobLighting(lighting: AccentLightingState): Promise<void> {
    const { accent } = await this.fastest();
    await this.edit(() => this.patchFunctions((block) => writeAccentLight(block, lighting, accent)));
  }

  #accentLight(block: Uint8Array, fastest: number): AccentLightingState {
    const light = readAccentLight(block, fastest, this.#lastAccentMode);
    this.#lastAccentMode = light.mode;
    return light;
  }

  // Keys

  async readKeyMap(layer = 0): Promise<MechanicalKeyEntry[]> {
    return keyEntries(await this.readBytes(layerCommand(COMMAND.readKeyMap, layer), TABLE_BYTES));
  }

  async writeKeyMap(entries: readonly MechanicalKeyEntry[], layer = 0): Promise<void> {
    await this.edit(async () => {
      const table = await this.readBytes(layerCommand(COMMAND.readKeyMap, layer), TABLE_BYTES);
      patchKeys(table, entries);
      await this.writeBytes(layerCommand(COMMAND.writeKeyMap, layer), table, SLOT_BYTES);
    });
  }

  async writeKey(entry: MechanicalKeyEntry, layer = 0): Promise<void> {
    const { index } = entry;
    if (!isKeySlot(index)) throw new Error(`${this.deviceLabel()} has no key ${index}.`);
    await this.edit(() =>
      this.exchange({
        command: layerCommand(COMMAND.writeKeyMap, layer),
        offset: index * SLOT_BYTES,
        length: SLOT_BYTES,
        data: keyBytes(entry),
      }),
    );
  }

  async readKeyColors(): Promise<KeyColorEntry[]> {
    return this.readColors(COMMAND.readColors);
  }

  async writeKeyColors(entries: readonly KeyColorEntry[]): Promise<void> {
    await this.edit(() => this.patchColors(entries));
  }

  /** The colours that the keys show at this moment, whatever the effect. */
  async readLiveKeyColors(): Promise<KeyColorEntry[]> {
    const { protocol } = await this.readDeviceInfo();
    return this.readColors(protocol >= PROTOCOL_V2 ? COMMAND.liveColors : COMMAND.firstLiveColors);
  }

  protected async readColors(command: number): Promise<KeyColorEntry[]> {
    const colors = await this.readBytes(command, TABLE_BYTES);
    return colorEntries(colors, await this.#readLightMatrix());
  }

  protected async patchColors(entries: readonly KeyColorEntry[]): Promise<void> {
    const colors = await this.readBytes(COMMAND.readColors, TABLE_BYTES);
    patchColors(colors, await this.#readLightMatrix(), entries);
    await this.writeBytes(COMMAND.writeColors, colors, SLOT_BYTES);
  }

  async #readLightMatrix(): Promise<Uint8Array> {
    this.#lightMatrix ??= await this.readBytes(COMMAND.lightMatrix, KEY_SLOT_COUNT);
    return this.#lightMatrix;
  }

  // Macros

  async readMacroData(): Promise<Uint8Array> {
    return this.readBytes(COMMAND.readMacros, this.macroMemoryBytes);
  }

  async writeMacroData(bytes: Uint8Array): Promise<void> {
    const { macroMemoryBytes } = this;
    if (bytes.length > macroMemoryBytes) {
      throw new Error(`These macros need ${bytes.length} bytes; this keyboard has ${macroMemoryBytes}.`);
    }
    const image = new Uint8Array(macroMemoryBytes);
    image.set(bytes);
    await this.edit(() => this.putMacros(image));
  }

  /** The last frame goes out once more, for keyboards that store the memory when its end is written. */
  protected async putMacros(image: Uint8Array): Promise<void> {
    const writes = sealedWrites(image, this.transport.readChunkBytes, emptyMacroHeader());
    for (const { offset, length, data } of [...writes, ...writes.slice(-2, -1)]) {
      const checksum = byteSum(data);
      await this.exchange({ command: COMMAND.writeMacros, offset, length, data, checksum });
    }
  }

  async resetKeyboard(): Promise<boolean> {
    await this.edit(() => this.sendReset());
    return true;
  }

  protected async sendReset(): Promise<void> {
    await this.exchange({ command: COMMAND.factoryReset, length: this.transport.readChunkBytes });
  }
}

/** Each layer has commands of its own. */
function layerCommand(first: number, layer: number): number {
  return first + 2 * Math.min(3, Math.max(0, Math.trunc(Number(layer)) || 0));
}
