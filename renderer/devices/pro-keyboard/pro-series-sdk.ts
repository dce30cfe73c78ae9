/*
 * Reads and changes the settings, lights, keys, colors and macros of a wired keyboard through the
 * frames of the inherited connection. Settings and both lights share one function block, so a
 * change reads the block, patches it and writes it back as one queued edit. Key and color tables
 * are patched in the same way, while a single key is written directly to its place. The protected
 * methods do the sending without queuing, so their callers have to wrap them in an edit.
 */
import { byteSum, clampWhole } from "../hid/bytes";
import { pause } from "../hid/pause";
import type {
  AccentLightingState,
  KeyboardSettings,
  KeyColorEntry,
  MechanicalKeyEntry,
  MechanicalLightingState,
  MechanicalManager,
} from "../mechanical-manager";
import { sealedWrites } from "../sealed-writes";
import { emptyMacroHeader } from "./macro-image";
import { ProConnection } from "./pro-connection";
import { DEVICE_INFO_BYTES, PROTOCOL_V2, type ProDeviceInfo, parseDeviceInfo } from "./pro-device-info";
import { COMMAND } from "./pro-frames";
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

/** Stored value of the slowest speed. Stored speeds are reversed. */
export const SPEED_RAW_MAX = 6;

/**
 * Block lengths for the second protocol and later, and for the first one. The later block is 12
 * bytes longer.
 */
const FUNCTION_BYTES = 59;
const FIRST_FUNCTION_BYTES = 47;
const FUNCTION_WRITE_BYTES = 64;
/**
 * Time in milliseconds until a written function block is applied. The boards answer before that, and still
 * report the old block.
 */
const APPLY_TIME = 150;
/** The same time for a factory reset. */
const RESET_TIME = 400;

/** Controls a PRO keyboard that is connected by cable. */
export class HIDManager extends ProConnection implements MechanicalManager {
  /**
   * The wide string type lets a subclass set another family.
   */
  readonly protocolFamily: string = "ov-pro";
  macroMemoryBytes = PRO_SERIES_MACRO_MEMORY_BYTES;
  macroSlotCount = PRO_SERIES_MACRO_SLOT_COUNT;
  /** The device information and the light matrix never change. */
  #deviceInfo: ProDeviceInfo | null = null;
  #lightMatrix: Uint8Array | null = null;
  /**
   * The effect that the accent light showed at the last read. It is handed to the decoder, so that
   * a light that is off can still report its effect.
   */
  #lastAccentMode = 0;

  getSDKVersion(): string {
    return "ov-pro-webhid-7";
  }

  // Settings and lights, all in the function block

  protected readInfoBytes(): Promise<Uint8Array> {
    return this.readBytes(COMMAND.deviceInfo, DEVICE_INFO_BYTES);
  }

  async readDeviceInfo(): Promise<ProDeviceInfo> {
    // Asked once per manager and then kept, so later calls cost no exchange.
    if (!this.#deviceInfo) {
      this.#deviceInfo = parseDeviceInfo(await this.readInfoBytes());
      // A reported count of 0 falls back to eight slots. Until this has run, macroSlotCount is
      // only the default.
      this.macroSlotCount = this.#deviceInfo.macroUnits || PRO_SERIES_MACRO_SLOT_COUNT;
    }
    return this.#deviceInfo;
  }

  /**
   * Returns the block at the length that the protocol defines, 59 or 47 bytes. The array is the
   * caller's to patch.
   */
  async readFuncInfo(): Promise<Uint8Array<ArrayBuffer>> {
    const { protocol } = await this.readDeviceInfo();
    return this.readBytes(
      COMMAND.readFunctions,
      protocol >= PROTOCOL_V2 ? FUNCTION_BYTES : FIRST_FUNCTION_BYTES,
    );
  }

  async writeFuncInfo(block: Uint8Array): Promise<void> {
    // The frame is always 64 bytes. A 47-byte block from the first protocol therefore goes out
    // with 17 zero bytes after it.
    const bytes = new Uint8Array(FUNCTION_WRITE_BYTES);
    bytes.set(block.subarray(0, FUNCTION_BYTES));
    await this.writeFunctions(bytes);
  }

  protected async writeFunctions(block: Uint8Array): Promise<void> {
    await this.writeBytes(COMMAND.writeFunctions, block);
    // The wait belongs to the edit. Without it the next queued edit could read the old block and
    // write it back over this change.
    await pause(APPLY_TIME);
  }

  /**
   * Has to run inside an edit, because another change between the read and the write would be
   * lost. If the callback throws, the block isn't written.
   */
  protected async patchFunctions(update: (block: Uint8Array) => void): Promise<void> {
    const block = await this.readFuncInfo();
    update(block);
    await this.writeFuncInfo(block);
  }

