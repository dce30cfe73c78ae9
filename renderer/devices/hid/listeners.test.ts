/*
 * Checks the order of listeners, and what happens when they are added twice or removed during a
 * call.
 */
import { expect, test } from "vitest";
import { NamedListeners } from "./listeners";

test("listeners form a set, and one may remove another while they are called", () => {
  const events = new NamedListeners<{ changed: number; closed: undefined }>();
  const log: string[] = [];
  const second = (value: number) => log.push(`second ${value}`);
  events.on("changed", (value) => {
    log.push(`first ${value}`);
    if (value === 2) remove();
  });
  events.on("changed", second);
  // Adding it again leaves one entry, which this function removes. The set is checked before each
  // call, so the value 2 no longer reaches it.
  const remove = events.on("changed", second);
  events.emit("changed", 1);
  events.emit("changed", 2);
  events.emit("closed", undefined);
  expect(log).toEqual(["first 1", "second 1", "first 2"]);
});
