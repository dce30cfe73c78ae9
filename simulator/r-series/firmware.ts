/*
 * Answers 64-byte reports as a keyboard with three on-board profiles would, keeping its state in
 * byte tables. A report enters through `output`, `#run` picks the command from byte 1 and reads or
 * writes state, and the returned bytes are laid over a reply from `noise`. Tables are addressed by
 * byte offset, with 4 bytes per slot in key maps and 3 in colors. `memory` and `restore` translate
 * both to and from key names.
 */
import small from "../../renderer/public/data/layouts/OVR61.json";
import middle from "../../renderer/public/data/layouts/OVR87.json";
import large from "../../renderer/public/data/layouts/OVR100.json";
import type { RawLayout } from "../../renderer/registry/key-records";
import {
  OVR_CONFIG_USAGE,
  OVR_CONFIG_USAGE_PAGE,
  OVR_VENDOR_ID,
  OVR61_LAYOUT,
  OVR61_PRODUCT_ID,
  OVR87_LAYOUT,
  OVR87_PRODUCT_ID,
  OVR87_VENDOR_ID,
  OVR100_LAYOUT,
  OVR100_PRODUCT_ID,
  OVR100_VENDOR_ID,
} from "../../renderer/registry/usb-identities";
import type { Board, Face, Firmware, Models } from "../firmware";
import { type ByKey, byKey, factoryActions, noise, slotNames, tableOf } from "../key-slots";

const MACRO_BYTES = 4096;
const REPORTS = [{ reportId: 0, bytes: 64 }];

type Answer = readonly [at: number, bytes: ArrayLike<number>];
const NOTHING: Answer = [0, []];

interface RSeriesModel {
  modelKey: string;
  vendorId: number;
  productId: number;
  layout: RawLayout;
  slots: number;
  /**
   * The effect that shows the colors of single keys. The firmware clears the settings that it doesn't use.
   */
  perKey: number;
}

interface RSeriesMemory {
  /** Key maps by on-board profile. */
  layers: ByKey[][];
  colors: ByKey[];
  profile: number;
  macros: Uint8Array;
  light: Uint8Array;
  sleep: number;
}

/**
 * An R Series keyboard. With the `firmware` "older", it doesn't report its sleep time, and has a macro whose
 * keys are stored as mouse events.
 */
class RSeriesFirmware implements Firmware {
  readonly modelKey: string;
  readonly #board: Board;
  readonly #model: RSeriesModel;
  readonly #older: boolean;
  readonly #names: string[];
  /**
   * Indexed by profile, then by layer: 0 is the base layer and 1 is `fn`. The action of slot 3
   * starts at byte 12.
   */
  #layers: Uint8Array[][] = [];
  #colors: Uint8Array[] = [];
  #profile = 0;
  #macros: Uint8Array = new Uint8Array();
  #light: Uint8Array = new Uint8Array();
  #sleep = 0;

  constructor(board: Board, model: RSeriesModel, firmware = "") {
    this.modelKey = model.modelKey;
    this.#board = board;
    this.#model = model;
    this.#older = firmware === "older";
    this.#names = slotNames(model.layout, model.slots);
    this.#reset();
    // These 8 bytes go where the first two macro bytes point. `#firstMacro` writes that pointer,
    // 0x40 with the low byte first, into the same array, so this has to follow `#reset`, which
    // replaces the array.
    if (this.#older) this.#macros.set([0x0a, 0, 0x43, 0x1e, 0x0a, 0, 0x83, 0x1e], this.#firstMacro());
  }

  #firstMacro(): number {
    this.#macros.set([0x40, 0]);
    return 0x40;
  }

