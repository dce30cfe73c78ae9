/*
 * Tests the last part of a firmware update on a simulated keyboard: it reconnects with the new
 * image and factory settings, and the page has to verify it and give back its settings, macros,
 * key colors and controller mode. `openReturning` prepares this by setting up a keyboard, saving
 * an update session made from it and unplugging it. The tests then plug a keyboard in, wait for a
 * phase or stage of the update, disturb it there if needed, and compare the simulator's memory
 * with the expected values. Memory is compared rather than page state, so a write that the
 * keyboard ignored is noticed.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { DeviceHandle } from "../../../simulator/handle";
import type { HeKeyboard } from "../../../simulator/he-keyboard/firmware";
import type { GamepadController } from "../../core/controllers";
import type { FirmwareSession } from "../../core/state/firmware";
import type { ProfileData } from "../../core/state/profiles";
import { GAMEPAD_TARGET_SETS } from "../../devices/he-keyboard/controller-targets";
import type { HeSdkManager } from "../../devices/he-keyboard/sdk-types";
import { pressAdvanced } from "../../he-workspace/advanced/test/press-advanced";
import { readLighting } from "../../he-workspace/lighting/held-lighting";
import { passing, until } from "../../studio/test/time";
import { readKeyColors } from "./key-colors";
import { ALUMINIUM, memoryOf, OLD, OV75, openFirmwareDesk } from "./test/firmware-desk";

/**
 * Has to equal the version that the manifest gives for the target in `openReturning`. The session
 * expects that version, and a keyboard with any other is rejected.
 */
const NEW = "3.22.13";

type Desk = Awaited<ReturnType<typeof openFirmwareDesk>>;

beforeEach(() => void vi.useFakeTimers());
// Also undoes the spies on `setGamePadMode` and `window.confirm`, which would otherwise reach into
// later tests.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const settingsOf = (keyboard: DeviceHandle) => {
  const { pollRate, socd, gameLock, keys, usbMode } = memoryOf(keyboard);
  return { pollRate, socd: socd.on, gameLock: gameLock.altTab, q: keys.KeyQ?.base[1], usbMode };
};
const FACTORY = { pollRate: 1, socd: false, gameLock: false, q: 0, usbMode: "keyboard" };
/**
 * Differs from `FACTORY` in everything but the USB mode, so each of the other four values shows
 * whether it was restored.
 */
const OWN = { pollRate: 8, socd: true, gameLock: true, q: 0x68, usbMode: "keyboard" };

/** Puts a combo on A, a macro on S and a DKS on Fn + D, and adds a macro that no key plays. */
async function bindKeys(desk: Desk): Promise<void> {
  const { page, dom, indexOf } = desk;
  const advanced = pressAdvanced(desk);
  page.keymap.refreshKeySelects();
  // The apply functions aren't told which key to change, so the key has to be selected before each
  // of them runs.
  const bind = async (code: string, apply: () => Promise<boolean>) => {
    page.selection.setGestureSelection([indexOf(code)]);
    expect(await passing(apply())).toBe(true);
  };
  // The combo on the next line replaces this macro on A. The macro stays in the keyboard's memory
  // without a key, and later appears in messages as "Macro #0 (on no key)".
  await bind("KeyA", advanced.applyMacro);
  await bind("KeyA", advanced.applyComboKey);
  // This delay comes back as the pause of the second macro step, the 250 in `BOUND`.
  dom.macroHoldDelay.value = "250";
  await bind("KeyS", advanced.applyMacro);
  // The DKS belongs on the Fn layer. The layer is switched back afterwards, so that later steps
  // find the page on the default layer.
  page.selection.setLayer("fn");
  await bind("KeyD", () => advanced.applyAdvancedKey("DKS"));
  page.selection.setLayer("default");
}

/**
 * The second value of S's mapping is the macro's slot. It is used to look the macro up but left
 * out of the result, because a restored macro may get another slot: a mapping of 16, slot, 1, 3
 * yields 16, 1, 3 and then the pauses. If S is missing, the slot -1 finds no macro and the
 * comparison fails.
 */
