/*
 * Checks the order in which `oneAtATime` runs overlapping operations, and that a failed one
 * doesn't block the next.
 */
import { expect, test } from "vitest";
import { oneAtATime } from "./one-at-a-time";

test("waiting operations don't run together, and only the newest change is made", async () => {
  const state = { busy: false };
  const operations = oneAtATime(state, () => {});
  const events: string[] = [];
  const run = (name: string) =>
    operations.run(async () => {
      events.push(`${name} begins`);
      await Promise.resolve();
      events.push(`${name} ends`);
      return true;
    });
  const first = run("first");
  // `run` doesn't wait by itself, so its caller does. It asks again after each wait, because
  // another operation may have begun.
  const other = (async () => {
    while (state.busy) await operations.idle();
    return run("other");
  })();
  // All three wait behind "first" and "other". Only "three" runs, but the callers of "one" and
  // "two" get its result as well.
  const changes = ["one", "two", "three"].map((name) => operations.change(() => run(name)));
  expect(await Promise.all([first, other, ...changes])).toEqual([true, true, true, true, true]);
  expect(events).toEqual(["first", "other", "three"].flatMap((name) => [`${name} begins`, `${name} ends`]));
});

test("after a failed operation, the next one runs", async () => {
  const operations = oneAtATime({ busy: false }, () => {});
  const failing = operations.run(() => Promise.reject(new Error("No answer.")));
  const next = operations.change(async () => true);
  await expect(failing).rejects.toThrow("No answer.");
  expect(await next).toBe(true);
});
