/*
 * Runs controller mode against a simulated keyboard, from the switch in the page to the actions in
 * the keyboard's memory. `openDesk` connects a keyboard, and the tests then change modes, inject
 * faults or pull the cable, and compare the page's state with that memory. Time is faked, so work
 * that waits for a timer must go through `passing` or `until`, or the clock must be advanced by
 * hand. The first switch to a controller mode needs `approve` after `switchTo`; later switches to
 * the same mode only wait for the phase `done`.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { PlugOptions } from "../../../simulator/firmware";
import type { DeviceHandle } from "../../../simulator/handle";
import type { Memory } from "../../../simulator/he-keyboard/memory";
import type { GamepadMode } from "../../devices/he-keyboard/controller-modes";
import { GAMEPAD_TARGET_SETS } from "../../devices/he-keyboard/controller-targets";
import { pressAdvanced } from "../../he-workspace/advanced/test/press-advanced";
import { deviceArrived } from "../../studio/events/hid-connect";
import { openTestBench } from "../../studio/test/bench";
import { passing, until } from "../../studio/test/time";
import { createGamepadController } from ".";

const OV75 = "VE75VIRADU";
const ALUMINIUM = "DT61USQMHMHEARGB";
/** Firmware of the plastic board. Its name looks like the aluminum board's model key. */
const PLASTIC_FIRMWARE = "DT61USQMHMHEARGB";

// Delays such as the 900 ms before a preset is read again pass without real waiting.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Opens a page with controller mode and a connected keyboard. It fails at once if the connection
 * does, so the tests can take an open keyboard for granted.
 */
async function openDesk(modelKey = OV75, options: PlugOptions = {}) {
  const desk = await openTestBench((studio) => ({ gamepad: createGamepadController(studio) }));
  const { bench, state, dom, page } = desk;
  const gamepad = page.gamepad as ReturnType<typeof createGamepadController>;
  // Passes arriving keyboards to the studio's own handler, which the tests with a restart or a
  // pulled cable depend on.
  navigator.hid.addEventListener("connect", ({ device }) => void deviceArrived(desk, device));
  const keyboard = await passing(bench.plug(modelKey, options));
  // The choice must be set before the connection asks for a keyboard.
  bench.choose(modelKey);
  expect(await passing(page.connection.connectDevice(false, null, modelKey))).toBe(true);
  await passing(page.live.stopLiveTriggerTest());

  // Both are functions, because a value taken here would be out of date after the next switch.
  const memory = () => keyboard.memory() as Memory;
  const phase = () => state.gamepadOverlay.phase;
  return {
    ...desk,
    gamepad,
    keyboard,
    phase,
    memory,
    logged: () => state.log.map(({ message }) => message),
    detail: () => dom.gamepadTransitionDetail.textContent,
    // Joins the numbers of an action, so [25, 10, 0, 0] becomes "25,10,0,0" and its type can be
    // matched as a prefix.
    actions: (layer: "base" | "fn") =>
      Object.fromEntries(Object.entries(memory().keys).map(([code, key]) => [code, key[layer].join()])),
    // Replaces the selection. A code that the layout doesn't have leaves it empty.
    select(code: string) {
      state.selected = new Set(
        state.layout?.keys.filter((key) => key.code === code).map(({ index }) => index),
      );
    },
    /** Chooses the keyboard in the browser's list, as users must when it is in a mode for the first time. */
    async approve() {
      await until(() => phase() === "approve");
      await vi.advanceTimersByTimeAsync(1000);
      bench.choose(modelKey);
      await passing(gamepad.approveReturnedKeyboard());
    },
    // True means that the switch was accepted, not that it is complete: the keyboard still has to
    // come back, so callers wait for a phase afterwards.
    async switchTo(mode: GamepadMode) {
      expect(await passing(gamepad.setGamepadMode(mode))).toBe(true);
    },
  };
}

test("a polling rate that the keyboard has lost is reported before it restarts as a controller", async () => {
  const { keyboard, dom, switchTo, logged } = await openDesk();
  // The fault must be set before the click, so that it hits the write of the polling rate. The log
  // first says that the rate is synced, and the switch must then add that it wasn't kept.
  keyboard.fail("forgotten-write");
  [...dom.pollRateGroup.querySelectorAll("button")].at(-1)?.click();
  await until(() => logged().includes("Polling rate synced"));
  await switchTo("xbox");
  expect(logged()).toContain("Polling rate not kept");
});

