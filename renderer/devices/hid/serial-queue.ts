/** Runs tasks one after the other. If one fails, the next ones still run. */
export class SerialQueue {
  #tail: Promise<void> = Promise.resolve();

  /** Resolves when everything queued so far has succeeded or failed. Never rejects. */
  get idle(): Promise<void> {
    return this.#tail;
  }

  /**
   * Queues a task and returns its result. A task must not wait for another one in the same queue, or neither
   * ends.
   */
  run<T>(task: () => T | PromiseLike<T>): Promise<T> {
    const outcome = this.#tail.then(task);
    this.#tail = outcome.then(ignore, ignore);
    return outcome;
  }
}

function ignore(): void {}
