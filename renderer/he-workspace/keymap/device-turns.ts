import { type HeSdkManager, isHeSdkManager } from "../../devices/he-keyboard/sdk-types";
import { SerialQueue } from "../../devices/hid/serial-queue";
import type { Studio } from "../../studio/core/page";

export interface DeviceTurns {
  /**
   * Runs a task on the open keyboard as soon as all earlier ones have ended. Whoever changes a part of what the
   * keyboard stores as a whole reads, changes and writes in one turn: a second change in between would be lost.
   * A task that asks for another turn waits for ever.
   */
  inDeviceTurn<Result>(task: (manager: HeSdkManager) => Result | Promise<Result>): Promise<Result>;
}

export function createDeviceTurns({ state, page }: Studio): DeviceTurns {
  // A keyboard that was plugged in again is another device, and what waited for the old one must not reach it.
  const queues = new WeakMap<HIDDevice, SerialQueue>();

  return {
    async inDeviceTurn(task) {
      const { manager } = state;
      const device = manager?.hidDevice;
      const open = () => page.hasDevice() && state.manager === manager && manager?.hidDevice === device;
      if (!device || !isHeSdkManager(manager) || !open()) throw new Error("Keyboard disconnected.");
      const queue = queues.get(device) ?? new SerialQueue();
      queues.set(device, queue);
      return queue.run(() => {
        if (!open()) throw new Error("Keyboard disconnected.");
        return task(manager);
      });
    },
  };
}
