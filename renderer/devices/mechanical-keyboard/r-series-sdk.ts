/*
 * Reads and changes a keyboard's settings, key map, colors, backlight and macros through 64-byte
 * reports. Public methods build a command, `exchange` wraps it in a report, and one
 * `OrderedExchange` sends it and receives what the port delivers. Reads go through `#wire.read`;
 * changes run as tasks of the port's `edits`, so reading a table, altering it and writing it back
 * stay together. Set the layout before using keys or colors, because it determines the size of
 * their tables.
 */
import { clampByte, littleEndian, readLittleEndian, spans } from "../hid/bytes";
import { NamedListeners } from "../hid/listeners";
import type { SdkLayout } from "../keyboard-manager";
import { KeyboardPort } from "../keyboard-port";
import type {
  KeyColorEntry,
  ManagerEvents,
  MechanicalKeyboardConfig,
  MechanicalKeyEntry,
  MechanicalLightingState,
  MechanicalManager,
} from "../mechanical-manager";
import { sealedWrites } from "../sealed-writes";
import { OrderedExchange } from "./ordered-exchange";
import { OVR61_MACRO_MEMORY_BYTES } from "./ovr61-macros";

export { Key } from "../mechanical-manager";

const REPORT_BYTES = 64;
const PREFIX = 0x06;
const KEY_BYTES = 4;
const COLOR_BYTES = 3;
/** Number of table bytes in a reply, and in a write of keys or colors. */
const TABLE_CHUNK_BYTES = 56;
/**
 * With prefix, command, length and a two-byte offset, 59 data bytes fill the 64-byte report
 * exactly.
 */
const MACRO_WRITE_BYTES = 59;
const DEFAULT_SLOT_COUNT = 70;

/**
 * Second byte of a request, right after the prefix.
 */
const COMMAND = {
  config: 0x05,
  readKeyMap: 0x08,
  writeKeyMap: 0x09,
  readLighting: 0x0a,
  writeLighting: 0x0b,
  readMacros: 0x0c,
  writeMacros: 0x0d,
  reset: 0x0f,
  writeKey: 0x10,
  writeColors: 0x12,
  readColors: 0x13,
  effectLighting: 0x16,
  hardwareProfile: 0xfb,
  autoSleepTime: 0xfc,
} as const;
const RESET_MACROS = 0x04;
const RESET_ALL = 0xff;

/** Length that every read of keys or colors requests, whatever the reply contains. */
const TABLE_READ_LENGTH = 58;
/**
 * Where the settings start in a reply. The 11 bytes are type, one skipped byte, mode, brightness,
 * speed, direction, color mode, palette index, hue, saturation and value.
 */
const LIGHTING_AT = 5;
const LIGHTING_BYTES = 11;
const LIGHTING_MODE = 2;
const LIGHTING_CONFIG_TYPE = 1;
/** Length of a configuration with the sleep time. Older boards send a shorter one. */
const CONFIG_WITH_SLEEP_TIME = 16;

