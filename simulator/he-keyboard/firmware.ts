/*
 * Simulates the keyboard's firmware, from the arrival of a report to the answer, including
 * restarts and updates. output() parses a report and hands it to the bootloader, the restart or
 * the table of ordinary commands, depending on the state. Settings outlast a restart through
 * memory() and restore(), while #powered holds what belongs to the current power-up. Delays run on
 * the board's clock, so answers leave before the disconnect that they announce. Faults are armed
 * by fault() and apply to the next request.
 */
import type { Board, Face, Firmware, PlugOptions } from "../firmware";
import type { Running, UsbMode } from "./commands/command";
import { deviceInfo, productPages } from "./commands/device";
import { KEY_COLORS } from "./commands/lighting";
import { bootloaderFaces, keyboardFaces, REQUESTS } from "./faces";
import { FAULTS, type FaultName, heeds, skipKey, spoilPages } from "./faults";
import { frame, parseRequest, REPORT_BYTES, REPORT_ID, type Request } from "./frames";
import { Image } from "./image";
import { keysByCode, keysBySlot, type Memory, type Powered } from "./memory";
import { type Program, programNamed } from "./programs";
import { Requests } from "./requests";
import { type Sensed, Sensing } from "./sensing";
import { factorySettings, type Settings } from "./settings";

export interface BoardDetails {
  modelKey: string;
  productName: string;
  productId: number;
  /** Names of the programs that run on it, its own first. */
  programs: readonly string[];
}

/** Time in milliseconds from the answer to the disconnect, and from there to the reconnect. */
const LEAVES_AFTER = 100;
const RETURNS_AFTER = 1000;
const RETURNS_LATE_AFTER = 150_000;
const STARTS_AFTER = 20;
const FORGETS_AFTER = 500;
const BREAKS_AFTER = 500;
/** Time in milliseconds that an answer takes. */
const TRANSFER = 0.5;

const INFO = 0x01;
const RESTART = 0x0b;
const RESTART_ACCEPTED = 3;
const UPDATE_REFUSED = 1;
const FIRMWARE_PACKET = 0x0c;
const LAST_PACKET = 0xffff;
const PRODUCT_INFO = 0x0d;
const CALIBRATION = 0x15;
const DEPTH = 0x21;
/**
 * Sub-command of reports that the keyboard sends on its own, such as depths and calibration.
 */
const UNASKED = 0x80;
/** Commands that an updater sends while other parts of the page use the keyboard. */
const AT_ANY_TIME = [INFO, RESTART, PRODUCT_INFO];

/**
 * A word for the plug option `firmware`, which may contain a program's name and its version. This one means
 * that S + C + G are held down.
 */
export const BOOTLOADER = "bootloader";
/** Keys that switch Game Lock on and off when pressed together. */
const GAME_LOCK_KEYS = "KeyFn+MetaLeft";
const KNOB = "RotaryKnob";

/** A simulated Hall-effect keyboard. */
export class HeKeyboard implements Firmware, Running, Sensed {
  readonly modelKey: string;
  readonly codes: readonly string[];
  readonly faults = FAULTS;
  program: Program;
  version: string;
  settings: Settings;
  usbMode: UsbMode = "keyboard";
  readonly #board: Board;
  readonly #details: BoardDetails;
  readonly #asked: string;
  readonly #sensing: Sensing;
  readonly #requests: Requests;
  readonly #faults = new Set<FaultName>();
  /**
   * Replaced as a whole in #leave, which also drops a planned restart and the Game Lock state.
   */
  #powered: Powered;
  #erased = false;
  /** Number of factory resets. */
  #resets = 0;
  #image = new Image();
  /** The command whose answer is being sent. */
  #answering: number | null = null;
  /** Colors cover an effect that was written before them. */
  #shown: "effect" | "colors" = "effect";

  constructor(board: Board, details: BoardDetails, { firmware = "" }: PlugOptions) {
    // The option is a list of words in any order. "bootloader 3.21.08" starts the bootloader with
    // version 3.21.08 of the first program in the details, because no word names a program.
    const words = firmware.split(" ").filter(Boolean);
    const asked = words.filter((word) => word !== BOOTLOADER);
    const version = asked.find((word) => /^\d+\.\d+/.test(word));
    const [model = details.programs[0] ?? ""] = asked.filter((word) => word !== version);
    if (!details.programs.includes(model)) throw new Error(`This keyboard can't start "${model}".`);
    this.#board = board;
    this.#details = details;
    // Leaves out the word for the bootloader, so restore() doesn't take entering the bootloader
    // for a change of firmware.
    this.#asked = asked.join(" ");
    this.#powered = { inBootloader: words.includes(BOOTLOADER), next: null, latched: false };
    this.modelKey = details.modelKey;
    this.program = programNamed(model);
    this.version = version ?? this.program.version;
    this.settings = factorySettings(this.program);
    // The knob can't be pressed, and the Game Lock combination is offered as one more entry.
    this.codes = [...[...this.program.slots.keys()].filter((code) => code !== KNOB), GAME_LOCK_KEYS];
    this.#sensing = new Sensing((milliseconds, task) => board.after(milliseconds, task), this);
    this.#requests = new Requests(this, (text) => board.violation(text));
  }

