/*
 * Simulates a mouse that is configured with 16-byte packets, each closed by a check byte. `output`
 * checks a request, `#run` carries it out, mostly on the memory of the current profile, and
 * `#reply` sends the result as an input report. Breaches of the protocol are reported to the board
 * but don't stop the request. Physical actions change the same memory and push a notice without
 * the new value, so the page has to read it. Requests must come one at a time, and during a reset
 * none is answered.
 */
import {
  PB318_GARROW_RECEIVER_PRODUCT_ID,
  PB318_MODEL_KEY,
  PB318_PRODUCT_ID,
  PB318_VENDOR_ID,
  PB318_WIRED_PRODUCT_ID,
} from "../../renderer/registry/usb-identities";
import type { Board, Face, Firmware, PlugOptions } from "../firmware";
import { factoryStore, storeFaults } from "./garrow-store";
import { POINTER } from "./pointer";

/**
 * The id isn't part of the packet's bytes, but it counts in their sum.
 */
const REPORT = 8;
const DEAF_AFTER_RESET = 1000;
const SLEEPS_AFTER = 10 * 60_000;

const LINKS: Readonly<Record<string, { productId: number; productName: string; type: number }>> = {
  cable: { productId: PB318_WIRED_PRODUCT_ID, productName: "OV GARROW PRO", type: 3 },
  receiver: { productId: PB318_PRODUCT_ID, productName: "2.4G 8K Receiver", type: 5 },
  "garrow-receiver": {
    productId: PB318_GARROW_RECEIVER_PRODUCT_ID,
    productName: "Garrow 2.4G Receiver",
    type: 5,
  },
};

/** Commands that the receiver answers itself while the mouse is asleep. */
const RECEIVER_COMMANDS = [0x01, 0x03, 0x1d];

interface Memory {
  profile: number;
  stores: Uint8Array<ArrayBuffer>[];
  /** Values of the additional settings that only a fully equipped mouse has, by command. */
  extras: Record<number, number[]>;
}

/** Commands that read these settings, each with the command that writes the same one. */
const EXTRAS: Readonly<Record<number, number>> = {
  21: 0x14,
  23: 0x16,
  25: 0x18,
  45: 0x2c,
  47: 0x2e,
};

/**
 * Builds each profile's store separately, so that a write to one doesn't change the others.
 */
function factoryMemory(fitted: boolean): Memory {
  return { profile: 0, stores: [0, 1, 2, 3].map(() => factoryStore(fitted)), extras: {} };
}

export class GarrowFirmware implements Firmware {
  readonly modelKey = PB318_MODEL_KEY;
  readonly codes = ["dpi", "profile", "move", "power"];
  readonly faults = ["bad-sum", "long-reply", "other-address", "status-first", "unknown", "pairing-fails"];
  /** The connection type that the handshake reports. */
  connectionType: number;
  /** The picture that was sent for the display. */
  picture: number[] = [];
  readonly #board: Board;
  readonly #link: { productId: number; productName: string };
  readonly #fitted: boolean;
  #memory: Memory;
  #moved = performance.now();
  #switchedOn = true;
  #deaf = false;
  /**
   * Number of the latest request, by which a timer can tell whether it is outdated.
   */
  #request = 0;
  #answered = true;
  /**
   * The fault to apply to the next reply. Requests without a reply leave it pending.
   */
  #spoiled = "";
  /**
   * Results that polls for the pairing state take from the front, one each.
   */
  #pairing: number[] = [];

  constructor(board: Board, { link = "cable", firmware }: PlugOptions) {
    const chosen = LINKS[link];
    if (!chosen) throw new Error(`A Garrow PRO has no link "${link}".`);
    this.#board = board;
    this.#link = chosen;
    this.connectionType = chosen.type;
    this.#fitted = firmware === "fitted";
    this.#memory = factoryMemory(this.#fitted);
  }

