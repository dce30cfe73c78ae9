/*
 * Runs staging, applying and resetting of key actions against a simulated keyboard, and compares
 * three places: the map on the page, the bytes that the keyboard stored, and the log. Many tests
 * start a write without waiting for it, to see what the page shows meanwhile or to queue a second
 * change behind it. Faults set on the simulated keyboard then show whether a change is kept,
 * undone or offered again. `open` must run before `desk` is used, as it connects a new one.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import type { PlugOptions } from "../../../simulator/firmware";
import { passTimeAtOnce } from "../../../simulator/he-keyboard/test/desk";
import type { GamepadController, ProfileController } from "../../core/controllers";
import { addParts } from "../../core/test/studio";
import { GAMEPAD_TARGET_SETS } from "../../devices/he-keyboard/controller-targets";
import { DT61_AL_LAYOUT, OV75_RILO_LAYOUT } from "../../registry";
import { type KeymapDesk, openKeymapDesk } from "./test/keyboard";

passTimeAtOnce();

let desk: KeymapDesk;
/**
 * One mock serves all tests, so `open` clears its calls; otherwise the counts would include those
 * of earlier tests.
 */
const saveActiveProfile = vi.fn(() => true);

async function open(modelKey: string, options?: PlugOptions): Promise<void> {
  desk = await openKeymapDesk(modelKey, options);
  saveActiveProfile.mockClear();
  Object.assign(desk.page, { profiles: { saveActiveProfile } as unknown as ProfileController });
}

/**
 * Reads the page's map, not the keyboard. Undefined means that the key has no remap on that layer.
 */
const shown = (code: string, layer: "default" | "fn" = "default") =>
  desk.state.keyMaps[layer].get(desk.indexOf(code))?.code;