  /**
   * Gives each profile its own copies of the tables. If they shared one, a write to one profile
   * would change all three.
   */
  #reset(): void {
    const { layout, slots } = this.#model;
    const [base, fn] = [new Uint8Array(4 * slots), new Uint8Array(4 * slots)];
    for (const [slot, action] of factoryActions(layout, 32)) base.set(action, 4 * slot);
    this.#layers = [0, 1, 2].map(() => [base.slice(), fn.slice()]);
    this.#colors = [0, 1, 2].map(() => new Uint8Array(3 * slots).fill(80));
    this.#profile = 0;
    this.#macros = new Uint8Array(MACRO_BYTES).fill(0xff);
    this.#light = effectRecord(1);
    this.#sleep = 300;
  }

  faces(): Face[] {
    const { vendorId, productId, modelKey } = this.#model;
    const collection = {
      usagePage: OVR_CONFIG_USAGE_PAGE,
      usage: OVR_CONFIG_USAGE,
      inputReports: REPORTS,
      outputReports: REPORTS,
    };
    return [{ id: "config", vendorId, productId, productName: modelKey, collections: [collection] }];
  }

  /** Answers each command with one report, which doesn't name the command. */
  output(face: string, _reportId: number, data: Uint8Array): void {
    if (data.length !== 64 || data[0] !== 6) this.#board.violation(`A report that begins with ${data[0]}`);
    const reply = noise(64);
    const [at, bytes] = this.#run(data);
    reply.set(bytes, at);
    // Only the config reply states its data length: 16 bytes, or 14 from the older firmware, so a
    // reader can tell whether the sleep time is there.
    if (data[1] === 0x05) reply[2] = bytes.length;
    this.#board.input(face, 0, reply);
  }

  /** Returns the reply's data and its position. */
  #run(data: Uint8Array): Answer {
    // Bytes 3 and 4 hold the offset, low byte first: 0x2c and 0x01 give 44 + 256 = 300. Byte 2 is
    // a length for most tables' commands, but 0x0f takes it as the kind of reset and 0xfb as the
    // profile number.
    const [, command = 0, length = 0, low = 0, high = 0, , layer = 0, mode = 0] = data;
    const offset = low + 256 * high;
    // A profile or layer that doesn't exist gives an empty table, so reading it or writing data to
    // it is reported as a violation and changes nothing.
    const keys = this.#layers[this.#profile]?.[layer] ?? new Uint8Array();
    const colors = this.#colors[this.#profile] ?? new Uint8Array();
    switch (command) {
      case 0x05:
        return [5, this.#config()];
      case 0x08:
        return [8, this.#part(keys, offset, 56)];
      case 0x09:
        // The length counts from byte 5 and so includes three bytes before the data: 59 covers
        // bytes 8 to 63, which are 56 bytes or 14 keys.
        return this.#put(keys, offset, data.subarray(8, 5 + length));
      case 0x0a:
        return [5, this.#light];
      case 0x0b:
        // `slice` makes a copy, because `#usedPart` may clear bytes in place and the result is
        // kept after the report is handled.
        this.#light = this.#usedPart(data.slice(5, 5 + length));
        return NOTHING;
      case 0x0c:
        return [8, this.#part(this.#macros, offset, length)];
      case 0x0d:
        return this.#put(this.#macros, offset, data.subarray(5, 5 + length));
      case 0x0f:
        if (length === 0xff) this.#reset();
        else if (length === 0x04) this.#macros.fill(0xff);
        return NOTHING;
      case 0x10:
        return this.#put(keys, offset, data.subarray(8, 12));
      case 0x12:
        return this.#put(colors, offset, data.subarray(8, 5 + length));
      case 0x13:
        return [8, this.#part(colors, offset, 56)];
      case 0x16:
        return [5, effectRecord(mode)];
      case 0xfb:
        this.#profile = length;
        return NOTHING;
      case 0xfc:
        this.#sleep = (data[5] ?? 0) + 256 * (data[6] ?? 0);
        return NOTHING;
      default:
        this.#board.violation(`Command ${command}`);
        return NOTHING;
    }
  }

  #config(): number[] {
    const { productId } = this.#model;
    const facts = [2, 0, productId & 0xff, productId >> 8, 0x12, 0x01, 0, 1, 90, 0, 3, this.#profile, 2, 0];
    return this.#older ? facts : [...facts, this.#sleep & 0xff, this.#sleep >> 8];
  }

  /**
   * Returns a view that ends with the table at the latest. The colors of 70 slots take 210 bytes,
   * so reading 56 at offset 168 gives 42, and the rest of the reply keeps its noise.
   */
  #part(table: Uint8Array, offset: number, length: number): Uint8Array {
    if (offset >= table.length) this.#board.violation(`A read at ${offset} of ${table.length}`);
    return table.subarray(offset, offset + length);
  }

  /**
   * Writes all the bytes or none, since `set` would throw a RangeError if they went past the end.
   */
  #put(table: Uint8Array, offset: number, bytes: Uint8Array): Answer {
    if (offset + bytes.length <= table.length) table.set(bytes, offset);
    else this.#board.violation(`${bytes.length} bytes at ${offset} of ${table.length}`);
    return NOTHING;
  }

  /**
   * For mode 0 only the first byte survives, and for the per-key effect only bytes 0 to 3. A
   * record too short to contain a mode counts as mode 0.
   */
  #usedPart(light: Uint8Array): Uint8Array {
    const mode = light[2] ?? 0;
    if (mode === 0) return Uint8Array.from(light, (byte, at) => (at === 0 ? byte : 0));
    return mode === this.#model.perKey ? light.fill(0, 4) : light;
  }

  setFeature(): void {}

  getFeature(): null {
    return null;
  }

  /**
   * `macros` is the live array, which later commands change in place, so a lasting snapshot needs
   * a copy. `restore` makes its own copy, which keeps two keyboards from sharing macro memory.
   */
  memory(): RSeriesMemory {
    return {
      layers: this.#layers.map((profile) => profile.map((layer) => byKey(layer, this.#names))),
      colors: this.#colors.map((colors) => byKey(colors, this.#names)),
      profile: this.#profile,
      macros: this.#macros,
      light: this.#light,
      sleep: this.#sleep,
    };
  }

  restore({ layers, colors, profile, macros, light, sleep }: RSeriesMemory): void {
    this.#layers = layers.map((each) => each.map((layer) => tableOf(layer, this.#names)));
    this.#colors = colors.map((each) => tableOf(each, this.#names));
    this.#profile = profile;
    this.#macros = macros.slice();
    this.#light = light.slice();
    this.#sleep = sleep;
  }
}

