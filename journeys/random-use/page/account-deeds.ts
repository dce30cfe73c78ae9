/*
 * Works the account menu and the local backup through the page's own controls, then waits for the
 * page to show the result. Deeds throw `Impossible` when the page's present state rules them out.
 * Only one user is signed in at a time, so a login first signs out whoever else is there.
 */
import { slowDown } from "./account-server";
import { type Deed, type Desk, signIn } from "./deeds";
import { chooseFile, savedFile } from "./files";
import { Impossible } from "./hands";

/** What users do with an account that several computers share. */

const DAY_MS = 86_400_000;

async function logOut({ hands, look }: Desk): Promise<void> {
  hands.tap("[data-account-trigger]");
  await hands.until(() => hands.seen("#accountSignOutButton:enabled").length > 0);
  hands.tap("#accountSignOutButton");
  await hands.until(() => !look().user.id, 10_000);
}

/** Signs in, after the previous user has left. */
const logIn = (address: string, weight: number): Deed => ({
  weight,
  async act(desk) {
    const { hands, look } = desk;
    const { id, email } = look().user;
    if (email === address) throw new Impossible("this user is signed in");
    // Otherwise the last wait would end at once, on the previous user's id.
    if (id) await logOut(desk);
    hands.tap("[data-account-trigger]");
    await signIn(desk, address);
    await hands.until(() => look().user.id, 10_000);
  },
});

export const ACCOUNT_DEEDS = {
  "log in as Mara": logIn("mara@player.example", 8),
  "log in as Otto": logIn("otto@player.example", 3),
  "log out": {
    weight: 4,
    async act(desk) {
      if (!desk.look().user.id) throw new Impossible("nobody is signed in");
      await logOut(desk);
    },
  },
  "use a slow network, or a fast one": {
    weight: 3,
    choices: { after: [40, 1500, 4000] },
    // The delay applies to each direction: 1500 makes an exchange take 3 seconds. It is kept in
    // `localStorage`, so a reload doesn't end it.
    act: (_desk, { after }) => slowDown(after),
  },
  "set the computer's clock wrong, or right again": {
    weight: 2,
    choices: { after: [-40, -2, 0, 0, 2, 40].map((days) => days * DAY_MS) },
    // Replaces the earlier error instead of adding to it, so 0 sets the clock right. Timers keep
    // their pace.
    act: ({ clock }, { after }) => clock.misset(after),
  },
} satisfies Record<string, Deed>;

function openBackup({ hands }: Desk): void {
  // Tapped only while the export button is out of sight, so an open backup stays as it is.
  if (hands.seen("#exportProfileButton").length === 0) hands.tap(".drawer-summary", "Local backup");
}

/** Returns the content of the file that the active profile is exported to. */
export async function exportProfile(desk: Desk): Promise<string> {
  const { hands, clock } = desk;
  openBackup(desk);
  const file = await savedFile(() => hands.tap("#exportProfileButton"));
  if (!file) throw new Impossible("the device is still being opened");
  // Reading takes real time; counted as work, it keeps the page's clock from moving on meanwhile.
  return clock.wait(file.text());
}

export async function importProfile(desk: Desk, text: string): Promise<void> {
  const { hands } = desk;
  openBackup(desk);
  const field = document.querySelector<HTMLInputElement>("#importProfileInput");
  if (!field || hands.seen("#exportProfileButton").length === 0) throw new Impossible("there is no import");
  chooseFile(field, new File([text], "settings.json", { type: "application/json" }));
  // The field is emptied at the end.
  await hands.until(() => !field.value, 20_000);
}
