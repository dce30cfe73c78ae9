import { parseArgs } from "node:util";
import { openPlace } from "./computer";
import { ACCOUNTS, createPlayer } from "./player";

/**
 * Uses the studio at random until the time is over or a number of runs is done, and prints each run that ends badly:
 * `npm run random -- he-keyboards --minutes 60 --at-once 4`, or `--seed 123` for one run again. `accounts` uses several
 * computers with the same accounts. `--steps` prints the good runs too.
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
const subjects = positionals.length > 0 ? positionals : [...place.families, ACCOUNTS];
const end = Date.now() + Number(values.minutes) * 60_000;
const limit = values.seed ? subjects.length : Number(values.runs) * subjects.length;
const tally = new Map(subjects.map((subject) => [subject, { runs: 0, faults: 0 }]));
let begun = 0;

async function work(): Promise<void> {
  const play = createPlayer(place);
  while (begun < limit && Date.now() < end) {
    const subject = subjects[begun % subjects.length] as string;
    begun += 1;
    const seed = values.seed ? Number(values.seed) : Math.floor(Math.random() * 2 ** 31);
    const fault = await play(subject, {
      seed,
      shortenMs: Number(values.shorten) * 1000,
      onGoodRun: (story) => values.steps && console.log(`\n${subject}, seed ${seed}:\n${story.join("\n")}`),
    });
    const count = tally.get(subject) ?? { runs: 0, faults: 0 };
    count.runs += 1;
    if (!fault) continue;
    count.faults += 1;
    console.log(`\n${subject}, seed ${seed}, after ${count.runs} runs:\n${fault}`);
  }
}

await Promise.all(Array.from({ length: Math.min(limit, Number(values["at-once"])) }, work));
await place.close();
for (const [subject, { runs, faults }] of tally)
  console.log(`${subject}: ${runs} runs, ${faults} with a fault`);
process.exitCode = [...tally.values()].some(({ faults }) => faults > 0) ? 1 : 0;
