/*
 * Checks which firmware is offered to a keyboard, given its layout, the program that it reports
 * and its version. Most tests build a manifest from hashes of the shipped images and then ask it
 * to identify a keyboard. The rest cover how versions are read and compared, the bootloader's
 * identity and the final check of an image's bytes.
 */
import { expect, test } from "vitest";
import {
  compareFirmwareVersions,
  createFirmwareManifest,
  firmwareLocalValidationIsActionable,
  firmwareUpdateIsActionable,
  formatFirmwareVersion,
  resolveFirmwareBootloaderIdentity,
  type ShippedImages,
  verifyFirmwareImage,
} from "./firmware-manifest";

/**
 * Has the length of a SHA-256 in hexadecimal, 64 digits. These tests need a well-formed hash, not
 * a real one.
 */
const SHA = "ab".repeat(32);
const IMAGES = { ov75he: { sha256: SHA }, "vo61he-al": { sha256: SHA }, "vo61he-pl": { sha256: SHA } };
const LARGE = "VE75VIRADU";
/**
 * A layout key, although the plastic board's program has the same text. Which one is meant depends
 * on whether it is passed as layout or as appModel.
 */
const ALUMINIUM = "DT61USQMHMHEARGB";
const PLASTIC = "DT61USQMHMHEPLRGB";
const ALUMINIUM_PROGRAM = "VO61USQMJDLHEARGB";
const PLASTIC_PROGRAM = "DT61USQMHMHEARGB";

/** Each case ends with what is offered: the update, a test installation, both or none. */
const CASES = [
  [LARGE, " ve75viradu ", "3.22.12", "exact", "update", "update test"],
  [LARGE, LARGE, "V3.22.13", "exact", "current", "test"],
  [LARGE, LARGE, "3.22.14", "exact", "newer", ""],
  [LARGE, LARGE, "", "exact", "unknown", ""],
  [LARGE, "VE75 VIRADU", "3.22.12", "unsupported-app-model", "update", ""],
  [LARGE, "", "3.22.12", "missing-app-model", "update", ""],
  ["VO61PRO", LARGE, "3.22.12", "unsupported-layout", "unknown", ""],
  [ALUMINIUM, PLASTIC_PROGRAM, "3.22.04", "model-migration", "newer", "update test"],
  [ALUMINIUM, LARGE, "3.21.00", "model-conflict", "update", ""],
  [PLASTIC, ALUMINIUM_PROGRAM, "3.22.04", "model-migration", "current", "update test"],
  [PLASTIC, PLASTIC_PROGRAM, "3.22.4", "exact", "current", "test"],
  [PLASTIC, PLASTIC_PROGRAM, "3.22.05", "exact", "newer", "update"],
] as const;

test.each(CASES)(
  "%s that runs %j %s: %s, %s",
  (layout, appModel, currentVersion, status, versionStatus, offers) => {
    const identity = createFirmwareManifest(IMAGES).resolveFirmwareIdentity({
      layout,
      appModel,
      currentVersion,
    });
    // An action that isn't offered leaves false, which is filtered out below, so no offers give an
    // empty string.
    const offered = [
      firmwareUpdateIsActionable(identity) && "update",
      firmwareLocalValidationIsActionable(identity) && "test",
    ];
    expect([identity.status, identity.versionStatus, offered.filter(Boolean).join(" ")]).toEqual([
      status,
      versionStatus,
      offers,
    ]);
  },
);

test("nothing is offered without its image", () => {
  // Covers no list at all, an empty list, and entries whose hash is empty or not a hash.
  const without: (ShippedImages | null)[] = [
    null,
    {},
    { ov75he: { sha256: "" }, "vo61he-al": { sha256: "none" } },
  ];
  for (const images of without) {
    const manifest = createFirmwareManifest(images);
    for (const [layout, appModel, currentVersion] of CASES) {
      const identity = manifest.resolveFirmwareIdentity({ layout, appModel, currentVersion });
      expect(firmwareUpdateIsActionable(identity) || firmwareLocalValidationIsActionable(identity)).toBe(
        false,
      );
      // The version status must not promise an update that can't be installed, even for keyboards
      // with an older version.
      expect(identity.versionStatus).not.toBe("update");
    }
  }
});

