/**
 * A clock for the whole page that only moves when a test says so. Hours of use then pass in minutes, and a busy
 * computer doesn't look like a slow device. Before it moves on, the page finishes everything that takes real time:
 * requests, files, scripts, the browser's database, messages to itself.
 */

interface Timer {
  readonly id: number;
  due: number;
  readonly every: number;
  readonly run: () => void;
}

export interface PageClock {
  /** Returns the page's time since it was opened, in milliseconds. */
  now(): number;
  /** Returns the true time in milliseconds since the epoch. */
  time(): number;
  /** Sets the computer's clock, which the page reads: wrong by these milliseconds. */
  misset(by: number): void;
  /** Lets time pass on the page. */
  pass(milliseconds: number): Promise<void>;
  /**
   * Advances the time while nothing runs, as if the computer was asleep. Then all timers that are due run at once, before
   * any answer arrives that the page was waiting for.
   */
  sleep(milliseconds: number): Promise<void>;
  /** Resolves when the page does nothing more unless time passes. */
  settle(): Promise<void>;
  /** Counts work that takes real time, so that the clock waits for it. */
  wait<Result>(work: Promise<Result>): Promise<Result>;
}

const FRAME_MS = 16;
/** Time between two messages of a page to itself. Shorter ones would cost most of a test's time. */
const MESSAGE_MS = 0.5;
/** Real time after which a test ends, because the page never finishes what it does. */
const LONGEST_WAIT_MS = 60_000;

