import { joinBytes, sameBytes, spans } from "../../hid/bytes";
import { followDevice, type InputReport, openHidDevice } from "../../hid/hid-device";
import { ReplySlot } from "../../hid/reply-slot";
import { SerialQueue } from "../../hid/serial-queue";
import { COMMAND, OPEN_COMMANDS_MARKER } from "./commands";
import { answerTo, DATA_BYTES, dataOf, isOwnCommand, pageOf, REPORT_ID, requestFrame } from "./frames";

const REPLY_WITHIN = 5000;
const MARKER = new TextEncoder().encode(OPEN_COMMANDS_MARKER);

/** The keyboard as an operation has it while its turn lasts. */
export interface Board {
  /** The data of all pages of the answer, joined. */
  read(command: number, sub: number): Promise<Uint8Array<ArrayBuffer>>;
  /** Writes data of any length, which takes effect as a whole, and gives the answer's data. */
  write(command: number, sub: number, data?: ArrayLike<number>): Promise<Uint8Array>;
  /** Sends a whole report as it stands. */
  send(frame: Uint8Array<ArrayBuffer>): Promise<Uint8Array[]>;
  knowsOpenCommands(): Promise<boolean>;
}

export interface LinkEvents {
  /** Every report, and whether it is an answer that the SDK waited for. */
  heard(bytes: Uint8Array<ArrayBuffer>, isAnswer: boolean): void;
  /** The keyboard left the bus. */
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

/** The conversation with one keyboard after another: one operation at a time, one request in flight. */
export class BoardLink {
  readonly #events: LinkEvents;
  readonly #turns = new SerialQueue();
  readonly #replies = new ReplySlot<Uint8Array>();
  #device: HIDDevice | null = null;
  #unfollow: () => void = () => {};
  /** Whether the keyboard understands open commands; null as long as it hasn't said. */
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
   * Runs an operation when those before it have ended. Its requests follow one another without a gap, so that what it
   * reads still holds when it writes. `name` stands in the text of a time-out.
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
    // A keyboard that doesn't know an open command may take it for anything, so it never gets one.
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
