/*
 * Checks that tasks never overlap and that a failed one doesn't stop those behind it.
 */
import { expect, test } from "vitest";
import { SerialQueue } from "./serial-queue";

test("tasks run in order, one at a time, past a failure", async () => {
  const queue = new SerialQueue();
  const log: string[] = [];
  const task =
    (name: string, fails = false) =>
    async () => {
      log.push(`${name} starts`);
      await new Promise((resolve) => setTimeout(resolve, 1));
      log.push(`${name} ends`);
      if (fails) throw new Error(name);
      return name;
    };
  // Handles the rejections from the start, before the wait for the queue to become idle.
  const outcomes = Promise.allSettled([
    queue.run(task("a")),
    queue.run(task("b", true)),
    queue.run(() => {
      // Throws before there is a promise; the caller must still get a rejection.
      throw new Error("at once");
    }),
    queue.run(task("c")),
  ]);
  await queue.idle;
  expect(log).toEqual(["a starts", "a ends", "b starts", "b ends", "c starts", "c ends"]);
  expect((await outcomes).map((outcome) => outcome.status)).toEqual([
    "fulfilled",
    "rejected",
    "rejected",
    "fulfilled",
  ]);
});
