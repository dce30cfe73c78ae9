import { vi } from "vitest";

/**
 * After each replaced timer vitest lets the browser finish its tasks, by the `setImmediate` that it finds at its first
 * use. A browser has none, and with page timers each step would take four milliseconds. The page never sees this one.
 */
const { port1, port2 } = new MessageChannel();
const waiting: (() => void)[] = [];
port1.onmessage = () => waiting.shift()?.();

Object.assign(globalThis, {
  setImmediate(task: () => void) {
    waiting.push(task);
    port2.postMessage(null);
  },
});
vi.isFakeTimers();
Reflect.deleteProperty(globalThis, "setImmediate");