test.each([
  [OV75, ""],
  [ALUMINIUM, PLASTIC_FIRMWARE],
])("%s becomes both controllers and a keyboard again", { timeout: 60_000 }, async (modelKey, firmware) => {
  // The layout name is checked after the first switch and at the end, because the keyboard returns
  // with another USB mode and must still count as the same model.
  const desk = await openDesk(modelKey, { firmware });
  const { state, page, gamepad, memory, actions, phase, keyboard, select } = desk;

  await desk.switchTo("xbox");
  await desk.approve();
  expect([memory().usbMode, state.gamepadMode, state.layoutName, phase()]).toEqual([
    "xbox",
    "xbox",
    modelKey,
    "done",
  ]);
  // The 25 before the comma in an action is its type. The 25 in the expected list is the number of
  // keys that have such an action on the base layer.
  const controls = Object.values(actions("base")).filter((action) => action.startsWith("25,"));
  expect([controls.length, actions("base").KeyW]).toEqual([25, "25,0,0,0"]);

  // P gets one control on each layer. The reset then runs with the Fn layer on screen, so only
  // that layer changes: it has no standard controls, and P falls back to its factory action
  // "0,19,0,0".
  select("KeyP");
  await passing(gamepad.chooseGamepadTarget("buttonA"));
  page.selection.setLayer("fn");
  await passing(gamepad.chooseGamepadTarget("buttonB"));
  expect([actions("base").KeyP, actions("fn").KeyP]).toEqual(["25,10,0,0", "25,11,0,0"]);
  await passing(gamepad.restoreGamepadKeyDefault());
  expect([actions("base").KeyP, actions("fn").KeyP]).toEqual(["25,10,0,0", "0,19,0,0"]);
  // Puts a control on the Fn layer again, so that the check at the end, which expects none on
  // either layer, covers more than the base layer.
  await passing(gamepad.chooseGamepadTarget("buttonB"));

  await desk.switchTo("classical");
  await desk.approve();
  // The control that the user gave P belongs to the Xbox preset, so in classical mode P has its
  // factory action. The controls of this mode have type 24.
  expect([memory().usbMode, actions("base").KeyW, actions("base").KeyP]).toEqual([
    "classic",
    "24,2,0,0",
    "0,19,0,0",
  ]);

  // The user's own controls are back.
  const phases = new Set<string>();
  await desk.switchTo("xbox");
  // `add` returns the set, which is truthy, so each poll records the phase before it is compared.
  // A request for permission in between would show up in the set.
  await until(() => phases.add(phase()) && phase() === "done");
  expect([phases.has("approve"), actions("base").KeyP]).toEqual([false, "25,10,0,0"]);

  await desk.switchTo("disabled");
  await until(() => phase() === "done");
  expect(memory().usbMode).toBe("keyboard");
  // Collects the actions of types 24 and 25 from both layers. A plain keyboard must have none
  // left.
  const left = [...Object.values(actions("base")), ...Object.values(actions("fn"))].filter((action) =>
    /^2[45],/.test(action),
  );
  expect([left, state.gamepadMode, state.layoutName, keyboard.violations()]).toEqual([
    [],
    "disabled",
    modelKey,
    [],
  ]);
});

test("a control that is chosen while a profile loads is still assigned, though its button is drawn again", async () => {
  const { state, dom, page, actions, switchTo, approve, select } = await openDesk();
  await switchTo("xbox");
  await approve();
  select("KeyP");
  // The order matters: the click comes while the profile is busy, the redraw replaces the clicked
  // button, and only then is the profile released. The assignment must not depend on the old
  // button.
  state.profileBusy = true;
  dom.gamepadTargetGrid.querySelector<HTMLElement>('[data-gamepad-target="buttonA"]')?.click();
  page.heWorkspace.renderKeyboard();
  state.profileBusy = false;
  await until(() => actions("base").KeyP === "25,10,0,0");
});

