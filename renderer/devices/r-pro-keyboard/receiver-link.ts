import { readLittleEndian } from "../hid/bytes";
import { pause } from "../hid/pause";
import { ReplyTimeout } from "../hid/reply-slot";
import { SerialQueue } from "../hid/serial-queue";
import { COMMAND, type ProRequest, SessionExpired } from "../pro-keyboard/pro-frames";

/**
 * Time limit of the first attempt to start the session. It is short, because a sleeping keyboard doesn't answer, and the
 * link's status can't be read before the attempt ends.
 */
const FIRST_START_TIMEOUT = 2000;
/** Time limit of the second attempt. The link is then known to be stable. */
const SESSION_START_TIMEOUT = 10_000;
/** Time in which the session is still valid. The keyboard ends it after about five idle seconds. */
const SESSION_FRESH = 4000;
const READY_WITHIN = 4000;
const READY_PAUSE = 500;
const READY_READS = 3;
const WATCH_INTERVAL = 2000;
const LOST_READS = 3;
const CONNECTED = 4;

/**
 * Commands that the receiver answers itself or that start the session. All others are forwarded by radio and
 * need a session.
 */
const OWN_COMMANDS: readonly number[] = [COMMAND.startSession, COMMAND.endSession, COMMAND.linkStatus];

export interface ReceiverStatus {
  /** Vendor id of the keyboard that the receiver is bound to. */
  vendorId: number;
  productId: number;
  rawStatus: number;
  connected: boolean;
}

type Send = (request: ProRequest, timeout?: number) => Promise<Uint8Array>;

/** One connection through a 2.4 GHz receiver, from opening to closing. */
export class ReceiverLink {
  /** Number of commands that had to be sent twice. */
  repeats = 0;
  /** Sends one frame in its turn, without repeating it. */
  readonly #send: Send;
  /** Finishes a forwarded command, including its repetition, before the next one begins. */
  readonly #forwarded = new SerialQueue();
  #starting: Promise<Uint8Array> | null = null;
  #lastSuccess = Number.NEGATIVE_INFINITY;
  #watch: ReturnType<typeof setInterval> | undefined;
  #ended = false;

  constructor(send: Send) {
    this.#send = send;
  }

  end(): void {
    this.#ended = true;
    clearInterval(this.#watch);
  }

  async readStatus(): Promise<ReceiverStatus> {
    const reply = await this.#send({ command: COMMAND.linkStatus });
    const rawStatus = reply[13] ?? 0;
    return {
      vendorId: readLittleEndian(reply, 9),
      productId: readLittleEndian(reply, 11),
      rawStatus,
      connected: rawStatus === CONNECTED,
    };
  }

  /** Resolves once the radio link has been stable for a while. */
  async waitReceiverReady(): Promise<ReceiverStatus> {
    const deadline = performance.now() + READY_WITHIN;
    let reads = 0;
    do {
      const status = await this.readStatus();
      reads = status.connected ? reads + 1 : 0;
      if (reads === READY_READS) return status;
      await pause(READY_PAUSE);
    } while (performance.now() <= deadline);
    throw new Error("Set the keyboard to 2.4 GHz and wait for a stable receiver connection.");
  }

  /** Starts the keyboard's configuration session. Calls during the start get the same result. */
  startSession(): Promise<Uint8Array> {
    this.#starting ??= this.#startSession().finally(() => {
      this.#starting = null;
    });
    return this.#starting;
  }

  async #startSession(): Promise<Uint8Array> {
    const request = { command: COMMAND.startSession };
    let reply: Uint8Array;
    try {
      reply = await this.#send(request, FIRST_START_TIMEOUT);
    } catch (error) {
      if (!(error instanceof ReplyTimeout) || !(await this.#stillStands())) throw error;
      await this.waitReceiverReady();
      reply = await this.#send(request, SESSION_START_TIMEOUT);
    }
    this.#lastSuccess = performance.now();
    return reply;
  }

  exchange(request: ProRequest, timeout?: number): Promise<Uint8Array> {
    if (request.command === COMMAND.startSession) return this.startSession();
    if (this.#ended || OWN_COMMANDS.includes(request.command)) return this.#send(request, timeout);
    return this.#forwarded.run(async () => {
      if (this.#ended) throw new Error("Receiver connection changed before queued command.");
      await this.#ensureReceiverSession();
      let reply: Uint8Array;
      try {
        reply = await this.#send(request, timeout);
      } catch (error) {
        if (!(await this.#mayRepeat(request, error))) throw error;
        this.repeats += 1;
        await this.startSession();
        reply = await this.#send(request, timeout);
      }
      this.#lastSuccess = performance.now();
      return reply;
    });
  }

  async #ensureReceiverSession(): Promise<void> {
    await this.#starting;
    if (performance.now() - this.#lastSuccess >= SESSION_FRESH) await this.startSession();
  }

  /**
   * Returns true if the command may be sent again. A reset never is, because the keyboard may have received
   * the first one.
   */
  async #mayRepeat({ command }: ProRequest, error: unknown): Promise<boolean> {
    if (this.#ended || command === COMMAND.factoryReset) return false;
    return error instanceof SessionExpired || (error instanceof ReplyTimeout && (await this.#stillStands()));
  }

  async #stillStands(): Promise<boolean> {
    if (this.#ended) return false;
    const status = await this.readStatus().catch(() => null);
    return status?.connected === true && !this.#ended;
  }

  /** Checks the link every two seconds. It reports a loss only if the keyboard stays out of reach. */
  watch(events: { lost(): void; failed(error: unknown): void }): void {
    if (this.#watch !== undefined) return;
    let reading = false;
    let misses = 0;
    this.#watch = setInterval(async () => {
      if (reading) return;
      reading = true;
      try {
        const { connected } = await this.readStatus();
        misses = connected ? 0 : misses + 1;
        if (misses === LOST_READS && !this.#ended) events.lost();
      } catch (error) {
        if (!this.#ended) events.failed(error);
      } finally {
        reading = false;
      }
    }, WATCH_INTERVAL);
  }
}
