/*
 * Simulates a mouse that keeps two profiles and loses writes that arrive while it saves. A short
 * report either selects a command or writes its values, and a long report writes a table or a
 * macro. A long read returns the table of the command selected last, so the select has to come
 * first. Writes that are taken and button presses start a save, and until it ends long reads carry
 * no table content. The short values are held back from getFeature unless the variant is readable,
 * but readShort returns them for every variant.
 */
import {
  TORMAK_V2_LEGACY_PRODUCT_ID,
  TORMAK_V2_LEGACY_VENDOR_ID,
  TORMAK_V2_MODEL_KEY,
  TORMAK_V2_PRODUCT_ID,
  TORMAK_V2_VENDOR_ID,
} from "../../renderer/registry/usb-identities";
import type { Board, Collection, Face, Firmware, PlugOptions } from "../firmware";
import { POINTER } from "./pointer";

const SHORT = 5;
const LONG = 4;
const NOTICE = 7;
/**
 * A header of 7 bytes and 512 bytes of content, which is the size of a macro.
 */
const LONG_BYTES = 519;
const HEAD = 7;
const SAVE = 30;
const SAVE_MACRO = 60;
/** Time in milliseconds for a native read, because the desktop app starts a program each time. */
const NATIVE_READ = 700;

/** The table for each command, and the length that a write has to declare. */
const TABLES: Readonly<Record<number, { profile: number; name: "lighting" | "buttons"; declared: number }>> =
  {
    17: { profile: 0, name: "lighting", declared: 123 },
    18: { profile: 0, name: "buttons", declared: 80 },
    33: { profile: 1, name: "lighting", declared: 123 },
    34: { profile: 1, name: "buttons", declared: 80 },
  };
const MACRO = 0x30;

/** Bits of the lighting table that only the mouse itself uses. */
const OWN_BITS: readonly (readonly [number, number])[] = [
  [1, 0xff],
  [2, 0x70],
  ...[99, 100, 101, 111, 112, 113].map((byte) => [byte, 0xff] as const),
];

interface Profile {
  lighting: Uint8Array<ArrayBuffer>;
  buttons: Uint8Array<ArrayBuffer>;
}

interface Memory {
  profile: number;
  /** Values by command: access code, release debounce, sensor values. */
  short: Record<number, number[]>;
  profiles: Profile[];
  macros: Record<number, Uint8Array<ArrayBuffer>>;
}

const COLORS = [0xff3b30, 0x32d74b, 0x0a84ff, 0xbf5af2, 0xff9f0a, 0x64d2ff, 0xff375f, 0xffd60a];

function factoryLighting(): Uint8Array<ArrayBuffer> {
  const table = new Uint8Array(115);
  const colors = COLORS.flatMap((color) => [color >> 16, (color >> 8) % 256, color % 256]);
  const stages = [3, 7, 15, 31, 63, 119, 119, 119];
  table.set([0x64, 0x85, 0x24, 0x15, 0xe0, ...stages, ...stages, ...colors, 2, 0x42, 0, 0x40, 0xff]);
  // The three pieces don't overlap: the first ends at byte 49, the second fills 52 to 102, and the
  // third fills 103 to the last byte, 114. Bytes 50 and 51 stay zero.
  table.set([0x42, 1, ...colors.slice(0, 21), 0x42, 0x42, 0, ...colors.slice(0, 21), 7, 8, 9, 0x42], 52);
  table.set([0xff, 0, 0, 0, 0, 0xff, 0x42, 0x42, 1, 2, 3, 0], 103);
  return table;
}

function factoryButtons(): Uint8Array<ArrayBuffer> {
  // Twenty entries of four bytes give the 80 bytes that a write has to declare. Each entry goes
  // high byte first: 0x1101 becomes 0x11, 0x01, 0, 0.
  const entries = [0x1101, 0x1102, 0x1104, 0x1108, 0x1110, 0x4101, 0x4102, ...Array(13).fill(0x5001)];
  return Uint8Array.from(entries.flatMap((entry) => [entry >> 8, entry % 256, 0, 0]));
}

