import { vi } from "vitest";

/**
 * Provides `setImmediate`, which browsers don't have. After each replaced timer, vitest uses it to let the browser
 * finish its tasks. With the page's timers, each step would take four milliseconds. The page itself never sees this
 * function.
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
