export interface Clock {
  /** Milliseconds. Within a task it is the moment the task was due, so that chained tasks don't drift. */
  now(): number;
  /** Runs the task, as a task of its own, after so many milliseconds, fractions too. Gives what cancels it. */
  after(milliseconds: number, task: () => void): () => void;
}

interface Task {
  due: number;
  run(): void;
}

interface Ticker {
  now(): number;
  /** Calls back after about so many milliseconds, rather too early than too late. Gives what cancels it. */
  wake(milliseconds: number, callback: () => void): () => void;
}

/** A task this late doesn't pull its successors along: the machine slept, or someone held the page in a debugger. */
const CATCH_UP = 250;

/**
 * Real time to a tenth of a millisecond, which page timers don't give: chained ones take four milliseconds at least.
 * A timer that is set from a message doesn't count as chained; what remains below its reach passes by sending messages
 * until the time has come.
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

/** Ordinary timers, looked up at each call: a test that replaces them drives the devices along. */
export function timerClock(): Clock {
  return createClock({
    now: () => performance.now(),
    wake: (milliseconds, callback) => {
      const timer = setTimeout(callback, Math.max(0, Math.ceil(milliseconds)));
      return () => clearTimeout(timer);
    },
  });
}

/** Calls back in the next task of the event loop. */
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

  /** One task at a time: what the page does in answer to it comes before the next. */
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