const boundOf = (keyboard: DeviceHandle) => {
  const { keys, macros, advancedKeys } = memoryOf(keyboard);
  const macro = macros[keys.KeyS?.base[1] ?? -1];
  return {
    combo: keys.KeyA?.base,
    macro: [keys.KeyS?.base[0], ...(keys.KeyS?.base.slice(2) ?? []), macro?.steps.map(({ pause }) => pause)],
    dks: [keys.KeyD?.fn, advancedKeys[0]?.keys.map(({ steps }) => steps)],
  };
};
/**
 * In the combo, 0xe0 and 6 are the HID codes of left Ctrl and C, which the messages show as
 * "L-Ctrl+C".
 */
const BOUND = {
  combo: [19, 0xe0, 6, 0],
  macro: [16, 1, 3, [0, 250]],
  dks: [
    [23, 0, 0, 0],
    [
      [1, 0, 0, 0],
      [0, 1, 0, 0],
    ],
  ],
};

/** Opens a keyboard that has just received its image, and reconnects with factory settings. */
async function openReturning(
  patch: Partial<FirmwareSession> = {},
  setUp: (desk: Desk) => Promise<void> = async () => {},
) {
  const desk = await openFirmwareDesk();
  const { state, page, profiles, bench } = desk;
  const former = await desk.connect();
  const q = [desk.indexOf("KeyQ"), { code1: 0, hidCode: OWN.q, code3: 0, code4: 0 }];
  const data: ProfileData = {
    ...profiles.snapshotProfileState(),
    keyMaps: { default: [q], fn: [] },
    socdPower: true,
    winLock: { lockAltTab: true },
  };
  // Brings the page and the keyboard to the same state. The polling rate isn't among the changes
  // in `data`, so it is set separately below.
  await passing(
    profiles.whileProfileBusy(async () => {
      await profiles.applyProfileSnapshot(data, { silent: true });
      await profiles.syncProfileToHardware({ name: "Test", data });
    }),
  );
  await passing(page.performance.setPollRate(OWN.pollRate));
  // Makes sure that the keyboard really had these settings before the update. Otherwise, a failed
  // preparation would look like a failed restore.
  expect(settingsOf(former)).toEqual(OWN);
  // Must run before the actions and colors are read below, or the session would lack what `setUp`
  // put on the keyboard.
  await setUp(desk);

  const target = desk.page.firmware?.firmwareTargetById("ov75he");
  if (!target) throw new Error("The manifest lacks the board.");
  const onBoardActions = (await passing(desk.firmware.readOnBoardActions())) ?? [];
  const keyColors = await passing(readKeyColors(desk));
  // Saves the session as it stands once the image was sent and the keyboard has yet to return.
  // `patch` is spread last, so a test can replace any of these fields, for example the stage or
  // the mode.
  await passing(
    desk.firmware.persistFirmwareSession({
      mode: "update",
      stage: "awaiting-app",
      targetId: target.id,
      targetBModel: target.bModel,
      targetVersion: target.version,
      targetSha256: target.sha256,
      targetSize: 1,
      selectedLayout: OV75,
      identityStatus: "exact",
      appModelBefore: target.bModel,
      versionBefore: OLD,
      productIdBefore: 0,
      firmwareBytes: new ArrayBuffer(1),
      backupBlob: null,
      localProfileId: state.activeProfileId,
      localProfileSnapshot: profiles.snapshotProfileState(),
      onBoardActions,
      keyColors,
      postFlashPolicy: "",
      restoreSettings: false,
      settingsRestored: false,
      restoredProfileFields: [],
      lastError: "",
      createdAt: 0,
      ...patch,
    }),
  );
  former.unplug();
  // Waits until the page has noticed the unplugging, so that the next keyboard counts as a new
  // connection.
  await until(() => !state.connected);
  return {
    ...desk,
    /** The settings that the user has saved. */
    saved: () => {
      // The result is the number of remapped keys on the default layer and the SOCD switch. The
      // prepared profile has just Q remapped, so it gives 1 and true.
      const { keyMaps, socdPower } = profiles.currentProfile()?.data ?? { layout: "" };
      return [(keyMaps as { default: unknown[] } | undefined)?.default.length, socdPower];
    },
    plugIn: () => passing(bench.plug(OV75, { firmware: NEW, granted: true })),
  };
}

