import { spans } from "../hid/bytes";
import { NamedListeners } from "../hid/listeners";
import { pause } from "../hid/pause";
import type { SdkLayout } from "../keyboard-manager";
import { KeyboardPort } from "../keyboard-port";
import type { ManagerEvents } from "../mechanical-manager";
import {
  COMMAND,
  DATA_AT,
  isWhole,
  judgeReply,
  type ProRequest,
  repeatsRequest,
  replyPlace,
  requestFrame,
  SessionExpired,
} from "./pro-frames";

const RETRY_PAUSE = 100;

/** Limits of the connection to the keyboard. */
export interface Transport {
  reportBytes: number;
  /** Number of data bytes in a frame that is read or written. */
  readChunkBytes: number;
  /** Shortest time between two frames. */
  commandIntervalMs: number;
  replyTimeoutMs: number;
  stopCommunicationOnClose: boolean;
}

export const CABLE: Transport = {
  reportBytes: 64,
  readChunkBytes: 56,
  commandIntervalMs: 0,
  replyTimeoutMs: 1800,
  stopCommunicationOnClose: true,
};

/** The connection to a keyboard that uses 0xAA frames: its configuration session and access to its memory. */
export class ProConnection extends NamedListeners<ManagerEvents> {
  layout: SdkLayout | null = null;
  protected transport = CABLE;
  protected readonly port = new KeyboardPort({
    deviceLabel: () => this.deviceLabel(),
    report: (bytes) => this.receive(bytes),
    removed: () => {
      this.port.release();
      this.emit("disconnected", undefined);
    },
  });
  #lastSent = Number.NEGATIVE_INFINITY;
  /** Commands whose replies contain the position of their bytes. Not every board's replies do. */
  readonly #placed = new Set<number>();

  get hidDevice(): HIDDevice | null {
    return this.port.device;
  }

  /** Resolves when all edits queued so far have ended. Never rejects. */
  get functionQueue(): Promise<void> {
    return this.port.edits.idle;
  }

  setLayout(layout: SdkLayout): void {
    this.layout = layout;
  }

  deviceLabel(): string {
    return this.layout?.product || "OV Pro keyboard";
  }

  async openDevice(device?: HIDDevice | null): Promise<HIDDevice | null> {
    if (!device) return null;
    await this.openPort(device);
    await this.startCommunication();
    return device;
  }

  protected async openPort(device: HIDDevice): Promise<void> {
    await this.port.open(device);
    // Assume that another connection has just sent a frame.
    this.#lastSent = performance.now();
  }

  async close(): Promise<void> {
    if (!this.hidDevice?.opened || !this.transport.stopCommunicationOnClose) return this.port.close();
    // Do both in one turn of the queue, so that no waiting command starts the session again.
    return this.port.commands.run(async () => {
      await this.transmit({ command: COMMAND.endSession }).catch(() => {});
      await this.port.close();
    });
  }

  startCommunication(): Promise<Uint8Array> {
    return this.exchange({ command: COMMAND.startSession });
  }

  /**
   * Sends one frame and returns its reply. If the session has expired, the same turn of the queue starts it
   * again.
   */
  exchange(request: ProRequest, timeout?: number): Promise<Uint8Array> {
    return this.port.commands.run(async () => {
      try {
        return await this.transmit(request, timeout);
      } catch (error) {
        if (!(error instanceof SessionExpired) || !this.restartsSession(request)) throw error;
        await this.transmit({ command: COMMAND.startSession }, timeout);
        return this.transmit(request, timeout);
      }
    });
  }

  protected restartsSession({ command }: ProRequest): boolean {
    return command !== COMMAND.startSession;
  }

  protected sessionExpired(): SessionExpired {
    return new SessionExpired(`${this.deviceLabel()} needs a new configuration session.`);
  }

  /** Sends a frame at once. Call it only from a turn of the command queue. */
  protected async transmit(
    request: ProRequest,
    timeout = this.transport.replyTimeoutMs,
  ): Promise<Uint8Array> {
    const { command } = request;
    for (let early = this.#tooEarly(); early > 0; early = this.#tooEarly()) await pause(early);
    const reply = this.port.ask(requestFrame(request, this.transport.reportBytes), {
      within: timeout,
      timeoutText: `${this.deviceLabel()} did not answer command 0x${command.toString(16).toUpperCase()}.`,
      echoes: (frame) => repeatsRequest(frame, request),
      judge: (frame) => {
        const verdict = judgeReply(frame, command);
        if (verdict === "expired") throw this.sessionExpired();
        return verdict === "answer" && this.#isOwn(frame, request) ? frame : undefined;
      },
    });
    this.#lastSent = performance.now();
    return reply;
  }

  /**
   * Returns true if the reply belongs to the request. Replies to other programs that use the keyboard also
   * arrive here.
   */
  #isOwn(frame: Uint8Array, { command, offset = 0 }: ProRequest): boolean {
    const place = replyPlace(frame);
    if (offset > 0 && place === offset) this.#placed.add(command);
    return place === offset || !this.#placed.has(command);
  }

  #tooEarly(): number {
    return this.#lastSent + this.transport.commandIntervalMs - performance.now();
  }

  protected receive(bytes: Uint8Array): void {
    this.port.replies.offer(bytes);
  }

  async readBytes(command: number, total: number): Promise<Uint8Array<ArrayBuffer>> {
    const bytes = new Uint8Array(total);
    for (const { offset, length } of spans(total, this.transport.readChunkBytes)) {
      const reply = await this.readChunk({ command, offset, length });
      bytes.set(reply.subarray(DATA_AT, DATA_AT + length), offset);
    }
    return bytes;
  }

  protected async readChunk(request: ProRequest): Promise<Uint8Array> {
    try {
      return await this.#readWhole(request);
    } catch (error) {
      if (!this.hidDevice?.opened) throw error;
      await pause(RETRY_PAUSE);
      return this.#readWhole(request);
    }
  }

  async #readWhole(request: ProRequest): Promise<Uint8Array> {
    const reply = await this.exchange(request);
    if (isWhole(reply, request)) return reply;
    throw new Error(`${this.deviceLabel()} sent an incomplete reply.`);
  }

  /**
   * Writes bytes in several frames. No record of `recordBytes` is split, in case the write is interrupted
   * between two frames.
   */
  async writeBytes(command: number, bytes: Uint8Array, recordBytes = 1): Promise<void> {
    const { readChunkBytes } = this.transport;
    for (const { offset, length } of spans(bytes.length, readChunkBytes - (readChunkBytes % recordBytes))) {
      await this.exchange({ command, offset, length, data: bytes.subarray(offset, offset + length) });
    }
  }

  /** Runs an edit of several frames in a new session, with no other edit in between. */
  protected edit<T>(task: () => Promise<T>): Promise<T> {
    return this.port.edits.run(async () => {
      await this.startCommunication();
      return task();
    });
  }
}
