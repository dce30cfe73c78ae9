/*
 * Drives a keyboard over 32-byte HID reports with VIA commands: key codes, two lights and a macro
 * buffer. Reads and writes end in exchange, which sends one report and waits for the answer that
 * repeats its first bytes. Writes also run inside the port's edits queue, so that a sequence of
 * commands counts as one edit. setLayout has to come before keys are read or written, because
 * their matrix positions are looked up there. A light's channel stays in #unsaved from its first
 * set command until the save command is answered, and both reading a light and closing depend on
 * that set.
 */
import { bigEndian, clampByte, clampWhole, readBigEndian, spans } from "../hid/bytes";
import { NamedListeners } from "../hid/listeners";
import type { SdkLayout } from "../keyboard-manager";
import { KeyboardPort } from "../keyboard-port";
import type {
  AccentLightingState,
  KeyColorEntry,
  ManagerEvents,
  MechanicalKeyboardConfig,
  MechanicalKeyEntry,
  MechanicalLightingState,
  MechanicalManager,
} from "../mechanical-manager";
import { VO61_VIA_MACRO_MEMORY_BYTES, VO61_VIA_MACRO_SLOT_COUNT } from "./vo61-via-macros";

const REPORT_BYTES = 32;
/**
 * A buffer command spends 4 bytes on the command, a 16-bit offset and the length, which leaves 32
 * - 4 = 28 bytes for data.
 */
const BUFFER_CHUNK_BYTES = 28;
const REPLY_TIMEOUT = 1800;
const EXPECTED_VIA_PROTOCOL = 12;

const LAYER_COUNT = 4;
const MATRIX_ROWS = 6;
const MATRIX_COLUMNS = 16;
/**
 * 6 * 16 positions with 2 bytes each make 192 bytes, so layer 2 starts at byte 384 of the keymap
 * buffer.
 */
const LAYER_BYTES = MATRIX_ROWS * MATRIX_COLUMNS * 2;

const COMMAND = {
  getProtocol: 0x01,
  setKeycode: 0x05,
  customSet: 0x07,
  customGet: 0x08,
  customSave: 0x09,
  macroCount: 0x0c,
  macroBufferSize: 0x0d,
  macroGetBuffer: 0x0e,
  macroSetBuffer: 0x0f,
  macroReset: 0x10,
  layerCount: 0x11,
  keymapGetBuffer: 0x12,
} as const;
/**
 * First byte of the reply to a command that the firmware doesn't know. No value in COMMAND equals
 * it, so it can't be mistaken for a repeated command byte.
 */
const UNHANDLED = 0xff;

const CHANNEL = { rgblight: 2, rgbMatrix: 3 } as const;
/**
 * The color value carries two data bytes, hue and saturation. The others carry one.
 */
const VALUE = { brightness: 1, effect: 2, speed: 3, color: 4 } as const;
const EDGE_MAX_BRIGHTNESS = 200;
const EDGE_MAX_SPEED = 4;

/** Last byte of an unfinished macro buffer. The keyboard plays macros only if that byte is 0. */
const UNFINISHED = 0xff;

/** Effects that show a rainbow. This firmware has them instead of a color mode. */
const BACKLIGHT_RAINBOW = 12;
const EDGE_RAINBOWS = [1, 3];

