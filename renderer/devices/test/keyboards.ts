/*
 * Lets tests run keyboard managers against simulated keyboards. The bench from `simulatedDesk`
 * takes the place of the browser's HID access, and the helpers that need devices take that bench
 * as an argument. `plugAndOpen` runs the whole path: it plugs the keyboard in, loads the SDK
 * module and the layout, finds the interface to open, and opens it. After that, `readAll` can read
 * the settings through the manager.
 */
import { readFile } from "node:fs/promises";
import { Bench } from "../../../simulator/bench";
import type { Clock } from "../../../simulator/clock";
import type { PlugOptions } from "../../../simulator/firmware";
import { matchesFilter } from "../../../simulator/hid/descriptor";
import { MODELS } from "../../../simulator/models";
import { modelDeviceFilters, modelLayoutFiles, modelSdk } from "../../registry";
import type { SdkLayout } from "../keyboard-manager";
import type { MechanicalManager } from "../mechanical-manager";
import { importModule } from "../sdk-loader";

/** Replaces the browser's devices with a simulated bench. */
export function simulatedDesk(clock?: Clock): Bench {
  const bench = new Bench({ models: MODELS, ...(clock && { clock }) });
  // Node may define `navigator` as a getter without a setter, so a plain assignment could fail.
  // `configurable` lets the next desk replace this one.
  Object.defineProperty(globalThis, "navigator", { configurable: true, value: { hid: bench.hid } });
  return bench;
}

export async function layoutOf(modelKey: string): Promise<SdkLayout> {
  const file = new URL(`../../public/${modelLayoutFiles()[modelKey]}`, import.meta.url);
  // The model key comes last, so it replaces any `product` in the file.
  return { ...JSON.parse(await readFile(file, "utf8")), product: modelKey };
}

/** Creates a manager for a model the way the page does. It isn't open yet. */
export async function createManager<Manager extends MechanicalManager>(modelKey: string): Promise<Manager> {
  const { HIDManager } = (await importModule(modelSdk(modelKey)?.module ?? "")) as {
    HIDManager: new () => Manager;
  };
  const manager = new HIDManager();
  manager.setLayout(await layoutOf(modelKey));
  return manager;
}

/** Returns the interface that the page would open for a model. */
export async function configDevice(bench: Bench, modelKey: string): Promise<HIDDevice> {
  // The first match wins, so with two keyboards of one model plugged in, the order of the device
  // list decides.
  const device = (await bench.hid.getDevices()).find((each) =>
    modelDeviceFilters(modelKey).some((filter) => matchesFilter(each, filter)),
  );
  if (!device) throw new Error(`${modelKey} isn't plugged in.`);
  return device;
}

export async function plugAndOpen<Manager extends MechanicalManager>(
  bench: Bench,
  modelKey: string,
  options: PlugOptions = {},
) {
  // The options come last, so a test can override `granted`.
  const keyboard = await bench.plug(modelKey, { granted: true, ...options });
  const manager = await createManager<Manager>(modelKey);
  await manager.openDevice(await configDevice(bench, modelKey));
  return { keyboard, manager };
}

/** Reads everything that the workspace reads from a keyboard that was just connected. */
export async function readAll(manager: MechanicalManager, layers: number) {
  // This must be read first, because it decides about the knob light below. Only an explicit
  // `false` skips that light: if the setting is missing, it is still read, provided that the
  // manager has the method.
  const config = await manager.getKeyboardConfig();
  const [keys, colors, lighting, macros, accent] = await Promise.all([
    Promise.all(Array.from({ length: layers }, (_, layer) => manager.readKeyMap(layer))),
    manager.readKeyColors(),
    manager.readLighting(),
    manager.readMacroData(),
    config.showKnobLight === false ? undefined : manager.readKnobLighting?.(),
  ]);
  return { config, keys, colors, lighting, macros, accent };
}
