/*
 * Checks two decisions about a keyboard with new firmware: which settings it gets back, and what
 * its controller mode needs. Both functions only compute from the facts given, so the tables need
 * neither a device nor a mock.
 */
import { expect, test } from "vitest";
import { firmwareControllerAction, firmwarePostFlashPlan } from "./firmware-post-flash";

/**
 * A plain update that each row changes. The empty mode before the update makes the plan fall back
 * to the snapshot's "xbox".
 */
const UPDATE = {
  mode: "update",
  selectedLayout: "VE75VIRADU",
  appModelBefore: "VE75VIRADU",
  targetBModel: "VE75VIRADU",
  gamepadModeBefore: "",
  localProfileSnapshot: { layout: "VE75VIRADU", gamepadMode: "xbox" },
} as const;

test.each([
  ["an update", {}, true, "xbox", false],
  ["with a mode of its own", { gamepadModeBefore: "classical" }, true, "classical", false],
  ["with an unknown mode", { gamepadModeBefore: "joystick" }, true, "disabled", false],
  [
    "settings of another board",
    { localProfileSnapshot: { layout: "DT61USQMHMHEARGB" } },
    false,
    "disabled",
    false,
  ],
  ["a model name in lower case", { appModelBefore: " ve75viradu " }, true, "xbox", false],
  ["a correction", { targetBModel: "VO61USQMJDLHEARGB" }, true, "xbox", true],
  [
    "a recovery",
    { mode: "recovery", appModelBefore: "", localProfileSnapshot: null },
    false,
    "disabled",
    false,
  ],
] as const)("%s: what the keyboard gets back", (_name, facts, restores, gamepadMode, standard) => {
  // The spread is shallow, so a row's snapshot replaces the whole one. The other board's snapshot
  // therefore has no mode, and the plan says "disabled".
  const plan = firmwarePostFlashPlan({ ...UPDATE, ...facts });
  expect(plan).toMatchObject({
    restoreLocalProfile: restores,
    gamepadMode,
    useStandardGamepadPreset: standard,
  });
  expect(plan.restoreFields).toHaveLength(restores ? 5 : 0);
});

test.each([
  ["xbox", "xbox", true, { initializes: true, missing: false, runs: true }],
  ["xbox", "disabled", false, { initializes: true, missing: true, runs: false }],
  ["disabled", "classical", true, { initializes: false, missing: false, runs: true }],
  ["disabled", "", false, { initializes: false, missing: false, runs: false }],
])(
  "%s wanted, %s found, controller modes offered: %s",
  (desiredMode, currentMode, supportsGamepad, expected) => {
    // With "disabled" wanted and "classical" found, the setup still runs, because the mode has to
    // change. With nothing found, both count as "disabled" and nothing runs.
    const action = firmwareControllerAction({ desiredMode, currentMode, supportsGamepad });
    expect({
      initializes: action.requiresModeInitialization && action.requiresPresetVerification,
      missing: action.capabilityMissing,
      runs: action.shouldRunControllerSetup,
    }).toEqual(expected);
  },
);
