/*
 * Runs `writeRepeatable` against a simulated keyboard that fails once, and compares the result
 * with the rate in its memory.
 */
import { expect, test } from "vitest";
import type { Memory } from "../../simulator/he-keyboard/memory";
import { passTimeAtOnce } from "../../simulator/he-keyboard/test/desk";
import { OV75_RILO_LAYOUT } from "../registry";
import { openKeymapDesk } from "./keymap/test/keyboard";
import { writeRepeatable } from "./repeatable-write";

passTimeAtOnce();

test.each(["busy", "lose-request", "lose-reply"])(
  "a write that fails once (%s) is made again, but never over a later one",
  async (fault) => {
    const desk = await openKeymapDesk(OV75_RILO_LAYOUT);
    const setRate = (rate: number) =>
      writeRepeatable(desk, "Polling rate", (manager) => manager.setPollRate(rate));
    const stored = () => (desk.keyboard.memory() as Memory).pollRate;
    desk.keyboard.fail(fault);
    expect([await setRate(4), stored()]).toEqual([{ pollRate: 4 }, 4]);
    desk.keyboard.fail(fault);
    // Both writes are started without waiting. If the second try for 2 came after the write of 8,
    // the keyboard would end with 2.
    await Promise.all([setRate(2), setRate(8)]);
    expect(stored()).toBe(8);
  },
);
