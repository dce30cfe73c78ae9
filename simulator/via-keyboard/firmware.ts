/*
 * Simulates a keyboard that speaks the VIA protocol in 32-byte reports. A report from the page
 * reaches `output`, which copies it, lets `#run` turn the copy into the answer and sends that back
 * through the board. Key actions and macros are byte tables; lighting is kept twice, as shown and
 * as saved. `memory` and `restore` convert between this state and a snapshot that lists key
 * actions by key name.
 */
import via61 from "../../renderer/public/data/layouts/VO61PRO.json";
import type { RawLayout } from "../../renderer/registry/key-records";
import {
  OV_PRO_VENDOR_ID,
  VO61_PRO_LAYOUT,
  VO61_PRO_PRODUCT_ID,
} from "../../renderer/registry/usb-identities";
import type { Board, Face, Firmware, Models } from "../firmware";
import { type ByKey, byKey, factoryActions, slotNames, tableOf } from "../key-slots";
import { configCollection } from "../pro-keyboard/firmware";

const LAYOUT = via61 as unknown as RawLayout;
/**
 * Six rows of 16 columns. An action takes two bytes, so the table of one layer has 192 bytes.
 */
const PLACES = 6 * 16;
const NAMES = slotNames(LAYOUT, PLACES);
const MACRO_BYTES = 338;
const PROTOCOL = 12;

/** The key has the action of the layer below. */
const TRANSPARENT = 0x0001;
/** Factory actions of keys that are pressed together with Fn. */
const FN_KEYS: Readonly<Record<string, number>> = {
  KeyR: 0x7e00,
  KeyQ: 0x7e01,
  KeyW: 0x7e02,
  KeyE: 0x7e03,
  ShiftRight: 0x7e05,
  MetaLeft: 0x7e06,
  Space: 0x7e08,
  KeyZ: 0x7e0c,
  KeyX: 0x7e0e,
};

/** Brightness, effect, speed, hue and saturation, by their number. */
type Light = Record<string, number[]>;
/**
 * By channel, then by the numbers of `Light`: `2: { 1: [200] }` is brightness 200 on channel 2.
 */
type Lights = Record<string, Light>;

const FACTORY_LIGHTS: Lights = {
  2: { 1: [200], 2: [1], 3: [2], 4: [0, 255] },
  3: { 1: [180], 2: [12], 3: [128], 4: [11, 224] },
};

interface ViaMemory {
  layers: ByKey[];
  macros: Uint8Array;
  lights: Lights;
}

/**
 * The 61-size PRO keyboard with VIA firmware. `firmware` is the version of its protocol, if it isn't the
 * usual one.
 */
class ViaFirmware implements Firmware {
  readonly modelKey = VO61_PRO_LAYOUT;
  readonly #board: Board;
  readonly #protocol: number;
  #layers = factoryLayers();
  #macros: Uint8Array = new Uint8Array(MACRO_BYTES);
  #saved: Lights = structuredClone(FACTORY_LIGHTS);
  /** The current lighting. Without power, it is lost unless it was saved. */
  #shown: Lights = structuredClone(FACTORY_LIGHTS);

  constructor(board: Board, firmware = String(PROTOCOL)) {
    this.#board = board;
    this.#protocol = Number(firmware);
  }

  faces(): Face[] {
    return [
      {
        id: "raw",
        vendorId: OV_PRO_VENDOR_ID,
        productId: VO61_PRO_PRODUCT_ID,
        productName: "VO61 Pro",
        collections: [configCollection(32)],
      },
    ];
  }

