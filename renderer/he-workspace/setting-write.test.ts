/*
 * Runs `writeSetting` for the polling rate against a simulated keyboard with faults. `openRates`
 * supplies the write, the read and the comparison, and the tests look at the returned result as
 * well as the keyboard's memory.
 */
import { expect, test } from "vitest";
import type { Memory } from "../../simulator/he-keyboard/memory";
import { passTimeAtOnce } from "../../simulator/he-keyboard/test/desk";
import type { HeSdkManager } from "../devices/he-keyboard/sdk-types";
import { OV75_RILO_LAYOUT } from "../registry";
import { openKeymapDesk } from "./keymap/test/keyboard";
import { readPollRate } from "./performance/poll-rate";
import { writeSetting } from "./setting-write";

passTimeAtOnce();

async function openRates() {
  const desk = await openKeymapDesk(OV75_RILO_LAYOUT);
  const setRate = (rate: number) =>
    writeSetting(desk, "Polling rate", {
      groups: ["pollRate"],
      write: (manager: HeSdkManager) => manager.setPollRate(rate),
      read: async (manager) => (await readPollRate(manager)).pollRate,
      // The empty string means accepted. Any other text becomes the reason in the log.
      refusal: (held) => (held === rate ? "" : `It is ${held}.`),
    });
  return { ...desk, setRate, stored: () => (desk.keyboard.memory() as Memory).pollRate };
}

test.each(["busy", "lose-request", "lose-reply", "ignore-write"])(
  "a write that fails once (%s) is repeated, but never after a later one",
  async (fault) => {
    const { keyboard, setRate, stored } = await openRates();
    keyboard.fail(fault);
    expect([await setRate(4), stored()]).toEqual([{ taken: true, refused: false, held: 4 }, 4]);
    keyboard.fail(fault);
    // Started together, so a repeated write of 2 has to finish before 8 is written.
    await Promise.all([setRate(2), setRate(8)]);
    expect(stored()).toBe(8);
  },
);

test("a write that never arrives returns what the keyboard has, if it can be read", async () => {
  const { keyboard, setRate, stored, logged } = await openRates();
  const before = stored();
  // Nine is more than the two tries that `writeSetting` makes, so neither gets through.
  keyboard.fail("ignore-write", { times: 9 });
  // `refused` is true because the keyboard is still connected, and `held` comes from the read
  // after the failed write.
  expect(await setRate(4)).toEqual({ taken: false, refused: true, held: before });
  expect(logged.at(-1)).toBe(`Polling rate failed: It is ${before}.`);
});
