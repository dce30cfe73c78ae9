import { beforeAll, describe, expect, test } from "vitest";
import { answerFirmware } from "../../simulator/he-keyboard/update-files";
import { addParts, type PageParts } from "../core/test/studio";
import { createFirmwareController } from "../features/firmware";
import { createGamepadController } from "../features/gamepad";
import { createProfileController } from "../features/profiles";
import { createFirmwareValidation } from "../studio/modes/firmware-validation";
import { startStudio } from "../studio/start-up/start-up";
import { openTestBench } from "../studio/test/bench";
import { passTimeAtOnce } from "../studio/test/time";
import { wireFirmware } from "../studio/wiring/firmware";
import type { createTestHooks } from ".";

type TestHooks = ReturnType<typeof createTestHooks>;
const global = globalThis as { __ovheGamepadTest?: TestHooks };

/** Opens Studio with the test hooks, as a program that controls the page does. */
async function openStudio(parts: PageParts = {}) {
  localStorage.clear();
  delete global.__ovheGamepadTest;
  const images = await (await answerFirmware("./firmware/images.json"))?.json();
  const studio = await openTestBench(
    (studio) =>
      addParts(
        {
          gamepad: createGamepadController(studio),
          profiles: createProfileController(studio),
          firmware: createFirmwareController(wireFirmware(studio, images)),
          modes: createFirmwareValidation(studio),
        },
        parts,
      ),
    { started: false },
  );
  await startStudio(studio, studio.start, studio.readJson);
  return studio;
}

const inTestMode: PageParts = { modes: { hasLocalRilo3dTestUnlock: () => true } };

test("only the test mode has the hooks, and it starts even if they can't be created", async () => {
  await openStudio();
  expect(global.__ovheGamepadTest).toBeUndefined();

  const { state } = await openStudio({ ...inTestMode, gamepad: undefined });
  const logged = state.log.map(({ message }) => message);
  expect(logged).toEqual(expect.arrayContaining(["Test hooks unavailable", "3D test mode"]));
  expect(global.__ovheGamepadTest).toBeUndefined();
  expect(document.body.classList.contains("is-studio-open")).toBe(true);
});

