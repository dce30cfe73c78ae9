import fc from "fast-check";
import type { Computer } from "./computer";
import type { Catalog, FamilyName } from "./page";
import { Wishes } from "./wishes";

/** Random use of the studio with devices of one family. */

/** Time between two steps, from a double-click to a break. */
export const PAUSES = [60, 60, 150, 400, 700, 1200, 6000];
/** Time after which the page must have finished everything. */
const REST_MS = 20_000;
/** A change that is older than this has reached its device and its profile. */
const SETTLED_MS = 6000;

/** The fault of a device that confirms a change and loses it a moment later. */
const FORGOTTEN = "forgotten-write";

/** One run of random use. */
export interface Run {
  readonly family: FamilyName;
  readonly catalog: Catalog;
  /** The computer that the user sits at. */
  readonly computer: Computer;
  readonly wishes: Pick<Wishes, "set" | "copy" | "forget" | "interrupted" | "settled">;
  readonly story: string[];
  /** The text of a profile that the user has exported. */
  file: string;
  /** Lets time pass between two steps. */
  pass(milliseconds: number): Promise<void>;
  /** Waits until nothing happens any more. Then it throws a `Breach` if something isn't as the user wants it. */
  compare(): Promise<void>;
}

export type Step<Use extends Run = Run> = fc.AsyncCommand<object, Use>;

export class Breach extends Error {}

/** Creates a step that does nothing if a user couldn't do it at this moment. */
export function step<Use extends Run>(
  text: string,
  pause: number,
  act: (run: Use) => Promise<void>,
): Step<Use> {
  const description = `${text}, wait ${pause / 1000} s`;
  return {
    check: () => true,
    toString: () => description,
    async run(_model, run) {
      const { story, wishes } = run;
      try {
        await act(run);
        story.push(description);
      } catch (error) {
        if (!isImpossible(error)) throw error;
        story.push(`(${text}: ${(error as Error).message.split("\n")[0]?.replace(/^.*Impossible: /, "")})`);
      }
      await run.pass(pause);
      if (pause >= SETTLED_MS) wishes.settled();
    },
  };
}

function isImpossible(error: unknown): boolean {
  return error instanceof Error && error.message.includes("Impossible");
}

function change(setting: string, option: string, pause: number): Step {
  return step(`set ${setting} to ${option}`, pause, async ({ computer, family, catalog, wishes }) => {
    const { model, device, profile } = await computer.do(
      ([family, name, option]) => user.change(family, name, option),
      [family, setting, option] as const,
    );
    const settings = catalog.settings[model] ?? {};
    const facts = settings[setting];
    if (!facts || !profile) return;
    const value = facts.options[option];
    if (value !== undefined)
      wishes.set(facts.ofDevice ? device : profile.id, setting, value, { isSure: true });
    for (const [other, value] of Object.entries(facts.sets))
      if (other in settings) wishes.set(profile.id, other, value, { isSure: true });
  });
}

/** Takes several steps. Users often change more than one setting of a section at once. */
const inARow = (steps: readonly Step[]): Step => ({
  check: () => true,
  toString: () => steps.join("\n"),
  async run(model, run) {
    for (const each of steps) await each.run(model, run);
  },
});

function fault(name: string, after: number, pause: number): Step {
  return step(`after ${after} exchanges: ${name}`, pause, ({ computer }) =>
    computer.do(([name, after]) => user.fail(name, after), [name, after] as const),
  );
}

const press = (code: string, pause: number) =>
  step(`press ${code} on the device`, pause, async ({ catalog, computer, wishes }) => {
    if (code === "power") wishes.interrupted();
    const { profile } = await computer.do((code) => user.press(code), code);
    // The new value is the device's own.
    for (const setting of catalog.presses[code] ?? [])
      wishes.set(profile?.id ?? "", setting, null, { isSure: true });
  });

function deed(name: string, choice: object, interrupts: boolean, pause: number): Step {
  const details = Object.entries(choice).map(([what, value]) => `${what}: ${value}`);
  return step([name, ...details].join(", "), pause, async ({ computer, family, wishes }) => {
    if (interrupts) wishes.interrupted();
    const outcome = await computer.do(([family, name, choice]) => user.do(family, name, choice), [
      family,
      name,
      choice,
    ] as const);
    if (outcome?.from !== undefined) wishes.copy(outcome.from, outcome.profile);
    if (outcome?.isDeleted) wishes.forget(outcome.profile);
    if (outcome?.reset) wishes.forget(outcome.reset);
    if (outcome?.name) wishes.set(outcome.profile, "name", outcome.name, { isSure: true });
  });
}

const exportProfile = (pause: number) =>
  step("export the profile", pause, async (run) => {
    run.file = await run.computer.do((family) => user.exportProfile(family), run.family);
  });

const importProfile = (pause: number) =>
  step("import the exported profile", pause, async ({ computer, family, file, wishes }) => {
    if (!file) throw new Error("Impossible: nothing was exported");
    const { profile, settings = {} } = await computer.do(
      ([family, file]) => user.importProfile(family, file),
      [family, file] as const,
    );
    for (const [setting, value] of Object.entries(settings))
      wishes.set(profile, setting, value, { isSure: true });
  });