  /** Answers with the request itself. The requested data replaces its end. */
  output(face: string, _reportId: number, data: Uint8Array): void {
    if (data.length !== 32) this.#board.violation(`A report of ${data.length} bytes`);
    const reply = data.slice();
    // Commands edit the copy in place, so bytes that they don't touch return as they came. A
    // refused command starts with 0xff and its own number: 0x20 gives ff 20.
    if (!this.#run(reply)) reply.set([0xff, data[0] ?? 0]);
    this.#board.input(face, 0, reply);
  }

  /** Runs a command. Returns false if it doesn't exist. */
  #run(report: Uint8Array): boolean {
    const [command = 0, one = 0, two = 0, three = 0, high = 0, low = 0] = report;
    // The offset for macros and the key map comes high byte first: 1 and 4 mean 260.
    const offset = 256 * one + two;
    switch (command) {
      case 0x01:
        report.set([this.#protocol >> 8, this.#protocol & 0xff], 1);
        return true;
      case 0x05:
        // Layer, row and column select the key. Row 2, column 3 is place 35, so its action is in
        // bytes 70 and 71.
        this.#layers[one]?.set([high, low], 2 * (16 * two + three));
        return one < 4 && two < 6 && three < 16;
      case 0x07:
        return this.#setLight(one, two, report.subarray(3));
      case 0x08:
        report.set(this.#shown[one]?.[two] ?? [], 3);
        return this.#shown[one]?.[two] !== undefined;
      case 0x09:
        // Saves one channel and keeps the others as they were saved. `#saved` is replaced, not
        // changed, because `memory` hands out the object itself.
        this.#saved = { ...this.#saved, [one]: structuredClone(this.#shown[one] ?? {}) };
        return one in this.#shown;
      case 0x0c:
        report[1] = 16;
        return true;
      case 0x0d:
        report.set([MACRO_BYTES >> 8, MACRO_BYTES & 0xff], 1);
        return true;
      case 0x0e:
        report.set(this.#macros.subarray(offset, offset + three), 4);
        return this.#fits(three, offset, MACRO_BYTES);
      case 0x0f:
        // Checked before writing, so a refused part leaves the macros unchanged.
        if (!this.#fits(three, offset, MACRO_BYTES)) return false;
        this.#macros.set(report.subarray(4, 4 + three), offset);
        return true;
      case 0x10:
        this.#macros.fill(0);
        return true;
      case 0x11:
        report[1] = this.#layers.length;
        return true;
      case 0x12: {
        // The layers follow each other as one block of 4 × 192 = 768 bytes. Offset 192 is the
        // first key of layer 1.
        const keyMap = this.#layers.flatMap((layer) => [...layer]);
        report.set(keyMap.slice(offset, offset + three), 4);
        return this.#fits(three, offset, keyMap.length);
      }
      default:
        return false;
    }
  }

  #fits(length: number, offset: number, total: number): boolean {
    // Command, offset and length take 4 of the 32 bytes, which leaves 28 for data. For 338 macro
    // bytes, 28 bytes at 310 still fit, but at 311 they are refused.
    const fits = length <= 28 && offset + length <= total;
    if (!fits) this.#board.violation(`${length} bytes at ${offset} of ${total}`);
    return fits;
  }

  #setLight(channel: number, value: number, data: Uint8Array): boolean {
    const present = this.#shown[channel]?.[value];
    if (!present) return false;
    // The stored value decides how many bytes are taken: one for brightness, two for hue and
    // saturation. This changes only the shown lighting, until command 0x09 saves it.
    for (const index of present.keys()) present[index] = data[index] ?? 0;
    return true;
  }

  setFeature(): void {}

  getFeature(): null {
    return null;
  }

  /**
   * Macros and lighting are the live objects, so clone the result to keep it, as `Unit` does for
   * ignored writes. Lighting that wasn't saved isn't included.
   */
  memory(): ViaMemory {
    return {
      layers: this.#layers.map((layer) => byKey(layer, NAMES)),
      macros: this.#macros,
      lights: this.#saved,
    };
  }

  restore({ layers, macros, lights }: ViaMemory): void {
    this.#layers = layers.map((layer) => tableOf(layer, NAMES));
    this.#macros = macros.slice();
    this.#saved = structuredClone(lights);
    // The shown lighting also returns to the saved state. Separate clones keep later changes to
    // one from reaching the other.
    this.#shown = structuredClone(lights);
  }
}

/**
 * Layers 0 and 1 start with the base actions, 2 and 3 with the Fn actions. Each gets its own
 * table, because command 0x05 changes a single layer. In the Fn layers, a key that `FN_KEYS`
 * doesn't list is transparent, stored as 00 01.
 */
function factoryLayers(): Uint8Array[] {
  const [base, fn] = [new Uint8Array(2 * PLACES), new Uint8Array(2 * PLACES)];
  for (const [place, [, high = 0, low = 0]] of factoryActions(LAYOUT)) {
    base.set([high, low], 2 * place);
    const action = FN_KEYS[NAMES[place] ?? ""] ?? TRANSPARENT;
    fn.set([action >> 8, action & 0xff], 2 * place);
  }
  return [base, base.slice(), fn, fn.slice()];
}

export const VIA_KEYBOARDS: Models = {
  [VO61_PRO_LAYOUT]: {
    name: "VO61 Pro",
    create: (board, { firmware }) => new ViaFirmware(board, firmware),
  },
};
