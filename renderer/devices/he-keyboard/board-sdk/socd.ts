/*
 * Reads and writes the keyboard's SOCD rules and the switch that turns them on. The rules form a
 * table of 20 slots with 4 bytes each: whether it is used, the mode, and the usages of both keys.
 * It is read in one answer but written in two pages, and profile import shares that page writer
 * with `setSocdData`.
 */
import type { SdkSocdRule } from "../sdk-types";
import { SOCD_MODES } from "../socd-protocol";
import { COMMAND, READ, WRITE } from "./commands";
import { requestFrame } from "./frames";
import type { Board } from "./link";
import { inRange } from "./values";

export const SOCD_SLOTS = 20;
const SLOTS_A_PAGE = 10;
const RULE = 4;
const READ_POWER = 0x81;
const WRITE_POWER = 0x01;

/** On US boards, Backslash as the second key has the usage of the neighboring key on other boards. */
const BACKSLASH = 49;
const US_BACKSLASH = 50;

export const SOCD = {
  async initSocdPower(board: Board): Promise<{ power: boolean }> {
    const [power] = await board.read(COMMAND.socd, READ_POWER);
    return { power: power === 1 };
  },

  async setSocdPower(board: Board, power: boolean): Promise<{ power: boolean }> {
    await board.write(COMMAND.socd, WRITE_POWER, [Number(power)]);
    return { power };
  },

  initSocdData: readRules,

  /** Replaces all rules. */
  async setSocdData(board: Board, list: readonly SdkSocdRule[], deviceType = "us") {
    // Starts as zeros, so slots that `list` doesn't mention are written as unused. If two rules
    // share a slot, the later one wins.
    const bytes = new Uint8Array(SOCD_SLOTS * RULE);
    for (const { index, model, keyCode1, keyCode2 } of list) {
      const second = deviceType === "us" && keyCode2 === BACKSLASH ? US_BACKSLASH : keyCode2;
      const rule = [
        1,
        inRange(model, 0, SOCD_MODES.length - 1, "An SOCD mode"),
        usage(keyCode1),
        usage(second),
      ];
      // Slot 12 starts at byte 48, which falls in the second page.
      bytes.set(rule, inRange(index, 0, SOCD_SLOTS - 1, "An SOCD slot") * RULE);
    }
    await writeSocdBytes(board, bytes);
    return { data: list };
  },

  async getSocdByIndex(board: Board, slot: number): Promise<{ data: SdkSocdRule } | null> {
    // An unused slot is absent from the rules, so it gives null.
    const data = (await readRules(board)).find(({ index }) => index === slot);
    return data ? { data } : null;
  },
};

async function readRules(board: Board): Promise<SdkSocdRule[]> {
  const bytes = await board.read(COMMAND.socd, READ);
  if (bytes.length !== SOCD_SLOTS * RULE) throw new Error("The keyboard's SOCD rules were incomplete.");
  return Array.from({ length: SOCD_SLOTS }, (_, index) => {
    const [used = 0, model = 0, keyCode1 = 0, second = 0] = bytes.subarray(index * RULE);
    // The slot number is attached before unused slots are dropped, so rules keep their own numbers
    // across gaps.
    return { used, index, keyCode1, keyCode2: second === US_BACKSLASH ? BACKSLASH : second, model };
  }).flatMap(({ used, ...rule }) => (used ? [rule] : []));
}

export async function writeSocdBytes(board: Board, bytes: Uint8Array): Promise<void> {
  const size = SLOTS_A_PAGE * RULE;
  for (const page of [0, 1]) {
    // Page 0 takes bytes 0 to 39 and page 1 bytes 40 to 79, so the caller must pass the whole
    // table.
    const data = bytes.subarray(page * size, (page + 1) * size);
    await board.send(requestFrame({ command: COMMAND.socd, sub: WRITE, page, data }));
  }
}

function usage(value: number): number {
  return inRange(value, 0, 0xff, "A key's usage");
}