const reload = (pause: number) =>
  step("reload the page", pause, async ({ computer, wishes }) => {
    wishes.interrupted();
    await computer.reload();
  });

const reopen = (pause: number) =>
  step("close the page and open it again", pause, async ({ computer, wishes }) => {
    wishes.interrupted();
    await computer.close();
    await computer.open();
  });

const rest: Step = {
  check: () => true,
  toString: () => "compare",
  async run(_model, run) {
    run.story.push("compare");
    await run.compare();
  },
};

/** Compares page, profile and device with each other and with what the user wanted. */
async function compare({ computer, family, catalog, story }: Run, wishes: Wishes): Promise<void> {
  const look = async () => {
    await computer.do(
      async ([family, rest]) => {
        await user.comeBack(family);
        await user.clock.pass(rest);
        await user.comeBack(family);
      },
      [family, REST_MS] as const,
    );
    const found = await computer.do(() => user.compare());
    return { found, faults: [...found.differences, ...wishes.compare(found), ...computer.errors] };
  };
  let { found, faults } = await look();
  // The page reads some settings again a moment later.
  if (faults.length > 0) ({ found, faults } = await look());
  if (faults.length > 0) {
    throw new Breach([...faults, "", ...story, "", ...found.logged.slice(-12)].join("\n"));
  }
  await computer.do(() => user.forgetLog());
  const ofDevice = Object.values(catalog.settings)
    .flatMap((each) => Object.entries(each))
    .filter(([, { ofDevice }]) => ofDevice);
  wishes.adopt(found, new Set(ofDevice.map(([name]) => name)));
}

/** Returns all steps of a family, the frequent ones more than once. */
export function stepsOf({ settings, faults, presses, deeds }: Catalog): fc.WeightedArbitrary<Step>[] {
  const pause = fc.constantFrom(...PAUSES);
  const buttons = Object.keys(presses);
  const all = Object.values(settings).flatMap((each) => Object.entries(each));
  const sections = new Set(all.map(([, { at }]) => at));
  const namesIn = (section: string) =>
    new Set(all.filter(([, { at }]) => at === section).map(([name]) => name));
  const optionsOf = (name: string) => [
    ...new Set(Object.values(settings).flatMap((each) => Object.keys(each[name]?.options ?? {}))),
  ];
  const changeIn = (section: string, after = pause) =>
    fc
      .constantFrom(...namesIn(section))
      .chain((name) =>
        fc.tuple(fc.constantFrom(...optionsOf(name)), after).map((rest) => change(name, ...rest)),
      );
  const changesIn = (section: string) =>
    fc.array(changeIn(section), { minLength: 1, maxLength: 3 }).map(inARow);
  const changes = fc.constantFrom(...sections).chain(changesIn);
  const choose = (which: number) => pause.map((pause) => deed("choose a profile", { which }, false, pause));
  // Users set up a second profile and then go on with the first one.
  const twoProfiles = fc
    .tuple(fc.constantFrom(...sections), fc.constantFrom(0, 1))
    .chain(([section, first]) => {
      const some = changesIn(section);
      return fc.tuple(choose(first), some, choose(1 - first), some, choose(first), some);
    })
    .map(inARow);
  // The device has the last change then, but the page doesn't know it.
  const switchingOff = fc
    .constantFrom(...sections)
    .chain((section) => changeIn(section, fc.constant(5)))
    .map((last) => inARow([fault("lose-reply", 0, 0), last, press("power", REST_MS)]));
  // The device loses a change while the user makes the next one.
  const forgetting = fc
    .constantFrom(...sections)
    .chain((section) => fc.tuple(changeIn(section, fc.constant(700)), changeIn(section)))
    .map((two) => inARow([fault(FORGOTTEN, 0, 0), ...two]));
  const others = Object.entries(deeds).map(([name, { weight, choices, interrupts }]) => {
    const choice = fc.record(
      Object.fromEntries(Object.entries(choices).map(([what, values]) => [what, fc.constantFrom(...values)])),
    );
    const arbitrary = fc.tuple(choice, pause).map(([choice, pause]) => deed(name, choice, interrupts, pause));
    return { name, interrupts, weight, arbitrary };
  });
  // Users don't wait until their last change is saved, nor until a device's page has finished opening.
  const inAHurry = fc
    .tuple(
      changes,
      fc.oneof(...others.filter(({ interrupts }) => interrupts), pause.map(reload)),
      fc.oneof(
        { weight: 7, arbitrary: changes },
        ...others.filter(({ name }) => name === "choose a profile"),
      ),
    )
    .map(inARow);
  return [
    { weight: 25, arbitrary: changes },
    { weight: 4, arbitrary: twoProfiles },
    ...(faults.length > 0
      ? [
          {
            weight: 5,
            // A fault is only found if something is changed then.
            arbitrary: fc
              .tuple(fc.constantFrom(...faults), fc.constantFrom(0, 0, 0, 1, 2, 5), pause, changes)
              .map(([name, after, pause, next]) => inARow([fault(name, after, pause), next])),
          },
        ]
      : []),
    ...(buttons.length > 0
      ? [{ weight: 4, arbitrary: fc.tuple(fc.constantFrom(...buttons), pause).map((each) => press(...each)) }]
      : []),
    ...(faults.length > 0 && buttons.includes("power") ? [{ weight: 2, arbitrary: switchingOff }] : []),
    ...(faults.includes(FORGOTTEN) ? [{ weight: 4, arbitrary: forgetting }] : []),
    { weight: 8, arbitrary: inAHurry },
    { weight: 3, arbitrary: pause.map(reload) },
    { weight: 1, arbitrary: pause.map(reopen) },
    { weight: 2, arbitrary: pause.map(exportProfile) },
    { weight: 2, arbitrary: pause.map(importProfile) },
    { weight: 5, arbitrary: fc.constant(rest) },
    ...others,
  ];
}