/** Controls an R Series keyboard. */
export class HIDManager extends NamedListeners<ManagerEvents> implements MechanicalManager {
  layout: SdkLayout | null = null;
  /**
   * Port and wire refer to each other. The port must come first because the wire's constructor
   * takes it; the port reaches the wire only inside a callback that runs later.
   */
  readonly #port = new KeyboardPort({
    deviceLabel: () => this.deviceLabel(),
    report: (bytes) => this.#wire.receive(bytes),
    removed: () => this.emit("disconnected", undefined),
  });
  readonly #wire = new OrderedExchange(this.#port, () => this.deviceLabel());

  get hidDevice(): HIDDevice | null {
    return this.#port.device;
  }

  setLayout(layout: SdkLayout): void {
    this.layout = layout;
  }

  /**
   * A positive whole count in the layout wins. Otherwise the highest numeric key index plus 1 is
   * used, so gaps in the numbering still get slots.
   */
  keySlotCount(): number {
    const { keySlotCount = 0, keys = [] } = this.layout ?? {};
    if (Number.isInteger(keySlotCount) && keySlotCount > 0) return keySlotCount;
    const indexes = keys.map(({ index }) => Number(index)).filter(Number.isFinite);
    return indexes.length ? Math.max(...indexes) + 1 : DEFAULT_SLOT_COUNT;
  }

  deviceLabel(): string {
    return this.layout?.product || "R-series keyboard";
  }

  getSDKVersion(): string {
    return "ovr-webhid-2";
  }

  async openDevice(device?: HIDDevice | null): Promise<HIDDevice | null> {
    // Without a device nothing is opened and null comes back, as when the user picks none.
    if (!device) return null;
    await this.#port.open(device);
    return device;
  }

  close(): Promise<void> {
    return this.#port.close();
  }

  exchange(payload: readonly number[]): Promise<Uint8Array> {
    const report = new Uint8Array(REPORT_BYTES);
    // Unused bytes stay 0. A payload of more than 63 bytes makes `set` throw before anything is
    // sent.
    report.set([PREFIX, ...payload]);
    return this.#wire.send(report);
  }

  async getKeyboardConfig(): Promise<MechanicalKeyboardConfig> {
    // Byte 2 of the reply is its data length and the data starts at byte 5, so 16 bytes are needed
    // to include the sleep time at 19 and 20. Profile and layer counts of 0 are reported as 1.
    const reply = await this.#wire.read(() => this.exchange([COMMAND.config]));
    const word = (offset: number) => readLittleEndian(reply, offset);
    const byte = (offset: number) => reply[offset] ?? 0;
    return {
      version: word(5),
      pid: word(7),
      firmware: word(9),
      workMode: byte(11),
      linkStatus: byte(12),
      battery: byte(13),
      charge: byte(14),
      profileCount: byte(15) || 1,
      profile: byte(16),
      layerCount: byte(17) || 1,
      layer: byte(18),
      autoSleepTime: byte(2) >= CONFIG_WITH_SLEEP_TIME ? word(19) : 0,
    };
  }

  async setHardwareProfile(profile: number): Promise<void> {
    await this.#edit(() => this.exchange([COMMAND.hardwareProfile, profile]));
  }

  async setAutoSleepTime(seconds: number): Promise<void> {
    // The 2 is the length of the value, which goes low byte first: 700 is sent as 0xbc, 0x02.
    await this.#edit(() => this.exchange([COMMAND.autoSleepTime, 2, 0, 0, ...littleEndian(seconds)]));
  }

  #edit<T>(task: () => Promise<T>): Promise<T> {
    return this.#port.edits.run(task);
  }

  // Keys

  async readKeyMap(layer = 0): Promise<MechanicalKeyEntry[]> {
    const table = await this.#readKeys(layer);
    return Array.from({ length: this.keySlotCount() }, (_, index) => {
      // `subarray` runs on to the table's end, but only the first four bytes are taken. Bytes past
      // the end read as 0.
      const [type = 0, code1 = 0, code2 = 0, code3 = 0] = table.subarray(KEY_BYTES * index);
      return { index, type, code1, code2, code3 };
    });
  }

  async writeKeyMap(entries: readonly MechanicalKeyEntry[], layer = 0): Promise<void> {
    await this.#edit(async () => {
      // The table is read inside the edit, so slots without an entry are written back with their
      // current values.
      const table = await this.#readKeys(layer);
      for (const entry of entries) {
        // Entries for slots the board lacks are skipped silently, unlike in `writeKey`. If an
        // index occurs twice, the last entry wins.
        if (this.#hasSlot(entry.index)) table.set(keyBytes(entry), KEY_BYTES * entry.index);
      }
      await this.#writeTable(COMMAND.writeKeyMap, table, layer);
    });
  }

  async writeKey(entry: MechanicalKeyEntry, layer = 0): Promise<void> {
    const { index } = entry;
    if (!this.#hasSlot(index)) throw new Error(`${this.deviceLabel()} has no key ${index}.`);
    // The keyboard addresses keys by byte offset: key 70 is at 280, sent as 0x18, 0x01. The length
    // in the command covers the three bytes before the key's own four.
    const place = littleEndian(KEY_BYTES * index);
    await this.#edit(() =>
      this.exchange([COMMAND.writeKey, 3 + KEY_BYTES, ...place, 0, layer, 0, ...keyBytes(entry)]),
    );
  }

  async readKeyColors(): Promise<KeyColorEntry[]> {
    const table = await this.#readColors();
    return Array.from({ length: this.keySlotCount() }, (_, index) => {
      const [r = 0, g = 0, b = 0] = table.subarray(COLOR_BYTES * index);
      return { index, r, g, b };
    });
  }

  async writeKeyColors(entries: readonly KeyColorEntry[]): Promise<void> {
    await this.#edit(async () => {
      // Colors have no layer, but like the key map they are read first so that unlisted keys keep
      // theirs.
      const table = await this.#readColors();
      for (const { index, r, g, b } of entries) {
        if (this.#hasSlot(index)) table.set([r, g, b].map(clampByte), COLOR_BYTES * index);
      }
      await this.#writeTable(COMMAND.writeColors, table);
    });
  }

  #hasSlot(index: number): boolean {
    return Number.isInteger(index) && index >= 0 && index < this.keySlotCount();
  }

  #readKeys(layer: number): Promise<Uint8Array> {
    return this.#readTable(KEY_BYTES * this.keySlotCount(), (offset) => [
      ...[COMMAND.readKeyMap, TABLE_READ_LENGTH, ...littleEndian(offset), 0, layer],
    ]);
  }

  #readColors(): Promise<Uint8Array> {
    return this.#readTable(COLOR_BYTES * this.keySlotCount(), (offset) => [
      ...[COMMAND.readColors, TABLE_READ_LENGTH, ...littleEndian(offset), 0, 0],
    ]);
  }

  #readTable(total: number, command: (offset: number, length: number) => number[]): Promise<Uint8Array> {
    // The whole table is a single `read`, not one per chunk, so a failure anywhere in the loop
    // fails the entire read.
    return this.#wire.read(async () => {
      const bytes = new Uint8Array(total);
      for (const { offset, length } of spans(total, TABLE_CHUNK_BYTES)) {
        // Table data starts at byte 8, and the last chunk may be shorter: 102 keys take 408 bytes,
        // seven chunks of 56 and one of 16.
        const part = (await this.exchange(command(offset, length))).subarray(8, 8 + length);
        // Throwing here keeps a partly filled table from being written back by the edit that asked
        // for it.
        if (part.length < length) throw new Error(`${this.deviceLabel()} sent an incomplete reply.`);
        bytes.set(part, offset);
      }
      return bytes;
    });
  }

  /**
   * Call it only inside `#edit`. The length sent is 3 higher than the chunk because it counts the
   * two zeros and the layer.
   */
  async #writeTable(command: number, table: Uint8Array, layer = 0): Promise<void> {
    for (const { offset, length } of spans(table.length, TABLE_CHUNK_BYTES)) {
      const chunk = table.subarray(offset, offset + length);
      await this.exchange([command, length + 3, ...littleEndian(offset), 0, layer, 0, ...chunk]);
    }
  }

  // Backlight

  async readLighting(): Promise<MechanicalLightingState> {
    const reply = await this.#wire.read(() => this.exchange([COMMAND.readLighting]));
    const data = reply.subarray(LIGHTING_AT);
    // The gap in the pattern skips the second byte, which has no field in the state.
    const [type = 0, , mode = 0, brightness = 0, speed = 0, direction = 0, colorMode = 0] = data;
    const [paletteIndex = 0, hue = 0, saturation = 0, value = 0] = data.subarray(7);
    return {
      type,
      mode,
      brightness,
      speed,
      direction,
      colorMode,
      paletteIndex,
      hue,
      saturation,
      value,
    };
  }

  /**
   * Activates an effect with its own stored settings. Selecting the active effect again would reset its
   * color.
   */
  async setLightingEffect(mode: number): Promise<MechanicalLightingState> {
    await this.#edit(async () => {
      const stored = await this.#wire.read(() =>
        this.exchange([COMMAND.effectLighting, 0, 0, 0, LIGHTING_CONFIG_TYPE, 0, mode]),
      );
      // `slice` copies, so setting the mode doesn't touch the reply itself.
      const data = stored.slice(LIGHTING_AT, LIGHTING_AT + LIGHTING_BYTES);
      data[LIGHTING_MODE] = mode;
      await this.#putLighting(data);
    });
    // Read back after the edit, so the caller gets the settings the keyboard reports, including
    // the effect's own color.
    return this.readLighting();
  }

  async writeLighting(lighting: MechanicalLightingState): Promise<void> {
    const { mode, brightness, speed, direction, colorMode, hue, saturation, value } = lighting;
    // The state's type and palette index aren't passed on: type 1 and index 0 are sent instead.
    // Mode 0 also forces color mode 0.
    const data = [mode, brightness, speed, direction, mode === 0 ? 0 : colorMode, 0, hue, saturation, value];
    await this.#edit(() => this.#putLighting([LIGHTING_CONFIG_TYPE, 0, ...data.map(clampByte)]));
  }

  async #putLighting(data: Iterable<number>): Promise<void> {
    await this.exchange([COMMAND.writeLighting, LIGHTING_BYTES, 0, 0, ...data]);
  }

  // Macros

  readMacroData(): Promise<Uint8Array> {
    // Unlike key and color reads, this requests the real chunk length. 4096 bytes take 73 chunks
    // of 56 and a last one of 8.
    return this.#readTable(OVR61_MACRO_MEMORY_BYTES, (offset, length) => [
      ...[COMMAND.readMacros, length, ...littleEndian(offset)],
    ]);
  }

  /** Writes the macro memory. It counts as empty until the slot table is written, which comes last. */
  async writeMacroData(bytes: Uint8Array): Promise<void> {
    // Checked before the first exchange, so an image that is too large leaves the memory as it
    // was.
    if (bytes.length > OVR61_MACRO_MEMORY_BYTES) {
      throw new Error(
        `These macros need ${bytes.length} bytes; this keyboard has ${OVR61_MACRO_MEMORY_BYTES}.`,
      );
    }
    // 0xff 0xff in the slot table marks a slot without a macro, so this block stands for a table
    // start with no macros.
    const noSlots = new Uint8Array(MACRO_WRITE_BYTES).fill(0xff);
    await this.#edit(async () => {
      for (const { offset, length, data } of sealedWrites(bytes, MACRO_WRITE_BYTES, noSlots)) {
        await this.exchange([COMMAND.writeMacros, length, ...littleEndian(offset), ...data]);
      }
    });
  }

  async resetMacroData(): Promise<void> {
    await this.#edit(() => this.exchange([COMMAND.reset, RESET_MACROS]));
  }

  async resetKeyboard(): Promise<boolean> {
    // A keyboard that doesn't accept the command shows up as a rejected promise, never as false.
    await this.#edit(() => this.exchange([COMMAND.reset, RESET_ALL]));
    return true;
  }
}

/**
 * The byte order is the same in the key table and in a single-key write. Values are limited to a
 * byte here, for both paths.
 */
function keyBytes({ type, code1, code2, code3 }: MechanicalKeyEntry): number[] {
  return [type, code1, code2, code3].map(clampByte);
}
