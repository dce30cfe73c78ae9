import type { Studio } from "../../core/page";
import { type HeSdkManager, isHeSdkManager } from "../../devices/he-keyboard/sdk-types";
import { SerialQueue } from "../../devices/hid/serial-queue";
import { cleanupHoldsKeys, KEYS_ARE_HELD } from "../cleanup/holds-keys";

export interface DeviceTurns {
  /**
   * Runs a task on the open keyboard as soon as all earlier ones have ended. Code that changes part of a setting that
   * the keyboard stores as a whole must read, change and write it in one turn. Otherwise a second change in between
   * would be lost. A task must not ask for another turn: it would wait forever.
   */
  inDeviceTurn<Result>(task: Task<Result>): Promise<Result>;
  /**
   * Like `inDeviceTurn`, for tasks that read or write key actions. Throws while Clean up mode is on, even if it started
   * while the task was waiting.
   */
  inKeyMapTurn<Result>(task: Task<Result>): Promise<Result>;
}

/**
 * Returns the manager for one turn. The manager also serves the next keyboard, which may be another model. A task that
 * was only pausing when its keyboard was replaced must not continue on that one.
 */
function checkedBeforeCalls<Target extends object>(target: Target, check: () => void): Target {
  return new Proxy(target, {
    get(_target, name) {
      const member: unknown = Reflect.get(target, name);
      if (name === "hidProtocol") return checkedBeforeCalls(member as object, check);
      if (typeof member !== "function") return member;
      return (...values: unknown[]) => {
        check();
        return member.apply(target, values);
      };
    },
  });
}

type Task<Result> = (manager: HeSdkManager) => Result | Promise<Result>;

export function createDeviceTurns({ state, page }: Studio): DeviceTurns {
  // A keyboard that was plugged in again is a new device. Tasks that waited for the old one must not reach it.
  const queues = new WeakMap<HIDDevice, SerialQueue>();

  async function inDeviceTurn<Result>(task: Task<Result>): Promise<Result> {
    const { manager } = state;
    const device = manager?.hidDevice;
    const open = () => page.core.hasDevice() && state.manager === manager && manager?.hidDevice === device;
    if (!device || !isHeSdkManager(manager) || !open()) throw new Error("Keyboard disconnected.");
    const queue = queues.get(device) ?? new SerialQueue();
    queues.set(device, queue);
    const checkOpen = () => {
      if (!open()) throw new Error("Keyboard disconnected.");
    };
    return queue.run(() => {
      checkOpen();
      return task(checkedBeforeCalls(manager, checkOpen));
    });
  }

  return {
    inDeviceTurn,

    inKeyMapTurn: (task) =>
      inDeviceTurn((manager) => {
        if (cleanupHoldsKeys(state)) throw new Error(KEYS_ARE_HELD);
        return task(manager);
      }),
  };
}