  get latched(): boolean {
    return this.#powered.latched;
  }

  /** Returns what the user sees on the keyboard. */
  get light(): "off" | "effect" | "colors" {
    // Three things decide the light: the power switch, the effect, and what was written last. With
    // effect 3 and colors written after it, the light is off until an effect is written again.
    const { on, effect } = this.settings.lighting;
    if (!on) return "off";
    if (effect === KEY_COLORS) return "colors";
    return this.#shown === "effect" ? "effect" : "off";
  }

  /**
   * Once erased, the keyboard stays in the bootloader even after a restart that asked for a normal
   * start.
   */
  get #inBootloader(): boolean {
    return this.#powered.inBootloader || this.#erased;
  }

  faces(): Face[] {
    const { productName, productId } = this.#details;
    return this.#inBootloader ? bootloaderFaces() : keyboardFaces(productName, productId, this.usbMode);
  }

  output(_face: string, _reportId: number, report: Uint8Array): void {
    if (report.length !== REPORT_BYTES) this.#board.violation(`Report of ${report.length} bytes`);
    const request = parseRequest(report);
    this.#noticeHaste(request);
    // The bootloader check comes first, because a restart command means nothing to the bootloader
    // and is reported there as a violation.
    if (this.#inBootloader) this.#update(request);
    else if (request.command === RESTART) {
      const refuses = this.#faults.has("refuse-update");
      // The restart is only scheduled here, 100 ms ahead, so the answer below still goes out.
      if (!refuses) this.restartAs("bootloader");
      this.#send(frame({ command: RESTART, sub: refuses ? UPDATE_REFUSED : RESTART_ACCEPTED }));
    } else this.#answer(request);
    // A fault lasts for one request. Effects that come later, such as a forgotten write, have been
    // scheduled by now and don't look at the set again.
    this.#faults.clear();
  }

  setFeature(): void {}

  getFeature(): null {
    return null;
  }

  /**
   * Keys are saved by key code instead of slot. `powered` is included only while the board has
   * power, so unplugging ends the bootloader and Game Lock states.
   */
  memory(): Memory {
    return {
      ...this.settings,
      keys: keysByCode(this.program, this.settings.keys),
      model: this.program.model,
      version: this.version,
      usbMode: this.usbMode,
      erased: this.#erased,
      asked: this.#asked,
      ...(this.#board.powered && { powered: this.#powered }),
    };
  }

  restore({ keys, model, version, usbMode, erased, asked, powered, ...settings }: Memory): void {
    this.usbMode = usbMode;
    if (powered) this.#powered = powered;
    // With different firmware words the stored program and settings are dropped in favor of those
    // from the constructor. The USB mode and the power-up state above are kept in either case.
    if (asked !== this.#asked) return;
    this.#erased = erased;
    this.program = programNamed(model);
    this.version = version;
    this.settings = { ...settings, keys: keysBySlot(this.program, keys) };
  }

  press(codes: string, millimeters: number): void {
    for (const code of codes.split("+")) {
      if (!this.codes.includes(code)) throw new Error(`This keyboard has no key "${code}" to press.`);
      // Codes are checked in the bootloader too, but the keys don't move there.
      if (!this.#inBootloader) this.#sensing.move(code, millimeters);
    }
  }

  release(codes: string): void {
    for (const code of codes.split("+")) this.#sensing.move(code, 0);
  }

  fault(name: FaultName): void {
    this.#faults.add(name);
  }

  /** Removes the calibration, like new switches do. */
  loseCalibration(): void {
    for (const key of this.settings.keys) key.calibrated = false;
  }

  factoryReset(): void {
    this.settings = factorySettings(this.program);
    // Lets a pending "forgotten-write" notice that a reset happened in between.
    this.#resets += 1;
    this.#shown = "effect";
  }

  show(latest: "effect" | "colors"): void {
    this.#shown = latest;
  }

  stream(interval: number): void {
    this.#sensing.stream(interval);
  }

  calibrate(starts: boolean): void {
    this.#sensing.calibrate(starts);
  }

  restartAs(next: UsbMode | "bootloader"): void {
    // With "wrong-mode" even a restart into the bootloader comes back in the current USB mode.
    this.#powered.next = this.#faults.has("wrong-mode") ? this.usbMode : next;
    const pause = this.#faults.has("late-return") ? RETURNS_LATE_AFTER : RETURNS_AFTER;
    this.#board.after(LEAVES_AFTER, () => {
      // The target is read when the time is up, so the last of several requests wins. #leave
      // clears it, and a second timer then finds null and does nothing.
      const { next } = this.#powered;
      if (!next) return;
      if (next !== "bootloader") this.usbMode = next;
      this.#leave(next === "bootloader", pause);
    });
  }

  depths(data: readonly number[]): void {
    this.#send(frame({ command: DEPTH, sub: UNASKED, data: Uint8Array.from(data) }));
  }

  calibrated(data: readonly number[]): void {
    this.#send(frame({ command: CALIBRATION, sub: UNASKED, data: Uint8Array.from(data) }));
  }

  /**
   * Sends the device information without being asked, so the page learns the new Game Lock state.
   */
  latch(): void {
    this.#powered.latched = !this.#powered.latched;
    this.#send(frame({ command: INFO, data: deviceInfo(this) }));
  }

  #leave(inBootloader: boolean, pause: number): void {
    // Streams and calibration end with the connection. Stopping them first keeps their reports
    // from arriving after the restart.
    this.#sensing.stream(0);
    this.#sensing.calibrate(false);
    this.#powered = { inBootloader, next: null, latched: false };
    this.#board.replug(pause);
  }

  #answer(request: Request): void {
    const faults = this.#faults;
    // The copy has to be taken before the request is carried out, and is skipped if no fault needs
    // it.
    const former = faults.size ? structuredClone(this.settings) : null;
    const resets = this.#resets;
    // heeds() gets the request's data and decides whether a write takes effect or is merely
    // confirmed.
    const pages = this.#requests.answer(request, (data) => heeds(faults, request, data, this.program));
    if (former) skipKey(faults, former, this.settings);
    if (former && faults.has("forgotten-write")) {
      this.#board.after(FORGETS_AFTER, () => {
        // A reset erases the memory that they would come from.
        if (this.#resets === resets) this.settings = former;
      });
    }
    // The timer stops whatever stream is running when it fires.
    if (faults.has("broken-stream")) this.#board.after(BREAKS_AFTER, () => this.#sensing.stream(0));
    for (const page of spoilPages(faults, pages)) this.#send(page);
  }

  /** Handles the two commands that the bootloader supports. */
  #update({ command, page, data }: Request): void {
    if (command === PRODUCT_INFO) {
      for (const [index, text] of productPages(this.program.model, this.version).entries()) {
        this.#send(frame({ command, page: index, data: text }));
      }
    } else if (command !== FIRMWARE_PACKET) {
      this.#board.violation(`Command ${command.toString(16)} to the bootloader`);
    } else if (page === LAST_PACKET) this.#start();
    else {
      // Any packet makes the old program unusable, even a refused one. Only a complete, recognized
      // image clears this in #start.
      this.#erased = true;
      // with() returns a copy whose last byte is 0, so the request's own data stays as it was.
      const arrived = this.#faults.has("broken-packet") ? data.with(-1, 0) : data;
      const answer = this.#faults.has("refuse-update") ? UPDATE_REFUSED : this.#image.take(page, arrived);
      this.#send(frame({ command, page, sub: answer }));
    }
  }

  /** Restarts with the program that was transferred. */
  #start(): void {
    // The image has to identify itself as one of the programs that this board can run. Otherwise
    // #erased stays true and the keyboard returns as a bootloader.
    const found = this.#image.identity(this.#details.programs);
    if (found) {
      this.program = programNamed(found.model);
      this.version = found.version;
      this.#erased = false;
      this.usbMode = "keyboard";
      // Comes after the new program is set, because the factory settings are made from it.
      this.factoryReset();
    } else this.#board.violation("An image that doesn't start on this keyboard");
    this.#board.after(STARTS_AFTER, () => this.#leave(!found, RETURNS_AFTER));
  }

  /** Reports a request that was sent before the answer to the previous one. */
  #noticeHaste({ command }: Request): void {
    // #answering is set for half a millisecond after a request. A second request within that time
    // counts as hasty unless one of the two is in AT_ANY_TIME.
    const waiting = this.#answering;
    if (waiting !== null && !AT_ANY_TIME.includes(waiting) && !AT_ANY_TIME.includes(command)) {
      const [late, early] = [command, waiting].map((byte) => byte.toString(16).padStart(2, "0"));
      this.#board.violation(`Command ${late} before the answer to command ${early} had arrived`);
    }
    this.#answering = command;
    this.#board.after(TRANSFER, () => {
      this.#answering = null;
    });
  }

  #send(report: Uint8Array): void {
    this.#board.input(REQUESTS, REPORT_ID, report);
  }
}
