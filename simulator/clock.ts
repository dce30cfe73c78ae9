export interface Clock {
  /**
   * Returns the time in milliseconds. During a task, this is the time at which it was due, so that chained
   * tasks don't drift.
   */
  now(): number;
  /**
   * Runs the task separately after this time, which may have fractions. Returns the function that cancels it.
   */
  after(milliseconds: number, task: () => void): () => void;
}

interface Task {
  due: number;
  run(): void;
}

interface Ticker {
  now(): number;
  /** Calls back after about this time, rather too early than too late. Returns the function that cancels it. */
  wake(milliseconds: number, callback: () => void): () => void;
}

/**
 * After a longer delay than this, the computer was asleep or the page was paused in a debugger. The next
 * tasks are then postponed too.
 */
const CATCH_UP = 250;

/**
 * Returns a clock with real time, accurate to a tenth of a millisecond. It sets its timers in message events,
 * because browsers delay a timer that is set by another timer by at least four milliseconds. Times below a
 * millisecond pass with messages alone.
 */
export function steadyClock(): Clock {
  const time = performance.now.bind(performance);
  const later = setTimeout;
  const forget = clearTimeout;
  const hop = createHop();
  return createClock({
    now: () => time(),
    wake: (milliseconds, callback) => {
      let cancelled = false;
      let timer: ReturnType<typeof setTimeout> | undefined;
      hop(() => {
        if (cancelled) return;
        if (milliseconds <= 0.5) callback();
        else timer = later(callback, Math.max(1, Math.floor(milliseconds)));
      });
      return () => {
        cancelled = true;
        forget(timer);
      };
    },
  });
}

/**
 * Returns a clock with ordinary timers. They are looked up at each call, so that tests which replace them
 * also control the devices.
 */
export function timerClock(): Clock {
  return createClock({
    now: () => performance.now(),
    wake: (milliseconds, callback) => {
      const timer = setTimeout(callback, Math.max(0, Math.ceil(milliseconds)));
      return () => clearTimeout(timer);
    },
  });
}

/** Returns a function that calls back in the next task of the event loop. */
function createHop(): (callback: () => void) => void {
  if (typeof setImmediate === "function") {
    const immediate = setImmediate;
    return (callback) => void immediate(callback);
  }
  const { port1, port2 } = new MessageChannel();
  const waiting: (() => void)[] = [];
  port1.onmessage = () => waiting.shift()?.();
  return (callback) => {
    waiting.push(callback);
    port2.postMessage(null);
  };
}

function createClock(ticker: Ticker): Clock {
  const tasks: Task[] = [];
  let running: Task | null = null;
  let wake: { due: number; cancel(): void } | null = null;

  function arm(): void {
    const due = tasks[0]?.due;
    if (due === undefined || (wake && wake.due <= due)) return;
    wake?.cancel();
    wake = { due, cancel: ticker.wake(due - ticker.now(), runDue) };
  }

  /** Runs one task at a time, so that the page can react before the next one. */
  function runDue(): void {
    wake = null;
    const now = ticker.now();
    const next = tasks[0];
    if (!next || next.due > now) {
      arm();
      return;
    }
    tasks.shift();
    if (now - next.due > CATCH_UP) next.due = now;
    running = next;
    try {
      next.run();
    } finally {
      running = null;
      arm();
    }
  }

  const now = () => running?.due ?? ticker.now();
  return {
    now,
    after(milliseconds, run) {
      const task = { due: now() + milliseconds, run };
      tasks.splice(tasks.findLastIndex((other) => other.due <= task.due) + 1, 0, task);
      arm();
      return () => {
        const index = tasks.indexOf(task);
        if (index >= 0) tasks.splice(index, 1);
      };
    },
  };
}