describe("in the test mode", () => {
  let hooks: TestHooks;
  let studio: Awaited<ReturnType<typeof openStudio>>;

  beforeAll(async () => {
    studio = await openStudio(inTestMode);
    hooks = global.__ovheGamepadTest as TestHooks;
  });
  passTimeAtOnce();

  const call = (name: keyof TestHooks, args: readonly unknown[]): unknown =>
    (hooks[name] as (...args: readonly unknown[]) => unknown)(...args);

  const drawers = (unsupported: readonly string[]) =>
    ["combo", "macro", "dks", "mt", "tgl", "rs"].map((id) => {
      const isMissing = unsupported.includes(id);
      return { id, present: true, unsupported: isMissing, noteHidden: !isMissing, opensAfterClick: true };
    });
  const noRules = { lockWin: false, lockShiftTab: false, lockAltTab: false, lockAltF4: false };
  const blocked = { ...noRules, lockWin: true, lockAltTab: true };
  const switches = [
    { index: 4, switch: 3 },
    { index: 9, switch: 1 },
  ];
  const before = { mode: 0, travel: 15, interval1: 5, interval2: 5 };
  const wanted = { mode: 13, travel: 12, interval1: 4, interval2: 4 };
  const reports = { lockKeyEnable: true, isAllAnd6KeySwitch: true };

  // Each hook leaves the page as it was.
  test.each<[name: keyof TestHooks, args: unknown[], result: unknown]>([
    ["advancedRemapUi", [{ isRS: false }], { drawers: drawers(["rs"]) }],
    ["advancedRemapUi", [{ isRS: false }, { fromLayout: "DT61USQMHMHEARGB" }], { drawers: drawers([]) }],
    ["advancedRemapUi", [null], { drawers: drawers([]) }],
    [
      "gameLockUi",
      [reports, "macos"],
      { platform: "macOS", platformLocked: true, windowsOnlyHidden: false, drawerOpensAfterClick: false },
    ],
    [
      "gameLockUi",
      [reports, "windows"],
      { platform: "Windows", platformLocked: false, shortcutDisabled: false, drawerOpensAfterClick: true },
    ],
    ["verifyGameLockRoundTrip", [], { lockWin: true, lockShiftTab: true, lockAltTab: true, lockAltF4: true }],
    [
      "verifyGameLockWrite",
      [],
      {
        applied: true,
        hardware: { ...noRules, lockWin: true },
        state: { ...noRules, lockWin: true },
        tone: "success",
      },
    ],
    [
      "verifyGameLockWrite",
      [{ ignoreWrite: true }],
      {
        applied: false,
        hardware: noRules,
        state: noRules,
        status: expect.stringContaining("did not confirm"),
        tone: "error",
      },
    ],
    [
      "verifyThreeModeTriggerEditing",
      [],
      {
        // If the keys have different modes, no button is active.
        mixedButtons: [],
        activeMode: 12,
        batch: [10, 15, 20].map((travel) => ({ mode: 12, travel, interval1: 0, interval2: 0 })),
        modePayloads: [
          { mode: 0, travel: 10, interval1: 0, interval2: 0 },
          { mode: 12, travel: 10, interval1: 0, interval2: 0 },
          { mode: 13, travel: 10, interval1: 5, interval2: 5 },
        ],
        saved: [{ mode: 0 }, { mode: 12 }, { mode: 13, travel: 20, interval1: 6, interval2: 6 }],
        restored: [{ mode: 0 }, { mode: 12 }, { mode: 13, travel: 20, interval1: 6, interval2: 6 }],
      },
    ],
    [
      "verifySparseProfileTriggerSync",
      [],
      { synced: true, writeAttempts: 2, resetAttempts: 0, target: wanted, untouched: before },
    ],
    [
      "verifyPartialTriggerWriteEscalates",
      [],
      { synced: true, partialWrites: 3, fullWrites: 1, stubborn: wanted },
    ],
    [
      "verifyPerKeyLayerPolicy",
      [],
      {
        effectWithColors: { customWrites: 0, lightingWrites: 1 },
        customWithColors: { customWrites: 1, lightingWrites: 1 },
        customWithoutColors: { customWrites: 1, lightingWrites: 1 },
      },
    ],
    [
      "verifyCustomLightingMode",
      [],
      {
        labels: ["Wave", "Breath", "Static", "Mode 15", "Custom"],
        activeLabels: ["Custom"],
        activeValues: ["10"],
        unnamedFallback: true,
      },
    ],
    ["verifyLightingIntentSurvivesSync", [], { fullColor: 0, mode: 10, brightness: 3 }],
    [
      "verifyHardwareProfileSkip",
      [],
      { cached: true, callsAfterCached: 0, afterChange: false, mirrorClearedOnFailure: true },
    ],
    [
      "verifyProfileLightingRetry",
      [],
      {
        synced: true,
        writeAttempts: 2,
        hardware: { mode: 7, fullColor: 1 },
        activeLighting: { mode: 7, fullColor: 1 },
      },
    ],
    [
      // The second profile lacks settings that the first one has.
      "verifyProfileFieldIsolation",
      [],
      {
        afterLocked: { winLock: blocked, keyAxis: switches, hardwareWinLock: blocked },
        afterApply: { winLock: noRules, keyAxis: [], lighting: { mode: 2, brightness: 3 }, pollRate: 4 },
        winLock: noRules,
        keyAxis: switches,
        hardwareWinLock: noRules,
        keyAxisWrites: 1,
      },
    ],
    ["closeFirmwareUpdateTestHandle", [], false],
    ["selectKeyByCode", ["KeyThatIsNowhere"], false],
    ["mapSelectedTo", ["buttonA"], false],
    ["setProfileCloudUpdatedAt", ["nobody", ""], false],
    ["legacyNeedsDeviceSeed", ["nobody"], false],
    ["setProfileCloudState", ["nobody"], false],
    ["moveDefaultProfileLast", [], false],
  ])("%s %j", async (name, args, result) => {
    const settings = () => ({ ...hooks.profile(), exportedAt: "" });
    const caps = () => studio.dom.keyboardCanvas.textContent;
    const page = [settings(), caps()];
    const found = await call(name, args);
    if (typeof result === "object") expect(found).toMatchObject(result as object);
    else expect(found).toBe(result);
    expect([settings(), caps()]).toEqual(page);
    expect([studio.state.connected, studio.state.manager]).toEqual([false, null]);
  });

  test("panels and profiles show the settings that a hook has set", async () => {
    const rule = { index: 0, keyCode1: 4, keyCode2: 7, model: 0 };
    expect(hooks.seedSocdUi([rule], true)).toEqual({
      count: "1/20 slots",
      rows: [{ slot: 0, text: "#0 A / D Last wins", hasRead: true, hasDelete: true }],
      power: true,
      newDisabled: false,
    });
    expect(hooks.seedSocdUi().rows).toEqual([]);

    expect(hooks.selectKeyByCode("KeyW")).toBe(true);
    expect(await hooks.setMode("xbox")).toBe(true);
    expect(await hooks.mapSelectedTo("buttonA")).toBe(true);
    const [index] = studio.state.selected;
    expect(hooks.snapshot().mappings).toContainEqual({ index, code: "buttonA", label: "A" });
    await hooks.setMode("disabled");

    // The page keeps the layer that was on screen when the keyboard disconnected.
    expect(hooks.verifyFnDisconnectPersistence()).toEqual({ persisted: true, layer: "fn", fn: [] });
    // The page holds no profile of a model that was only switched to, so nothing is saved.
    await hooks.setLayout("DT61USQMHMHEARGB");
    expect(hooks.verifyFnDisconnectPersistence().persisted).toBe(false);
  });

  test("a firmware update is offered to a keyboard that can be closed and opened", async () => {
    expect([
      await hooks.seedFirmwareUpdateButtonFlow({ plCorrection: true }),
      await hooks.seedFirmwareUpdateButtonFlow(),
    ]).toEqual([
      { disabled: true, label: "Firmware up to date" },
      { disabled: false, label: "Update to 3.22.03" },
    ]);
    expect(studio.page.core.hasDevice()).toBe(true);
    expect(hooks.closeFirmwareUpdateTestHandle()).toBe(false);
    expect([studio.page.core.hasDevice(), hooks.firmwareUpdateTestHandleState().openAttempts]).toEqual([
      false,
      0,
    ]);
    await studio.state.manager?.hidDevice?.open();
    expect(hooks.firmwareUpdateTestHandleState()).toEqual({ opened: true, openAttempts: 1, phase: "" });
    studio.state.manager = null;
  });

  test("hooks replace the account and its record of a profile", async () => {
    const signedIn = await hooks.setRouteState({ signedIn: true, path: "/devices" });
    expect(signedIn).toEqual({ path: "/devices", signedIn: true, connected: false, view: "hub" });

    const { profiles } = hooks.profileStore();
    const id = profiles[0]?.id ?? "";
    const stored = () => hooks.profileStore().profiles;
    expect([hooks.setProfileCloudState(id), stored()[0]?.cloudRevision]).toEqual([true, 1]);
    studio.state.profiles = studio.state.profiles.map((profile) => ({ ...profile, cloudRevision: 5 }));
    expect([hooks.setProfileCloudState(id), stored()[0]?.cloudRevision]).toEqual([true, 5]);
    expect([hooks.setProfileAvatar(id, "blob:picture"), hooks.setAccountAvatar("blob:me")]).toEqual([
      true,
      true,
    ]);
    const picture = studio.dom.profileSelectAvatar.querySelector("img");
    expect(picture?.getAttribute("src")).toBe("blob:picture");

    hooks.persistProfileStore({ padding: 10 });
    hooks.persistProfileStore({ padding: 20 });
    expect(stored()).toHaveLength(profiles.length + 1);
    hooks.persistProfileStore();
    expect(stored()).toHaveLength(profiles.length);

    expect(await hooks.setRouteState({ path: "/" })).toMatchObject({ path: "/", signedIn: false });
    expect(studio.state.auth.session).toBeNull();
    expect(hooks.setProfileCloudState(id)).toBe(false);
  });
});
