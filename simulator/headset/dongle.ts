/*
 * Simulates a USB dongle that is questioned through one kind of report and read through another. A
 * one-byte output report names a feature, and after a delay the answer can be fetched as a feature
 * report. Settings live in one record, which feature writes change and later questions read. A
 * write doesn't refresh the answer that is held, so a page has to ask again to see new values.
 * Media keys take a separate path, as input reports.
 */
import {
  OV_CORDA_MODEL_KEY,
  OV_CORDA_PRODUCT_ID,
  OV_CORDA_VENDOR_ID,
} from "../../renderer/registry/usb-identities";
import type { Board, Collection, Face, Firmware, Models, PlugOptions } from "../firmware";

const CONTROL = 0xed;
const MEDIA_KEYS = 0x06;
const ANSWER_BYTES = 15;
/** Time in milliseconds until the answer is ready. Until then, the report has the previous one. */
const ANSWERS_AFTER = 15;

/** Parameters by feature. */
type Memory = Record<number, readonly number[]>;

/**
 * A feature write can change the values in a list but not their number. An answer has room for 13
 * parameters after its two leading bytes; the longest list, that of feature 1, has 11.
 */
const FACTORY: Memory = {
  1: [0, 20, 20, 20, 20, 20, 20, 20, 20, 20, 20],
  2: [0, 2, 5],
  8: [1],
  11: [1, 3],
  12: [4],
  14: [0, 3],
  // Features of a later headset
  31: [9],
};

const MEDIA: Collection[] = [
  { usagePage: 0x0c, usage: 1, inputReports: [{ reportId: MEDIA_KEYS, bytes: 2 }] },
  {
    usagePage: 0x0b,
    usage: 5,
    inputReports: [{ reportId: 0x07, bytes: 2 }],
    outputReports: [{ reportId: 0x07, bytes: 2 }],
  },
];

const UPDATE = [0x55, 0x41].map((reportId) => ({ reportId, bytes: 63 }));

/**
 * `fits` lets a declared report be as long as the longest of its kind, here 63 bytes. The device
 * therefore has to check the length of control reports itself.
 */
const SETTINGS: Collection = {
  usagePage: 0xff13,
  usage: 1,
  inputReports: [{ reportId: CONTROL, bytes: 1 }, ...UPDATE],
  outputReports: [{ reportId: CONTROL, bytes: 1 }, { reportId: 0xff, bytes: 15 }, ...UPDATE],
  featureReports: [
    { reportId: CONTROL, bytes: ANSWER_BYTES },
    { reportId: 0xaa, bytes: 63 },
  ],
};

const KEYS: Readonly<Record<string, number>> = { "volume-up": 1, "volume-down": 2 };

/**
 * The headset's dongle. With the `firmware` "mute", it answers every request with the list of its features;
 * with "forgetful", it stores no settings. With the `link` "split", settings have their own interface, after
 * the one for media keys.
 */
export class HeadsetDongle implements Firmware {
  readonly modelKey = OV_CORDA_MODEL_KEY;
  readonly codes = Object.keys(KEYS);
  readonly #board: Board;
  readonly #options: PlugOptions;
  /**
   * A copy, because writes replace entries of this record and the factory values must stay intact
   * for the next dongle.
   */
  #features = structuredClone(FACTORY);
  /**
   * Has to come after `#features`, which this call reads.
   */
  #answer = this.#answerTo(0);

  constructor(board: Board, options: PlugOptions) {
    this.#board = board;
    this.#options = options;
  }

  faces(): Face[] {
    const identity = {
      vendorId: OV_CORDA_VENDOR_ID,
      productId: OV_CORDA_PRODUCT_ID,
      productName: "OV Corda",
    };
    if (this.#options.link !== "split") {
      return [{ ...identity, id: "dongle", collections: [...MEDIA, SETTINGS] }];
    }
    return [
      { ...identity, id: "media", collections: MEDIA },
      { ...identity, id: "settings", collections: [SETTINGS] },
    ];
  }

  output(_face: string, reportId: number, data: Uint8Array): void {
    const [question = 0] = data;
    if (reportId !== CONTROL || data.length !== 1) {
      this.#board.violation(`${data.length} bytes sent on report ${reportId}`);
      return;
    }
    // The question is fixed now, but the answer is built when the time is up, so it includes
    // settings written in between.
    this.#board.after(ANSWERS_AFTER, () => {
      this.#answer = this.#answerTo(this.#options.firmware === "mute" ? 0 : question);
    });
  }

  setFeature(_face: string, reportId: number, data: Uint8Array): void {
    const [length = 0, feature = 0] = data;
    const held = this.#features[feature];
    // The first byte counts the feature number and the parameters. For feature 11, which has two
    // parameters, it must be 3; the values are in bytes 2 and 3, and the rest must be zero.
    const isWhole = data.length === ANSWER_BYTES && length === (held?.length ?? 0) + 1;
    if (reportId !== CONTROL || !held || !isWhole || data.subarray(length + 1).some(Boolean)) {
      this.#board.violation(`Report ${reportId} written with ${data.join(" ")}`);
      return;
    }
    if (this.#options.firmware !== "forgetful") this.#features[feature] = [...data.subarray(2, length + 1)];
  }

  getFeature(_face: string, reportId: number): Uint8Array | null {
    return reportId === CONTROL ? this.#answer : null;
  }

  memory(): Memory {
    return this.#features;
  }

  restore(memory: Memory): void {
    this.#features = memory;
  }

  press(code: string): void {
    this.#tellKey(KEYS[code] ?? 0);
  }

  release(): void {
    this.#tellKey(0);
  }

  #tellKey(key: number): void {
    // These names must match the ids that `faces` returns for the same link.
    const face = this.#options.link === "split" ? "media" : "dongle";
    this.#board.input(face, MEDIA_KEYS, Uint8Array.of(key, 0));
  }

  /**
   * Question 0 gives the feature numbers, ascending as integer keys are: 8, 0, 1, 2, 8, 11, 12,
   * 14, 31. Question 2 gives 4, 2, 0, 2, 5 with the factory values. An unknown feature leaves all
   * bytes zero.
   */
  #answerTo(question: number): Uint8Array<ArrayBuffer> {
    const content = question === 0 ? Object.keys(this.#features).map(Number) : this.#features[question];
    const answer = new Uint8Array(ANSWER_BYTES);
    if (content) answer.set([content.length + 1, question, ...content]);
    return answer;
  }
}

export const HEADSETS: Models = {
  [OV_CORDA_MODEL_KEY]: {
    name: "Corda",
    create: (board, options) => new HeadsetDongle(board, options),
    variants: { "separate interfaces": { link: "split" } },
  },
};
