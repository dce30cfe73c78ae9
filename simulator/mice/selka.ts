/*
 * Simulates a mouse behind a receiver that answers reads from its own copies of the mouse's
 * tables. The host sends a read request with setFeature, polls the status with getFeature, and
 * then fetches the stored answer. A write normally changes the receiver's copy first and reaches
 * the mouse's memory later, if the mouse hears and accepts it; otherwise the copies are replaced
 * by the mouse's data again. Gaps between calls are checked, and one that is too short goes to the
 * board as a violation without stopping the call.
 */
import {
  SELKA_CONFIG_USAGE_PAGE,
  SELKA_EVENT_USAGE_PAGE,
  SELKA_MODEL_KEY,
  SELKA_RECEIVER_PRODUCT_ID,
  SELKA_VENDOR_ID,
} from "../../renderer/registry/usb-identities";
import type { Board, Face, Firmware } from "../firmware";
import { POINTER } from "./pointer";
import { type Frame, factoryTables, isSealed, REPORTS, seal, spoiltByte, total } from "./selka-tables";

const REQUEST = 0xa0;
const EVENT = 3;
const PAYLOAD = 131;
const MODEL = 7;
const ANSWERS_AFTER = 20;
const ACKNOWLEDGES_AFTER = 40;
/**
 * Time in milliseconds until the receiver notices that the mouse didn't accept a write, and drops its own
 * copy.
 */
const FORGETS_AFTER = 2000;
/**
 * Time in milliseconds that has to pass since the last exchange: 298 is reported as a violation,
 * 299 isn't.
 */
const READ_GAP = 299;
const WRITE_GAP = 999;
const BATTERY_EVERY = 30_000;

/** Length of a macro on its three pages: mode, repeat count, name and events. */
const MACRO_BYTES = 126;

interface Kept {
  tables: Record<number, Frame>;
  macros: Record<number, Frame>;
}

/** The mouse's data, and the receiver's copies of it. */
interface Memory extends Kept {
  /**
   * Tables and macros are read from here, so the host can see a value that the mouse hasn't
   * accepted yet.
   */
  copies: Kept;
}