/** Controls the 61-size PRO keyboard with VIA firmware. */
export class HIDManager extends NamedListeners<ManagerEvents> implements MechanicalManager {
  readonly protocolFamily = "vo61-via";
  readonly macroMemoryBytes = VO61_VIA_MACRO_MEMORY_BYTES;
  readonly macroSlotCount = VO61_VIA_MACRO_SLOT_COUNT;
  layout: SdkLayout | null = null;
  protocolVersion = 0;
  readonly #port = new KeyboardPort({
    deviceLabel: () => this.deviceLabel(),
    report: (bytes) => this.#port.replies.offer(bytes),
    removed: () => this.emit("disconnected", undefined),
  });
  /** Matrix positions by key index. */
  #positions = new Map<number, { row: number; column: number }>();
  /**
   * Lights whose last write was interrupted. The keyboard shows the part that it got, but would lose it without power.
   * That part is saved before the light is read, so that the page shows what the keyboard keeps.
   */
  readonly #unsaved = new Set<number>();

  get hidDevice(): HIDDevice | null {
    return this.#port.device;
  }

  setLayout(layout: SdkLayout): void {
    this.layout = layout;
    // The map is replaced as a whole, so that no key of an earlier layout stays writable. It keeps
    // the order of layout.keys, and readKeyMap returns its entries in that order.
    this.#positions = new Map(
      layout.keys.map(({ index, matrixRow = 0, matrixCol = 0 }) => [
        Number(index),
        { row: matrixRow, column: matrixCol },
      ]),
    );
  }

  deviceLabel(): string {
    return this.layout?.product || "VO61 Pro";
  }

  getSDKVersion(): string {
    return "vo61-via-webhid-1";
  }

  /**
   * Opens the port and asks for the VIA version before anything else is sent. The version follows
   * the repeated command byte: a reply of 01 00 0c gives 12, the lowest version accepted. Without
   * a device, the result is null and the port isn't touched.
   */
  async openDevice(device?: HIDDevice | null): Promise<HIDDevice | null> {
    if (!device) return null;
    await this.#port.open(device);
    this.protocolVersion = readBigEndian(await this.exchange([COMMAND.getProtocol]), 1);
    if (this.protocolVersion < EXPECTED_VIA_PROTOCOL) {
      throw new Error(
        `${this.deviceLabel()} reports VIA ${this.protocolVersion}; protocol ${EXPECTED_VIA_PROTOCOL} or newer is required.`,
      );
    }
    return device;
  }

  async close(): Promise<void> {
    // Let the write of a light end. Otherwise the next session would find the new light, which isn't saved.
    if (this.#unsaved.size > 0 && this.hidDevice?.opened) await this.#port.edits.idle;
    return this.#port.close();
  }

  /**
   * Sends one command. Its answer repeats the first `header` bytes, which distinguishes it from late or
   * repeated ones.
   */
  exchange(payload: readonly number[], header = 1): Promise<Uint8Array> {
    const [command = 0] = payload;
    const id = `0x${command.toString(16).toUpperCase()}`;
    const report = new Uint8Array(REPORT_BYTES);
    report.set(payload);
    // Commands have a queue apart from edits, because an edit calls exchange while it still
    // occupies the edits queue.
    return this.#port.commands.run(() =>
      this.#port.ask(report, {
        within: REPLY_TIMEOUT,
        timeoutText: `${this.deviceLabel()} did not answer VIA command ${id}.`,
        judge: (reply) => {
          // Has to come before the comparison below: 0xff takes the place of the command byte, so
          // such a reply would never match, and the caller would get the timeout text instead of
          // the real reason.
          if (reply[0] === UNHANDLED) {
            throw new Error(`${this.deviceLabel()} does not support VIA command ${id}.`);
          }
          // With header 3, a customGet answer must repeat command, channel and value, so a late
          // answer about speed isn't taken for brightness. Undefined means that the report isn't
          // the answer to this command.
          const answers = payload.slice(0, header).every((byte, at) => reply[at] === byte);
          return answers && reply.length >= REPORT_BYTES ? reply : undefined;
        },
      }),
    );
  }

  async getKeyboardConfig(): Promise<MechanicalKeyboardConfig> {
    const [, layers] = await this.exchange([COMMAND.layerCount]);
    const [, macros] = await this.exchange([COMMAND.macroCount]);
    const bufferBytes = readBigEndian(await this.exchange([COMMAND.macroBufferSize]), 1);
    const { macroSlotCount, macroMemoryBytes } = this;
    // Offsets and sizes in this class are constants. A keyboard that reports other numbers is
    // refused here, because its keys and macros would be read and written at the wrong places.
    if (layers !== LAYER_COUNT || macros !== macroSlotCount || bufferBytes !== macroMemoryBytes) {
      throw new Error(`${this.deviceLabel()} VIA memory layout is not the supported VO61 Pro layout.`);
    }
    // The VIA version fills both version fields, because none of the commands used here reads a
    // firmware version. The edge light is described by the knob fields, with its own lower limits.
    return {
      firmware: this.protocolVersion,
      protocol: this.protocolVersion,
      layerCount: LAYER_COUNT,
      macroSlotCount,
      macroMemoryBytes,
      lightMaxBrightness: 255,
      lightMaxSpeed: 255,
      knobMaxBrightness: EDGE_MAX_BRIGHTNESS,
      knobMaxSpeed: EDGE_MAX_SPEED,
      settingsSupported: false,
    };
  }

  // Keys

  async readKeyMap(layer = 0): Promise<MechanicalKeyEntry[]> {
    // Reads the whole layer, then picks the keys of the layout from it. 192 bytes take seven
    // commands: six with 28 bytes and one with 24.
    const keycodes = await this.#readBuffer(
      COMMAND.keymapGetBuffer,
      layerOf(layer) * LAYER_BYTES,
      LAYER_BYTES,
    );
    return [...this.#positions].map(([index, { row, column }]) => {
      // Two bytes per position, row by row: row 2, column 3 is position 2 * 16 + 3 = 35, so its
      // code is in bytes 70 and 71.
      const [code1 = 0, code2 = 0] = keycodes.subarray(2 * (row * MATRIX_COLUMNS + column));
      return { index, type: 0, code1, code2, code3: 0 };
    });
  }

  writeKey(entry: MechanicalKeyEntry, layer?: number): Promise<void> {
    return this.writeKeyMap([entry], layer);
  }

  /**
   * Writes each key with its own command. Later edits wait for the last one, so that no older key is written
   * after them.
   */
  async writeKeyMap(entries: readonly MechanicalKeyEntry[], layer = 0): Promise<void> {
    // All commands are built before the first one is sent. An index outside the layout therefore
    // throws while the keyboard is still unchanged.
    const commands = entries.map((entry) => this.#keycodeCommand(entry, layer));
    await this.#port.edits.run(async () => {
      for (const command of commands) await this.exchange(command);
    });
  }

  /**
   * A key code has two bytes here, so the entry's type and code3 aren't sent. readKeyMap returns 0
   * for both.
   */
  #keycodeCommand({ index, code1, code2 }: MechanicalKeyEntry, layer: number): number[] {
    const position = this.#positions.get(index);
    if (!position) throw new Error(`${this.deviceLabel()} key ${index} is outside the layout.`);
    const { row, column } = position;
    return [COMMAND.setKeycode, layerOf(layer), row, column, clampByte(code1), clampByte(code2)];
  }

  async readKeyColors(): Promise<KeyColorEntry[]> {
    return [];
  }

  async writeKeyColors(): Promise<never> {
    throw new Error(`${this.deviceLabel()} does not expose writable per-key colors.`);
  }

  // Lights

  async readLighting(): Promise<MechanicalLightingState> {
    const light = await this.#readLight(CHANNEL.rgbMatrix);
    // colorMode is derived from the effect when reading. #writeLight doesn't send it, so a caller
    // selects the rainbow with mode 12, not with colorMode 1.
    return { type: 0, direction: 0, ...light, colorMode: light.mode === BACKLIGHT_RAINBOW ? 1 : 0 };
  }

  /** Does nothing, because the effect is part of the lighting record. */
  async setLightingEffect(_mode: number): Promise<boolean> {
    return true;
  }

  writeLighting(lighting: MechanicalLightingState): Promise<void> {
    return this.#writeLight(CHANNEL.rgbMatrix, lighting);
  }

  async readKnobLighting(): Promise<AccentLightingState> {
    const light = await this.#readLight(CHANNEL.rgblight);
    return {
      enabled: light.mode !== 0,
      ...light,
      colorMode: EDGE_RAINBOWS.includes(light.mode) ? 1 : 0,
    };
  }

  /**
   * Effect 0 stands for off: enabled false is sent as mode 0, and readKnobLighting turns mode 0
   * back into enabled false. Values above the edge light's limits are lowered, for example
   * brightness 255 to 200 and speed 9 to 4.
   */
  writeKnobLighting(lighting: AccentLightingState): Promise<void> {
    return this.#writeLight(CHANNEL.rgblight, {
      ...lighting,
      mode: lighting.enabled === false ? 0 : lighting.mode,
      brightness: Math.min(EDGE_MAX_BRIGHTNESS, lighting.brightness),
      speed: Math.min(EDGE_MAX_SPEED, lighting.speed),
    });
  }

  async #readLight(channel: number) {
    if (this.#unsaved.has(channel)) await this.#port.edits.run(() => this.#saveLight(channel));
    const read = async (value: number) => {
      const reply = await this.exchange([COMMAND.customGet, channel, value], 3);
      // The data starts after the repeated command, channel and value.
      return reply.subarray(3);
    };
    const [brightness = 0] = await read(VALUE.brightness);
    const [mode = 0] = await read(VALUE.effect);
    const [speed = 0] = await read(VALUE.speed);
    const [hue = 0, saturation = 0] = await read(VALUE.color);
    // The color command has only hue and saturation, so value is fixed at 255. Brightness is a
    // value of its own.
    return { mode, brightness, speed, paletteIndex: 0, hue, saturation, value: 255 };
  }

  /** Writes a light. The keyboard shows each value at once, and stores them when it gets the save command. */
  #writeLight(
    channel: number,
    { mode, brightness, speed, hue, saturation }: Omit<AccentLightingState, "enabled">,
  ): Promise<void> {
    return this.#port.edits.run(async () => {
      const set = (value: number, ...data: number[]) =>
        this.exchange([COMMAND.customSet, channel, value, ...data.map(clampByte)]);
      // Marked before the first command, because a command whose answer gets lost may still have
      // changed the light.
      this.#unsaved.add(channel);
      await set(VALUE.effect, mode);
      await set(VALUE.brightness, brightness);
      await set(VALUE.speed, speed);
      await set(VALUE.color, hue, saturation);
      await this.#saveLight(channel);
    });
  }

  async #saveLight(channel: number): Promise<void> {
    // Checked again inside the edit, because a write that was queued earlier may have saved the
    // light since #readLight looked.
    if (!this.#unsaved.has(channel)) return;
    await this.exchange([COMMAND.customSave, channel]);
    // Reached only when the save was answered. After a failure the mark stays, and the next read
    // tries to save again.
    this.#unsaved.delete(channel);
  }

  // Macros

  readMacroData(): Promise<Uint8Array> {
    return this.#readBuffer(COMMAND.macroGetBuffer, 0, this.macroMemoryBytes);
  }

  /**
   * Writes the macro buffer. Its last byte is sent last, so that the keyboard knows until then that the
   * buffer is incomplete.
   */
  async writeMacroData(bytes: Uint8Array): Promise<void> {
    const { macroMemoryBytes } = this;
    if (bytes.length > macroMemoryBytes) {
      throw new Error(`VO61 Pro macro data exceeds ${macroMemoryBytes} bytes.`);
    }
    // The buffer is sent in full. Zeros fill the space after the data, which overwrites older
    // macros there and makes the last byte 0 unless the data occupies the whole memory.
    const buffer = new Uint8Array(macroMemoryBytes);
    buffer.set(bytes);
    const last = macroMemoryBytes - 1;
    // All steps belong to one edit, so that no other edit gets between the unfinished mark and the
    // final byte.
    await this.#port.edits.run(async () => {
      await this.exchange([COMMAND.macroReset]);
      await this.#writeMacroBuffer(last, [UNFINISHED]);
      await this.#writeMacroBuffer(0, buffer.subarray(0, last));
      await this.#writeMacroBuffer(last, buffer.subarray(last));
    });
  }

  /**
   * Sends bytes in chunks to absolute positions that begin at start. Callers pass a plain array or
   * a typed array, and Array's slice handles both.
   */
  async #writeMacroBuffer(start: number, bytes: ArrayLike<number>): Promise<void> {
    for (const { offset, length } of spans(bytes.length, BUFFER_CHUNK_BYTES)) {
      const chunk = Array.prototype.slice.call(bytes, offset, offset + length);
      await this.exchange([COMMAND.macroSetBuffer, ...bigEndian(start + offset), length, ...chunk]);
    }
  }

  async #readBuffer(command: number, start: number, total: number): Promise<Uint8Array<ArrayBuffer>> {
    const bytes = new Uint8Array(total);
    for (const { offset, length } of spans(total, BUFFER_CHUNK_BYTES)) {
      // Offset and length are part of the compared header, so an answer for another chunk isn't
      // stored in this place.
      const reply = await this.exchange([command, ...bigEndian(start + offset), length], 4);
      // Reports have a fixed size, so a short last chunk is followed by bytes that don't belong to
      // it. For a layer, that chunk has 24 bytes at offset 168; copying all 28 would run past the
      // end of the array and throw.
      bytes.set(reply.subarray(4, 4 + length), offset);
    }
    return bytes;
  }

  // Functions for which the board has no commands

  async updateSettings(): Promise<never> {
    throw new Error(`${this.deviceLabel()} settings are controlled by its physical Fn layer.`);
  }

  async setAutoSleepTime(): Promise<never> {
    throw new Error(`${this.deviceLabel()} does not expose software sleep settings over VIA.`);
  }

  async resetKeyboard(): Promise<never> {
    throw new Error(`${this.deviceLabel()} factory reset is available from its physical Fn shortcut.`);
  }
}

/**
 * A layer out of range becomes the nearest valid one instead of an error: 7 becomes 3, and -1
 * becomes 0.
 */
function layerOf(layer: number): number {
  return clampWhole(layer, 0, LAYER_COUNT - 1);
}
