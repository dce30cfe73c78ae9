/*
 * Simulates a lamp with the behavior that the bench tests need: two HID devices, late replies, a
 * restart under another product id and a fault. A command arrives in `output`, may change the
 * brightness or start a restart, and is answered through the board, whose `after` runs the delayed
 * steps. The color takes a separate path through feature reports.
 */
import type { Board, Collection, Face, Firmware, Models } from "../firmware";

/** A made-up desk lamp for testing the bench. */
export const LAMP = { vendorId: 0x1209, productId: 0x0001, serviceId: 0x0002 };

/** Requests use output report 1. Input report 1 answers with the same command. */
export const DIM = 1;
export const READ = 2;
/** Restarts the lamp as another product, or as a lamp if it already is the other product. */
export const SERVICE = 3;
/** Dims 5 ms later, and answers only then. */
export const DIM_SLOWLY = 4;

/**
 * The feature report belongs to a child collection, so a search for it has to look into
 * `children`.
 */
const lampCollection: Collection = {
  usagePage: 0xff00,
  usage: 1,
  inputReports: [{ reportId: 1, bytes: 2 }],
  outputReports: [{ reportId: 1, bytes: 4 }],
  children: [{ usagePage: 0xff00, usage: 2, featureReports: [{ reportId: 2, bytes: 3 }] }],
};

const dialCollection: Collection = {
  usagePage: 0xff01,
  usage: 1,
  inputReports: [{ reportId: 3, bytes: 1 }],
};

class LampFirmware implements Firmware {
  readonly modelKey = "LAMP";
  readonly codes = ["dial"];
  readonly faults = ["flicker"];
  #board: Board;
  #brightness = 50;
  #color = Uint8Array.of(255, 255, 255);
  #inService = false;
  #flickers = false;

  constructor(board: Board) {
    this.#board = board;
  }

  faces(): Face[] {
    const identity = {
      vendorId: LAMP.vendorId,
      productId: this.#inService ? LAMP.serviceId : LAMP.productId,
      productName: "Desk lamp",
    };
    const light = { ...identity, id: "light", collections: [lampCollection] };
    // The tests take the light by its position, so it has to stay second.
    return this.#inService ? [light] : [{ ...identity, id: "dial", collections: [dialCollection] }, light];
  }

  output(face: string, _reportId: number, [command = 0, value = 0]: Uint8Array): void {
    if (value > 100) this.#board.violation(`Brightness ${value}`);
    // A flicker stores 0 while the reply still repeats the requested value, so only a later READ
    // reveals it. The next command uses the flicker up, even if it isn't DIM.
    if (command === DIM) this.#brightness = this.#flickers ? 0 : value;
    this.#flickers = false;
    if (command === DIM_SLOWLY) {
      this.#board.after(5, () => {
        this.#brightness = value;
        this.#board.input(face, 1, Uint8Array.of(command, value));
      });
      return;
    }
    this.#board.input(face, 1, Uint8Array.of(command, command === READ ? this.#brightness : value));
    // The reply is handed over first and the restart follows 2 ms later, so the page can get its
    // answer before the device disappears.
    if (command === SERVICE) {
      this.#board.after(2, () => {
        this.#inService = !this.#inService;
        this.#board.replug(5);
      });
    }
  }

  setFeature(_face: string, _reportId: number, data: Uint8Array): void {
    this.#color = data.slice();
  }

  getFeature(): Uint8Array | null {
    // In service, null makes the page's request for the feature report fail.
    return this.#inService ? null : this.#color;
  }

  memory(): object {
    return { brightness: this.#brightness, color: this.#color };
  }

  restore(memory: { brightness: number; color: Uint8Array<ArrayBuffer> }): void {
    this.#brightness = memory.brightness;
    this.#color = memory.color;
  }

  press(_code: string, millimeters: number): void {
    this.#board.input("dial", 3, Uint8Array.of(millimeters));
  }

  release(): void {
    this.press("dial", 0);
  }

  fault(): void {
    this.#flickers = true;
  }
}

export const LAMPS: Models = {
  LAMP: { name: "Desk lamp", create: (board) => new LampFirmware(board), atFirstStart: true },
};
