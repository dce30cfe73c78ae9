import { pause } from "../../renderer/devices/hid/pause";
import { createTormakMouseSession } from "../../renderer/devices/mouse/garrow-protocol";
import type { MouseSession } from "../../renderer/devices/mouse/mouse-session";
import { PB318_SPEC } from "../../renderer/devices/mouse/pb318";
import { createSelkaMouseSession } from "../../renderer/devices/mouse/selka-protocol";
import { TORMAK_V2_SPEC } from "../../renderer/devices/mouse/tormak-v2";
import { createTormakV2MouseSession } from "../../renderer/devices/mouse/tormak-v2-protocol";
import { Bench } from "../../simulator/bench";
import type { PlugOptions } from "../../simulator/firmware";
import { MICE } from "../../simulator/mice/models";
import type { Measure } from "./measures";

interface MouseRead {
  modelKey: string;
  options: PlugOptions;
  create(navigatorRef: { hid: HID }): MouseSession;
  /** What the protocol takes for all settings: exchanges of a millisecond, and milliseconds of pauses. */
  exchanges: number;
  pauses: number;
}

const READS: readonly MouseRead[] = [
  {
    modelKey: "PB318",
    options: { link: "receiver" },
    create: (navigatorRef) => createTormakMouseSession({ spec: PB318_SPEC, navigatorRef }),
    // Identity, link, 26 times ten bytes of the store, battery, two versions, profile.
    exchanges: 32,
    pauses: 0,
  },
  {
    modelKey: "TORMAK_V2",
    options: { firmware: "readable" },
    create: (navigatorRef) => createTormakV2MouseSession({ spec: TORMAK_V2_SPEC, navigatorRef }),
    // Four short values, two tables.
    exchanges: 6,
    pauses: 0,
  },
  {
    modelKey: "SELKA",
    options: {},
    create: (navigatorRef) => createSelkaMouseSession({ navigatorRef }),
    // Five tables: a request, two looks whether it was granted, the answer.
    exchanges: 10,
    // Two times 15 ms until each grant, 300 ms between two tables.
    pauses: 5 * 30 + 4 * 300,
  },
];

/** How much longer than its protocol prescribes a read may take. */
const ALLOWANCE = 1.3;

export const MOUSE_READS: readonly Measure[] = READS.map((read) => ({
  name: `All settings of the ${MICE[read.modelKey]?.name}`,
  unit: "ms",
  limit: Math.round(10 * ALLOWANCE * (read.exchanges + read.pauses)) / 10,
  take: () => readInFull(read),
}));

/**
 * The best of several reads: in the others the machine had something else to do. Each follows a rest, so that it owes
 * the one before it no pause.
 */
async function readInFull({ modelKey, options, create, pauses }: MouseRead): Promise<number> {
  const bench = new Bench({ models: MICE });
  const mouse = await bench.plug(modelKey, { granted: true, ...options });
  const session = create({ hid: bench.hid });
  await session.connect({ request: false });
  const [runs, rest] = pauses > 0 ? [3, 300] : [25, 0];
  let best = Number.POSITIVE_INFINITY;
  for (let run = 0; run < runs; run += 1) {
    await pause(rest);
    const started = performance.now();
    await session.readSettings({ fresh: true });
    best = Math.min(best, performance.now() - started);
  }
  await session.disconnect();
  mouse.unplug();
  if (mouse.violations().length > 0) throw new Error(`The mouse complains: ${mouse.violations().join(", ")}`);
  return best;
}
