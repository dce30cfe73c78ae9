export class ReplyTimeout extends Error {
  override name = "ReplyTimeout";
}

export interface AwaitedReply<Frame, Answer> {
  /**
   * Returns the answer if the frame contains it, or undefined if it answers something else. Throws if the
   * device refused.
   */
  judge(frame: Frame): Answer | undefined;
  /** Time limit in milliseconds. */
  within: number;
  /** Error text if no reply arrives. It names the command. */
  timeoutText: string;
  /**
   * Returns true if the frame repeats this request, for protocols whose replies do that. A late or repeated
   * reply is then not mistaken for the answer to a later request.
   */
  echoes?(frame: Frame): boolean;
}

interface Wait<Frame> {
  reply: AwaitedReply<Frame, unknown>;
  resolve(answer: unknown): void;
  fail(error: unknown): void;
}

/** Delay of a timer that shows that the page was blocked. */
const STOOD_STILL_MS = 50;

/** Number of overdue requests to remember. A device that misses more doesn't answer at all. */
const REMEMBERED = 8;

/** Waits for one reply at a time in a device session. */
export class ReplySlot<Frame = Uint8Array> {
  #wait: Wait<Frame> | null = null;
  #overdue: AwaitedReply<Frame, unknown>[] = [];
  #answered: AwaitedReply<Frame, unknown> | null = null;

  get waiting(): boolean {
    return this.#wait !== null;
  }

  /**
   * Starts to wait before it sends, so that no reply is too early: it counts even before `send` has resolved.
   * If sending fails, only its own wait ends.
   */
  ask<Answer>(reply: AwaitedReply<Frame, Answer>, send: () => PromiseLike<unknown>): Promise<Answer> {
    if (this.#wait) return Promise.reject(new Error("The device hasn't answered the last request yet."));
    return new Promise<Answer>((resolve, reject) => {
      const end = () => {
        clearTimeout(timer);
        if (this.#wait === wait) this.#wait = null;
      };
      const wait: Wait<Frame> = {
        reply,
        resolve: (answer) => {
          end();
          this.#answered = reply;
          resolve(answer as Answer);
        },
        fail: (error) => {
          end();
          reject(error);
        },
      };
      const giveUp = () => {
        if (reply.echoes) this.#overdue = [...this.#overdue, reply].slice(-REMEMBERED);
        wait.fail(new ReplyTimeout(reply.timeoutText));
      };
      const deadline = performance.now() + reply.within;
      let timer = setTimeout(() => {
        // The page was blocked, so replies that have arrived still have to be delivered.
        if (performance.now() - deadline > STOOD_STILL_MS) timer = setTimeout(giveUp, STOOD_STILL_MS);
        else giveUp();
      }, reply.within);
      this.#wait = wait;
      startSending(send).catch(wait.fail);
    });
  }

  /** Delivers a frame from the device. Returns false if nothing was waiting for it. */
  offer(frame: Frame): boolean {
    const wait = this.#wait;
    if (!wait?.reply.echoes?.(frame) && (this.#answered?.echoes?.(frame) || this.#isLate(frame)))
      return false;
    if (!wait) return false;
    try {
      const answer = wait.reply.judge(frame);
      if (answer === undefined) return false;
      wait.resolve(answer);
    } catch (error) {
      wait.fail(error);
    }
    return true;
  }

  /** Ends the current wait with this error, because the device was disconnected or the session closes. */
  cancel(error: unknown): void {
    this.#overdue = [];
    this.#wait?.fail(error);
  }

  #isLate(frame: Frame): boolean {
    const index = this.#overdue.findIndex((reply) => reply.echoes?.(frame));
    if (index >= 0) this.#overdue.splice(index, 1);
    return index >= 0;
  }
}

async function startSending(send: () => PromiseLike<unknown>): Promise<void> {
  await send();
}
