/*
 * Checks that a key's action comes back after the simulated keyboard accepts a write and then
 * forgets it. The desk hides the difference between macros and MT keys, so the same steps run for
 * both. Each test causes the loss, confirms it, lets the user do one thing from CHOICES and looks
 * at the keyboard's memory again later.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { Memory } from "../../../simulator/he-keyboard/memory";
import { pause } from "../../devices/hid/pause";
import { openKeyboardDesk } from "../../features/profiles/test/keyboard-desk";
import { passing } from "../../studio/test/time";
import { pressAdvanced } from "./test/press-advanced";

// With fake timers the pauses take no real time, so tasks that wait are wrapped in passing.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

type Desk = Awaited<ReturnType<typeof openDesk>>;

async function openDesk(kind: string) {
  const desk = await openKeyboardDesk();
  const { state, dom, page, profiles, indexOf } = desk;
  const advanced = pressAdvanced(desk);
  const isMacro = kind === "macro";
  page.navigation.setTab("keymap");
  page.keymap.refreshKeySelects();
  state.profiles.push({ id: "other", name: "Other", data: profiles.snapshotProfileState() });
  return {
    ...desk,
    /** Gives a key an action that presses another one. */
    bind(code: string, output: string) {
      page.selection.setGestureSelection([indexOf(code)]);
      const field = dom.advancedRemaps.querySelector<HTMLSelectElement>(
        '[data-advanced-remap="mt"] [data-advanced-field="keyA"]',
      );
      // Sets both selects, so that this step needn't know which one the kind reads.
      for (const select of [field, dom.macroKeySelect]) if (select) select.value = output;
      return passing(isMacro ? advanced.applyMacro() : advanced.applyAdvancedKey("MT"));
    },
    read: () => passing(isMacro ? advanced.readMacros() : advanced.readAdvancedKeys("MT")),
    remove: () => passing(isMacro ? advanced.deleteMacro() : advanced.deleteAdvancedKey("MT")),
    /** Returns the usage that a key's action presses first, or null without such an action. */
    plays(code: string) {
      const { keys, macros, advancedKeys } = desk.keyboard.memory() as Memory;
      // The first two numbers are used as type and slot: [16, 2] leads to the first step of
      // macros[2], and [23, 2] to the first key of advancedKeys[2].
      const [type, slot = 0] = keys[code]?.base ?? [];
      if (type === 16) return macros[slot]?.steps[0]?.action[1] ?? null;
      return type === 23 ? (advancedKeys[slot]?.keys[0]?.action[1] ?? null) : null;
    },
  };
}

const CHOICES: [what: string, act: (desk: Desk) => Promise<unknown>][] = [
  ["waits", async () => {}],
  ["reads them", ({ read }) => read()],
  ["chooses another profile", ({ profiles }) => passing(profiles.selectLocalProfile("other"))],
  [
    "gives another key one and chooses another profile",
    async ({ bind, profiles }) => {
      // The hardest case: the lost action's slot looks free, so this new action could land in it
      // and KeyJ would then play KeyX.
      await bind("KeyW", "KeyX");
      await passing(profiles.selectLocalProfile("other"));
    },
  ],
];

describe.each(["macro", "advanced key"])("a key gets its %s back if the keyboard loses it", (kind) => {
  test.each(CHOICES)("and the user %s", async (_what, act) => {
    const desk = await openDesk(kind);
    const { keyboard, bind, plays } = desk;
    keyboard.fail("forgotten-write");
    expect(await bind("KeyJ", "KeyY")).toBe(true);
    await passing(pause(700));
    // Proves that the loss happened. Without it, the last check would also pass if the keyboard
    // had kept the write.
    expect(plays("KeyJ")).toBe(null);
    await act(desk);
    await passing(pause(9000));
    // 0x1c is the HID usage of Y, the output that KeyJ was given.
    expect([plays("KeyJ"), keyboard.violations()]).toEqual([0x1c, []]);
  });
});
