import fc from "fast-check";
import { PAUSES, type Run, type Steps, step, stepsOf } from "./journey";
import type { Catalog } from "./page";

/** Returns all steps of a family, and those of users who have the studio in two windows. One of them always sleeps. */
export function stepsInWindows(catalog: Catalog): fc.WeightedArbitrary<Steps>[] {
  const others = stepsOf(catalog);
  const one = (text: string, act: (run: Run) => Promise<void>): fc.Arbitrary<Steps> =>
    fc.constantFrom(...PAUSES).map((pause) => step(text, pause, act));
  const open = one("open another window", ({ computer }) => computer.openAnother());
  const look = one("look at the other window and come back", ({ computer }) => computer.lookAtOther());
  const close = one("close the other window", ({ computer }) => computer.closeOther());
  const replug = one("go to the other window and replug the devices", (run) => goOn(run, false));
  const leave = one("close the window and go on in the other one", (run) => goOn(run, true));
  const any = fc.oneof(...others);
  const both = fc.tuple(open, any, any, fc.oneof(look, replug, any), any, fc.oneof(leave, close));
  return [
    ...others,
    { weight: 6, arbitrary: both },
    { weight: 6, arbitrary: fc.oneof(look, look, close, replug, leave) },
  ];
}

/** Goes on in the other window. Its device must have the same profile there. */
async function goOn({ computer, family, wishes }: Run, closes: boolean): Promise<void> {
  wishes.interrupted();
  const before = await computer.do(() => user.look());
  await computer.changeWindow({ closes });
  if (before.isBusy || !before.profile) return;
  const { id } = before.profile;
  const { model, profile, profiles } = await computer.do(async (family) => {
    await user.comeBack(family);
    return user.look();
  }, family);
  // The user may have just deleted it.
  const isThere = profiles.some((each) => each.id === id);
  if (model === before.model && isThere && profile?.id !== id)
    throw new Error(`The other window has ${profile?.name} instead of ${before.profile.name}.`);
}
