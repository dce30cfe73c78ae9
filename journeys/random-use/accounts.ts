import fc from "fast-check";
import type { Computer } from "./computer";
import { Breach, type Run, type Search, type Step, search, sitDown, step, stepsOf } from "./journey";
import type { FamilyName } from "./page";
import type { ProfileCopy, ProfileRow } from "./page/profile-copies";
import type { SharedAccounts } from "./shared-accounts";
import { SharedWishes, type View } from "./shared-wishes";

/** Random use of several computers whose users have the same accounts. */

const PLACES = ["home", "office", "laptop"] as const;
const PAUSES = [60, 400, 1200, 5000];
/** Time after which all computers and the accounts have the same profiles. */
const REST_MS = 6000;
/** How often everybody looks at their computers until nothing changes any more. */
const LOOKS = 8;

interface SharedUse extends Run {
  /** Leaves this computer, and sits down at another. */
  goTo(which: number): Promise<void>;
  readonly accounts: SharedAccounts;
  /** A profile's file that the user carries around. */
  file: string;
}

const online = () => void dispatchEvent(new Event("online"));

const steps = (): fc.WeightedArbitrary<Step<SharedUse>>[] => {
  const pause = fc.constantFrom(...PAUSES);
  const one = (weight: number, text: string, act: (run: SharedUse) => Promise<void> | void) => ({
    weight,
    arbitrary: pause.map((pause) => step(text, pause, async (run: SharedUse) => act(run))),
  });
  return [
    {
      weight: 14,
      arbitrary: fc.tuple(fc.nat(2), fc.nat(4), pause).map(([which, isClosing, pause]) => {
        const text = `go to ${PLACES[which]}`;
        return isClosing === 0
          ? step(`close the page and ${text}`, pause, async (run: SharedUse) => {
              run.wishes.interrupted();
              await run.computer.close();
              await run.goTo(which);
            })
          : step(text, pause, (run: SharedUse) => run.goTo(which));
      }),
    },
    one(3, "disconnect the network", ({ accounts, computer }) => void accounts.offline.add(computer)),
    one(3, "connect the network", async ({ accounts, computer }) => {
      if (accounts.offline.delete(computer)) await computer.do(online);
    }),
    one(2, "lose the next change on its way to the account", ({ accounts, computer }) =>
      accounts.expect(computer, "lose-request"),
    ),
    one(3, "lose the answer to the next change in the account", ({ accounts, computer }) =>
      accounts.expect(computer, "lose-answer"),
    ),
    one(2, "export the profile", async (run) => {
      run.file = await run.computer.do((family) => user.exportProfile(family), run.family);
    }),
    one(2, "import the exported profile", async ({ computer, family, file, wishes }) => {
      if (!file) throw new Error("Impossible: nothing was exported");
      const { profile, settings } = await computer.do(([family, file]) => user.importProfile(family, file), [
        family,
        file,
      ] as const);
      for (const [setting, value] of Object.entries(settings ?? {}))
        wishes.set(profile, setting, value, { isSure: true });
    }),
  ];
};

/** Returns what the profiles are like on all computers and in all accounts. */
async function lookAround({ accounts }: Pick<SharedUse, "accounts">, known: Map<string, ProfileCopy>) {
  const rows = accounts.profiles().filter(({ deleted_at }) => !deleted_at) as unknown as ProfileRow[];
  const open = accounts.computers.filter(({ isOpen }) => isOpen);
  const keyOf = ({ user_id, client_profile_id, revision }: ProfileRow) =>
    [user_id, client_profile_id, revision].join();
  const news = rows.filter((row) => !known.has(keyOf(row)));
  if (news.length > 0 && open[0]) {
    const copies = await open[0].do((rows) => user.profileCopies(rows), news);
    for (const [index, copy] of copies.entries()) known.set(keyOf(news[index] as ProfileRow), copy);
  }
  const views = await Promise.all(
    open.map(async (computer): Promise<View> => {
      const seen = await computer.do(() => ({ user: user.look().user, profiles: user.profileCopies() }));
      return { computer: nameOf(accounts, computer), ...seen };
    }),
  );
  return { views, rows: rows.flatMap((row) => known.get(keyOf(row)) ?? []) };
}

