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
/** A lost message or a factory reset holds up all changes for so long. */
const HELD_UP_MS = 5000;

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
  /** True if changes may be held up before the next comparison. */
  isHeldUp?: boolean;
  /** Returns why the user can't do something now, or "". */
  prevents?(deed: string): string;
  /** Lets time pass between two steps. */
  pass(milliseconds: number): Promise<void>;
  /**
   * Waits until nothing happens any more. Then it throws a `Breach` if something isn't as the user wants it. The last
   * comparison may look closer.
   */
  compare(options?: { isLast: boolean }): Promise<void>;
}

/** Something that a user does. */
export type Step<Use extends Run = Run> = (run: Use) => Promise<void>;
/** One or more steps that belong together. */
export type Steps<Use extends Run = Run> = Step<Use> | readonly Steps<Use>[];

export class Breach extends Error {}

/** Creates a step that does nothing if a user couldn't do it at this moment. */
export function step<Use extends Run>(
  text: string,
  pause: number,
  act: (run: Use) => Promise<void>,
): Step<Use> {
  return async (run) => {
    const { story, wishes } = run;
    try {
      await act(run);
      story.push(`${text}, wait ${pause / 1000} s`);
    } catch (error) {
      if (!isImpossible(error)) throw error;
      story.push(`(${text}: ${(error as Error).message.split("\n")[0]?.replace(/^.*Impossible: /, "")})`);
    }
    await run.pass(pause);
    if (pause >= SETTLED_MS + (run.isHeldUp ? HELD_UP_MS : 0)) wishes.settled();
  };
}

function isImpossible(error: unknown): boolean {
  return error instanceof Error && error.message.includes("Impossible");
}

function change(setting: string, option: string, pause: number): Step {
  return step(`set ${setting} to ${option}`, pause, async (run) => {
    const { computer, family, catalog, wishes } = run;
    const { model, device, profile, stop } = await computer.do(
      ([family, name, option]) => user.change(family, name, option),
      [family, setting, option] as const,
    );
    const settings = catalog.settings[model] ?? {};
    const facts = settings[setting];
    if (!facts || !profile) return;
    run.isHeldUp ||= setting === "factory reset";
    const value = facts.options[option];
    if (value !== undefined && !stop)
      wishes.set(facts.ofDevice ? device : profile.id, setting, value, { isSure: true });
    for (const [other, value] of Object.entries(facts.sets))
      if (other in settings) wishes.set(profile.id, other, stop ? null : value, { isSure: true });
    if (stop) throw new Error(`Impossible: ${stop}`);
  });
}

function fault(name: string, after: number, pause: number): Step {
  return step(`after ${after} exchanges: ${name}`, pause, async (run) => {
    run.isHeldUp ||= name.startsWith("lose-");
    await run.computer.do(([name, after]) => user.fail(name, after), [name, after] as const);
  });
}

const press = (code: string, pause: number) =>
  step(`press ${code} on the device`, pause, async ({ catalog, computer, wishes }) => {
    if (code === "power") wishes.interrupted();
    const { model, active, profiles, isBusy } = await computer.do((code) => user.press(code), code);
    // The new value is the device's own. While the page switches profiles or users, any profile may get it.
    const isSettled = !isBusy && profiles.some(({ id }) => id === active);
    for (const { id } of profiles.filter((each) => (isSettled ? each.id === active : each.model === model)))
      for (const setting of catalog.presses[code] ?? []) wishes.set(id, setting, null, { isSure: true });
  });