/** Each run begins on a new computer, with one of the family's devices. `first` chooses its model. */
export async function sitDown(computer: Computer, family: FamilyName, first = 0): Promise<void> {
  await computer.reset();
  await computer.do(([family, first]) => user.begin(family, first), [family, first] as const);
}

export interface Search {
  seed: number;
  /** The highest number of steps. Most runs have fewer. */
  steps?: number;
  /** Time for leaving out steps that don't matter. */
  shortenMs?: number;
  /** Called with the steps of each run without faults. */
  onGoodRun?: (story: readonly string[]) => void;
}

/**
 * Takes random steps. Returns "" if all is well, or else what went wrong with the steps that led to it. `begin` prepares
 * a run and compares for the first time.
 */
export async function search<Use extends Run>(
  steps: fc.WeightedArbitrary<Step<Use>>[],
  begin: () => Promise<Use>,
  { seed, steps: maxCommands = 40, shortenMs = 0, onGoodRun = () => {} }: Search,
): Promise<string> {
  let fault = "";
  let shortenUntil = Number.POSITIVE_INFINITY;
  const commands = fc.commands([fc.oneof(...steps)], { maxCommands, size: "max" });
  const property = fc.asyncProperty(commands, async (steps) => {
    if (Date.now() > shortenUntil) return;
    const run = await begin();
    try {
      await run.compare();
      await fc.asyncModelRun(() => ({ model: {}, real: run }), steps);
      await run.compare();
      onGoodRun(run.story);
    } catch (error) {
      if (!fault) shortenUntil = Date.now() + shortenMs;
      fault =
        error instanceof Breach ? error.message : `${(error as Error).stack}\n\n${run.story.join("\n")}`;
      throw error;
    }
  });
  const { failed, errorInstance } = await fc.check(property, {
    seed,
    numRuns: 1,
    unbiased: true,
    endOnFailure: shortenMs === 0,
  });
  // An error before the first step has no story.
  return fault || (failed ? String(errorInstance) : "");
}

/**
 * Returns the catalog with the settings of only a few sections, and sometimes with few or no faults. Steps that have to do
 * with each other are then more often in the same run.
 */
function partOf(catalog: Catalog, seed: number): Catalog {
  const all = Object.values(catalog.settings).flatMap((each) => Object.values(each).map(({ at }) => at));
  /** Returns 0, 1 or 2. */
  const pick = (place: number) => Math.floor(seed / 3 ** (place + 3)) % 3;
  const few = [...new Set(all)].filter((_section, place) => pick(place + 1) === 0);
  const ofFew = (settings: Catalog["settings"][string]) =>
    Object.fromEntries(Object.entries(settings).filter(([, { at }]) => few.includes(at)));
  const settings = Object.entries(catalog.settings).map(([model, each]) => [model, ofFew(each)] as const);
  const faults = [catalog.faults, catalog.faults.filter((name) => name === FORGOTTEN), []][pick(0)] ?? [];
  return {
    ...catalog,
    faults,
    settings: few.length > 0 ? Object.fromEntries(settings) : catalog.settings,
  };
}

/** Uses the studio on this computer at random. */
export async function randomUse(computer: Computer, family: FamilyName, options: Search): Promise<string> {
  const catalog = await computer.do((family) => user.catalog(family), family);
  const begin = async (): Promise<Run> => {
    await sitDown(computer, family, Math.floor(options.seed / 4));
    // There is nothing to choose with one profile.
    if (options.seed % 4)
      await computer.do((family) => user.do(family, "create a profile", { which: 0, after: 0 }), family);
    const wishes = new Wishes();
    const run: Run = {
      family,
      catalog,
      computer,
      wishes,
      story: [],
      file: "",
      pass: (pause) => computer.do((pause) => user.clock.pass(pause), pause),
      compare: () => compare(run, wishes),
    };
    return run;
  };
  return search(stepsOf(partOf(catalog, options.seed)), begin, options);
}
