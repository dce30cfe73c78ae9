import { parseArgs } from "node:util";
import { openPlace } from "./computer";
import { randomUse } from "./journey";
import type { FamilyName } from "./page";

/**
 * Uses the studio at random until the time is over or a number of runs is done, and prints each run that ends badly:
 * `npm run random -- he-keyboards --minutes 60 --at-once 4`, or `--seed 123` for one run again. `--steps` prints the good runs too.
 */

const { positionals, values } = parseArgs({
  allowPositionals: true,
  options: {
    minutes: { type: "string", default: "10" },
    runs: { type: "string", default: "Infinity" },
    "at-once": { type: "string", default: "4" },
    seed: { type: "string" },
    shorten: { type: "string", default: "60" },
    steps: { type: "boolean", default: false },
  },
});
const place = await openPlace();
const families = (positionals.length > 0 ? positionals : await place.families()) as FamilyName[];
const end = Date.now() + Number(values.minutes) * 60_000;
const limit = values.seed ? families.length : Number(values.runs) * families.length;
const tally = new Map(families.map((family) => [family, { runs: 0, faults: 0 }]));
let begun = 0;

async function work(): Promise<void> {
  const computer = await place.switchOn();
  while (begun < limit && Date.now() < end) {
    const family = families[begun % families.length] as FamilyName;
    begun += 1;
    const seed = values.seed ? Number(values.seed) : Math.floor(Math.random() * 2 ** 31);
    const fault = await randomUse(computer, family, seed, {
      shortenMs: Number(values.shorten) * 1000,
      tell: (story) => values.steps && console.log(`\n${family}, seed ${seed}:\n${story.join("\n")}`),
    });
    const count = tally.get(family) ?? { runs: 0, faults: 0 };
    count.runs += 1;
    if (!fault) continue;
    count.faults += 1;
    console.log(`\n${family}, seed ${seed}, after ${count.runs} runs:\n${fault}`);
  }
}

await Promise.all(Array.from({ length: Math.min(limit, Number(values["at-once"])) }, work));
await place.close();
for (const [family, { runs, faults }] of tally)
  console.log(`${family}: ${runs} runs, ${faults} with a fault`);
process.exitCode = [...tally.values()].some(({ faults }) => faults > 0) ? 1 : 0;
