/** Runs tasks one after another. A task that fails stops none of those behind it. */
export class SerialQueue {
  #tail: Promise<void> = Promise.resolve();

  /** Resolves when everything queued so far has ended, well or not; never rejects. */
  get idle(): Promise<void> {
    return this.#tail;
  }

  /** Queues a task and gives its own outcome. A task that waits for another one of its queue waits for ever. */
  run<T>(task: () => T | PromiseLike<T>): Promise<T> {
    const outcome = this.#tail.then(task);
    this.#tail = outcome.then(ignore, ignore);
    return outcome;
  }
}

function ignore(): void {}
