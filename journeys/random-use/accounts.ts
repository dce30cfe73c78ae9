/*
 * Builds random steps for computers that share accounts and hands them to `search`. A step acts on
 * a `SharedUse`, whose `computer` is the one in use at that moment, so going to another place
 * decides whom the following steps affect. Network faults are kept per computer in the shared
 * accounts and last until a later step lifts them.
 */
import fc from "fast-check";
import type { Computer } from "./computer";
import { PAUSES, partOf, type Search, type Steps, search, someChanges, step } from "./journey";
import type { Catalog, FamilyName } from "./page";
import type { SharedAccounts } from "./shared-accounts";
import { PLACES, SharedUse } from "./shared-use";
import { stepsInWindows } from "./windows";

/** Random use of several computers whose users have the same accounts. */

function one(
  weight: number,
  text: string,
  act: (use: SharedUse) => unknown,
): fc.WeightedArbitrary<Steps<SharedUse>> {
  return { weight, arbitrary: fc.constantFrom(...PAUSES).map((pause) => then(text, pause, act)) };
}

/**
 * Awaits the action and drops its result, so actions may return anything, with or without a
 * promise.
 */
const then = (text: string, pause: number, act: (use: SharedUse) => unknown) =>
  step(text, pause, async (use: SharedUse) => void (await act(use)));

const disconnect = ({ accounts, computer }: SharedUse) => accounts.offline.add(computer);

/**
 * The page hears of the network only if something was lifted; otherwise this does nothing. One
 * call lifts one obstacle, a refusal before a missing network.
 */
async function connect({ accounts, computer }: SharedUse): Promise<void> {
  if (accounts.refused.delete(computer) || accounts.offline.delete(computer))
    await computer.do(() => void dispatchEvent(new Event("online")));
}

const loseAnswer = ({ accounts, computer }: SharedUse) => accounts.expect(computer, "lose-answer");

/**
 * Weights are relative to the whole list given to `search`. The six statuses have a weight of 1
 * each and together count 6, and "connect the network" ends such a refusal too.
 */
const STEPS = [
  ...PLACES.flatMap((place, which) => [
    one(4, `go to ${place}`, (use) => use.goTo(which)),
    one(1, `close the page and go to ${place}`, async (use) => {
      use.wishes.interrupted();
      await use.computer.close();
      await use.goTo(which);
    }),
  ]),
  one(3, "disconnect the network", disconnect),
  one(3, "connect the network", connect),
  one(2, "let all computers sleep for two hours", ({ accounts }) => accounts.sleep(7_200_000)),
  one(1, "end the user's sessions from elsewhere", ({ accounts, computer }) =>
    accounts.endSessions(computer),
  ),
  ...[401, 403, 409, 413, 429, 500].map((status) =>
    one(1, `let the account's server answer only ${status}`, ({ accounts, computer }) =>
      accounts.refused.set(computer, status),
    ),
  ),
  one(2, "lose the next change of a profile on its way to the account", ({ accounts, computer }) =>
    accounts.expect(computer, "lose-request"),
  ),
  one(3, "lose the account's answer to the next change of a profile", loseAnswer),
];

/** Changes a profile on two computers, one of them without a network. The network may fail again afterwards. */
function changeApart(catalog: Catalog): fc.WeightedArbitrary<Steps<SharedUse>> {
  const changes: fc.Arbitrary<Steps<SharedUse>> = someChanges(catalog);
  // Both changes are drawn independently. The order matters, because disconnecting and connecting
  // affect the computer in use: the first computer loses its network, the next one changes the
  // profile, and the first makes its own change before it is connected again.
  const arbitrary = fc
    .tuple(fc.nat(PLACES.length - 1), changes, changes, fc.boolean())
    .map(([which, there, here, failsAgain]) => [
      then(`go to ${PLACES[which]}`, 60, (use) => use.goTo(which)),
      then("disconnect the network", 60, disconnect),
      then("go to the next computer", 60, (use) => use.goTo(which + 1)),
      there,
      then("wait, and go back", 6000, (use) => use.goTo(which)),
      here,
      ...(failsAgain ? [then("lose the account's next answer", 60, loseAnswer)] : []),
      then("connect the network", 6000, connect),
    ]);
  return { weight: 4, arbitrary };
}

/** Uses two or three computers at random, which share the accounts. */
export async function useAccounts(
  accounts: SharedAccounts,
  family: FamilyName,
  options: Search,
): Promise<string> {
  const [computer] = accounts.computers as [Computer];
  const catalog = await computer.do((family) => user.catalog(family, { withAccount: true }), family);
  // The seed decides the setup, so the same seed repeats it. Seed 6 gives three computers and seed
  // 7 two. Seeds 0 to 11 start without the sign-in, and 12 to 47 with it.
  const begin = async () => {
    const use = await SharedUse.begin(accounts, family, catalog, options.seed % 3 ? 2 : 3);
    // Most users are signed in all the time.
    if (Math.floor(options.seed / 12) % 4) await use.everywhere("log in as Mara");
    return use;
  };
  // Faults of the devices, and mice that are switched off, would hide faults of the account.
  const { power: _, ...presses } = catalog.presses;
  // `presses` and `faults` must follow the spread to replace what `partOf` chose.
  const part = { ...partOf(catalog, options.seed), presses, faults: [] };
  // The caller's options come last, so their number of steps replaces the 50.
  return search<SharedUse>([...stepsInWindows(part), changeApart(part), ...STEPS], begin, {
    steps: 50,
    ...options,
  });
}