/** Returns the factory settings of an effect: a rainbow at medium speed. */
function effectRecord(mode: number): Uint8Array {
  return Uint8Array.of(1, 0, mode, 3, 2, 0, 0, 0, 0, 255, 191);
}

function rSeriesModel(model: RSeriesModel): Models {
  return {
    [model.modelKey]: {
      name: model.modelKey,
      create: (board, { firmware }) => new RSeriesFirmware(board, model, firmware),
      variants: { "older firmware": { firmware: "older" } },
    },
  };
}

export const R_SERIES_KEYBOARDS: Models = {
  ...rSeriesModel({
    modelKey: OVR61_LAYOUT,
    vendorId: OVR_VENDOR_ID,
    productId: OVR61_PRODUCT_ID,
    layout: small as unknown as RawLayout,
    slots: 70,
    perKey: 16,
  }),
  ...rSeriesModel({
    modelKey: OVR87_LAYOUT,
    vendorId: OVR87_VENDOR_ID,
    productId: OVR87_PRODUCT_ID,
    layout: middle as unknown as RawLayout,
    slots: 102,
    perKey: 15,
  }),
  ...rSeriesModel({
    modelKey: OVR100_LAYOUT,
    vendorId: OVR100_VENDOR_ID,
    productId: OVR100_PRODUCT_ID,
    layout: large as unknown as RawLayout,
    slots: 126,
    perKey: 16,
  }),
};
