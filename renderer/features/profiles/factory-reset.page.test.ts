/*
 * Runs the factory reset through its dialog on a simulated keyboard, and compares the keyboard's
 * memory and the profiles before and after. `openDesk` gives each test the same start: the user's
 * own profile is active and differs from the factory settings by one remapped key. Timers are
 * fake, so whatever waits for the keyboard goes through `passing` or `until`.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ProfileRecord } from "../../core/state/profiles";
import { passing, until } from "../../studio/test/time";
import { openKeyboardDesk } from "./test/keyboard-desk";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** Opens a page with a keyboard that has its own settings, in one of the user's own profiles. */
async function openDesk() {
  const desk = await openKeyboardDesk();
  const { dom, page, profiles, state, memory, indexOf } = desk;
  // Taken before the remap, so this is the memory that a reset must bring back.
  const factory = memory();
  const own = { id: "profile-own", name: "Own", data: profiles.snapshotProfileState() };
  state.profiles.push(own);
  expect(await passing(profiles.selectLocalProfile(own.id))).toBe(true);
  const remap = { index: indexOf("KeyQ"), mapping: { code1: 0, hidCode: 0x68, code3: 0, code4: 0 } };
  expect(await passing(page.keymap.writeKeyMappingsVerified("Remap", [remap], "default"))).toBe(true);
  // Puts the remap into the profile, so that `remapped(own)` is 1, while a copy of the factory
  // settings gives 0.
  profiles.saveActiveProfile();

  async function reset(answer: "confirm" | "cancel"): Promise<boolean> {
    // Not awaited here, because the reset waits for the dialog, which is answered below.
    const result = profiles.factoryResetKeyboard();
    await until(() => !dom.factoryResetOverlay?.hidden);
    dom[`${answer}FactoryResetButton`]?.click();
    return passing(result);
  }
  const remapped = (profile: ProfileRecord | null) =>
    (profile?.data.keyMaps as { default: unknown[] } | undefined)?.default.length;
  return { ...desk, factory, own, reset, remapped };
}

test("the keyboard gets its factory settings, Default is a copy of them, and other profiles stay", async () => {
  const desk = await openDesk();
  const { profiles, factory, own, reset, remapped, memory, state } = desk;
  const changed = memory();
  expect([await reset("cancel"), profiles.currentProfile()?.id, memory()]).toEqual([false, own.id, changed]);

  // Only the answer to the command is lost.
  desk.keyboard.fail("lose-reply");
  // The keyboard did reset itself, so a lost answer must not be reported as a failure.
  expect([await reset("confirm"), memory()]).toEqual([true, factory]);
  const active = profiles.currentProfile();
  expect([active?.name, active?.data.needsDeviceSeed, remapped(active), active?.data.keyColors]).toEqual([
    "Default profile",
    undefined,
    0,
    [],
  ]);
  // The user's own profile still has its one remap, and nothing is left marked as running.
  expect([remapped(own), state.profileBusy, profiles.factoryResetIsRunning()]).toEqual([1, false, false]);
});

test("if the keyboard refuses the reset, no profile changes", async () => {
  const { keyboard, profiles, own, reset, memory, logged } = await openDesk();
  const before = memory();
  keyboard.fail("busy", { times: 2 });
  expect([await reset("confirm"), profiles.currentProfile()?.id, memory()]).toEqual([false, own.id, before]);
  expect(logged("Factory reset failed")).not.toBe("");
});

test("a keyboard that disconnects before it was read fills Default when it reconnects", async () => {
  const desk = await openDesk();
  const { profiles, factory, own, reset, remapped, memory } = desk;
  desk.keyboard.fail("unplug", { after: 5 });
  // True although the keyboard is gone: it had accepted the reset, and Default stays a placeholder
  // until the next connection.
  expect(await reset("confirm")).toBe(true);
  expect(profiles.currentProfile()?.data.needsDeviceSeed).toBe(true);
  await desk.plugAgain();
  const active = profiles.currentProfile();
  expect([active?.name, active?.data.needsDeviceSeed, remapped(active), remapped(own)]).toEqual([
    "Default profile",
    undefined,
    0,
    1,
  ]);
  // The old profile's remap wasn't written back at the connection.
  expect(memory()).toEqual(factory);
});
