/*
 * Plays a device by hand: ask starts a wait, and offer delivers frames in whatever order a test
 * needs. Time limits run on fake timers, so a test passes them by advancing the clock. Most cases
 * concern frames that arrive too late or twice, which the slot recognizes by the address they
 * echo.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ReplySlot, ReplyTimeout } from "./reply-slot";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A read in a protocol with two bytes: an address and its value. 0xFF as the first byte is a refusal. */
function read(address: number, echo = true) {
  return {
    within: 100,
    timeoutText: `No answer for ${address}.`,
    judge([first, value]: number[]) {
      if (first === 0xff) throw new Error("Refused.");
      // Undefined leaves the request waiting, while a refusal above ends it with an error.
      return first === 0 ? undefined : value;
    },
    ...(echo ? { echoes: ([first]: number[]) => first === address } : {}),
  };
}
const sent = () => Promise.resolve();

test("a reply that arrives before the send has resolved is the answer", async () => {
  const slot = new ReplySlot<number[]>();
  const answer = slot.ask(read(1), () => {
    // The wait is registered before the send starts, so this counts although the send never
    // resolves.
    slot.offer([1, 42]);
    return new Promise(() => {});
  });
  await expect(answer).resolves.toBe(42);
  expect(slot.waiting).toBe(false);
});

test("other frames are ignored, and a refusal ends the wait", async () => {
  const slot = new ReplySlot<number[]>();
  const answer = slot.ask(read(1), sent);
  expect(slot.offer([0, 9])).toBe(false);
  expect(slot.offer([0xff, 0])).toBe(true);
  await expect(answer).rejects.toThrow("Refused.");
});

test("a reply that arrived while the page was blocked isn't late", async () => {
  const slot = new ReplySlot<number[]>();
  // The first reading sets the deadline to 0 + 100. The second, taken when the timer fires, is 800
  // ms past it, more than the 50 allowed, so giving up is put off by another 50 ms.
  vi.spyOn(performance, "now").mockReturnValueOnce(0).mockReturnValueOnce(900);
  const answer = slot.ask(read(1), sent);
  await vi.advanceTimersByTimeAsync(100);
  slot.offer([1, 42]);
  await expect(answer).resolves.toBe(42);
});

test("a late reply never answers the next request", async () => {
  const slot = new ReplySlot<number[]>();
  const first = expect(slot.ask(read(1), sent)).rejects.toThrow(new ReplyTimeout("No answer for 1."));
  await vi.advanceTimersByTimeAsync(100);
  await first;
  const second = slot.ask(read(2), sent);
  // The request for address 1 is remembered as overdue and claims this frame. Otherwise judge
  // would return 11 as the value of address 2.
  expect(slot.offer([1, 11])).toBe(false);
  slot.offer([2, 22]);
  await expect(second).resolves.toBe(22);
});

test("a late reply answers a repeated request, and the second reply is dropped", async () => {
  const slot = new ReplySlot<number[]>();
  const first = expect(slot.ask(read(1), sent)).rejects.toThrow();
  await vi.advanceTimersByTimeAsync(100);
  await first;
  const again = slot.ask(read(1), sent);
  // A frame that echoes the waiting request is judged at once, without a look at the overdue ones.
  slot.offer([1, 11]);
  await expect(again).resolves.toBe(11);
  const next = slot.ask(read(2), sent);
  // The request answered last still claims its repeated reply.
  expect(slot.offer([1, 11])).toBe(false);
  slot.offer([2, 22]);
  await expect(next).resolves.toBe(22);
});

test("a repeated reply is used only once", async () => {
  const slot = new ReplySlot<number[]>();
  const first = slot.ask(read(1), sent);
  slot.offer([1, 11]);
  await first;
  const next = slot.ask(read(2), sent);
  expect(slot.offer([1, 11])).toBe(false);
  slot.offer([2, 22]);
  await expect(next).resolves.toBe(22);
});

test("a send that fails late doesn't end the next request", async () => {
  const slot = new ReplySlot<number[]>();
  let fail = (_error: Error) => {};
  const first = slot.ask(read(1), () => new Promise((_, reject) => (fail = reject)));
  slot.offer([1, 11]);
  await first;
  const second = slot.ask(read(2), sent);
  // The first wait is already settled and no longer the current one, so its failure changes
  // nothing.
  fail(new Error("Failed to write the report."));
  await vi.advanceTimersByTimeAsync(1);
  slot.offer([2, 22]);
  await expect(second).resolves.toBe(22);
});

test("a failed send and a cancel end the wait at once", async () => {
  const slot = new ReplySlot<number[]>();
  await expect(slot.ask(read(1), () => Promise.reject(new Error("Gone.")))).rejects.toThrow("Gone.");
  const answer = slot.ask(read(1), sent);
  slot.cancel(new Error("Disconnected."));
  await expect(answer).rejects.toThrow("Disconnected.");
  // Every way to end a wait clears its timer, so none is left to fire later.
  expect(vi.getTimerCount()).toBe(0);
});
