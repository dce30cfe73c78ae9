import type { RawLayout } from "../../renderer/registry/key-records";
import type { Board } from "../firmware";
import { type ByKey, byKey, factoryActions, noise, slotNames, tableOf } from "../key-slots";

const SLOTS = 128;
const TABLE = 3 * SLOTS;
const FUNCTIONS = 64;
const SESSION_IDLE = 5000;

const OK = 0x55;
const NO_SESSION = 0x0f;
const REFUSED = 0x33;

/** The differences between boards with this protocol. */
export interface FrameBoardTraits {
  layout: RawLayout;
  /** The 47 bytes of its device information. */
  info: Uint8Array;
  /** The factory function block. */
  functions: Uint8Array;
  /** Number of bytes that can be read from it. */
  functionBytes: number;
  /** Time in milliseconds from the answer until a written function block is active. */
  settling: number;
  colorBanks: number;
  blankMacros: Uint8Array;
  /** Time in milliseconds from the answer until a factory reset is done. */
  resetting: number;
  liveColors: number;
  /** True if answers repeat the position and length of the request. */
  echoes: boolean;
}

interface BoardMemory {
  functions: Uint8Array;
  layers: ByKey[];
  colors: ByKey[];
  macros: Uint8Array;
}

interface Area {
  read?(): Uint8Array;
  write?(offset: number, data: Uint8Array): void;
  summed?: boolean;
}

/** The configuration side of a PRO or R-Pro board. Frames in both directions begin with 0xAA. */
export class FrameBoard {
  readonly traits: FrameBoardTraits;
  functions: Uint8Array;
  readonly #board: Pick<Board, "after" | "violation">;
  readonly #names: string[];
  readonly #leds: Uint8Array;
  readonly #ledNames: string[];
  readonly #areas: Map<number, Area>;
  #layers: Uint8Array[];
  #banks: Uint8Array[];
  #macros: Uint8Array;
  #incoming = new Uint8Array(FUNCTIONS);
  #session: object | null = null;

