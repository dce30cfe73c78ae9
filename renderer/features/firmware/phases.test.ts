/*
 * Checks the texts and buttons that the update dialog derives from a set of facts, without opening
 * a dialog. The cases call a phase's copy function, or discardQuestion, directly and look at what
 * it returns. FACTS supplies the neutral values, and the cases change only what they are about.
 */
import { expect, test } from "vitest";
import type { FirmwarePhase } from "../../core/state/firmware";
import { discardQuestion } from "./discard";
import { type DialogFacts, PHASES } from "./phases";

/**
 * The type makes a new required fact in DialogFacts fail the type check here until it gets a
 * neutral value.
 */
const FACTS: DialogFacts = {
  mode: "update",
  validationMode: false,
  error: "",
  message: "",
  restorableModel: null,
  target: null,
  runsAgain: false,
  isUnwritten: false,
  neverStarts: false,
  needsLinuxSetup: false,
  isCorrection: false,
  waitsFor: "",
  hasKeyboard: false,
  verifiedTarget: null,
};

test.each<[phase: FirmwarePhase, facts: Partial<DialogFacts>, primary: string, secondary?: string]>([
  ["awaiting-bootloader", { hasKeyboard: true }, "connect-bootloader"],
  ["awaiting-bootloader", { mode: "recovery" }, "connect-bootloader"],
  [
    "awaiting-bootloader",
    { mode: "recovery", hasKeyboard: true },
    "connect-bootloader",
    "restart-normal-update",
  ],
  ["error", {}, "retry-preparation"],
  ["error", { waitsFor: "bootloader" }, "connect-bootloader", "new-recovery"],
  ["error", { waitsFor: "app" }, "connect-app", "new-recovery"],
  ["error", { waitsFor: "app", needsLinuxSetup: true }, "linux-setup"],
  ["restore-error", {}, "connect-app"],
  ["restore-error", { hasKeyboard: true }, "retry-profile-restore", "discard-profile-restore"],
  ["error", { waitsFor: "bootloader", neverStarts: true }, "new-recovery"],
])("the buttons for %s, %o", (phase, facts, primary, secondary) => {
  const copy = PHASES[phase].copy({ ...FACTS, ...facts });
  // Only the action names are compared, not the labels. A row without a fourth cell expects no
  // second button, as both sides are then undefined.
  expect([copy.primary[1], copy.secondary?.[1]]).toEqual([primary, secondary]);
});

test.each([
  [true, "Keep the keyboard connected and press Use factory settings again."],
  [false, "Reconnect the keyboard to try again."],
])("a failed factory reset is shown with advice (keyboard connected: %s)", (hasKeyboard, advice) => {
  // Has to begin with these words: the copy function recognises a failed reset by the start of its
  // error.
  const error = "Factory settings could not be loaded: no answer.";
  const { detail } = PHASES["restore-error"].copy({ ...FACTS, error, hasKeyboard });
  expect(detail).toBe(`${error} ${advice}`);
});

test.each([
  ["bootloader", true],
  ["app", false],
] as const)("the backup of an update that waits for its %s can be kept: %s", (waitsFor, canKeep) => {
  const session = { mode: "update", bootloaderModel: "M", backupBlob: new Blob() } as const;
  const question = discardQuestion({ waitsFor, hasKeyboard: false, session });
  expect(question.includes("Download backup")).toBe(canKeep);
});