// The update carries a snapshot of the profile in its session. The recovery has none, so its
// settings must come from the profile that the page has saved.
test.each([
  ["an update", {}, "Your saved profile settings were restored."],
  [
    "a recovery",
    { mode: "recovery", localProfileSnapshot: null, localProfileId: "" },
    "verified successfully.",
  ],
] as const)("after %s the keyboard has the settings of its profile", async (_case, patch, message) => {
  const { plugIn, phase, state, saved } = await openReturning(patch);
  const keyboard = await plugIn();
  // Shows that the keyboard starts from factory settings, so the values found at the end were
  // written by the update.
  expect(settingsOf(keyboard)).toEqual(FACTORY);
  await until(() => phase() === "done");
  expect(state.firmwareUpdate.message).toContain(message);
  expect([settingsOf(keyboard), saved(), state.firmwareUpdate.session]).toEqual([OWN, [1, true], null]);
  expect(keyboard.violations()).toEqual([]);
});

describe("an action that is stored only on the keyboard", () => {
  test("is restored even if answers get lost, or named if it can't be", async () => {
    const { plugIn, phase, dom, state } = await openReturning({}, bindKeys);
    const keyboard = await plugIn();
    // The fault is set up once this step has begun, so it hits the restore of the actions and not
    // the verification before it.
    await until(() => state.firmwareUpdate.message.startsWith("Restoring macros"));
    keyboard.fail("lose-reply", { after: 30 });
    await until(() => phase() === "done");
    expect(boundOf(keyboard)).toEqual(BOUND);
    // The macro without a key is the one that the combo replaced in `bindKeys`. The pattern ends
    // right after it, so no other action may be listed as lost.
    expect(dom.firmwareUpdateDetail.textContent).toMatch(
      /restored\. Couldn't be restored: Macro #0 \(on no key\)\.$/,
    );
    expect(keyboard.violations()).toEqual([]);
  });

  test("is named if the keyboard refuses it, and the update still ends", async () => {
    const { plugIn, phase, dom, state } = await openReturning({}, bindKeys);
    const keyboard = await plugIn();
    await until(() => state.firmwareUpdate.message.startsWith("Restoring macros"));
    // So many ignored writes that repeated attempts fail too. The update has to give up on the
    // actions and name them instead of waiting forever.
    keyboard.fail("ignore-write", { times: 1000 });
    await until(() => phase() === "done");
    expect(dom.firmwareUpdateDetail.textContent).toContain("L-Ctrl+C on A, Macro S on S, DKS #0 on D (Fn)");
  });

  test("is restored later if the cable is pulled", async () => {
    const { plugIn, phase, state } = await openReturning({}, bindKeys);
    const first = await plugIn();
    await until(() => state.firmwareUpdate.message.startsWith("Restoring macros"));
    first.unplug();
    // The session must survive the lost connection, because the second keyboard below also starts
    // without the actions.
    await until(() => phase() === "awaiting-app");
    const again = await plugIn();
    await until(() => phase() === "done");
    expect([boundOf(again), settingsOf(again)]).toEqual([BOUND, OWN]);
  });
});