const nameOf = ({ computers }: SharedAccounts, computer: Computer) =>
  PLACES[computers.indexOf(computer)] ?? "";

/** Returns what differs between a computer and the account of its user. */
function compareWithAccount({ computer, user, profiles }: View, rows: readonly ProfileCopy[]): string[] {
  if (!user) return [];
  const isOwn = ({ owner, id, isPlaceholder }: ProfileCopy) =>
    !isPlaceholder && (owner === user || id.startsWith("default:"));
  const [here, there] = [profiles.filter(isOwn), rows.filter(({ owner }) => owner === user)];
  return [...new Set([...here, ...there].map(({ id }) => id))].flatMap((id) => {
    const [own, shared] = [here, there].map((copies) => copies.find((copy) => copy.id === id));
    if (!own || !shared)
      return [`${(own ?? shared)?.name} (${id}) is only ${own ? `at ${computer}` : "in the account"}`];
    const members = { ...own.members, ...shared.members, name: "" };
    const all = [own, shared].map(({ name, members }): Record<string, string> => ({ ...members, name }));
    const differing = Object.keys(members).filter((member) => all[0]?.[member] !== all[1]?.[member]);
    return differing.length > 0
      ? [`${computer} and the account differ in ${own.name} (${id}): ${differing}`]
      : [];
  });
}

/** Uses several computers at random, which share the accounts. */
export async function useAccounts(
  accounts: SharedAccounts,
  family: FamilyName,
  options: Search,
): Promise<string> {
  // Two or three computers
  const computers = accounts.computers.slice(0, 2 + (options.seed % 2));
  const catalog = await (computers[0] as Computer).do(
    (family) => user.catalog(family, { withAccount: true }),
    family,
  );
  const begin = async (): Promise<SharedUse> => {
    accounts.reset();
    for (const computer of accounts.computers) if (!computers.includes(computer)) await computer.close();
    await Promise.all(computers.map((computer) => sitDown(computer, family)));
    let computer = computers[0] as Computer;
    const known = new Map<string, ProfileCopy>();
    const wishes = new SharedWishes(() => nameOf(accounts, computer));
    const look = async () => {
      const { views, rows } = await lookAround({ accounts }, known);
      wishes.look(views, rows);
      return { views, rows };
    };
    const run: SharedUse = {
      family,
      catalog,
      accounts,
      wishes,
      story: [],
      file: "",
      get computer() {
        return computer;
      },
      async goTo(which) {
        computer = computers[which % computers.length] as Computer;
        if (!computer.isOpen) await computer.open();
      },
      async pass(milliseconds) {
        await accounts.pass(milliseconds);
        await look();
      },
      async compare() {
        accounts.recover();
        for (const computer of computers) {
          if (!computer.isOpen) await computer.open();
          await computer.do(online);
        }
        let faults: string[] = [];
        for (let looks = 0; looks < LOOKS; looks += 1) {
          const before = accounts.revisions();
          await Promise.all(
            computers.map((computer) =>
              computer.do(async (family) => {
                await user.comeBack(family);
                user.lookAgain();
              }, family),
            ),
          );
          await accounts.pass(REST_MS);
          const { views, rows } = await look();
          faults = [
            ...(before === accounts.revisions() ? [] : ["the accounts never come to rest"]),
            ...views.flatMap((view) => compareWithAccount(view, rows)),
            ...wishes.compare(),
          ];
          if (faults.length > 0) continue;
          for (const computer of computers) {
            const { differences } = await computer.do(() => user.compare());
            const errors = computer.errors.filter((text) => !text.includes("Failed to fetch"));
            faults.push(
              ...[...differences, ...errors].map((text) => `${nameOf(accounts, computer)}: ${text}`),
            );
          }
          if (faults.length === 0) break;
        }
        if (faults.length > 0) throw new Breach([...faults, "", ...run.story].join("\n"));
        wishes.adopt();
      },
    };
    return run;
  };
  const all = [
    ...(stepsOf({ ...catalog, faults: [] }) as fc.WeightedArbitrary<Step<SharedUse>>[]),
    ...steps(),
  ];
  return search(all, begin, { steps: 80, ...options });
}