// `within` is the fake time in milliseconds that the page gets to give up. With "late-return" the
// keyboard has taken the command and is in Xbox mode, although the page has stopped waiting; in
// the other cases it is still a keyboard.
test.each<[fault: string, within: number, detail: string, usbMode: string]>([
  ["busy", 1000, "Could not switch to Xbox mode. The keyboard can't do this right now.", "keyboard"],
  ["ignore-write", 11_000, "The keyboard didn't switch modes. Try again.", "keyboard"],
  ["wrong-mode", 5000, "The keyboard reconnected in Off mode. Try again.", "keyboard"],
  [
    "late-return",
    121_000,
    "The keyboard didn't reconnect. Unplug it, plug it in again, then choose Connect Device.",
    "xbox",
  ],
])("a switch that fails (%s) says so and can be closed", async (fault, within, detail, usbMode) => {
  const desk = await openDesk();
  const { state, dom, gamepad, keyboard, memory, phase } = desk;
  keyboard.fail(fault);
  await passing(gamepad.setGamepadMode("xbox"));
  await until(() => phase() === "error", within);
  expect([desk.detail(), dom.gamepadTransitionCloseButton.hidden]).toEqual([detail, false]);
  // No transition may be left behind, and the page must still count the mode as off, whatever the
  // keyboard has done.
  expect([state.gamepadMode, gamepad.activeGamepadTransition(), memory().usbMode]).toEqual([
    "disabled",
    null,
    usbMode,
  ]);
});

test("a switch that waits for a slow change isn't reported as failed", async () => {
  const { gamepad, keyboard, page, phase } = await openDesk();
  keyboard.fail("lose-reply", { times: 3 });
  const phases = new Set<string>();
  // Neither call is awaited, so the switch starts while the change of the polling rate is still
  // losing its replies.
  void page.performance.setPollRate(4);
  void gamepad.setGamepadMode("xbox");
  await until(() => phases.add(phase()) && phase() === "approve", 30_000);
  expect(phases).not.toContain("error");
});

test("if Clean up mode has paused the keys, the page says that this is why the mode can't change", async () => {
  const { state, gamepad, detail } = await openDesk();
  const { vendorId = 0, productId = 0 } = state.manager?.hidDevice ?? {};
  // The backup carries the IDs of the open keyboard, so that it counts as a backup of this one.
  state.cleanupModeBackupOf = { layout: OV75, vendorId, productId };
  await passing(gamepad.setGamepadMode("xbox"));
  expect(detail()).toBe("Could not switch to Xbox mode. Restore the keyboard from Clean up mode first.");
});

test("if the user closes the request for permission, it doesn't open again but can still be granted", async () => {
  const desk = await openDesk();
  const { bench, dom, gamepad, phase } = desk;
  // The first value is the dialog and the second the notice that stands in for it once it is
  // closed.
  const shown = () => [!dom.gamepadTransitionOverlay.hidden, !dom.gamepadApprovalNotice.hidden];
  await desk.switchTo("xbox");
  await until(() => phase() === "approve");
  expect(shown()).toEqual([true, false]);
  gamepad.closeGamepadOverlay();
  // Looks once a second for ten seconds, so a dialog that opens again later is caught too.
  for (let seconds = 0; seconds < 10; seconds++) {
    expect(shown()).toEqual([false, true]);
    await vi.advanceTimersByTimeAsync(1000);
  }
  // If its cable was pulled, the browser's list doesn't have the keyboard.
  bench.choose(null);
  await passing(gamepad.approveReturnedKeyboard());
  await vi.advanceTimersByTimeAsync(3000);
  // An empty choice isn't an error: the phase stays at `approve` with another title, and the next
  // try can succeed.
  expect([phase(), dom.gamepadTransitionTitle.textContent]).toEqual(["approve", "Plug the keyboard in"]);
  bench.choose(OV75);
  await passing(gamepad.approveReturnedKeyboard());
  expect([phase(), ...shown()]).toEqual(["done", true, false]);
});

