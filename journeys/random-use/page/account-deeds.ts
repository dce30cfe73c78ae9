import { chooseAction, type Deed, type Desk, signIn } from "./deeds";
import { Impossible } from "./hands";

/** What users do with an account that several computers share. */

const NAMES = ["Aim", "Büro", "Racing", "Late night"] as const;

const logIn = (address: string, weight: number): Deed => ({
  weight,
  async act(desk) {
    const { hands, look } = desk;
    if (look().user.id) throw new Impossible("somebody is signed in");
    hands.tap("[data-account-trigger]");
    await signIn(desk, address);
    await hands.until(() => look().user.id, 10_000);
  },
});

export const ACCOUNT_DEEDS = {
  "log in as Mara": logIn("mara@player.example", 20),
  "log in as Otto": logIn("otto@player.example", 5),
  "log out": {
    weight: 2,
    async act({ hands, look }) {
      if (!look().user.id) throw new Impossible("nobody is signed in");
      hands.tap("[data-account-trigger]");
      await hands.until(() => hands.seen("#accountSignOutButton:enabled").length > 0);
      hands.tap("#accountSignOutButton");
      await hands.until(() => !look().user.id, 10_000);
    },
  },
  "rename a profile": {
    weight: 2,
    choices: { which: [0, 1, 2, 3] },
    async act(desk, { which }) {
      const { hands, clock } = desk;
      const profile = await chooseAction(desk, "Rename", which);
      await clock.pass(50);
      const name = NAMES[which] ?? "";
      hands.type(".profile-rename input", name);
      hands.tap(".profile-rename button");
      return { profile, name };
    },
  },
} satisfies Record<string, Deed>;

/** Returns the content of the file that the active profile is exported to. */
export async function exportProfile({ hands, clock }: Desk): Promise<string> {
  const { createObjectURL } = URL;
  let file: Blob | undefined;
  URL.createObjectURL = (blob: Blob) => {
    file = blob;
    return createObjectURL(blob);
  };
  try {
    hands.tap("#exportProfileButton");
  } finally {
    URL.createObjectURL = createObjectURL;
  }
  return clock.wait((file as Blob).text());
}

export async function importProfile({ hands }: Desk, text: string): Promise<void> {
  const field = document.querySelector<HTMLInputElement>("#importProfileInput");
  if (!field || hands.seen("#exportProfileButton").length === 0) throw new Impossible("there is no import");
  const files = new DataTransfer();
  files.items.add(new File([text], "settings.json", { type: "application/json" }));
  field.files = files.files;
  field.dispatchEvent(new Event("change"));
  // The field is emptied at the end.
  await hands.until(() => !field.value, 20_000);
}