describe("on the 75-size board", () => {
  beforeEach(() => open(OV75_RILO_LAYOUT));

  test("an action is shown at once, written, saved in the profile and remembered", async () => {
    const { page, state, stored } = desk;
    // Tab comes twice so that the list of recent actions has to move it to the front instead of
    // adding it again.
    for (const action of ["Tab", "Copy", "Tab"]) {
      expect(desk.stage(action, "KeyA", "KeyS")).toBe(true);
      // Not awaited yet: the next check needs the page to show the action and drop the staged one
      // before the write ends.
      const written = page.keymap.applyKeyMapping();
      expect([shown("KeyA"), shown("KeyS"), state.pendingKey]).toEqual([action, action, null]);
      expect(await written).toBe(true);
    }
    expect([stored("KeyA").base, stored("KeyS").base]).toEqual([
      [0, 0x2b, 0, 0],
      [0, 0x2b, 0, 0],
    ]);
    expect(state.recentRemapCodes.slice(0, 2)).toEqual(["Tab", "Copy"]);
    expect(saveActiveProfile).toHaveBeenCalledTimes(3);
  });

  test("only keys that the user has remapped or reset are written with the SDK's option for them", async () => {
    const { page, manager } = desk;
    const setKey = vi.spyOn(manager, "setKey");
    desk.stage("Tab", "KeyA");
    await page.keymap.applyKeyMapping();
    await page.keymap.resetKeyMapping();
    await page.keymap.writeKeyMappingsVerified("Profile key mappings", desk.to({ KeyA: "Tab" }), "default");
    // The third argument holds the options of the write. Applying passes `all` as true, as does
    // resetting a key that played no control, while the direct call for a profile leaves it out
    // and ends up with false.
    const options = setKey.mock.calls.map((call) => (call as unknown[])[2]);
    expect(options).toEqual([true, true, false].map((all) => ({ refresh: false, all })));
  });

  // With a refused write, reading the keys back shows that Tab never arrived, so it is removed
  // from the page and staged again. With a lost reply, the same read finds Tab on the keyboard, so
  // the change counts as done and the profile is saved.
  test.each([
    // Fault, the key's action after it, the action that is offered again, number of times that the profile is saved
    ["skipped-key", undefined, "Tab", 0, 99],
    ["refuse-write", undefined, "Tab", 0, 2],
    // The read after it fails too.
    ["refuse-write", undefined, "Tab", 0, 99],
    ["lose-reply", "Tab", undefined, 1, 2],
  ])(
    "after a write that failed twice (%s), the page shows what the keyboard has",
    async (fault, code, again, saved, times) => {
      desk.stage("Tab", "KeyA");
      desk.keyboard.fail(fault, { after: 1, times });
      await desk.page.keymap.applyKeyMapping();
      // The failure is logged before the keys are read back, so it comes first even when a later
      // line reports success.
      expect(desk.logged[0]).toMatch(/^Key mapping failed: /);
      expect(desk.logged.includes("Key mapping synced")).toBe(code === "Tab");
      expect([shown("KeyA"), desk.state.pendingKey?.code, saveActiveProfile.mock.calls.length]).toEqual([
        code,
        again,
        saved,
      ]);
      // Compares the keyboard itself with the page: 0x2b is the byte for Tab, and 0 means that
      // nothing was stored for the key.
      expect(desk.stored("KeyA").base[1]).toBe(code ? 0x2b : 0);
    },
  );

  test.each(["skipped-key", "ignore-write", "refuse-write", "lose-reply"])(
    "an action that failed once (%s) is written again before the next one",
    async (fault) => {
      desk.stage("Tab", "KeyA", "KeyS");
      desk.keyboard.fail(fault, { after: 1 });
      const written = desk.page.keymap.applyKeyMapping();
      // Staged while the first write is still running. KeyS is in both changes, so the order of
      // the writes decides what it ends up with.
      desk.stage("Copy", "KeyS");
      await Promise.all([written, desk.page.keymap.applyKeyMapping()]);
      expect([shown("KeyA"), shown("KeyS"), desk.state.pendingKey]).toEqual(["Tab", "Copy", null]);
      // One result for each change and no failure line, since the second try repaired the first.
      expect([desk.stored("KeyA").base[1], desk.logged]).toEqual([
        0x2b,
        ["Key mapping synced", "Key mapping synced"],
      ]);
    },
  );

  // The second apply counts as a newer edit. When the refusal of Tab comes in, its edit is no
  // longer the latest, so Tab isn't staged over the user's choice.
  test("a failed action isn't offered again if the user has chosen something else", async () => {
    desk.stage("Tab", "KeyA");
    desk.keyboard.fail("refuse-write", { after: 1, times: 2 });
    const refused = desk.page.keymap.applyKeyMapping();
    desk.stage("Copy", "KeyA");
    await Promise.all([refused, desk.page.keymap.applyKeyMapping()]);
    expect([shown("KeyA"), desk.state.pendingKey]).toEqual(["Copy", null]);
  });

  test("a pulled cable doesn't undo changes on the page", async () => {
    desk.stage("Tab", "KeyA");
    desk.keyboard.fail("unplug", { after: 1 });
    await desk.page.keymap.applyKeyMapping();
    // A refused write is undone, but a lost connection isn't: the page keeps Tab although the
    // keyboard never confirmed it.
    expect([desk.page.core.hasDevice(), shown("KeyA")]).toEqual([false, "Tab"]);
    desk.stage("Copy", "KeyS");
    await desk.page.keymap.applyKeyMapping();
    expect([shown("KeyS"), desk.logged.at(-1)]).toEqual([
      "Copy",
      "Key mapping staged: Connect a keyboard to sync.",
    ]);
    expect(saveActiveProfile).toHaveBeenCalledOnce();
  });

  test("actions aren't staged if no key can take them or all keys already have them", async () => {
    const { page, state, logged } = desk;
    // Neither an empty selection nor KeyFn leaves a key that can take an action, and both log the
    // same reason.
    expect([desk.stage("Tab"), desk.stage("Tab", "KeyFn"), state.pendingKey]).toEqual([false, false, null]);
    await page.keymap.writeKeyMappingsVerified(
      "Key mapping",
      desk.to({ KeyA: "Tab", KeyS: "Tab" }),
      "default",
    );
    // True says that a key could take the action, not that something is staged. Both keys already
    // have Tab, so the staged action is cleared; with KeyD, which lacks it, Tab is staged.
    expect([desk.stage("Tab", "KeyA", "KeyS"), state.pendingKey]).toEqual([true, null]);
    expect([desk.stage("Tab", "KeyA", "KeyD"), state.pendingKey?.code]).toEqual([true, "Tab"]);
    expect(logged).toEqual([
      "Not staged: Select a key first.",
      "Not staged: Select a key first.",
      "Key mapping synced",
    ]);
  });

  test("if the USB mode doesn't change, the keyboard keeps the actions that controls would have replaced", async () => {
    const { page, state } = desk;
    // Gives KeyA a remap and leaves KeyS without one, so the undo has to restore both kinds.
    await page.keymap.writeKeyMappingsVerified("Key mapping", desk.to({ KeyA: "Tab" }), "default");
    const phases: string[] = [];
    const armed = vi.fn();
    const gamepad: Partial<GamepadController> = {
      armGamepadTransition: armed,
      clearGamepadTransition: vi.fn(),
      // The device stays in its old mode and the switch below reports false, which together make
      // the change of mode fail.
      gamepadModeFromDevice: () => "disabled",
      gamepadModeLabel: () => "Xbox",
      renderGamepadSurface: vi.fn(),
      renderGamepadControls: vi.fn(),
      setGamepadOverlayPhase: (phase) => phases.push(phase),
      writeGamepadHardwareMode: async () => false,
    };
    addParts(page, { gamepad, live: { stopLiveTriggerTest: vi.fn(), clearLiveDepths: vi.fn() } });
    desk.select("KeyA", "KeyS");
    const [stick] = GAMEPAD_TARGET_SETS.xbox;
    page.keymap.selectPendingKey({ ...(stick as (typeof GAMEPAD_TARGET_SETS.xbox)[0]) });
    state.layer = "default";
    const written = page.keymap.applyKeyMapping();
    // Before the switch is settled, the page already shows the control on both keys and the new
    // mode.
    expect([shown("KeyA"), shown("KeyS"), state.gamepadMode]).toEqual([stick?.code, stick?.code, "xbox"]);
    expect(await written).toBe(false);
    // All of it is undone: KeyA gets Tab back, KeyS has no entry again, and the mode returns to
    // `disabled`.
    expect([shown("KeyA"), shown("KeyS"), state.gamepadMode]).toEqual(["Tab", undefined, "disabled"]);
    expect(phases).toEqual(["switching", "error"]);
    expect(armed).toHaveBeenCalledWith("xbox", expect.objectContaining({ layer: "default" }));
  });
});

