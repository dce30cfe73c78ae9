/*
 * Checks the texts and marks that cardView derives from the facts about a card. Both tables spread
 * a row over the same base, so a row names only what differs from a signed-out user with no
 * keyboard connected. The first table covers status, title and the disabled flag, the second the
 * four marks that are drawn as classes.
 */
import { expect, test } from "vitest";
import { type CardFacts, cardView } from "./card-view";

const base: CardFacts = {
  family: "he-keyboard",
  name: "RI75 RO Rilo",
  upcoming: false,
  current: false,
  connecting: false,
  signedIn: false,
  inAccount: false,
  keyboard: null,
  previewMode: false,
};
/**
 * A switch away from this keyboard is possible as it stands: another model, other hardware and
 * nothing that blocks it. Rows override fields to rule the switch out.
 */
const other = { name: "VO61HE-AL Pellam", sameModel: false, sameHardware: false, blocked: "" };
const signedIn = { signedIn: true };
const inAccount = { signedIn: true, inAccount: true };

/**
 * cardView falls back on this text when the model or the hardware rules out a switch. A keyboard
 * that is merely busy gives its own reason instead.
 */
const DISCONNECT_FIRST = "Disconnect the current keyboard before selecting another model";

// A null status means that the text in the page stays. Rows without a fifth entry expect a card
// that isn't disabled. The "open" row is in the account too, but "Connected" wins because its rule
// comes before "Added".
test.each<[name: string, facts: Partial<CardFacts>, status: string | null, title: string, disabled?: true]>([
  ["signed out", {}, "Available", "Connect RI75 RO Rilo locally; sign in only for cloud sync"],
  ["never used", signedIn, "Not added", "Connect this keyboard while signed in to add it to your Studio"],
  ["used before", inAccount, "Added", "Connect this keyboard to open its controls"],
  ["connecting", { ...inAccount, connecting: true }, "Connecting", "Connecting RI75 RO Rilo"],
  ["open", { ...inAccount, current: true }, "Connected", "Open controls for the connected keyboard"],
  [
    "open headset",
    { family: "headset", current: true },
    "Connected",
    "Open controls for the connected headset",
  ],
  [
    "headset",
    { family: "headset", ...signedIn },
    "Available",
    "Open OV Corda controls and connect its USB dongle",
  ],
  [
    "mouse beside a keyboard",
    { family: "tormak-mouse", name: "SELKA White", keyboard: other },
    "Available",
    "Open SELKA White controls and connect its configuration interface",
  ],
  ["another keyboard", { keyboard: other }, "Available", "Switch from VO61HE-AL Pellam to RI75 RO Rilo"],
  [
    "another keyboard, busy",
    { ...inAccount, keyboard: { ...other, blocked: "Finish the firmware update first." } },
    "Added",
    "Finish the firmware update first.",
    true,
  ],
  ["its twin on USB", { keyboard: { ...other, sameHardware: true } }, "Available", DISCONNECT_FIRST, true],
  [
    "another finish, HE",
    { keyboard: { ...other, sameModel: true, sameHardware: true } },
    "Available",
    DISCONNECT_FIRST,
    true,
  ],
  [
    "another finish, mechanical",
    {
      family: "mechanical-keyboard",
      name: "OVR87 White",
      keyboard: { ...other, sameModel: true, sameHardware: true },
    },
    "Available",
    "Use the OVR87 White appearance",
  ],
  ["announced", { upcoming: true }, null, "Connect RI75 RO Rilo locally; sign in only for cloud sync", true],
  [
    "unknown family",
    { family: "speaker" },
    "Not added",
    "Connect this keyboard while signed in to add it to your Studio",
    true,
  ],
  [
    "preview of a keyboard",
    { family: "r-pro-keyboard", name: "OV87R PRO Black", previewMode: true },
    "Local preview",
    "Preview OV87R PRO Black",
  ],
  [
    "beside a preview",
    { previewMode: true },
    "Available",
    "This capture workspace is for the R PRO series",
    true,
  ],
])("%s", (_name, facts, status, title, disabled = undefined) => {
  expect(cardView({ ...base, ...facts })).toMatchObject({ status, title, disabled: Boolean(disabled) });
});

// The first row is unavailable because the device isn't in the account; a headset is exempt from
// that. An open card drops its inAccount mark, while a twin of the open keyboard keeps it and
// becomes unavailable as well.
test.each<[facts: Partial<CardFacts>, marks: string[]]>([
  [{}, ["unavailable"]],
  [inAccount, ["inAccount"]],
  [{ ...inAccount, current: true }, ["current"]],
  [{ ...inAccount, keyboard: { ...other, sameHardware: true } }, ["inAccount", "unavailable"]],
  [{ family: "headset" }, []],
])("%o is marked as %o", (facts, marks) => {
  const view = cardView({ ...base, ...facts });
  const all = ["current", "connecting", "inAccount", "unavailable"] as const;
  // The filter keeps the order of the list above, so a row must name its marks in that order too.
  expect(all.filter((mark) => view[mark])).toEqual(marks);
});