export class TormakV2Firmware implements Firmware {
  readonly modelKey = TORMAK_V2_MODEL_KEY;
  readonly codes = ["dpi-up", "dpi-down", "profile"];
  readonly faults = ["save", "other-command", "short-answer"];
  /** While the mouse saves, a read returns zeros. If true, the first byte is the command instead. */
  echoesWhileSaving = false;
  readonly #board: Board;
  readonly #firmware: string;
  #memory: Memory = {
    profile: 0,
    short: { 1: [0x12, 0x34, 0x56, 0x78], 26: [8, 0, 0, 0], 27: [1, 0, 0, 1] },
    profiles: [0, 1].map(() => ({ lighting: factoryLighting(), buttons: factoryButtons() })),
    macros: {},
  };
  /**
   * Command of the last select, or the last one that readShort went through. The initial 0 has no
   * table, so long reads return zeros until a command with a table is selected.
   */
  #selected = 0;
  #saves = 0;
  /**
   * Why the mouse is saving. A write is lost in both cases, but only a save for the page makes it
   * a violation as well.
   */
  #saving: "" | "for the page" | "on its own" = "";
  /**
   * Fault to apply next. The save fault is used up by the next setFeature call; the others wait
   * for a long read, which clears whatever is set.
   */
  #spoiled = "";

  constructor(board: Board, { firmware = "" }: PlugOptions) {
    this.#board = board;
    this.#firmware = firmware;
  }

  faces(): Face[] {
    if (this.#firmware === "earlier") {
      const identity = { vendorId: TORMAK_V2_LEGACY_VENDOR_ID, productId: TORMAK_V2_LEGACY_PRODUCT_ID };
      // This variant has no configuration interface, so there's nothing to send a settings report
      // to.
      return [{ ...identity, id: "pointer", productName: "USB Gaming Mouse", collections: [POINTER] }];
    }
    const identity = {
      vendorId: TORMAK_V2_VENDOR_ID,
      productId: TORMAK_V2_PRODUCT_ID,
      productName: "OV TORMAK V2",
    };
    const configuration: Collection = {
      usagePage: 0xff00,
      usage: 1,
      inputReports: [{ reportId: NOTICE, bytes: 4 }],
      children: [
        {
          usagePage: 0xff00,
          usage: 2,
          featureReports: [
            { reportId: SHORT, bytes: 5 },
            { reportId: LONG, bytes: LONG_BYTES },
          ],
        },
      ],
    };
    return [
      { ...identity, id: "pointer", collections: [POINTER] },
      { ...identity, id: "configuration", collections: [configuration] },
    ];
  }

  output(): void {}

  setFeature(_face: string, reportId: number, data: Uint8Array): void {
    if (this.#spoiled === "save") {
      this.#spoiled = "";
      // The save has to start before the report is handled, so that a write in this report is
      // lost. A select still works.
      this.#save(SAVE, "on its own");
    }
    if (reportId === SHORT) this.#short(data);
    else this.#long(data);
  }

  getFeature(_face: string, reportId: number): Uint8Array | null {
    if (reportId === SHORT) {
      // The mouse answers only if the host requests this few bytes, which a browser doesn't do.
      return this.#firmware === "readable" ? Uint8Array.from(this.#answer()) : null;
    }
    const answer = new Uint8Array(LONG_BYTES);
    const table = TABLES[this.#selected];
    const spoiled = this.#spoiled;
    this.#spoiled = "";
    if (this.#saving) {
      if (this.echoesWhileSaving) answer[0] = this.#selected;
      return answer;
    }
    if (!table) return answer;
    const bytes = this.#profile(table.profile)[table.name];
    // The fault swaps the commands of the two profiles: 0x11 becomes 0x21, and 0x12 becomes 0x22.
    // The content is still that of the selected table, so only the command byte tells them apart.
    answer.set([spoiled === "other-command" ? this.#selected ^ 0x30 : this.#selected, 0, bytes.length]);
    answer.set(bytes, HEAD);
    // Leaves out the last content byte. For lighting, 7 + 115 - 1 gives 121 bytes.
    return spoiled === "short-answer" ? answer.slice(0, HEAD + bytes.length - 1) : answer;
  }

  /**
   * Reads like the desktop app's own reader. Returns the report id, the command and four values for each
   * command.
   */
  async readShort(commands: readonly number[]): Promise<number[][]> {
    const answers: number[][] = [];
    // Collects all answers in one go, halfway through the wait. If this callback doesn't run, the
    // list stays empty and the call throws after the full time. An empty list of commands has the
    // same result.
    this.#board.after(NATIVE_READ / 2, () => {
      for (const command of commands) {
        this.#selected = command;
        answers.push([SHORT, ...this.#answer()]);
      }
    });
    await new Promise((resolve) => setTimeout(resolve, NATIVE_READ));
    if (answers.length === 0) throw new Error("OV TORMAK V2 was not found.");
    return answers;
  }

  memory(): Memory {
    return this.#memory;
  }

  restore(memory: Memory): void {
    this.#memory = memory;
  }

  /** Presses a button. The mouse saves what has changed and reports it. */
  press(code: string): void {
    if (code === "profile") this.#memory.profile = 1 - this.#memory.profile;
    const { lighting } = this.#profile(this.#memory.profile);
    // Byte 3 holds the stage, counted from 1, in its upper half and the number of stages in its
    // lower half. Stepping down adds count - 1, so the remainder can't become negative: from 0x15,
    // (0 + 4) % 5 is index 4, stored as 0x55. The profile button has step 0 and keeps the stage of
    // the profile it switches to.
    const [stage, count] = [((lighting[3] ?? 0) >> 4) - 1, (lighting[3] ?? 0) % 16];
    const step = { "dpi-up": 1, "dpi-down": count - 1 }[code] ?? 0;
    const next = (stage + step) % count;
    lighting[3] = (next + 1) * 16 + count;
    this.#save(SAVE, "on its own");
    const notice = [this.#memory.profile + 1, next + 1, lighting[5 + next] ?? 0, lighting[13 + next] ?? 0];
    this.#board.input("configuration", NOTICE, Uint8Array.from(notice));
  }

  fault(name: string): void {
    this.#spoiled = name;
  }

  #profile(index: number): Profile {
    // The cast hides a missing entry from the type checker, so the index has to be 0 or 1.
    return this.#memory.profiles[index] as Profile;
  }

  #answer(): number[] {
    const { short, profile } = this.#memory;
    // A command without stored values, such as 0x02, answers with the active profile, counted from
    // 1.
    return [this.#selected, ...(short[this.#selected] ?? [profile + 1, 0, 0, 0])];
  }

  #short([command = 0, ...values]: Uint8Array): void {
    if (values.length !== 4) this.#board.violation(`Short report of ${values.length + 1} bytes`);
    // Four zeros mean a select, so a write can't set all four values to zero. A select returns
    // before the save check and therefore also works during a save.
    if (values.every((value) => value === 0)) {
      this.#selected = command;
      return;
    }
    if (!this.#takesWrite(command, SAVE)) return;
    // The report counts profiles from 1 and the memory from 0, so a value of 2 activates profile
    // 1.
    if (command === 0x02) this.#memory.profile = (values[0] ?? 1) - 1;
    else if (this.#memory.short[command]) this.#memory.short[command] = values;
    else this.#board.violation(`Short write of 0x${command.toString(16)}`);
  }

  #long(data: Uint8Array): void {
    const [command = 0, high = 0, low = 0] = data;
    const table = TABLES[command];
    const declared = command === MACRO ? 512 : table?.declared;
    if (data.length !== LONG_BYTES || high * 256 + low !== declared) {
      this.#board.violation(`Long write of 0x${command.toString(16)} with ${high * 256 + low} bytes`);
    }
    if (!this.#takesWrite(command, command === MACRO ? SAVE_MACRO : SAVE)) return;
    // The first content byte is the macro's key in memory, and it's also kept as part of the 512
    // bytes.
    if (command === MACRO) this.#memory.macros[data[HEAD] ?? 0] = data.slice(HEAD, HEAD + 512);
    if (!table) return;
    const { profile, name } = table;
    const held = this.#profile(profile)[name];
    // The held table decides how much is kept: a lighting write declares 123 bytes, but 115 are
    // stored.
    const bytes = data.slice(HEAD, HEAD + held.length);
    // Compares only the bits in each mask. For byte 2 with mask 0x70, a change from 0x24 to 0x34
    // is reported and one to 0x25 isn't. The new bytes are stored either way.
    const spoilt = OWN_BITS.filter(([byte, bits]) => (((held[byte] ?? 0) ^ (bytes[byte] ?? 0)) & bits) !== 0);
    if (name === "lighting" && spoilt.length > 0) this.#board.violation(`Byte ${spoilt[0]?.[0]} was changed`);
    this.#profile(profile)[name] = bytes;
  }

  /** Returns false for a write during a save, which is lost. */
  #takesWrite(command: number, duration: number): boolean {
    if (this.#saving === "for the page") {
      this.#board.violation(`Write of 0x${command.toString(16)} during a save`);
    }
    if (this.#saving) return false;
    this.#save(duration, "for the page");
    return true;
  }

  #save(duration: number, cause: "for the page" | "on its own"): void {
    this.#saving = cause;
    this.#saves += 1;
    const save = this.#saves;
    this.#board.after(duration, () => {
      // A newer save takes over from a running one. If two saves of 30 ms start at 0 and 20 ms,
      // the mouse is busy until 50 ms.
      if (save === this.#saves) this.#saving = "";
    });
  }
}
