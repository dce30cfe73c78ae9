/*
 * Plays one run for a subject and passes on its result. The computers are switched on at the first
 * run that needs them and kept for later ones, so callers await each run before they start another
 * on the same player.
 */
import { useAccounts } from "./accounts";
import type { Computer, Place } from "./computer";
import { randomUse, type Search } from "./journey";
import type { FamilyName } from "./page";
import { SharedAccounts } from "./shared-accounts";
import { stepsInWindows } from "./windows";

export const ACCOUNTS = "accounts";
const COMPUTERS = 3;

/** Returns a function that uses devices of one family at random, or several computers with the same accounts. */
export function createPlayer(place: Place): (subject: string, options: Search) => Promise<string> {
  let own: Computer | undefined;
  let shared: SharedAccounts | undefined;

  async function share(): Promise<SharedAccounts> {
    const accounts = new SharedAccounts();
    for (let count = 0; count < COMPUTERS; count += 1) await place.switchOn(accounts);
    return accounts;
  }

  return async (subject, options) => {
    if (subject === ACCOUNTS) {
      shared ??= await share();
      // The seed also picks the family, so a repeated seed gets the same one: with four families,
      // seed 6 takes index 2.
      return useAccounts(shared, place.families[options.seed % place.families.length] as FamilyName, options);
    }
    own ??= await place.switchOn();
    return randomUse(own, subject as FamilyName, stepsInWindows, options);
  };
}
