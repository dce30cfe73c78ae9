export interface OneAtATime {
  /** The caller has made sure that nothing runs. */
  run<Result>(task: () => Promise<Result>): Promise<Result>;
  /** Once nothing runs. Of those that wait, only the newest is made, and its outcome is that of all. */
  change(task: () => Promise<boolean>): Promise<boolean>;
  /** Ends with what runs now. Whoever waited looks again: another may have been quicker. */
  idle(): Promise<unknown>;
}

/** For operations that exclude each other. `busy` tells the page that one runs. */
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
