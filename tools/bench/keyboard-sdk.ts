import { HIDManager } from "../../renderer/devices/he-keyboard/board-sdk";
import { Key, keyWith } from "../../renderer/devices/he-keyboard/board-sdk/values";
import { ILLUMI_CONFIG_USAGE_PAGE } from "../../renderer/registry/usb-identities";
import { Bench } from "../../simulator/bench";
import { MODELS } from "../../simulator/models";

const MODEL = "VE75VIRADU";
/** Number of runs. Only the quickest counts, because the others depend on how busy this computer is. */
const ROUNDS = 40;

const keys = Array.from({ length: 84 }, (_, index) => Object.assign(new Key(), { index }));
const [key = new Key()] = keys;
const plain = keyWith({ code1: 0, hidCode: 4, code3: 0, code4: 0 });
const trigger = { mode: 13, travel: 15, interval1: 5, interval2: 5 };
const deadband = { deadbandTop: 1, deadbandBottom: 1 };
const steps = [{ tag: 0, type: 0, state: 1, key: plain, delay: 0 }];
const macro = { key, macroValue: { steps }, macroKey: { type: 0, count: 1 } };

/**
 * Operations with the number of reports that the protocol needs, sent and answered one after another. A whole keyboard
 * has 84 keys.
 */
const OPERATIONS: readonly [exchanges: number, run: (manager: HIDManager) => Promise<unknown>][] = [
  [1, (manager) => manager.initData()],
  [1, (manager) => manager.initInfo()],
  [1, (manager) => manager.getLayoutKey("default")],
  [2, (manager) => manager.setKey([{ index: 3, key: plain }], "default")],
  [1, (manager) => manager.initMacroValue()],
  // Both layers and all macros, to find a free slot. Then the macro, a check that it was stored, and its key.
  [6, (manager) => manager.setMacroValue(macro, "default")],
  [1, (manager) => manager.initAdvancedKeys()],
  [1, (manager) => manager.readTriggerData(keys)],
  [1, (manager) => manager.setTrigger([{ index: 3, ...trigger }])],
  [12, (manager) => manager.setTrigger(keys.map(({ index }) => ({ index, ...trigger })))],
  [
    9,
    (manager) =>
      manager.setDeadBand(
        keys.map(({ index }) => ({ index, ...deadband })),
        keys,
      ),
  ],
  [3, (manager) => manager.setKeyAxis(keys.map(({ index }) => ({ index, switch: 0 })))],
  [1, (manager) => manager.getLighting()],
  [1, (manager) => manager.initCustomLightValue(0)],
  [8, (manager) => manager.setCustomLighting([])],
  [1, (manager) => manager.initSocdData()],
  [2, (manager) => manager.setSocdData([])],
  [2, (manager) => manager.setWinLock({ lockWin: true })],
];

/** Returns the milliseconds for each exchange of the slowest operation. */
export async function slowestOperation(): Promise<number> {
  const bench = new Bench({ models: MODELS });
  Object.defineProperty(globalThis, "navigator", { value: { hid: bench.hid }, configurable: true });
  await bench.plug(MODEL, { granted: true });
  const devices = await bench.hid.getDevices();
  const isConfig = (device: HIDDevice) => device.collections[0]?.usagePage === ILLUMI_CONFIG_USAGE_PAGE;
  const manager = new HIDManager();
  await manager.openDevice(devices.find(isConfig) ?? null);
  const quickest = OPERATIONS.map(() => Number.POSITIVE_INFINITY);
  for (let round = 0; round < ROUNDS; round += 1) {
    for (const [index, [exchanges, run]] of OPERATIONS.entries()) {
      const start = performance.now();
      await run(manager);
      const cost = (performance.now() - start) / exchanges;
      quickest[index] = Math.min(cost, quickest[index] ?? cost);
    }
  }
  return Math.max(...quickest);
}
