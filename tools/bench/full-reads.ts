import { configDevice, createManager, readAll, simulatedDesk } from "../../renderer/devices/test/keyboards";

const RUNS = 5;
/** Milliseconds after which no new run starts. */
const ENOUGH = 2000;

interface Keyboard {
  modelKey: string;
  link?: string;
  layers: number;
}

interface FullRead extends Keyboard {
  name: string;
  /** Number of exchanges that the protocol needs from opening to the last macro byte. Each takes a millisecond. */
  exchanges: number;
  /** Milliseconds of pauses that the protocol requires. */
  pauses?: number;
}

export const FULL_READS: readonly FullRead[] = [
  { name: "PRO keyboard", modelKey: "OV75PROV2", layers: 4, exchanges: 66 },
  { name: "VIA keyboard", modelKey: "VO61PRO", layers: 4, exchanges: 53 },
  { name: "R-Pro keyboard", modelKey: "OV100RPRO", layers: 4, exchanges: 83 },
  {
    name: "R-Pro through its receiver",
    ...{ modelKey: "OV100RPRO", link: "receiver", layers: 4, exchanges: 188 },
    // Nineteen between two frames, and two checks of the link half a second apart.
    pauses: 19 * 188 + 2 * 480,
  },
  { name: "R Series keyboard", modelKey: "OVR100", layers: 2, exchanges: 101 },
];

/** Returns the shortest time to open a simulated keyboard and read everything that the workspace shows. */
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