  /** Returns the stored value of the slowest speed for each zone, because stored speeds are reversed. */
  protected async fastest(): Promise<{ backlight: number; accent: number }> {
    // With 6, speed 0 is stored as 6 and speed 6 as 0. A subclass can return a different value for
    // each zone.
    return { backlight: SPEED_RAW_MAX, accent: SPEED_RAW_MAX };
  }

  async getKeyboardConfig() {
    const info = await this.readDeviceInfo();
    return readConfig(info, await this.readFuncInfo());
  }

  /** Returns everything in the function block from one read, after all queued edits. */
  readFunctionState() {
    return this.port.edits.run(async () => {
      const info = await this.readDeviceInfo();
      const { backlight, accent } = await this.fastest();
      // All three results come from this one block, so they can't show different moments.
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
        // The result is false if the block has no place for a sleep time. Throwing here, before
        // the write, also discards any other settings already patched into the copy.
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

  /** Does nothing, because the effect is part of the lighting record. */
  async setLightingEffect(_mode: number): Promise<boolean> {
    return true;
  }

  async writeLighting(lighting: MechanicalLightingState): Promise<void> {
    const { backlight } = await this.fastest();
    // The block is read when the edit gets its turn, not when the method is called, so changes
    // queued earlier are kept.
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

  /**
   * Decodes the accent light and remembers its effect for the next call. Every read of this light
   * has to pass through here, or the remembered effect goes stale.
   */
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
      // The whole table is read first, so keys that aren't in the entries keep their assignment.
      const table = await this.readBytes(layerCommand(COMMAND.readKeyMap, layer), TABLE_BYTES);
      patchKeys(table, entries);
      await this.writeBytes(layerCommand(COMMAND.writeKeyMap, layer), table, SLOT_BYTES);
    });
  }

  async writeKey(entry: MechanicalKeyEntry, layer = 0): Promise<void> {
    const { index } = entry;
    // The index becomes a byte offset below, so an index outside the table would address other
    // bytes. The check runs before the edit is queued.
    if (!isKeySlot(index)) throw new Error(`${this.deviceLabel()} has no key ${index}.`);
    // One exchange covers exactly this key's slot, so the table needn't be read first.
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

  /** Reads the colors that the keys are showing right now, with any effect. */
  async readLiveKeyColors(): Promise<KeyColorEntry[]> {
    const { protocol } = await this.readDeviceInfo();
    // The two protocols use different commands for live colors, while the reply is decoded alike.
    return this.readColors(protocol >= PROTOCOL_V2 ? COMMAND.liveColors : COMMAND.firstLiveColors);
  }

  protected async readColors(command: number): Promise<KeyColorEntry[]> {
    const colors = await this.readBytes(command, TABLE_BYTES);
    // The light matrix tells which slots have a light. A slot without one, such as the knob, reads
    // black.
    return colorEntries(colors, await this.#readLightMatrix());
  }

  /**
   * Needs an edit around it, like patchFunctions, because it writes the whole table back.
   */
  protected async patchColors(entries: readonly KeyColorEntry[]): Promise<void> {
    const colors = await this.readBytes(COMMAND.readColors, TABLE_BYTES);
    patchColors(colors, await this.#readLightMatrix(), entries);
    await this.writeBytes(COMMAND.writeColors, colors, SLOT_BYTES);
  }

  async #readLightMatrix(): Promise<Uint8Array> {
    // The first use reads the matrix, and later ones take the kept copy.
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
    // The image fills the whole memory. The zeros after the given bytes replace what is left of
    // longer macros.
    const image = new Uint8Array(macroMemoryBytes);
    image.set(bytes);
    await this.edit(() => this.putMacros(image));
  }

  /**
   * Writes the macro memory. The last frame is sent twice, for keyboards that store the memory when its end
   * is written.
   */
  protected async putMacros(image: Uint8Array): Promise<void> {
    const writes = sealedWrites(image, this.transport.readChunkBytes, emptyMacroHeader());
    // The slice picks the last but one write: for A, B, C the order sent is A, B, C, B. If there
    // is only one write, nothing is repeated.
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
    // The wait is part of the edit, so the next queued edit starts after the reset has had its
    // time.
    await pause(RESET_TIME);
  }
}

/** Returns the command for a layer. Each layer has its own commands. */
function layerCommand(first: number, layer: number): number {
  // The commands of neighboring layers are two apart, so layer 3 uses first + 6. Layers outside 0
  // to 3 are moved to the nearest end: 7 is treated as 3.
  return first + 2 * clampWhole(layer, 0, 3);
}