  constructor(board: Pick<Board, "after" | "violation">, traits: FrameBoardTraits) {
    this.#board = board;
    this.traits = traits;
    this.#names = slotNames(traits.layout, SLOTS);
    this.#leds = ledsOf(traits.layout);
    this.#ledNames = Array.from({ length: SLOTS }, (_, led) => {
      return this.#names[this.#leds.indexOf(led)] ?? `light ${led}`;
    });
    this.functions = traits.functions.slice();
    this.#layers = factoryLayers(traits.layout);
    this.#banks = Array.from({ length: traits.colorBanks }, () => new Uint8Array(TABLE));
    this.#macros = traits.blankMacros.slice();
    this.#areas = this.#describeAreas();
  }

  memory(): BoardMemory {
    return {
      functions: this.functions,
      layers: this.#layers.map((layer) => byKey(layer, this.#names)),
      colors: this.#banks.map((bank) => byKey(bank, this.#ledNames)),
      macros: this.#macros,
    };
  }

  restore({ functions, layers, colors, macros }: BoardMemory): void {
    this.functions = functions.slice();
    this.#layers = layers.map((layer) => tableOf(layer, this.#names));
    this.#banks = colors.map((bank) => tableOf(bank, this.#ledNames));
    this.#macros = macros.slice();
  }

  /** Returns the reply to a frame, with the same length. Returns null if it isn't a frame. */
  answer(frame: Uint8Array): Uint8Array | null {
    const [mark, command = 0, low = 0, high = 0, length = 0, sum, ...rest] = frame;
    if (mark !== 0xaa) {
      this.#board.violation(`A frame begins with ${mark}.`);
      return null;
    }
    const offset = low + 256 * high;
    const data = Uint8Array.from(rest.slice(2, 2 + length));
    const reply = noise(frame.length);
    reply.set([mark, command, ...(this.traits.echoes ? [low, high, length] : [0, 0, 0])]);
    reply[7] = this.#run(command, offset, length, data, sum ?? 0, reply.subarray(8));
    return reply;
  }

  #run(
    command: number,
    offset: number,
    length: number,
    data: Uint8Array,
    sum: number,
    answer: Uint8Array,
  ): number {
    if (command === 0x10) this.#session = {};
    if (!this.#session) return NO_SESSION;
    this.#keepSession();
    if (command === 0x10) return OK;
    if (command === 0x11) {
      this.#session = null;
      return OK;
    }
    if (command === 0x31) {
      this.#board.after(this.traits.resetting, () => this.#reset());
      return OK;
    }
    const area = this.#areas.get(command);
    if (!area || length > answer.length) {
      this.#board.violation(`Command ${command} with ${length} bytes at ${offset}`);
      return REFUSED;
    }
    if (area.read) {
      const bytes = area.read();
      if (offset + length > bytes.length) this.#board.violation(`A read of ${command} past its end`);
      answer.set(bytes.subarray(offset, offset + length));
      return OK;
    }
    const right = area.summed ? data.reduce((total, byte) => total + byte, 0) % 256 : 0;
    if (sum !== right) return REFUSED;
    area.write?.(offset, data);
    return OK;
  }

  #keepSession(): void {
    const session = {};
    this.#session = session;
    this.#board.after(SESSION_IDLE, () => {
      if (this.#session === session) this.#session = null;
    });
  }

  #describeAreas(): Map<number, Area> {
    const { traits } = this;
    const into = (bytes: () => Uint8Array, name: string) => (offset: number, data: Uint8Array) => {
      if (offset + data.length > bytes().length) this.#board.violation(`A write past the end of the ${name}`);
      else bytes().set(data, offset);
    };
    const areas = new Map<number, Area>([
      [0x12, { read: () => traits.info }],
      [0x14, { read: () => this.functions.subarray(0, traits.functionBytes) }],
      [0x15, { write: (offset, data) => this.#takeFunctions(offset, data) }],
      [0x2c, { read: () => this.#macros }],
      [0x2d, { write: into(() => this.#macros, "macro memory"), summed: true }],
      [0x32, { read: () => this.#leds }],
      [traits.liveColors, { read: () => this.#shownColors() }],
    ]);
    for (const layer of this.#layers.keys()) {
      areas.set(0x1a + 2 * layer, { read: () => this.#layers[layer] ?? new Uint8Array() });
      areas.set(0x1b + 2 * layer, { write: into(() => this.#layers[layer] ?? new Uint8Array(), "key map") });
    }
    for (const bank of this.#banks.keys()) {
      areas.set(0x22 + 2 * bank, { read: () => this.#banks[bank] ?? new Uint8Array() });
      areas.set(0x23 + 2 * bank, { write: into(() => this.#banks[bank] ?? new Uint8Array(), "colors") });
    }
    return areas;
  }

  /** Collects a function block. It becomes active as a whole, shortly after its last byte has arrived. */
  #takeFunctions(offset: number, data: Uint8Array): void {
    this.#incoming.set(data, offset);
    if (offset + data.length < FUNCTIONS) return;
    const block = this.#incoming;
    this.#incoming = new Uint8Array(FUNCTIONS);
    this.#board.after(this.traits.settling, () => {
      this.functions = block;
    });
  }

  #reset(): void {
    this.functions = this.traits.functions.slice();
    this.#layers = factoryLayers(this.traits.layout);
    this.#banks = this.#banks.map(() => new Uint8Array(TABLE));
    this.#macros = this.traits.blankMacros.slice();
  }

  /**
   * Returns the colors that the keys show: none, their own, a rainbow across the board, or the chosen color,
   * with the current brightness.
   */
  #shownColors(): Uint8Array {
    const [, off, effect, brightness = 0, , rainbow, , ...color] = this.functions;
    const level = off ? 0 : Math.min(1, brightness / (this.traits.info[16] || 1));
    const bank = this.#banks[this.functions[10] ?? 0] ?? new Uint8Array(TABLE);
    return Uint8Array.from({ length: TABLE }, (_, index) => {
      const channel = index % 3;
      const wave = 128 + 127 * Math.sin(Math.floor(index / 3) / 6 + 2 * channel);
      const own = rainbow ? wave : (color[channel] ?? 0);
      return Math.round(level * (effect === 253 ? (bank[index] ?? 0) : own));
    });
  }
}

/**
 * Returns the LED of each slot. LEDs are numbered along the cable, from the last key to the first. The knob
 * has none.
 */
function ledsOf({ keys }: RawLayout): Uint8Array {
  const leds = new Uint8Array(SLOTS).fill(0xff);
  const lit = keys.filter(({ code }) => code !== "AudioVolumeMute");
  for (const [place, { index }] of lit.entries()) leds[Number(index)] = lit.length - 1 - place;
  return leds;
}

function factoryLayers(layout: RawLayout): Uint8Array[] {
  const actions = factoryActions(layout);
  return [0, 1, 2, 3].map((layer) => {
    const table = new Uint8Array(TABLE);
    for (const [slot, action] of actions) {
      table.set(layer === 0 ? action.slice(0, 3) : [16, 0, 1], 3 * slot);
    }
    return table;
  });
}
