import { configDevice, createManager, readAll, simulatedDesk } from "../../renderer/devices/test/keyboards";

const RUNS = 5;
/** Milliseconds after which no further run begins. */
const ENOUGH = 2000;

interface Keyboard {
  modelKey: string;
  link?: string;
  layers: number;
}

interface FullRead extends Keyboard {
  name: string;
  /** How many the protocol needs from opening to the last macro byte; each takes a millisecond. */
  exchanges: number;
  /** Milliseconds that the protocol prescribes besides. */
  pauses?: number;
}

export const FULL_READS: readonly FullRead[] = [
  { name: "PRO keyboard", modelKey: "OV75PROV2", layers: 4, exchanges: 66 },
  { name: "VIA keyboard", modelKey: "VO61PRO", layers: 4, exchanges: 53 },
  { name: "R-Pro keyboard", modelKey: "OV100RPRO", layers: 4, exchanges: 83 },
  {
    name: "R-Pro through its receiver",
    ...{ modelKey: "OV100RPRO", link: "receiver", layers: 4, exchanges: 188 },
    // Nineteen between two frames, and two looks half a second apart at whether the link stands.
    pauses: 19 * 188 + 2 * 480,
  },
  { name: "R Series keyboard", modelKey: "OVR100", layers: 2, exchanges: 101 },
];

/** Opening a simulated keyboard and reading all that the workspace shows: the shortest of several times. */
export async function fullRead({ modelKey, link, layers }: Keyboard): Promise<number> {
  const times: number[] = [];
  for (const begin = performance.now(); times.length < RUNS && performance.now() - begin < ENOUGH; ) {
    const bench = simulatedDesk();
    await bench.plug(modelKey, { granted: true, ...(link && { link }) });
    const manager = await createManager(modelKey);
    const device = await configDevice(bench, modelKey);
    const start = performance.now();
    await manager.openDevice(device);
    await readAll(manager, layers);
    times.push(performance.now() - start);
    await manager.close();
  }
  return Math.min(...times);
}