test("if the cable is pulled while the controls are written, they are written when it is back", async () => {
  const desk = await openDesk();
  const { bench, state, dom, phase, keyboard } = desk;
  await desk.switchTo("xbox");
  await until(() => phase() === "approve");
  bench.choose(OV75);
  // Isn't awaited here, because the cable has to be pulled during the write. `gamepadBusy` is the
  // sign that the write has begun.
  const approved = desk.gamepad.approveReturnedKeyboard();
  await until(() => state.gamepadBusy);
  keyboard.unplug();
  await passing(approved);
  // Either phase is fine at this moment, as the page may still be waiting for the keyboard. The
  // next line waits until it asks for the user.
  expect([state.connected, ["reconnecting", "approve"].includes(phase())]).toEqual([false, true]);
  await until(() => phase() === "approve");
  expect([dom.gamepadTransitionTitle.textContent, dom.gamepadPowerToggle.disabled]).toEqual([
    "Plug the keyboard in",
    true,
  ]);
  // Plugging in returns a new handle, so the memory is read from `again`. Nobody approves this
  // time; the page has to finish the write by itself.
  const again = await passing(bench.plug(OV75));
  await until(() => phase() === "done");
  const { keys } = again.memory() as Memory;
  expect([state.gamepadBusy, keys.KeyW?.base, again.violations()]).toEqual([false, [25, 0, 0, 0], []]);
});

test("if the keys of a plain keyboard still play controls, they are restored when it connects", async () => {
  const { bench, state, page, keyboard, actions, logged } = await openDesk();
  const [target] = GAMEPAD_TARGET_SETS.xbox;
  const [first] = state.layout?.keys ?? [];
  for (const layer of ["default", "fn"] as const) {
    // Spreads the target into a new object, because the target sets are shared by the whole
    // module. The write goes through the keymap and not through a mode switch, so the mode stays
    // `disabled`.
    const updates = [{ index: first?.index ?? -1, mapping: { ...target } }];
    expect(await passing(page.keymap.writeKeyMappingsVerified("Test", updates, layer))).toBe(true);
  }
  expect([actions("base").Escape, actions("fn").Escape]).toEqual(["25,0,0,0", "25,0,0,0"]);
  keyboard.unplug();
  await until(() => !state.connected);
  const again = await passing(bench.plug(OV75));
  await until(() => logged().includes("Keyboard keys restored"));
  const { Escape: key } = (again.memory() as Memory).keys;
  expect([key?.base, key?.fn, state.gamepadMode]).toEqual([[0, 41, 0, 0], [0, 41, 0, 0], "disabled"]);
});

test("a key that gets another action keeps it when the keyboard changes its mode again", async () => {
  const { page, state, actions, select, phase, ...desk } = await openDesk();
  await desk.switchTo("xbox");
  await desk.approve();

  select("KeyW");
  // The hexadecimal code 2B is 43, which is why the key's action is "0,43,0,0" at the end.
  page.keymap.selectPendingKey({ code: "Tab", hidCode: "2B", code1: "0", code3: "0", code4: "0" });
  expect(await passing(page.keymap.applyKeyMapping())).toBe(true);

  await desk.switchTo("disabled");
  await until(() => phase() === "done");
  await desk.switchTo("xbox");
  // The mode is checked as well, because `done` alone could still come from the switch before. A
  // keeps its standard control "25,2,0,0", so the rest of the preset has returned around the
  // changed W.
  await until(() => phase() === "done" && state.gamepadMode === "xbox");
  expect([actions("base").KeyW, actions("base").KeyA]).toEqual(["0,43,0,0", "25,2,0,0"]);
});

test("controls without a preset are saved when the keyboard changes its mode, not when it connects", async () => {
  const { bench, state, phase, ...desk } = await openDesk();
  await desk.switchTo("xbox");
  await desk.approve();
  desk.select("KeyP");
  await passing(desk.gamepad.chooseGamepadTarget("buttonA"));
  // Leaves the controls on the keyboard but no preset in the page. On reconnecting there is then
  // nothing to compare, so the list of updates is empty and the message says that the mappings are
  // in place.
  state.gamepadPresets.xbox.clear();
  desk.keyboard.unplug();
  await until(() => !state.connected);
  const again = await passing(bench.plug(OV75));
  await until(() => state.connected && state.gamepadMessage.includes("in place"));
  expect(state.gamepadPresets.xbox.size).toBe(0);

  await desk.switchTo("disabled");
  await until(() => phase() === "done");
  await desk.switchTo("xbox");
  await until(() => phase() === "done" && state.gamepadMode === "xbox");
  // P could only get its control back because the switch to `disabled` saved what the keyboard
  // played before it was cleared.
  expect((again.memory() as Memory).keys.KeyP?.base).toEqual([25, 10, 0, 0]);
});

