export interface OneAtATime {
  /** Runs a task. The caller has checked that no other is running. */
  run<Result>(task: () => Promise<Result>): Promise<Result>;
  /**
   * Runs a task after the running one. If several are waiting, only the newest runs, and all callers get its result.
   */
  change(task: () => Promise<boolean>): Promise<boolean>;
  /** Waits for the running task. Check again afterwards, because another caller may have started one. */
  idle(): Promise<unknown>;
}

/** Runs operations one at a time. `busy` tells the page that one is running. */
export function oneAtATime(state: { busy: boolean }, render: () => void): OneAtATime {
  let running: Promise<unknown> = Promise.resolve();
  let newest: () => Promise<boolean>;
  let waiting: Promise<boolean> | null = null;

  async function run<Result>(task: () => Promise<Result>): Promise<Result> {
    state.busy = true;
    render();
    const outcome = task().finally(() => {
      state.busy = false;
      render();
    });
    running = outcome.catch(() => {}); // the caller has the error
    return outcome;
  }

  async function changeAfterwards(): Promise<boolean> {
    while (state.busy) await running;
    waiting = null;
    return newest();
  }

  return {
    run,
    idle: () => running,

    change(task) {
      if (!waiting && !state.busy) return task();
      newest = task;
      waiting ??= changeAfterwards();
      return waiting;
    },
  };
}
