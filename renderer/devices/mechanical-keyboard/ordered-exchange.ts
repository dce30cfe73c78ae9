import { pause } from "../hid/pause";
import { ReplyTimeout } from "../hid/reply-slot";
import type { KeyboardPort } from "../keyboard-port";

const REPLY_TIMEOUT = 1800;
/** Time in which a late reply may still arrive. */
const SETTLE_TIME = 300;
/** Upper limit for the quiet time, so that one slow answer doesn't delay everything after it. */
const LONGEST_QUIET = 50;
const READ_ATTEMPTS = 3;

/**
 * Sends commands whose replies don't name the command. Only their order shows which one they answer. After one late or
 * repeated reply, each command would get the previous one's answer. A surplus reply reveals this.
 */
export class OrderedExchange {
  readonly #port: KeyboardPort;
  readonly #label: () => string;
  readonly #readings = new Set<Promise<unknown>>();
  #quiet: Promise<void> | null = null;
  #surplus = 0;
  /** Time that the slowest of the latest replies took. */
  #roundTrip = 0;

  constructor(port: KeyboardPort, label: () => string) {
    this.#port = port;
    this.#label = label;
  }

  receive(bytes: Uint8Array): void {
    if (!this.#port.replies.offer(bytes)) this.#surplus += 1;
  }

  send(report: BufferSource): Promise<Uint8Array> {
    return this.#port.commands.run(async () => {
      const sent = performance.now();
      try {
        const reply = await this.#port.ask(report, {
          within: REPLY_TIMEOUT,
          timeoutText: `${this.#label()} did not answer the HID command.`,
          judge: (bytes) => bytes,
        });
        this.#roundTrip = Math.max(performance.now() - sent, 0.9 * this.#roundTrip);
        return reply;
      } catch (error) {
        if (error instanceof ReplyTimeout) await pause(SETTLE_TIME);
        throw error;
      }
    });
  }

  /** Runs a task that only reads. Runs it again if its answers belonged to other commands. */
  async read<T>(task: () => Promise<T>): Promise<T> {
    for (let attempt = 1; ; attempt += 1) {
      const before = this.#surplus;
      const reading = task();
      this.#readings.add(reading);
      const result = await reading.finally(() => this.#readings.delete(reading));
      // Wait for parallel reads, so that all of them share the quiet time in which a surplus reply would
      // arrive.
      await Promise.allSettled(this.#readings);
      await this.#quietMoment();
      if (this.#surplus === before) return result;
      if (attempt === READ_ATTEMPTS)
        throw new Error(`${this.#label()} sent its answers in the wrong order. Try again.`);
    }
  }

  #quietMoment(): Promise<void> {
    this.#quiet ??= this.#port.commands
      .run(() => pause(Math.min(1.5 * this.#roundTrip + 1, LONGEST_QUIET)))
      .finally(() => {
        this.#quiet = null;
      });
    return this.#quiet;
  }
}
