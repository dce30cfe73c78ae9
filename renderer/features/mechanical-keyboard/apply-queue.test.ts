/*
 * Checks when the apply queue writes, what it tries again and which edits it counts as applied.
 * Fake timers make the pauses exact. `openQueue` builds a queue on a minimal context, and errors
 * that reach `runAction` are collected in `told`. The tests schedule edits, advance the clock and
 * compare the queue's progress or the turns that `write` was given.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { MechanicalManager } from "../../devices/mechanical-manager";
import { createApplyQueue, type Turn } from "./apply-queue";
import type { MechanicalContext } from "./context";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function openQueue(write: (turn: Turn) => Promise<void>, showHeld?: () => Promise<boolean>) {
  // `hardware` must be set, because a manager without it counts as busy and the queue would keep
  // waiting.
  const runtime = { manager: {} as MechanicalManager | null, hardware: {} };
  const parts = { isSyncingHardware: vi.fn(() => false) };
  const told: unknown[] = [];
  const ports = {
    runAction: (_control: null, task: () => Promise<void>) =>
      task().catch((error: unknown) => {
        told.push(error);
        return false as const;
      }),
  };
  const queue = createApplyQueue({ runtime, ports, parts } as unknown as MechanicalContext, write, showHeld);
  return { queue, runtime, parts, told };
}

test("a drag is written when it pauses, and an edit during a write right after it", async () => {
  const writes: { at: number; latest: boolean }[] = [];
  const { queue } = openQueue(async ({ isLatest }) => {
    const at = Date.now();
    await new Promise((resolve) => setTimeout(resolve, 50));
    writes.push({ at: at - start, latest: isLatest() });
  });
  const start = Date.now();
  // Edits come at 0, 100 and 200 ms. Each restarts the pause of 140 ms, so the first write begins
  // at 340.
  for (let step = 0; step < 3; step += 1) {
    queue.schedule();
    await vi.advanceTimersByTimeAsync(100);
  }
  await vi.advanceTimersByTimeAsync(50);
  // The clock is at 350 and the first write runs until 390, so this edit makes it outdated. The
  // second write begins at 390, without waiting for the pause that would end at 490.
  queue.schedule();
  await vi.advanceTimersByTimeAsync(1000);
  expect(writes).toEqual([
    { at: 340, latest: false },
    { at: 390, latest: true },
  ]);
  expect(queue.progress()).toMatchObject({ revision: 4, appliedRevision: 4, isWriting: false });
});

test("a failed write is reported once and tried again with the next edit", async () => {
  const write = vi.fn().mockRejectedValueOnce(new Error("no answer")).mockResolvedValue(undefined);
  const { queue, told } = openQueue(write);
  queue.schedule(0);
  await vi.advanceTimersByTimeAsync(1000);
  expect(told).toEqual([new Error("no answer")]);
  expect(queue.progress()).toMatchObject({ revision: 1, appliedRevision: 0, isWriting: false });
  // The failed edit is still open, with revision 1 against 0 applied, so a flush writes it without
  // a new edit.
  await queue.flush();
  expect(queue.progress()).toMatchObject({ appliedRevision: 1 });
  expect(write).toHaveBeenCalledTimes(2);
});

test("a refused edit is finished once the page shows what the keyboard has", async () => {
  const refuse = () => Promise.reject(new Error("refused"));
  // Three outcomes of `showHeld`: false reports the error but closes the edit, a failure reports
  // it and leaves the edit open, and true closes the edit without a report.
  const shown = openQueue(refuse, async () => false);
  const silent = openQueue(refuse, refuse);
  const taken = openQueue(refuse, async () => true);
  for (const { queue } of [shown, silent, taken]) queue.schedule(0);
  await vi.advanceTimersByTimeAsync(1000);
  expect([shown.told.length, shown.queue.progress().appliedRevision]).toEqual([1, 1]);
  expect([silent.told.length, silent.queue.progress().appliedRevision]).toEqual([1, 0]);
  expect([taken.told.length, taken.queue.progress().appliedRevision]).toEqual([0, 1]);
});

test("an edit made during a write is written even if that write fails", async () => {
  const { queue, told } = openQueue(
    vi.fn().mockImplementationOnce(async () => {
      // The edit has to come before the error. The queue then sees a newer revision, drops the
      // error and writes again.
      queue.schedule(0);
      throw new Error("no answer");
    }),
  );
  queue.schedule(0);
  await vi.advanceTimersByTimeAsync(1000);
  expect(queue.progress()).toMatchObject({ revision: 2, appliedRevision: 2 });
  expect(told).toEqual([]);
});

test("an edit waits until a profile has been written", async () => {
  const write = vi.fn();
  const { queue, parts } = openQueue(write);
  parts.isSyncingHardware.mockReturnValue(true);
  queue.schedule(0);
  await vi.advanceTimersByTimeAsync(1000);
  expect(write).not.toHaveBeenCalled();
  // While a profile is being written, the timer starts again every 100 ms, so the edit goes out
  // soon after this.
  parts.isSyncingHardware.mockReturnValue(false);
  await vi.advanceTimersByTimeAsync(1000);
  expect(write).toHaveBeenCalledOnce();
});

test("after canceling, old edits aren't written, and a new one waits for the write in progress", async () => {
  const ends: (() => void)[] = [];
  const turns: Turn[] = [];
  const { queue, runtime } = openQueue((turn) => {
    turns.push(turn);
    return new Promise<void>((resolve) => ends.push(resolve));
  });
  queue.schedule(0);
  await vi.advanceTimersByTimeAsync(0);
  // This edit is still in its pause when `cancel` clears the timer, so it never gets a turn.
  queue.schedule();
  const idle = vi.fn();
  void queue.cancel().then(idle);
  await vi.advanceTimersByTimeAsync(1000);
  expect(turns.map((turn) => turn.isCurrent())).toEqual([false]);
  expect(idle).not.toHaveBeenCalled();

  // The new edit's write first awaits the canceled one, which is why there is still a single turn
  // after a second.
  queue.schedule(0);
  await vi.advanceTimersByTimeAsync(1000);
  expect(turns).toHaveLength(1);
  ends[0]?.();
  await vi.advanceTimersByTimeAsync(0);
  expect(idle).toHaveBeenCalled();
  expect(turns.map((turn) => turn.isLatest())).toEqual([false, true]);

  // A turn belongs to the manager that it began with, so it ends when the keyboard is gone.
  runtime.manager = null;
  expect(turns[1]?.isCurrent()).toBe(false);
});
