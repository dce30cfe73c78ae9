import { vi } from "vitest";
import { nextTask } from "../devices/hid/next-task";

/** For page tests that replace the clock: what they wait for may also take real time. */

/**
 * Lets time pass until it is so. Without a limit, as much as passes while the browser does what takes real time, like
 * loading a module.
 */
export async function until(isSo: () => unknown, within = Number.POSITIVE_INFINITY): Promise<void> {
  const end = Date.now() + within;
  const patience = vi.getRealSystemTime() + 30_000;
  while (!isSo()) {
    if (Date.now() > end || vi.getRealSystemTime() > patience) throw new Error(`It never was so: ${isSo}`);
    await vi.advanceTimersByTimeAsync(Math.max(20, Number.isFinite(within) ? within / 500 : 0));
    await nextTask();
  }
}

export async function passing<Result>(pending: Promise<Result>): Promise<Result> {
  let settled = false;
  void pending.finally(() => {
    settled = true;
  });
  await until(() => settled);
  return pending;
}