function deed(name: string, choice: object, interrupts: boolean, pause: number): Step {
  const details = Object.entries(choice).map(([what, value]) => `${what}: ${value}`);
  return step([name, ...details].join(", "), pause, async (run) => {
    const { computer, family, catalog, wishes } = run;
    const reason = run.prevents?.(name);
    if (reason) throw new Error(`Impossible: ${reason}`);
    if (interrupts) wishes.interrupted();
    const outcome = await computer.do(([family, name, choice]) => user.do(family, name, choice), [
      family,
      name,
      choice,
    ] as const);
    if (outcome?.from !== undefined) wishes.copy(outcome.from, outcome.profile);
    if (outcome?.isDeleted) wishes.forget(outcome.profile);
    if (outcome?.reset) wishes.forget(outcome.reset);
    if (outcome?.isFactory) {
      const settings = Object.values(catalog.settings).flatMap((each) => Object.keys(each));
      for (const setting of new Set(settings)) wishes.set(outcome.profile, setting, null, { isSure: true });
    }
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

const rest: Step = async (run) => {
  run.story.push("compare");
  await run.compare();
  run.isHeldUp = false;
};

/** Compares page, profile and device with each other and with what the user wanted. */
async function compare({ computer, family, catalog, story }: Run, wishes: Wishes): Promise<void> {
  const look = async () => {
    await computer.do(
      async ([family, rest]) => {
        await user.comeBack(family);
        await user.clock.pass(rest);
        // The device has refused settings or lost them twice. It gets its profile's when it connects again.
        if (user.logged(0).some((text) => /not kept|sync incomplete/.test(text))) {
          await user.do(family, "replug", { after: 100, which: 0, way: 0 });
          await user.comeBack(family);
          await user.clock.pass(rest);
        }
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

/** Returns the changes that a user can make, and the sections of the studio that they are in. */
function changesOf({ settings }: Catalog) {
  const pause = fc.constantFrom(...PAUSES);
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
  const changesIn = (section: string) => fc.array(changeIn(section), { minLength: 1, maxLength: 3 });
  return { sections, changeIn, changesIn, changes: fc.constantFrom(...sections).chain(changesIn) };
}

/** Returns one to three changes in a section of the studio. */
export const someChanges = (catalog: Catalog): fc.Arbitrary<Steps> => changesOf(catalog).changes;

/** Returns all steps of a family, the frequent ones more than once. */
export function stepsOf(catalog: Catalog): fc.WeightedArbitrary<Steps>[] {
  const { faults, presses, deeds } = catalog;
  const { sections, changeIn, changesIn, changes } = changesOf(catalog);
  const pause = fc.constantFrom(...PAUSES);
  const buttons = Object.keys(presses);
  const choose = (which: number) => pause.map((pause) => deed("choose a profile", { which }, false, pause));
  // Users set up a second profile and then go on with the first one.
  const twoProfiles = fc
    .tuple(fc.constantFrom(...sections), fc.constantFrom(0, 1))
    .chain(([section, first]) => {
      const some = changesIn(section);
      return fc.tuple(choose(first), some, choose(1 - first), some, choose(first), some);
    });
  // The device has the last change then, but the page doesn't know it.
  const switchingOff = fc
    .constantFrom(...sections)
    .chain((section) => changeIn(section, fc.constant(5)))
    .map((last) => [fault("lose-reply", 0, 0), last, press("power", REST_MS)]);
  // The device loses a change while the user makes the next one.
  const forgetting = fc
    .constantFrom(...sections)
    .chain((section) => fc.tuple(changeIn(section, fc.constant(700)), changeIn(section)))
    .map((two) => [fault(FORGOTTEN, 0, 0), ...two]);
  const others = Object.entries(deeds).map(([name, { weight, choices, interrupts }]) => {
    const choice = fc.record(
      Object.fromEntries(Object.entries(choices).map(([what, values]) => [what, fc.constantFrom(...values)])),
    );
    const arbitrary = fc.tuple(choice, pause).map(([choice, pause]) => deed(name, choice, interrupts, pause));
    return { name, interrupts, weight, arbitrary };
  });
  // Users don't wait until their last change is saved, nor until a device's page has finished opening.
  const inAHurry = fc.tuple(
    changes,
    fc.oneof(...others.filter(({ interrupts }) => interrupts), pause.map(reload)),
    fc.oneof({ weight: 7, arbitrary: changes }, ...others.filter(({ name }) => name === "choose a profile")),
  );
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
              .map(([name, after, pause, next]) => [fault(name, after, pause), next]),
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
  steps: fc.WeightedArbitrary<Steps<Use>>[],
  begin: () => Promise<Use>,
  { seed, steps: maxLength = 40, shortenMs = 0, onGoodRun = () => {} }: Search,
): Promise<string> {
  const [all] = fc.sample(fc.array(fc.oneof(...steps), { maxLength, size: "max" }), { seed, numRuns: 1 });
  const taken = flat(all ?? []);
  const play = async (steps: readonly Step<Use>[]): Promise<string> => {
    const run = await begin();
    try {
      await run.compare();
      for (const step of steps) await step(run);
      await run.compare({ isLast: true });
      if (steps === taken) onGoodRun(run.story);
      return "";
    } catch (error) {
      if (error instanceof Breach) return error.message;
      return `${(error as Error).stack}\n\n${run.story.join("\n")}`;
    }
  };
  const fault = await play(taken);
  return fault && shortenMs > 0 ? shorten(taken, fault, play, Date.now() + shortenMs) : fault;
}

function flat<Use extends Run>(steps: Steps<Use>): Step<Use>[] {
  return typeof steps === "function" ? [steps] : steps.flatMap((each) => flat(each));
}

/** Number of characters at the beginning of two messages that show the same fault. */
const SAME = 12;

/** Leaves out steps, first many at once, as long as the same goes wrong without them. Returns what goes wrong then. */
async function shorten<Use extends Run>(
  steps: readonly Step<Use>[],
  fault: string,
  play: (steps: readonly Step<Use>[]) => Promise<string>,
  end: number,
): Promise<string> {
  let [rest, shortest] = [steps, fault];
  for (let size = steps.length; size >= 1; size = Math.floor(size / 2)) {
    for (let at = rest.length - size; at > -size; at -= size) {
      if (Date.now() > end) return shortest;
      const fewer = rest.toSpliced(Math.max(0, at), size);
      const found = await play(fewer);
      if (found.slice(0, SAME) === fault.slice(0, SAME)) [rest, shortest] = [fewer, found];
    }
  }
  return shortest;
}

/**
 * Returns the catalog with the settings of only a few sections, and sometimes with few or no faults. Steps that have to do
 * with each other are then more often in the same run.
 */
export function partOf(catalog: Catalog, seed: number): Catalog {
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
export async function randomUse(
  computer: Computer,
  family: FamilyName,
  steps: typeof stepsOf,
  options: Search,
): Promise<string> {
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
  return search(steps(partOf(catalog, options.seed)), begin, options);
}
