/*
 * Checks what the firmware card says and whether its button works. Most tests take the path of the
 * page: a manifest resolves the layout, the reported program and the version to an identity, and
 * the card view turns that into texts. Two manifests, one with images and one without, show which
 * results depend on having something to install.
 */
import { expect, test } from "vitest";
import type { FirmwareSession } from "../../core/state/firmware";
import { createFirmwareManifest } from "../../devices/he-keyboard/firmware-manifest";
import { type CardFacts, firmwareCardView, savedUpdateCardView } from "./card-view";

const ALUMINIUM = "DT61USQMHMHEARGB";
const PLASTIC = "DT61USQMHMHEPLRGB";
const LARGE = "VE75VIRADU";
const ALUMINIUM_PROGRAM = "VO61USQMJDLHEARGB";
/**
 * Equal to the layout name of the aluminium board. The same string therefore means one model as a
 * layout and the other as a reported program, so the two arguments must not be swapped.
 */
const PLASTIC_PROGRAM = "DT61USQMHMHEARGB";

const image = { sha256: "0".repeat(64) };
const WITH_IMAGES = createFirmwareManifest({ ov75he: image, "vo61he-al": image, "vo61he-pl": image });
/**
 * Still knows the models and their versions, so it can tell that a keyboard is up to date, but has
 * nothing to install.
 */
const WITHOUT = createFirmwareManifest({});
/**
 * The facts of a keyboard that is ready for an update. Each row below overrides some of them:
 * `busy: true` keeps the text of the button and only disables it.
 */
const READ: CardFacts = { hasRead: true, verified: true, validation: false, busy: false };

// Each row holds the layout, the reported program, its version and the changed facts, then the
// expected status, button text and whether the button is enabled.
test.each([
  [LARGE, LARGE, "3.22.12", {}, "Update available", "Update to 3.22.13", true],
  [LARGE, LARGE, "3.22.12", { busy: true }, "Update available", "Update to 3.22.13", false],
  [LARGE, LARGE, "3.22.12", { hasRead: false }, "Connect and read keyboard", "Update firmware", false],
  [LARGE, LARGE, "3.22.13", {}, "Up to date", "Firmware up to date", false],
  [LARGE, LARGE, "3.22.13", { validation: true }, "RI75 RO test update", "Test update to 3.22.13", true],
  [LARGE, LARGE, "3.23.0", {}, "Newer firmware installed", "Downgrade blocked", false],
  [LARGE, "", "3.22.12", {}, "Firmware model blocked", "Update unavailable", false],
  [PLASTIC, PLASTIC_PROGRAM, "3.22.05", {}, "Update available", "Update to 3.22.04", true],
  [
    ...[ALUMINIUM, PLASTIC_PROGRAM, "3.22.04", { verified: false }],
    ...["Firmware model blocked", "Update unavailable", false],
  ],
] as [string, string, string, Partial<CardFacts>, string, string, boolean][])(
  "the card of %s with %s %s, %o",
  (layout, appModel, currentVersion, facts, status, button, enabled) => {
    const identity = WITH_IMAGES.resolveFirmwareIdentity({ layout, appModel, currentVersion });
    expect(firmwareCardView(identity, { ...READ, ...facts })).toMatchObject({ status, button, enabled });
  },
);

test("the card of a 61-size board with the other model's firmware names that firmware", () => {
  // The same combination is blocked in the table above, where `verified` is false. Here it is
  // true, so the card offers the correction.
  const facts = { layout: ALUMINIUM, appModel: PLASTIC_PROGRAM, currentVersion: "3.22.04" };
  const { status, description } = firmwareCardView(WITH_IMAGES.resolveFirmwareIdentity(facts), READ);
  expect(status).toBe("RE61 ZU-RU firmware correction");
  expect(description).toContain("is running RI61 VO-ZE firmware. Install its exact 3.22.03 image");
});

test("the card of an unfinished update names its keyboard", () => {
  const aluminium = WITH_IMAGES.firmwareTargetById("vo61he-al");
  const target = aluminium && { ...aluminium, preUpdateBackup: "portable-profile" as const };
  // The cast hides the missing fields. If the card starts to read another one, it gets `undefined`
  // here, and the field must be added.
  const session = { mode: "update", backupBlob: null } as FirmwareSession;
  expect(savedUpdateCardView(session, target, false).description).toContain("the saved RE61 ZU-RU update");
});

// An older version or the other model's program would lead to an installation, so the update is
// withheld. The last two rows need no image for their status: 3.22.13 is current, and 3.22.05 is
// newer than the plastic board's 3.22.04.
test.each([
  [LARGE, LARGE, "3.22.12", "Update withheld"],
  [LARGE, LARGE, "", "Update withheld"],
  [ALUMINIUM, ALUMINIUM_PROGRAM, "3.22.02", "Update withheld"],
  [ALUMINIUM, PLASTIC_PROGRAM, "3.22.03", "Update withheld"],
  [PLASTIC, PLASTIC_PROGRAM, "3.22.05", "Newer firmware installed"],
  [LARGE, LARGE, "3.22.13", "Up to date"],
])(
  "without an image nothing can be installed on %s with %s %s",
  (layout, appModel, currentVersion, status) => {
    const identity = WITHOUT.resolveFirmwareIdentity({ layout, appModel, currentVersion });
    expect(firmwareCardView(identity, READ)).toMatchObject({ status, enabled: false });
  },
);