// Digit1 has a different factory action on each layer, 0x1e and 0x3a, so using the base action for
// both would show up here. KeyQ has the same one on both and serves as the plain case.
test("a reset restores each layer's own factory actions", async () => {
  await open(DT61_AL_LAYOUT);
  const { page, state, stored } = desk;
  for (const layer of ["default", "fn"] as const) {
    state.layer = layer;
    desk.stage("LaunchMail", "Digit1", "KeyQ");
    await page.keymap.applyKeyMapping();
    await page.keymap.resetKeyMapping();
    // A reset key leaves no entry in the map, since its factory action isn't a remap.
    expect(state.keyMaps[layer].size).toBe(0);
  }
  expect([stored("Digit1"), stored("KeyQ")]).toEqual([
    { base: [0, 0x1e, 0, 0], fn: [0, 0x3a, 0, 0] },
    { base: [0, 0x14, 0, 0], fn: [0, 0x14, 0, 0] },
  ]);
});

// Here the keyboard reports four zeros for the reset key instead of the action that was sent, and
// the check after the write has to accept that as the factory action.
test("a reset succeeds on firmware that stores nothing for a factory action", async () => {
  await open(OV75_RILO_LAYOUT, { firmware: "3.21.08" });
  desk.stage("LaunchMail", "KeyQ");
  await desk.page.keymap.applyKeyMapping();
  await desk.page.keymap.resetKeyMapping();
  expect(desk.logged).toEqual(["Key mapping synced", "Default mapping synced"]);
  expect(desk.stored("KeyQ").base).toEqual([0, 0, 0, 0]);
});