test("a key plays its macro again when the controller becomes a keyboard", async () => {
  const desk = await openDesk();
  const { bench, page, state, dom, keyboard, actions, phase } = desk;
  state.activeTab = "keymap";
  page.keymap.refreshKeySelects();
  page.selection.setGestureSelection([desk.indexOf("KeyD")]);
  dom.macroKeySelect.value = "KeyX";
  expect(await passing(pressAdvanced(desk).applyMacro())).toBe(true);
  // Keeps the full action and not just its type 16, because the second number is the slot of the
  // macro, and the key must get the same one back.
  const { KeyD: macro } = actions("base");
  expect(macro).toMatch(/^16,/);
  await desk.switchTo("xbox");
  await desk.approve();
  expect(actions("base").KeyD).toBe("25,3,0,0");

  // Neither the page nor a profile remembers it then.
  keyboard.unplug();
  await until(() => !state.connected);
  state.keyMaps.default.clear();
  const again = await passing(bench.plug(OV75));
  await until(() => state.connected && !state.gamepadBusy);
  await passing(page.live.stopLiveTriggerTest());
  await desk.switchTo("disabled");
  await until(() => phase() === "done");
  expect((again.memory() as Memory).keys.KeyD?.base.join()).toBe(macro);
});

// `hold` is the pause that tells the macros apart. The first keyboard has 20, so the second row
// gives both the same macro, and 0 means that the second keyboard gets none.
test.each([
  ["no macro", 0],
  ["the same macro", 20],
  ["another macro", 250],
])("two keyboards are controllers at once, and keep their macros: %s on the second", async (_case, hold) => {
  const desk = await openDesk();
  const { bench, page, state, dom, phase } = desk;
  state.activeTab = "keymap";
  /** Makes D play a macro with this pause. */
  const bind = async (pause: number) => {
    page.keymap.refreshKeySelects();
    page.selection.setGestureSelection([desk.indexOf("KeyD")]);
    dom.macroHoldDelay.value = String(pause);
    expect(await passing(pressAdvanced(desk).applyMacro())).toBe(true);
  };
  const becomeController = async () => {
    await desk.switchTo("xbox");
    await desk.approve();
  };
  // Swaps the two keyboards. The former one is looked up before the other is plugged in, and
  // unplugged after it, so both are present for a moment.
  const connectOther = async () => {
    const [former] = bench.devices();
    const other = await passing(bench.plug(OV75, { granted: true }));
    former?.unplug();
    await until(() => !state.connected);
    await passing(page.connection.connectDevice(true, null, OV75));
    await until(() => state.connected && !state.gamepadBusy);
    await passing(page.live.stopLiveTriggerTest());
    return other;
  };
  /** Returns the pause of D's macro once the keyboard in use isn't a controller anymore. */
  const pauseOf = async (keyboard: DeviceHandle) => {
    await desk.switchTo("disabled");
    await until(() => phase() === "done");
    const { keys, macros } = keyboard.memory() as Memory;
    const [type, slot = 0] = keys.KeyD?.base ?? [];
    // For a macro, reads the pause of the last step in its slot. Any other action gives 0, which
    // matches the row without a macro.
    return type === 16 ? macros[slot]?.steps.at(-1)?.pause : 0;
  };

  await bind(20);
  await becomeController();
  await connectOther();
  if (hold) await bind(hold);
  await becomeController();
  // The first swap brings back the first keyboard, which must still have 20. The second swap must
  // find the other one with its own pause.
  expect(await pauseOf(await connectOther())).toBe(20);
  expect(await pauseOf(await connectOther())).toBe(hold);
});

test("other keyboards aren't mistaken for the one that restarts, even if they are plugged in meanwhile", async () => {
  const desk = await openDesk();
  const { bench, state, phase } = desk;
  // One other keyboard is there before the switch and another arrives during it, both with
  // permission, so the page could open either without asking.
  await passing(bench.plug(ALUMINIUM, { granted: true }));
  await desk.switchTo("xbox");
  await passing(bench.plug(ALUMINIUM, { granted: true }));
  await until(() => phase() === "approve");
  await vi.advanceTimersByTimeAsync(5000);
  // After five more seconds the page must still be waiting and not connected to one of the others.
  expect([state.connected, phase()]).toEqual([false, "approve"]);
  await desk.approve();
  expect([phase(), state.layoutName]).toEqual(["done", OV75]);
});
