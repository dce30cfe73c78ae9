/*
 * Tests the rule writer against a simulated keyboard, with a plain object of switches in place of
 * the panel. Flipping a switch queues a write, and a redraw copies the wanted rules back into the
 * switches. The cases cover quick changes, a write that the keyboard ignores, and replies that get
 * lost.
 */
import { expect, test, vi } from "vitest";
import type { Memory } from "../../../simulator/he-keyboard/memory";
import { passTimeAtOnce } from "../../../simulator/he-keyboard/test/desk";
import type { ProfileController } from "../../core/controllers";
import type { WinLockSettings } from "../../core/state/he-settings";
import { addParts } from "../../core/test/studio";
import { OV75_RILO_LAYOUT } from "../../registry";
import { openKeymapDesk } from "../keymap/test/keyboard";
import { createGameLockRules } from "./rules";

passTimeAtOnce();

/** Opens a keyboard with five switches, which a redraw sets like the panel's. */
async function openGameLockDesk() {
  const desk = await openKeymapDesk(OV75_RILO_LAYOUT);
  const { state, page, keyboard } = desk;
  const switches = { ...state.winLock };
  const saveActiveProfile = vi.fn();
  // `rules` is declared on the next line, which works because this function runs only after that.
  const redraw = () => Object.assign(switches, rules.wantedWinLock());
  const rules = createGameLockRules(desk, {
    setGameLockStatus: vi.fn(),
    // Each payload must be a new object. The queue compares payloads by identity to see whether a
    // later change is waiting.
    winLockPayloadFromDom: () => ({ ...switches }),
    renderWinLockControls: redraw,
  });
  addParts(page, { profiles: { saveActiveProfile } as Partial<ProfileController> });
  const turn = (rule: keyof WinLockSettings) => {
    switches[rule] = !switches[rule];
    rules.queueApplyWinLock();
  };
  const stored = () => (keyboard.memory() as Memory).gameLock;
  return { ...desk, ...rules, switches, redraw, turn, stored, saveActiveProfile };
}

test("quick changes of several switches are all written", async () => {
  const { manager, turn, redraw, stored, switches, saveActiveProfile } = await openGameLockDesk();
  const readRules = manager.getWinLock;
  // Flips a third switch while the first write is already under way, too late to be part of it.
  vi.spyOn(manager, "getWinLock").mockImplementationOnce(() => {
    turn("is6Key");
    return readRules();
  });
  turn("lockWin");
  // `lockWin` isn't written yet, so this redraw would reset it if the wanted rules came from the
  // state alone.
  redraw();
  turn("lockAltTab");
  // One save for `lockWin` and `lockAltTab`, which share a write, and one for `is6Key`.
  await vi.waitFor(() => expect(saveActiveProfile).toHaveBeenCalledTimes(2));
  expect(stored()).toEqual({ win: true, shiftTab: false, altF4: false, altTab: true, sixKeys: true });
  expect(switches).toMatchObject({ lockWin: true, lockAltTab: true, is6Key: true });
});

test("a refused rule is reported, and its switch is reset", async () => {
  const { applyWinLock, turn, redraw, keyboard, switches, logged, saveActiveProfile } =
    await openGameLockDesk();
  expect(await applyWinLock({ lockWin: true })).toBe(true);
  redraw();
  keyboard.fail("ignore-write");
  turn("lockAltF4");
  // The queue drops the unwritten rules after a failure as well, so the redraw shows what was read
  // from the keyboard.
  await vi.waitFor(() => expect(switches.lockAltF4).toBe(false));
  expect(logged).toEqual([
    "Game Lock synced",
    "Game Lock failed: lockAltF4 did not pass firmware read-back.",
  ]);
  // The earlier rule survives, and the profile was saved for that one only.
  expect([switches.lockWin, saveActiveProfile.mock.calls.length]).toEqual([true, 1]);
});

// After an error the rules are read once more, and the write counts as done if the keyboard has
// them.
test.each([0, 1])("after a lost answer (%i), the switches show what the keyboard has", async (after) => {
  const { applyWinLock, state, keyboard, stored } = await openGameLockDesk();
  keyboard.fail("lose-reply", { after });
  expect(await applyWinLock({ lockWin: true })).toBe(true);
  expect([state.winLock.lockWin, stored().win]).toEqual([true, true]);
});
