import fc from "fast-check";
import type { Computer } from "./computer";
import { PAUSES, type Search, type Steps, search, step, stepsOf } from "./journey";
import type { FamilyName } from "./page";
import type { SharedAccounts } from "./shared-accounts";
import { PLACES, SharedUse } from "./shared-use";

/** Random use of several computers whose users have the same accounts. */

function one(
  weight: number,
  text: string,
  act: (use: SharedUse) => unknown,
): fc.WeightedArbitrary<Steps<SharedUse>> {
  const arbitrary = fc
    .constantFrom(...PAUSES)
    .map((pause) => step(text, pause, async (use: SharedUse) => void (await act(use))));
  return { weight, arbitrary };
}

export const STEPS = [
  ...PLACES.flatMap((place, which) => [
    one(4, `go to ${place}`, (use) => use.goTo(which)),
    one(1, `close the page and go to ${place}`, async (use) => {
      use.wishes.interrupted();
      await use.computer.close();
      await use.goTo(which);
    }),
  ]),
  one(3, "disconnect the network", ({ accounts, computer }) => accounts.offline.add(computer)),
  one(3, "connect the network", async ({ accounts, computer }) => {
    if (accounts.offline.delete(computer)) await computer.do(() => void dispatchEvent(new Event("online")));
  }),
  one(2, "lose the next change of a profile on its way to the account", ({ accounts, computer }) =>
    accounts.expect(computer, "lose-request"),
  ),
  one(3, "lose the account's answer to the next change of a profile", ({ accounts, computer }) =>
    accounts.expect(computer, "lose-answer"),
  ),
];

/** Uses two or three computers at random, which share the accounts. */
export async function useAccounts(
  accounts: SharedAccounts,
  family: FamilyName,
  options: Search,
): Promise<string> {
  const [computer] = accounts.computers as [Computer];
  const catalog = await computer.do((family) => user.catalog(family, { withAccount: true }), family);
  const begin = async () => {
    const use = await SharedUse.begin(accounts, family, catalog, options.seed % 3 ? 2 : 3);
    // Most users are signed in all the time.
    if (Math.floor(options.seed / 12) % 4) await use.everywhere("log in as Mara");
    return use;
  };
  // Faults of the devices, and mice that are switched off, would hide faults of the account.
  const { power: _, ...presses } = catalog.presses;
  return search<SharedUse>([...stepsOf({ ...catalog, presses, faults: [] }), ...STEPS], begin, {
    steps: 50,
    ...options,
  });
}
