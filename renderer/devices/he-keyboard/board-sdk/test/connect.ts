/*
 * Lets tests run the real manager against a simulated keyboard. `connect` replaces the global
 * `navigator` with one whose `hid` belongs to the simulator, and importing this module also
 * registers a hook that restores the globals after each test.
 */
import { afterEach, vi } from "vitest";
import type { PlugOptions } from "../../../../../simulator/firmware";
import type { DeviceHandle } from "../../../../../simulator/handle";
import { Desk } from "../../../../../simulator/he-keyboard/test/desk";
import { HIDManager } from "../manager";

interface Connected {
  desk: Desk;
  keyboard: DeviceHandle;
  manager: HIDManager;
}

/** Plugs in a simulated keyboard and opens it with a new manager. */
export async function connect(modelKey: string, options?: PlugOptions): Promise<Connected> {
  const desk = await Desk.with(modelKey, options);
  vi.stubGlobal("navigator", { hid: desk.bench.hid });
  const manager = new HIDManager();
  await manager.openDevice(desk.device);
  return { desk, keyboard: desk.keyboard, manager };
}

afterEach(() => void vi.unstubAllGlobals());