test("an image may be meant for some versions only", () => {
  const { targets } = createFirmwareManifest(IMAGES);
  const [large, aluminium] = ["ov75he", "vo61he-al"].map((id) => targets.find((target) => target.id === id));
  if (!large || !aluminium) throw new Error("Targets are missing.");
  // The second argument replaces the built-in targets, here with copies that are limited to
  // certain versions.
  const manifest = createFirmwareManifest(IMAGES, [
    { ...large, upgradeFromVersions: ["3.21.08"] },
    { ...aluminium, migrationFrom: [{ bModel: LARGE, version: "3.21.8" }] },
  ]);
  // The large board's program is exact on its own layout, but on the aluminum one it is a conflict
  // unless migrationFrom allows it.
  const identify = (layout: string, currentVersion: string) =>
    manifest.resolveFirmwareIdentity({ layout, appModel: LARGE, currentVersion });
  // 3.21.8 matches the listed 3.21.08. 3.21.9 is also older than the image but isn't listed, so
  // the update is withheld.
  expect(["3.21.8", "3.21.9"].map((version) => identify(LARGE, version).versionStatus)).toEqual([
    "update",
    "withheld",
  ]);
  // An unknown version matches no entry, so it can't permit a migration.
  expect(["3.21.08", "3.21.9", ""].map((version) => identify(ALUMINIUM, version).status)).toEqual([
    "model-migration",
    "model-conflict",
    "model-conflict",
  ]);
});

test("versions, however they are written", () => {
  // The patch number gets two digits, a fourth part is dropped, and fewer than three parts give an
  // empty string.
  expect(["V3.22.3 beta", "build 03.22.13.7", "3.22", null].map(formatFirmwareVersion)).toEqual([
    "3.22.03",
    "3.22.13",
    "",
    "",
  ]);
  expect(compareFirmwareVersions("3.22.03", "v3.22.3")).toBe(0);
  // Parts are compared as numbers, so 9 is below 22, although as text it would come after it.
  expect(compareFirmwareVersions("3.9.0", "3.22.0")).toBe(-1);
  expect(compareFirmwareVersions("3.22", "3.22.0")).toBeNull();
});

test("a program's name stands for the board that it belongs to", () => {
  const { firmwareDisplayNameForBModel } = createFirmwareManifest({});
  // The first name is the aluminum board's key too, but here it gives the plastic board's
  // firmware. The second is only a layout key and names no program.
  expect(["dt61usqmhmhearGB", PLASTIC].map((model) => firmwareDisplayNameForBModel(model))).toEqual([
    "RI61 VO-ZE",
    "Unknown model",
  ]);
});

test.each([
  [PLASTIC_PROGRAM, "dt61usqmhmhearGB", true],
  [PLASTIC_PROGRAM, ALUMINIUM_PROGRAM, false],
  ["", ALUMINIUM_PROGRAM, true],
])("%j ran before, the bootloader names %s", (before, reported, accepted) => {
  // Case is ignored, and if no program was known before, there is nothing that the reported name
  // could contradict.
  expect(resolveFirmwareBootloaderIdentity(before, reported).accepted).toBe(accepted);
});

test("only the exact image passes", async () => {
  // The size is the one listed for ov75he, so that the check gets as far as the hash.
  const image = new Uint8Array(163_456);
  const sha256 = Buffer.from(await crypto.subtle.digest("SHA-256", image)).toString("hex");
  const target = createFirmwareManifest({ ov75he: { sha256: sha256.toUpperCase() } }).firmwareTargetById(
    "ov75he",
  );
  expect(await verifyFirmwareImage(image.buffer, target)).toMatchObject({ size: 163_456, sha256 });
  // Changes one byte in a copy and keeps the size, so only the hash can reveal it.
  await expect(verifyFirmwareImage(image.with(9, 1), target)).rejects.toThrow(
    "Firmware SHA-256 mismatch for RI75 RO.",
  );
  // This is a view that starts one byte into the same buffer, so the view's own length has to be
  // measured, not the buffer's.
  await expect(verifyFirmwareImage(image.subarray(1), target)).rejects.toThrow(
    "Firmware size mismatch for RI75 RO: expected 163456, received 163455.",
  );
  await expect(verifyFirmwareImage(image, null)).rejects.toThrow("Firmware target is missing.");
});