export function replaceClock(start: number): PageClock {
  const real = { setTimeout: setTimeout.bind(globalThis), now: performance.now.bind(performance) };
  let now = 0;
  let wrongBy = 0;
  const date = () => start + now + wrongBy;
  let lastId = 0;
  let working = 0;
  let workEnded: (() => void) | null = null;
  /** Messages that the page has sent to itself. Each function delivers one. */
  const messages: (() => void)[] = [];
  /** In the order in which they are due. */
  const timers: Timer[] = [];

  function add(timer: Timer): number {
    timers.splice(timers.findLastIndex(({ due }) => due <= timer.due) + 1, 0, timer);
    return timer.id;
  }

  function after(task: () => void, milliseconds = 0, every = 0): number {
    lastId += 1;
    return add({ id: lastId, due: now + Math.max(1, Number(milliseconds) || 0), every, run: task });
  }

  function cancel(id?: number | undefined): void {
    const index = timers.findIndex((timer) => timer.id === id);
    if (index >= 0) timers.splice(index, 1);
  }

  // ---- Functions that return the time or wait for it

  type Callback = (...values: unknown[]) => void;
  const untilFrame = () => FRAME_MS - (now % FRAME_MS);
  Object.assign(globalThis, {
    setTimeout: (task: Callback, milliseconds?: number, ...values: unknown[]) =>
      after(() => task(...values), milliseconds),
    setInterval: (task: Callback, milliseconds?: number, ...values: unknown[]) =>
      after(() => task(...values), milliseconds, Math.max(4, Number(milliseconds) || 0)),
    clearTimeout: cancel,
    clearInterval: cancel,
    requestAnimationFrame: (draw: FrameRequestCallback) => after(() => draw(now), untilFrame()),
    cancelAnimationFrame: cancel,
    requestIdleCallback: (task: IdleRequestCallback) =>
      after(() => task({ didTimeout: false, timeRemaining: () => 10 }), 1),
    cancelIdleCallback: cancel,
  });
  performance.now = () => now;
  const RealDate = Date;
  globalThis.Date = new Proxy(RealDate, {
    construct: (_target, values, asked) =>
      Reflect.construct(RealDate, values.length ? values : [date()], asked),
    apply: () => new RealDate(date()).toString(),
    get: (target, name) => (name === "now" ? () => Math.floor(date()) : Reflect.get(target, name)),
  });
  AbortSignal.timeout = (milliseconds) => {
    const controller = new AbortController();
    after(() => controller.abort(new DOMException("signal timed out", "TimeoutError")), milliseconds);
    return controller.signal;
  };

  // ---- Functions that take real time

  function begin(): () => void {
    working += 1;
    let ended = false;
    return () => {
      if (ended) return;
      ended = true;
      working -= 1;
      workEnded?.();
    };
  }

  function wait<Result>(work: Promise<Result>): Promise<Result> {
    const end = begin();
    work.then(end, end);
    return work;
  }

  Object.assign(globalThis, { waitForWork: wait });

  /** Counts the work behind functions that return a promise. */
  function watch<Owner extends object>(owner: Owner, ...names: (keyof Owner)[]): void {
    for (const name of names) {
      const original = owner[name] as (...values: unknown[]) => Promise<unknown>;
      owner[name] = function (this: unknown, ...values: unknown[]) {
        return wait(original.apply(this, values));
      } as Owner[typeof name];
    }
  }
  watch(globalThis as typeof globalThis, "fetch");
  watch(Response.prototype, "json", "text", "blob", "arrayBuffer");
  watch(Blob.prototype, "text", "arrayBuffer");
  watch(SubtleCrypto.prototype, "digest", "encrypt", "decrypt", "importKey", "deriveKey", "deriveBits");

  for (const name of ["open", "deleteDatabase"] as const) {
    const original = IDBFactory.prototype[name];
    IDBFactory.prototype[name] = function (this: IDBFactory, ...values: [string]) {
      const end = begin();
      const request = original.apply(this, values);
      for (const event of ["success", "error", "blocked"]) request.addEventListener(event, end);
      return request;
    };
  }
  const { transaction } = IDBDatabase.prototype;
  IDBDatabase.prototype.transaction = function (...values) {
    const end = begin();
    const started = transaction.apply(this, values);
    for (const event of ["complete", "error", "abort"]) started.addEventListener(event, end);
    return started;
  };

  const { request } = LockManager.prototype;
  LockManager.prototype.request = function (this: LockManager, ...values: unknown[]) {
    // The page waits for another window, which may take hours.
    if ((values[1] as LockOptions).mode === "shared") return Reflect.apply(request, this, values);
    const end = begin();
    const holder = values.pop() as (lock: Lock | null) => unknown;
    const held = Reflect.apply(request, this, [
      ...values,
      (lock: Lock | null) => {
        end();
        return holder(lock);
      },
    ]);
    held.then(end, end);
    return held;
  } as LockManager["request"];

  // Messages of a page to itself are tasks too, but the browser's own are much slower.
  globalThis.MessageChannel = class {
    readonly port1 = portTo(() => this.port2);
    readonly port2 = portTo(() => this.port1);
  } as unknown as typeof MessageChannel;

  function portTo(other: () => Pick<MessagePort, "onmessage">) {
    const postMessage = (data: unknown) =>
      void messages.push(() =>
        other().onmessage?.call(other() as MessagePort, new MessageEvent("message", { data })),
      );
    return { onmessage: null, postMessage };
  }

  // ---- Time

  /** Resolves in the next task of the page. */
  const nextTask = () => scheduler.postTask(() => {});

  async function settle(): Promise<void> {
    await nextTask();
    const patience = real.now() + LONGEST_WAIT_MS;
    while (working + messages.length > 0) {
      if (real.now() > patience) throw new Error("The page never finishes what it does.");
      if (working > 0)
        await new Promise<void>((resolve) => {
          workEnded = resolve;
          real.setTimeout(resolve, LONGEST_WAIT_MS);
        });
      else {
        // A device waits for less than a millisecond by sending itself messages.
        now += MESSAGE_MS;
        for (const deliver of messages.splice(0)) {
          runTask(deliver);
          await nextTask();
        }
      }
      await nextTask();
    }
  }

  function runTask(task: () => void): void {
    try {
      task();
    } catch (error) {
      reportError(error);
    }
  }

  async function pass(milliseconds: number): Promise<void> {
    const end = now + milliseconds;
    await settle();
    for (let next = timers[0]; next && next.due <= end; next = timers[0]) {
      timers.shift();
      now = Math.max(now, next.due);
      if (next.every) add({ ...next, due: now + next.every });
      runTask(next.run);
      await settle();
    }
    // What the page did may have taken longer.
    now = Math.max(now, end);
  }

  async function sleep(milliseconds: number): Promise<void> {
    now += milliseconds;
    for (const timer of timers.filter(({ due }) => due <= now)) {
      if (!timers.includes(timer)) continue; // another one has cancelled it
      cancel(timer.id);
      if (timer.every) add({ ...timer, due: now + timer.every });
      runTask(timer.run);
      await nextTask();
    }
  }

  return {
    now: () => now,
    time: () => Math.floor(start + now),
    misset(by) {
      wrongBy = by;
    },
    pass,
    sleep,
    settle,
    wait,
  };
}
