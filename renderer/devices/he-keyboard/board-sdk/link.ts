import { joinBytes, sameBytes, spans } from "../../hid/bytes";
import { followDevice, type InputReport, openHidDevice } from "../../hid/hid-device";
import { ReplySlot } from "../../hid/reply-slot";
import { SerialQueue } from "../../hid/serial-queue";
import { COMMAND, OPEN_COMMANDS_MARKER } from "./commands";
import { answerTo, DATA_BYTES, dataOf, isOwnCommand, pageOf, REPORT_ID, requestFrame } from "./frames";

const REPLY_WITHIN = 5000;
const MARKER = new TextEncoder().encode(OPEN_COMMANDS_MARKER);

/** Access to the keyboard for one operation, during its turn. */
export interface Board {
  /** Returns the data of all pages of the answer, joined. */
  read(command: number, sub: number): Promise<Uint8Array<ArrayBuffer>>;
  /** Writes data of any length, which takes effect as a whole. Returns the answer's data. */
  write(command: number, sub: number, data?: ArrayLike<number>): Promise<Uint8Array>;
  /** Sends a whole report unchanged. */
  send(frame: Uint8Array<ArrayBuffer>): Promise<Uint8Array[]>;
  knowsOpenCommands(): Promise<boolean>;
}

export interface LinkEvents {
  /** Called for every report. `isAnswer` is true if the SDK was waiting for it. */
  heard(bytes: Uint8Array<ArrayBuffer>, isAnswer: boolean): void;
  /** Called when the keyboard is disconnected. */
  left(): void;
}

export class KeyboardGone extends Error {
  override name = "KeyboardGone";

  constructor() {
    super("The keyboard is not connected.");
  }
}

export class ForeignKeyboard extends Error {
  override name = "ForeignKeyboard";

  constructor() {
    super("This keyboard needs the supplier's SDK module.");
  }
}

/** Runs one operation at a time, with one request in flight, on the open keyboard. */
export class BoardLink {
  readonly #events: LinkEvents;
  readonly #turns = new SerialQueue();
  readonly #replies = new ReplySlot<Uint8Array>();
  #device: HIDDevice | null = null;
  #unfollow: () => void = () => {};
  /** True if the keyboard supports open commands; null until that is known. */
  #isOpen: boolean | null = null;
  #tag = 0;

  constructor(events: LinkEvents) {
    this.#events = events;
  }

  get device(): HIDDevice | null {
    return this.#device;
  }

  async open(device: HIDDevice): Promise<void> {
    if (device !== this.#device) await this.close();
    await openHidDevice(device);
    if (device === this.#device) return;
    this.#device = device;
    this.#unfollow = followDevice(navigator.hid, device, {
      report: (report) => this.#receive(report),
      removed: () => {
        this.#letGo();
        this.#events.left();
      },
    });
  }

  async close(): Promise<void> {
    const device = this.#device;
    this.#letGo();
    if (device?.opened) await device.close();
  }

  /**
   * Runs an operation when the earlier ones have ended. No other operation comes between its requests, so
   * what it reads is still true when it writes. Time-out errors contain `name`.
   */
  async turn<T>(name: string, operation: (board: Board) => Promise<T>): Promise<T> {
    const device = this.#device;
    if (!device) throw new KeyboardGone();
    return this.#turns.run(() => operation(this.#board(name, device)));
  }

  #board(name: string, device: HIDDevice): Board {
    const send = (frame: Uint8Array<ArrayBuffer>) => this.#exchange(name, device, frame);
    const ask = async (command: number, sub: number, data: ArrayLike<number> = []) => {
      const bytes = Uint8Array.from(data);
      const pages = bytes.length ? spans(bytes.length, DATA_BYTES) : [{ offset: 0, length: 0 }];
      let answer: Uint8Array[] = [];
      for (const [page, { offset, length }] of pages.entries()) {
        const request = { command, sub, page, data: bytes.subarray(offset, offset + length) };
        const own = isOwnCommand(Uint8Array.of(command, sub));
        answer = await send(
          requestFrame(own ? request : { ...request, run: pages.length, tag: this.#nextTag() }),
        );
      }
      return answer;
    };
    return {
      read: async (command, sub) => joinBytes(...(await ask(command, sub))),
      write: async (command, sub, data) => joinBytes(...(await ask(command, sub, data))),
      send,
      knowsOpenCommands: () => this.#knowsOpenCommands(name, device),
    };
  }

  async #exchange(name: string, device: HIDDevice, frame: Uint8Array<ArrayBuffer>): Promise<Uint8Array[]> {
    // Never send an open command to a keyboard that doesn't know it, because it could do anything.
    if (!isOwnCommand(frame) && !(await this.#knowsOpenCommands(name, device))) throw new ForeignKeyboard();
    if (device !== this.#device || !device.opened) throw new KeyboardGone();
    const reply = {
      judge: answerTo(frame),
      within: REPLY_WITHIN,
      timeoutText: `${name} timed out (${REPLY_WITHIN}ms)`,
    };
    try {
      return await this.#replies.ask(reply, () => device.sendReport(REPORT_ID, frame));
    } catch (error) {
      throw device.opened ? error : new KeyboardGone();
    }
  }

  async #knowsOpenCommands(name: string, device: HIDDevice): Promise<boolean> {
    if (this.#isOpen === null)
      await this.#exchange(name, device, requestFrame({ command: COMMAND.product, sub: 0 }));
    return this.#isOpen === true;
  }

  #receive({ reportId, bytes }: InputReport): void {
    if (reportId !== REPORT_ID) return;
    if (bytes[0] === COMMAND.product && pageOf(bytes) === 1) {
      this.#isOpen = sameBytes(dataOf(bytes).subarray(0, MARKER.length), MARKER);
    }
    this.#events.heard(bytes, this.#replies.offer(bytes));
  }

  #letGo(): void {
    this.#unfollow();
    this.#device = null;
    this.#isOpen = null;
    this.#replies.cancel(new KeyboardGone());
  }

  #nextTag(): number {
    this.#tag = (this.#tag % 255) + 1;
    return this.#tag;
  }
}
