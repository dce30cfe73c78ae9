import { pause } from "../../renderer/devices/hid/pause";
import { createTormakMouseSession } from "../../renderer/devices/mouse/garrow-protocol/session";
import type { MouseSession } from "../../renderer/devices/mouse/mouse-session";
import { PB318_SPEC } from "../../renderer/devices/mouse/pb318";
import { createSelkaMouseSession } from "../../renderer/devices/mouse/selka-protocol/session";
import { TORMAK_V2_SPEC } from "../../renderer/devices/mouse/tormak-v2";
import { createTormakV2MouseSession } from "../../renderer/devices/mouse/tormak-v2-protocol/session";
import { Bench } from "../../simulator/bench";
import type { PlugOptions } from "../../simulator/firmware";
import { MICE } from "../../simulator/mice/models";
import type { Measure } from "./measures";

interface MouseRead {
  modelKey: string;
  options: PlugOptions;
  create(navigatorRef: { hid: HID }): MouseSession;
  /** Exchanges that the protocol needs for all settings, one millisecond each, and milliseconds of pauses. */
  exchanges: number;
  pauses: number;
}

const READS: readonly MouseRead[] = [
  {
    modelKey: "PB318",
    options: { link: "receiver" },
    create: (navigatorRef) => createTormakMouseSession({ spec: PB318_SPEC, navigatorRef }),
    // Identity, link, 26 reads of ten bytes of the memory, battery, two versions, profile.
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
    // Five tables. Each needs a request, two checks whether it was granted, and the answer.
    exchanges: 10,
    // 15 ms before each of the two checks, and 300 ms between two tables.
    pauses: 5 * 30 + 4 * 300,
  },
];

/** Factor by which a read may exceed the time that its protocol requires. */
const ALLOWANCE = 1.3;

export const MOUSE_READS: readonly Measure[] = READS.map((read) => ({
  name: `All settings of the ${MICE[read.modelKey]?.name}`,
  unit: "ms",
  limit: Math.round(10 * ALLOWANCE * (read.exchanges + read.pauses)) / 10,
  take: () => readInFull(read),
}));

/**
 * Returns the shortest of several reads, because the computer may be busy during others. Each starts after a rest, so
 * that it needn't wait for a pause after the previous one.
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
  if (mouse.violations().length > 0)
    throw new Error(`The requests contain mistakes: ${mouse.violations().join(", ")}`);
  return best;
}