  get #wired(): boolean {
    return this.connectionType === 2 || this.connectionType === 3;
  }

  /**
   * A wired mouse is awake even when switched off. A wireless one sleeps ten minutes after its
   * last action.
   */
  get #awake(): boolean {
    return this.#wired || (this.#switchedOn && performance.now() - this.#moved < SLEEPS_AFTER);
  }

  get #store(): Uint8Array<ArrayBuffer> {
    return this.#memory.stores[this.#memory.profile] ?? new Uint8Array();
  }

  faces(): Face[] {
    const identity = { vendorId: PB318_VENDOR_ID, ...this.#link };
    const report = [{ reportId: REPORT, bytes: 16 }];
    return [
      { ...identity, id: "pointer", collections: [POINTER] },
      {
        ...identity,
        id: "configuration",
        collections: [{ usagePage: 0xff02, usage: 2, inputReports: report, outputReports: report }],
      },
    ];
  }

  /**
   * A packet has the command, a status byte, the address (high byte first), the length, ten data
   * bytes and the check byte. With the report id, the sum must be 0x55: command 3 with zeros gives
   * 8 + 3 = 11, so the last byte is 85 - 11 = 74.
   */
  output(_face: string, _reportId: number, packet: Uint8Array): void {
    const [command = 0, , high = 0, low = 0, length = 0] = packet;
    if (packet.length !== 16 || total(packet) !== 0x55) this.#board.violation("Request with a bad sum");
    if (command === 0x07 && length > 10) this.#board.violation(`Write of ${length} bytes at once`);
    if (!this.#answered) this.#board.violation("Request before the last one was answered");
    if (this.#deaf) this.#board.violation("Request while the store is restored");
    const answer =
      this.#deaf || !(this.#awake || RECEIVER_COMMANDS.includes(command))
        ? null
        : this.#run(command, high * 256 + low, packet.subarray(5, 5 + length));
    if (answer) this.#reply(packet, answer);
    // A reply takes half a millisecond, and so does the next request. Without a reply, the page has to wait
    // longer.
    this.#answered = false;
    this.#request += 1;
    const request = this.#request;
    // Only the latest request's timer may end the wait. Otherwise the timer of an earlier request
    // could end it too soon.
    this.#board.after(answer ? 0.9 : 45, () => {
      if (request === this.#request) this.#answered = true;
    });
  }

  setFeature(): void {}

  getFeature(): null {
    return null;
  }

  memory(): Memory {
    return this.#memory;
  }

  restore(memory: Memory): void {
    this.#memory = memory;
  }

  press(code: string): void {
    // Comes before the check below, so that any action wakes a sleeping mouse that is switched on.
    this.#moved = performance.now();
    if (code === "power") this.#switchedOn = !this.#switchedOn;
    if (!this.#awake) return;
    if (code === "profile") {
      this.#memory.profile = (this.#memory.profile + 1) % this.#memory.stores.length;
      this.#push([2]);
    }
    if (code !== "dpi") return;
    // Byte 2 is the number of stages and byte 4 the current one. From the factory values 5 and 1,
    // the next stage is 2, stored with 0x53 so that the pair still adds up to 0x55. Stage 4 is
    // followed by 0.
    const [, , stages = 1, , stage = 0] = this.#store;
    const next = (stage + 1) % stages;
    this.#store.set([next, 0x55 - next], 4);
    this.#push([1]);
  }

  fault(name: string): void {
    this.#spoiled = name;
  }

  /**
   * Returns the answer's data, null for no answer, or "unknown" if this firmware doesn't support the command.
   */
  #run(command: number, parameter: number, data: Uint8Array): number[] | "unknown" | null {
    // Tested before the reset command, which therefore does nothing under this fault.
    if (this.#spoiled === "unknown") return "unknown";
    if (command === 0x09) {
      this.#restoreFactory();
      return null;
    }
    const memory = this.#memory;
    switch (command) {
      case 0x01:
        return [0, 0, 0, 0, 0x21, 0x07, this.connectionType];
      case 0x03:
        return [this.#awake ? 1 : 0, 0x33, 0x22, 0x11];
      case 0x04:
        return [83, 0, 0x0f, 0x3c];
      case 0x07:
        this.#store.set(data, parameter);
        // Checks the store after the write, so a unit that is split over two writes is reported at
        // the first one unless its sum happens to be right.
        for (const fault of storeFaults(this.#store, parameter, data.length)) this.#board.violation(fault);
        return [];
      case 0x08:
        // A read has no data of its own; the length of `data` is just the number of bytes
        // requested.
        return [...this.#store.subarray(parameter, parameter + data.length)];
      case 0x0e:
        return [memory.profile];
      case 0x0f:
        memory.profile = data[0] ?? 0;
        return [];
      case 0x12:
        return [5, 0x14];
      case 0x1d:
        return [2, 0x08];
      default:
        return this.#fitted ? this.#runFitted(command, parameter, data) : "unknown";
    }
  }

  #runFitted(command: number, parameter: number, data: Uint8Array): number[] | "unknown" {
    // The keys are the reading commands: 21 (0x15) returns what 0x14 stored. Before the first
    // write there is no data, and the reply contains zeros.
    const setter = EXTRAS[command];
    if (setter) return this.#memory.extras[setter] ?? [];
    if (Object.values(EXTRAS).includes(command)) {
      this.#memory.extras[command] = [...data];
      return [];
    }
    switch (command) {
      case 0x05:
        // The first two polls return 0 and the third returns the outcome. The fault is read here,
        // before the reply to this command clears it.
        this.#pairing = [0, 0, this.#spoiled === "pairing-fails" ? 2 : 3];
        return [];
      case 0x06:
        return [this.#pairing.shift() ?? 0];
      case 0x31:
        // Pages count from 1 and carry ten bytes each. With 20 bytes received, page 3 is due, as 3
        // * 10 = 20 + 10.
        if (parameter * 10 !== this.picture.length + 10) this.#board.violation(`Picture page ${parameter}`);
        this.picture.push(...data);
        return [];
      case 0x32:
        this.picture = [];
        return [];
      default:
        return "unknown";
    }
  }

  #restoreFactory(): void {
    // Replaces the whole object, including the profile number and the additional settings. A
    // reference that `memory` returned earlier no longer follows the mouse.
    this.#memory = factoryMemory(this.#fitted);
    this.#deaf = true;
    this.#board.after(DEAF_AFTER_RESET, () => {
      this.#deaf = false;
    });
  }

  #reply(request: Uint8Array, answer: number[] | "unknown"): void {
    const spoiled = this.#spoiled;
    this.#spoiled = "";
    const reply = new Uint8Array(spoiled === "long-reply" ? 17 : 16);
    // The reply repeats the command, address and length, by which it can be matched to its
    // request. Byte 1 becomes the status.
    reply.set(request.subarray(0, 5));
    reply[1] = answer === "unknown" ? 1 : 0;
    if (spoiled === "other-address") reply[3] = (reply[3] ?? 0) ^ 2;
    if (answer !== "unknown") reply.set(answer, 5);
    // The altered address gets a valid sum, so only the address reveals that fault. "bad-sum" has
    // to be applied afterwards, or this call would repair it.
    this.#finish(reply);
    if (spoiled === "bad-sum") reply[15] = (reply[15] ?? 0) ^ 1;
    if (spoiled === "status-first") this.#push([0, 0, 0, 0, 0, 0, 0, 0, 0x40, 0x10]);
    this.#board.input("configuration", REPORT, reply);
  }

  #push(data: number[]): void {
    const report = new Uint8Array(16);
    report.set([0x0a, 0, 0, 0, 10, ...data]);
    this.#finish(report);
    this.#board.input("configuration", REPORT, report);
  }

  /**
   * Adding 256 keeps the difference positive. The notice for a DPI change adds up to 8 + 10 + 10 +
   * 1 = 29, so its last byte is 85 - 29 = 56.
   */
  #finish(report: Uint8Array): void {
    report[15] = (0x55 + 256 - total(report.subarray(0, 15))) % 256;
  }
}

/** Returns the sum of a report, including its id. */
function total(bytes: Uint8Array): number {
  return bytes.reduce((sum, byte) => (sum + byte) % 256, REPORT);
}