/** The receiver with its own copies of the tables, and the mouse connected to it. */
export class SelkaFirmware implements Firmware {
  readonly modelKey = SELKA_MODEL_KEY;
  readonly codes = ["dpi", "move", "power"];
  readonly faults = ["unheard", "rejected", "late-copy", "old-answer", "damaged-answer"];
  /** True on platforms that add the report id at the beginning of an event. */
  keepsEventId = false;
  readonly #board: Board;
  #memory: Memory = {
    tables: factoryTables(),
    macros: {},
    copies: { tables: factoryTables(), macros: {} },
  };
  #macroPages: number[] = [];
  /** True if the mouse has received every page of the macro. */
  #macroHeard = true;
  /**
   * Payload of the last answer, without the report id. It stays until a new answer replaces it.
   */
  #answer: Uint8Array = new Uint8Array(PAYLOAD);
  #status = 0;
  /**
   * Number of the newest read request, by which a delayed answer to an older request is recognized
   * and dropped.
   */
  #request = 0;
  #writes = 0;
  #moved = performance.now();
  #switchedOn = true;
  /**
   * Set by a read of report 8 with the wrong length. Reads then stay unanswered until a press
   * brings the mouse from asleep or off to awake.
   */
  #cutOff = false;
  /**
   * Minus infinity lets the first exchange pass the gap check, however early it comes.
   */
  #exchanged = Number.NEGATIVE_INFINITY;
  #written = Number.NEGATIVE_INFINITY;
  #batteryReported = Number.NEGATIVE_INFINITY;
  /**
   * Name of the fault for the next setFeature call. That call clears it, so a fault affects one
   * report at most, even if it's a kind of report that the fault doesn't change.
   */
  #spoiled = "";

  constructor(board: Board) {
    this.#board = board;
  }

  get awake(): boolean {
    // Byte 9 of table 5 counts units of 30 seconds. The factory value 10 gives 300,000 ms, so the
    // mouse falls asleep five minutes after the last press or movement. With 0 it's never awake.
    const sleepsAfter = (this.#memory.tables[5]?.[9] ?? 0) * 30_000;
    return this.#switchedOn && performance.now() - this.#moved < sleepsAfter;
  }

  faces(): Face[] {
    const identity = {
      vendorId: SELKA_VENDOR_ID,
      productId: SELKA_RECEIVER_PRODUCT_ID,
      productName: "OV SELKA 2.4G Receiver",
    };
    const features = [...Object.keys(REPORTS).map(Number), REQUEST];
    return [
      { ...identity, id: "pointer", collections: [POINTER] },
      {
        ...identity,
        id: "configuration",
        collections: [
          {
            usagePage: SELKA_EVENT_USAGE_PAGE,
            usage: 1,
            inputReports: [{ reportId: EVENT, bytes: 4 }],
          },
          {
            usagePage: SELKA_CONFIG_USAGE_PAGE,
            usage: 1,
            featureReports: features.map((reportId) => ({ reportId, bytes: PAYLOAD })),
          },
        ],
      },
    ];
  }

  output(): void {}

  setFeature(_face: string, reportId: number, data: Uint8Array): void {
    const now = performance.now();
    if (data.length !== PAYLOAD) this.#board.violation(`Report ${reportId} with ${data.length} bytes`);
    if (now - this.#exchanged < READ_GAP) {
      this.#board.violation(`Report ${reportId} after ${Math.round(now - this.#exchanged)} ms`);
    }
    this.#exchanged = now;
    const spoiled = this.#spoiled;
    this.#spoiled = "";
    if (reportId === REQUEST) {
      this.#read(data, spoiled);
      return;
    }
    if (now - this.#written < WRITE_GAP) this.#board.violation("Two writes within a second");
    this.#written = now;
    if (reportId === 0x09) this.#writeMacroPage(data, spoiled);
    else this.#writeTable(Uint8Array.of(reportId, ...data).slice(0, REPORTS[reportId]?.length), spoiled);
  }

  getFeature(_face: string, reportId: number): Uint8Array {
    // Asking for the status doesn't count as an exchange, so it can be polled without a violation.
    // Fetching the answer does count and starts the gap again.
    if (reportId === REQUEST) return Uint8Array.of(this.#status, ...new Uint8Array(PAYLOAD - 1));
    this.#exchanged = performance.now();
    return this.#answer;
  }

  memory(): Memory {
    return this.#memory;
  }

  /** Without power, the receiver has lost its copies. It gets them from the mouse again. */
  restore({ tables, macros }: Memory): void {
    this.#memory = { tables, macros, copies: structuredClone({ tables, macros }) };
  }

  press(code: string): void {
    // Has to be read before the time of the last movement is updated, because that update can
    // itself wake the mouse.
    const slept = !this.awake;
    this.#moved = performance.now();
    if (code === "power") this.#switchedOn = !this.#switchedOn;
    if (slept && this.awake) {
      this.#cutOff = false;
      this.#reportBattery();
    }
    const table = this.#memory.tables[4];
    if (code !== "dpi" || !table || !this.awake) return;
    let stage = table[24] ?? 1;
    // Goes to the next stage whose bit is set in byte 5, and from 6 back to 1. With bits 0x05,
    // only stages 1 and 3 are on, so a press at 3 passes 4, 5 and 6 and ends at 1.
    do stage = (stage % 6) + 1;
    while (((table[5] ?? 0) & (1 << (stage - 1))) === 0);
    table[24] = stage;
    // The stage is part of the sum, so the table has to be sealed again. The receiver gets a
    // separate array, or later changes to the mouse's table would show in it at once.
    this.#memory.copies.tables[4] = seal(table).slice();
    this.tell(0x10, stage, 0);
  }

  /** Sends an event that the page didn't request. */
  tell(code: number, first: number, second: number): void {
    const event = [MODEL, code, first, second];
    this.#board.input("configuration", EVENT, Uint8Array.from(this.keepsEventId ? [EVENT, ...event] : event));
  }

  fault(name: string): void {
    this.#spoiled = name;
  }

  #reportBattery(): void {
    this.#batteryReported = performance.now();
    this.tell(0x41, 1, 87);
  }

  #read([reportId = 0, length = 0, , param = 0]: Uint8Array, spoiled: string): void {
    if (length !== REPORTS[reportId]?.length) {
      this.#board.violation(`Read of ${length} bytes from report ${reportId}`);
      if (reportId === 0x08) this.#cutOff = true;
    }
    this.#status = 0;
    this.#request += 1;
    const request = this.#request;
    this.#board.after(ANSWERS_AFTER, () => {
      if (request !== this.#request || !this.awake || this.#cutOff || spoiled === "unheard") return;
      this.#status = 1;
      // The status already says that an answer is ready, but the stored payload is still the
      // previous one.
      if (spoiled === "old-answer") return;
      const answer = this.#frame(reportId, param);
      // Flips the lowest bit after sealing, so the sum of a table that has one no longer fits. The
      // frame is a copy, so the receiver's own table stays intact.
      if (spoiled === "damaged-answer") answer[8] = (answer[8] ?? 0) ^ 1;
      this.#answer = new Uint8Array(PAYLOAD);
      this.#answer.set(answer.subarray(1));
      if (performance.now() - this.#batteryReported > BATTERY_EVERY) this.#reportBattery();
    });
  }

  #frame(reportId: number, param: number): Frame {
    if (reportId === 0x0c) return Uint8Array.of(0x0c, 6, 1, 0xfe, 1, 0xfe);
    const table = this.#memory.copies.tables[reportId];
    if (table) return table.slice();
    const frame = new Uint8Array(REPORTS[reportId]?.length ?? 0);
    frame.set([reportId, frame.length, param]);
    const macro = this.#memory.copies.macros[param];
    if (reportId !== 0x09) return frame;
    if (!macro) return frame.fill(0xff, 3);
    const sum = total(macro, 0, MACRO_BYTES);
    // Three bytes of header, 126 of macro and two of sum fill the 131 bytes. This sum covers all
    // 126 bytes and goes low byte first, unlike the sum in written pages.
    frame.set([...macro, sum % 256, Math.floor(sum / 256)], 3);
    return frame;
  }

  #writeTable(frame: Frame, spoiled: string): void {
    const [reportId = 0] = frame;
    const held = this.#memory.tables[reportId] ?? frame;
    const spoilt = spoiltByte(held, frame);
    if (spoilt) this.#board.violation(`Byte ${spoilt} of report ${reportId} was changed`);
    const copy = () => {
      this.#memory.copies.tables[reportId] = frame;
    };
    // Normally a read sees the new table at once, before the mouse has answered. With a late copy,
    // reads return the old table for a second, although the mouse can accept the new one after 40
    // ms.
    if (spoiled === "late-copy") this.#board.after(1000, copy);
    else copy();
    // The mouse never accepts a different lift-off distance.
    const changesLod = reportId === 0x04 && (held[3] ?? 0) >> 4 !== (frame[3] ?? 0) >> 4;
    // A different upper half of byte 3 makes the write unheard. If 0x10 is held, 0x20 gets no
    // acknowledgement and disappears from the copies after two seconds, while 0x11 can be
    // accepted.
    this.#hand(reportId, spoiled, !changesLod, isSealed(frame), () => {
      this.#memory.tables[reportId] = frame.slice();
      if (spoiled !== "late-copy") copy();
    });
  }

  #writeMacroPage([, id = 0, page = 0, ...content]: Uint8Array, spoiled: string): void {
    if (page === 0) {
      this.#macroPages = [];
      this.#macroHeard = true;
    }
    // One lost page spoils the whole macro. Later pages that the mouse does hear are then
    // acknowledged as rejected, until page 0 starts again.
    this.#macroHeard &&= this.awake && spoiled !== "unheard";
    if (this.#macroPages.length !== page * 60) this.#board.violation(`Macro page ${page} out of turn`);
    this.#macroPages.push(...content.slice(0, 60));
    const macro = Uint8Array.from(this.#macroPages.slice(0, MACRO_BYTES));
    // Three pages of 60 bytes give 180. The macro takes the first 126, so page 2 adds its final 6
    // bytes. The sum follows at 126 and 127, high byte first, and covers the first 125 bytes.
    const [high = 0, low = 0] = this.#macroPages.slice(MACRO_BYTES);
    const isWhole = page < 2 || total(macro, 0, MACRO_BYTES - 1) === high * 256 + low;
    if (page === 2) this.#memory.copies.macros[id] = macro;
    this.#hand(0x09, spoiled, true, isWhole && this.#macroHeard, () => {
      if (page === 2) this.#memory.macros[id] = macro;
    });
  }

  /** Sends a write to the mouse by radio. The mouse accepts it, rejects it or doesn't receive it. */
  #hand(reportId: number, spoiled: string, heard: boolean, sound: boolean, takeOver: () => void): void {
    if (heard && this.awake && spoiled !== "unheard") {
      this.#board.after(ACKNOWLEDGES_AFTER, () => {
        const accepted = sound && spoiled !== "rejected";
        if (accepted) takeOver();
        this.tell(0x50, accepted ? 0 : 1, reportId);
      });
    }
    this.#writes += 1;
    const write = this.#writes;
    this.#board.after(FORGETS_AFTER, () => {
      // Only the timer of the newest write acts. After an accepted write the copies already match
      // the memory; after a lost or rejected one, reads return the mouse's old data again.
      if (write !== this.#writes) return;
      const { tables, macros } = structuredClone(this.#memory);
      this.#memory.copies = { tables, macros };
    });
  }
}