describe("the controller mode is set up again before the update ends,", () => {
  /** Plugs the keyboard in. `disturb` runs just before it gets the command to switch modes. */
  const openSwitching = async (disturb: (keyboard?: DeviceHandle) => void) => {
    // The mode in the session makes the completion switch the keyboard back to Xbox after its
    // profile was restored.
    const desk = await openReturning({ gamepadModeBefore: "xbox" });
    // The overlay's first change of phase marks the start of the switch. The observer disconnects
    // before it calls `disturb`, so later phases don't cause a second fault. It has to be watching
    // before `plugIn`, during which the switch may already begin.
    const watch = new MutationObserver(() => {
      watch.disconnect();
      disturb(desk.bench.devices()[0]);
    });
    watch.observe(desk.dom.gamepadTransitionOverlay, { attributeFilter: ["data-phase"] });
    return { ...desk, keyboard: await desk.plugIn() };
  };
  const gamepadOf = ({ page }: Pick<Desk, "page">) => page.gamepad as GamepadController;
  // After the switch, the user has to pick the returned keyboard again. `choose` therefore sets
  // the answer before the approval asks for it.
  const approveMode = async (desk: Desk) => {
    await until(() => desk.state.gamepadOverlay.phase === "approve");
    desk.bench.choose(OV75);
    await passing(gamepadOf(desk).approveReturnedKeyboard());
  };
  const approve = async (desk: Desk) => {
    await approveMode(desk);
    await until(() => desk.phase() === "done");
  };
  // The preset puts controls on many keys. A lower bound is enough to tell it from a few stray
  // mappings, without fixing its exact size.
  const controlsOf = (keyboard: DeviceHandle) => {
    const controls = Object.values(memoryOf(keyboard).keys).filter(({ base }) => base[0] === 25);
    return [memoryOf(keyboard).usbMode, controls.length > 10];
  };

  test("even if the answer to the switch gets lost", async () => {
    const desk = await openSwitching((keyboard) => keyboard?.fail("lose-reply"));
    const { keyboard, state, phase, stage } = desk;
    await until(() => state.gamepadOverlay.phase === "approve");
    // The update's own dialog doesn't cover that of the switch.
    expect([phase(), stage()]).toEqual(["", "controller"]);
    await approve(desk);
    expect(controlsOf(keyboard)).toEqual(["xbox", true]);
  });

  test("or later if the cable is pulled", async () => {
    const desk = await openSwitching((keyboard) => keyboard?.unplug());
    const { state, phase, stage, plugIn } = desk;
    await until(() => phase() === "awaiting-app");
    // The stage stays at "controller" while the overlay is closed. When the keyboard is back, the
    // update goes on from the saved session, and the overlay doesn't cover its dialog meanwhile.
    expect([stage(), state.gamepadOverlay.phase]).toEqual(["controller", ""]);
    const again = await plugIn();
    await approve(desk);
    expect(controlsOf(again)).toEqual(["xbox", true]);
  });

  test("and the macros under its controls are back when it is a keyboard again", async () => {
    const { plugIn, phase, dom, page, state } = await openReturning(
      { gamepadModeBefore: "xbox" },
      async (desk) => {
        await bindKeys(desk);
        // Switches modes before `openReturning` reads the actions, so the session is made while
        // controls lie over the macros.
        await passing(gamepadOf(desk).setGamepadMode("xbox"));
        await approveMode(desk);
        // Puts a control over the DKS on Fn + D as well, so the Fn layer is also tested for what
        // lies underneath.
        const control = { index: desk.indexOf("KeyD"), mapping: { ...GAMEPAD_TARGET_SETS.xbox[0] } };
        await passing(desk.page.keymap.writeKeyMappingsVerified("Control", [control], "fn"));
      },
    );
    const keyboard = await plugIn();
    await until(() => phase() === "done");
    expect(dom.firmwareUpdateDetail.textContent).toMatch(/restored: Macro #0 \(on no key\)\.$/);
    expect(controlsOf(keyboard)).toEqual(["xbox", true]);
    // While the controller mode is on, the keys hold controls. Only after leaving it can the
    // mappings underneath be compared.
    await passing(gamepadOf({ page }).setGamepadMode("disabled"));
    await until(() => state.gamepadOverlay.phase === "done" && state.gamepadMode === "disabled");
    expect(boundOf(keyboard)).toEqual(BOUND);
  });
});

test("later changes are saved although the controller mode couldn't be set up", async () => {
  const { plugIn, stage, state, page, saved, indexOf } = await openReturning({ gamepadModeBefore: "xbox" });
  const { hidProtocol } = state.manager as HeSdkManager;
  // Makes the switch itself fail while the keyboard stays connected, which leads to
  // "controller-error" instead of a wait for its return.
  vi.spyOn(hidProtocol, "setGamePadMode").mockRejectedValue(new Error("No answer"));
  await plugIn();
  await until(() => stage() === "controller-error");
  const remap = [{ index: indexOf("KeyW"), mapping: { code: "KeyB", hidCode: "0x05" } }];
  await passing(page.keymap.writeKeyMappingsVerified("Key mapping", remap, "default"));
  // The profile was reconciled before the switch was tried, so saving works again. Q from the
  // preparation and W from here make the 2 remapped keys.
  page.profiles?.saveActiveProfile();
  expect(saved()).toEqual([2, true]);
});

test("pulling the cable during the restore only delays it", async () => {
  const { plugIn, phase, stage, state, saved } = await openReturning();
  const first = await plugIn();
  await until(() => stage() === "restoring");
  first.unplug();
  await until(() => !state.connected && phase() === "awaiting-app");
  // The half-restored keyboard must not have been saved over the profile: Q and the SOCD switch
  // are still in it.
  expect(saved()).toEqual([1, true]);
  const again = await plugIn();
  await until(() => phase() === "done");
  expect(settingsOf(again)).toEqual(OWN);
});

test("if the keyboard refuses settings, factory settings end the update and no saved settings are lost", async () => {
  const { plugIn, phase, stage, state, dom, saved, profiles, page, indexOf, firmware } = await openReturning(
    {},
    bindKeys,
  );
  const keyboard = await plugIn();
  await until(() => stage() === "restoring");
  keyboard.fail("ignore-write", { times: 100 });
  await until(() => phase() === "restore-error");
  expect(dom.firmwareUpdateDetail.textContent).toContain("Your profiles are safe");

  // After closing the dialog, the user can use the keyboard, but its present settings aren't saved in any profile.
  dom.firmwareUpdateCloseButton.click();
  const w = { index: indexOf("KeyW"), mapping: { code1: 0, hidCode: 0x69, code3: 0, code4: 0 } };
  // The keyboard is still ignoring writes. Each failed attempt uses up some of the 100, until one
  // is verified.
  while (!(await passing(page.keymap.writeKeyMappingsVerified("Remap", [w], "default"))));
  // The remap, the combo and the macro.
  expect([profiles.saveActiveProfile(), saved()]).toEqual([false, [3, true]]);

  dom.firmwareUpdateButton.click();
  await until(() => phase() === "restore-error");
  // This button gives up the saved settings and ends the update with factory settings. W returning
  // to 0 on the next line shows that the reset has reached the keyboard.
  dom.firmwareUpdateSecondaryButton.click();
  await until(() => memoryOf(keyboard).keys.KeyW?.base[1] === 0);
  // If the page is closed now, the update can still restore the macros.
  expect(await passing(firmware.storedFirmwareSession())).not.toBeNull();
  await until(() => phase() === "done");
  expect(await passing(firmware.storedFirmwareSession())).toBeNull();
  // The active profile now matches the reset keyboard, with no remapped key and SOCD off. The
  // macros and combos aren't part of that count, although the keyboard has them again.
  expect([settingsOf(keyboard), memoryOf(keyboard).keys.KeyW?.base, saved()]).toEqual([
    FACTORY,
    [0, 0, 0, 0],
    [0, false],
  ]);
  expect(boundOf(keyboard)).toEqual(BOUND);
  expect(dom.firmwareUpdateDetail.textContent).toContain(
    "Macros, combos and advanced keys were kept. Your previous settings are in the profile Before firmware update.",
  );
  // The earlier settings were moved to a profile of their own, so the reset of the active one
  // loses nothing.
  const former = state.profiles.find(({ name }) => name === "Before firmware update");
  expect(former?.data.socdPower).toBe(true);
});

test("settings that the keyboard refused at first are restored by a later attempt", async () => {
  const { plugIn, phase, stage, dom } = await openReturning({}, bindKeys);
  const keyboard = await plugIn();
  await until(() => stage() === "restoring");
  keyboard.fail("ignore-write", { times: 100 });
  await until(() => phase() === "restore-error");
  // Each click starts another attempt, which uses up more of the refused writes. Clicking is
  // limited to the error phase, so that no attempt starts while another is running.
  await until(() => {
    if (phase() === "restore-error") dom.firmwareUpdatePrimaryButton.click();
    return phase() === "done";
  });
  expect([settingsOf(keyboard), boundOf(keyboard)]).toEqual([OWN, BOUND]);
});

test("both layers of key colors are restored, and the previous effect is shown", async () => {
  const paint = async ({ page, state, indexOf }: Desk) => {
    await passing(
      page.keymap.inDeviceTurn(async (manager) => {
        // Read before painting, because writing custom colors changes the lighting that is shown.
        const effect = await readLighting(manager);
        for (const [layer, color] of [
          [0, "#ff0000"],
          [1, "#00ff00"],
        ] as const) {
          // Selects the layer that the next custom colors are written to. Without it, green would
          // replace red on the same layer.
          manager.lightLayer = layer;
          const colors = new Map([[indexOf("KeyQ"), color]]);
          await manager.setCustomLighting(page.lighting.customLightingPayloadFromState(colors));
        }
        // Shows the former effect again, so the colors are stored on the keyboard but not
        // displayed. The restore has to reproduce both facts.
        await manager.setLighting(page.lighting.sdkLightPayload({ ...state.lighting, ...effect }), false);
      }),
    );
  };
  const { plugIn, phase } = await openReturning({}, paint);
  const keyboard = await plugIn();
  await until(() => phase() === "done");
  const { keys, lighting } = memoryOf(keyboard);
  expect(keys.KeyQ?.colors).toEqual([
    [255, 0, 0],
    [0, 255, 0],
  ]);
  // Layer 1 was painted last and the effect was set after it, so this is the state that the
  // keyboard was left in before the update.
  expect([lighting.layer, (keyboard.firmware as HeKeyboard).light]).toEqual([1, "effect"]);
});

test("a recovery of the same model restores settings that only the saved update had", async () => {
  const desk = await openReturning({ stage: "transfer-error" }, bindKeys);
  const { bench, dom, firmware, phase, press } = desk;
  // Puts the dialog into the state after a failed transfer, where its second button leads to the
  // recovery.
  firmware.setFirmwareRuntime({ phase: "error", busy: false, error: "It stopped." });
  const ask = vi.spyOn(window, "confirm").mockReturnValue(true);
  dom.firmwareUpdateSecondaryButton.click();
  // The warning has to name actions that exist just on the keyboard, since they would be lost with
  // another model. This test picks the same model, so they must come back.
  expect(ask.mock.lastCall?.[0]).toMatch(/If you choose another model, .* Macro S on S/);
  dom.firmwareRecoveryModel.value = "ov75he";
  dom.firmwareRecoveryModel.dispatchEvent(new Event("change"));
  dom.firmwareModelConfirmationToggle.click();
  // The keyboard returns in its bootloader, so the recovery has to install the image before there
  // is anything to restore.
  const keyboard = await passing(bench.plug(OV75, { firmware: "bootloader" }));
  await press();
  await until(() => phase() === "awaiting-bootloader");
  bench.choose(OV75);
  await press();
  await until(() => phase() === "done");
  expect([settingsOf(keyboard), boundOf(keyboard)]).toEqual([OWN, BOUND]);
});

// The first keyboard has the right model and fails at the version check. The second fails earlier,
// when the model it reports is compared, so its message names the models.
test.each([
  ["another version", OV75, OLD, `Firmware version verification failed: expected ${NEW}, received ${OLD}.`],
  [
    "another model",
    ALUMINIUM,
    "",
    "Post-flash APP identity verification failed: expected RI75 RO, received VO61HE-AL.",
  ],
])(
  "a keyboard with %s gets nothing, and the right one is still awaited",
  async (_case, model, firmware, reason) => {
    const { plugIn, bench, phase, stage, state, dom } = await openReturning();
    const wrong = await passing(bench.plug(model, { firmware, granted: true }));
    await until(() => phase() === "error");
    expect(dom.firmwareUpdateDetail.textContent).toContain(reason);
    // The wrong keyboard is disconnected before anything is written, which its factory settings
    // confirm.
    expect([stage(), state.connected, settingsOf(wrong)]).toEqual(["verify-error", false, FACTORY]);
    // The failed check must leave the session in place, or the right keyboard would be treated as
    // an ordinary connection.
    const right = await plugIn();
    await until(() => phase() === "done");
    expect([settingsOf(right), settingsOf(wrong)]).toEqual([OWN, FACTORY]);
  },
);
