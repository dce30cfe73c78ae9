/*
 * Checks how stored profiles are read, listed, recognised as placeholders and named, with tables
 * of input and expected result and no keyboard. The functions share one context, so the profiles
 * and the user that the list test sets remain in place for the tests after it.
 */
import { expect, it, test } from "vitest";
import { testStudio } from "../../core/test/studio";
import type { ProfileParts } from "./context";
import { createProfileDefaults } from "./defaults";
import { createProfileRecords, distinctProfileName } from "./records";

const OV75 = "VE75VIRADU";
const context = { ...testStudio(), profiles: {} as ProfileParts };
const { normalizeProfileRecord, displayProfilesForLayout } = createProfileRecords(context);
const { profileNeedsDeviceSeed } = createProfileDefaults(context);

/**
 * A digest in the accepted form, with 28 hexadecimal digits in the middle. The short "d1:0"
 * further down is dropped from its record.
 */
const DIGEST = `d1:${"0123456789abcd".repeat(2)}:1x`;

it.each<[what: string, stored: object, record: object]>([
  [
    "an old Default profile",
    { id: "default", name: "Mine", ownerId: "anna", data: { layout: OV75, gamepadMode: "xbox" } },
    { id: `default:${OV75}`, name: "Default profile", data: { layout: OV75 } },
  ],
  [
    "a profile without a name or id",
    { id: " ", name: "", data: {} },
    { id: "profile-3", name: "Profile 3", data: {} },
  ],
  [
    "plain settings",
    { layout: OV75, exportedAt: "2026-01-02T00:00:00.000Z" },
    {
      id: "profile-3",
      name: "Profile 3",
      data: { layout: OV75, exportedAt: "2026-01-02T00:00:00.000Z" },
      updatedAt: "2026-01-02T00:00:00.000Z",
    },
  ],
  [
    "a synced profile",
    {
      id: "a",
      name: " A ",
      ownerId: "anna",
      cloudUpdatedAt: "2026-01-02T00:00:00.000Z",
      cloudRevision: 2,
      cloudSignatureDigest: DIGEST,
      avatar_path: "anna/a.png",
      avatarPreset: "any",
      data: {},
    },
    {
      id: "a",
      name: "A",
      data: {},
      avatarPath: "anna/a.png",
      ownerId: "anna",
      cloudOwnerId: "anna",
      cloudUpdatedAt: "2026-01-02T00:00:00.000Z",
      cloudRevision: 2,
      cloudSignatureDigest: DIGEST,
    },
  ],
  [
    "a profile with invalid values",
    { id: "a", name: "A", cloudRevision: 1.5, cloudSignatureDigest: "d1:0", avatarPreset: "none", data: {} },
    { id: "a", name: "A", data: {} },
  ],
])("reads %s", (_what, stored, record) => {
  // Comparing the JSON text also checks the order of the fields and that dropped ones are absent.
  // The 2 is the record's position counted from zero, which gives "profile-3" and "Profile 3" when
  // the id or name is blank.
  expect(JSON.stringify(normalizeProfileRecord(stored, 2))).toBe(JSON.stringify(record));
});

test("lists a model's profiles with its Default first, and none of another account", () => {
  const records = [
    { id: "a", name: "A", data: { layout: OV75 } },
    { id: "b", name: "B", ownerId: "bob", data: { layout: OV75 } },
    { id: "c", name: "C", ownerId: "anna", data: { layout: OV75 } },
    { id: `default:${OV75}`, name: "Default profile", data: { layout: OV75 } },
    { id: "d", name: "D", data: { layout: "OVR87" } },
  ];
  context.state.profiles = records;
  context.state.auth.user = { id: "anna" } as never;
  // B belongs to another account and D to another model. A has no owner, so it is listed for
  // whoever is signed in.
  expect(displayProfilesForLayout(OV75).map(({ name }) => name)).toEqual(["Default profile", "A", "C"]);
});

// One real setting, such as a brightness or an SOCD rule, is enough to make a profile more than a
// placeholder. Version 2 counts as complete even without settings, unless the mark says otherwise.
it.each<[placeholder: boolean, what: string, data: object]>([
  [true, "empty", { lighting: { foregroundColor: "#FF5A1F" }, triggers: [], winLock: { lockWin: false } }],
  [false, "brighter", { lighting: { brightness: 4 } }],
  [false, "with an SOCD rule", { socdList: [{}] }],
  [false, "with a control", { gamepadPresets: { xbox: [[1, "buttonA"]] } }],
  [false, "complete", { version: 2 }],
  [true, "marked", { version: 2, needsDeviceSeed: true }],
])("is a placeholder: %s, for a Default profile that is %s", (placeholder, _what, data) => {
  const profile = { id: `default:${OV75}`, name: "", data: { layout: OV75, ...data } };
  expect(profileNeedsDeviceSeed(profile)).toBe(placeholder);
});

// Names are compared without regard to case, and a number at the end is counted up. The last name
// is 80 UTF-16 units long (71 + 2 for the emoji + 7), so adding " 2" needs two units less before "
// - Copy". The emoji is removed as a whole, which gives 71 + 9 = 80 again.
it.each([
  ["Aim", ["Default profile"], "Aim"],
  ["Aim - Copy", ["Aim - copy"], "Aim - Copy 2"],
  ["Aim - Copy", ["Aim - Copy", "Aim - Copy 2"], "Aim - Copy 3"],
  ["Profile 3", ["Profile 3"], "Profile 4"],
  [`${"n".repeat(71)}🎮 - Copy`, [`${"n".repeat(71)}🎮 - Copy`], `${"n".repeat(71)} - Copy 2`],
])("a profile named %s beside %j becomes %s", (name, taken, distinct) => {
  expect(distinctProfileName(name, taken)).toBe(distinct);
});
