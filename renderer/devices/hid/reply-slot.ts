export class ReplyTimeout extends Error {
  override name = "ReplyTimeout";
}

export interface AwaitedReply<Frame, Answer> {
  /** Gives the answer when the frame holds it, undefined when it answers something else; throws when the device refused. */
  judge(frame: Frame): Answer | undefined;
  /** Milliseconds from now. */
  within: number;
  /** Names the command in the error of a reply that never came. */
  timeoutText: string;
  /**
   * For protocols whose replies repeat part of their request: true when the frame repeats this one. A reply that comes
   * after its deadline, or a second time, is then not taken for the answer to a later request.
   */
  echoes?(frame: Frame): boolean;
}

interface Wait<Frame> {
  reply: AwaitedReply<Frame, unknown>;
  resolve(answer: unknown): void;
  fail(error: unknown): void;
}

/** A deadline that is noticed so late has passed while the page stood still. */
const STOOD_STILL_MS = 50;

/** How many overdue requests are remembered; a device that misses more doesn't answer at all. */
const REMEMBERED = 8;

/** The one reply that a device session waits for. */
export class ReplySlot<Frame = Uint8Array> {
  #wait: Wait<Frame> | null = null;
  #overdue: AwaitedReply<Frame, unknown>[] = [];
  #answered: AwaitedReply<Frame, unknown> | null = null;

  get waiting(): boolean {
    return this.#wait !== null;
  }

  /**
   * Arms the wait, then sends, so that no reply can be too early: it counts also before `send` has resolved. A send
   * that fails ends its own wait, never a later one.
   */
  ask<Answer>(reply: AwaitedReply<Frame, Answer>, send: () => PromiseLike<unknown>): Promise<Answer> {
    if (this.#wait) return Promise.reject(new Error("Another reply is still awaited."));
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
        // What has arrived meanwhile hasn't been handed over yet.
        if (performance.now() - deadline > STOOD_STILL_MS) timer = setTimeout(giveUp, STOOD_STILL_MS);
        else giveUp();
      }, reply.within);
      this.#wait = wait;
      startSending(send).catch(wait.fail);
    });
  }

  /** Hands over what the device sent; false when nobody waited for it. */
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

  /** Ends the wait, if there is one, with this error: the device went away, or the session closes. */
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
