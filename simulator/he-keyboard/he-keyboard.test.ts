/*
 * Tests the simulated keyboard from outside, by exchanging reports with it through a Desk and
 * comparing answers, stored memory, light and recorded violations. Scripts write reports in hex:
 * ">" is sent and "<" is expected, as command, sub-command, page, length and data, with the number
 * of pages in a run and the tag after "|". Trailing zeros are left out. Tables of scripts cover
 * conversations and faults, and single tests cover movement, colors and Game Lock.
 */
import { expect, test, vi } from "vitest";
import { steadyClock } from "../clock";
import type { PlugOptions } from "../firmware";
import type { HeKeyboard } from "./firmware";
import type { Memory } from "./memory";
import { Desk, passTimeAtOnce, pause } from "./test/desk";

const LARGE = "VE75VIRADU";
const ALUMINIUM = "DT61USQMHMHEARGB";
const PLASTIC = "DT61USQMHMHEPLRGB";
const ALUMINIUM_FIRMWARE = "VO61USQMJDLHEARGB";

const memoryOf = ({ keyboard }: Desk) => keyboard.memory() as Memory;
const ascii = (text: string) => Buffer.from(text).toString("hex");
/**
 * A key's action takes four bytes, so 14 keys fill a page of 56 (0x38).
 */
const noKeys = (count: number) => "00000000".repeat(count);

passTimeAtOnce();

/**
 * Name, board, plug options and script. In the last script two pages carry 7 + 9 = 16 bytes, which
 * are two trigger entries of eight, so an entry crosses the page border. Its refusal has the
 * sub-command ff, followed by the refused sub-command 00 and the reason 3, "outOfRange".
 */
const CONVERSATIONS: [string, string, PlugOptions, string][] = [
  [
    "the state of Game Lock and of the six-key limit",
    LARGE,
    {},
    `> 01
     < 01 00 0000 12  00 0000000000000000000000 80 07 1f 00 00 00
     > 03 00 0000 02  04 01 | 01 07
     < 03 00 0000 00 | 01 07
     > 01
     < 01 00 0000 12  00 0000000000000000000000 80 07 1f 04 00 01`,
  ],
  [
    "the product information of another board's firmware",
    PLASTIC,
    { firmware: ALUMINIUM_FIRMWARE },
    `> 0d
     < 0d 00 0000 28 ${ascii("VO61HE,US,HE,A,VO61USQMJDLHEARGB,3.22.03")}
     < 0d 00 0001 0c ${ascii("ORVANTA-HE/1")}`,
  ],
  [
    "an action of a key on the Fn layer",
    ALUMINIUM,
    {},
    `> 18 02 0009 18  00000000 00000000 00000000 00000000 00000000 12050200
     < 18 02 0009 00`,
  ],
  [
    "ten SOCD rules at a time",
    LARGE,
    {},
    `> 24 00 0001 28 ${"00".repeat(36)} 01 02 31 32
     < 24 00 0001 00
     > 24 80 0000 00 | 01 09
     < 24 80 0000 28 | 02 09
     < 24 80 0001 28 ${"00".repeat(36)} 01 02 31 32 | 02 09`,
  ],
  [
    "a write on two pages is stored completely or not at all",
    PLASTIC,
    {},
    `> 11 00 0000 07  05 0c 0154 0000 00 | 02 01
     < 11 00 0000 00 | 01 01
     > 11 00 0001 09  00 06 00 0155 0000 0000 | 02 02
     < 11 ff 0001 02 00 03 | 01 02`,
  ],
];

test.each(CONVERSATIONS)("%s", async (_name, modelKey, options, script) => {
  const desk = await Desk.with(modelKey, options);
  await desk.talk(script);
});

test("key settings are stored by key code, and a mouse action's bytes in their usual order", async () => {
  const desk = await Desk.with(ALUMINIUM);
  // Page 7 starts at slot 7 * 14 = 98, so the third action belongs to slot 100, the right Shift
  // key. Its bytes 12 05 02 00 are stored as 18, 2, 5, 0, with the middle two swapped.
  await desk.ask(`18 00 0007 38 ${noKeys(2)} 12050200 ${noKeys(11)}`);
  expect(memoryOf(desk).keys.ShiftRight?.base).toEqual([18, 2, 5, 0]);
  expect(memoryOf(desk).keys.KeyFn?.base).toEqual([1, 0, 0, 0]);
  expect(memoryOf(desk).keys.Minus?.fn).toEqual([0, 0x44, 0, 0]);
});

test("old firmware has no RS keys, and stores the action that is printed on a key as zeros", async () => {
  const desk = await Desk.with(LARGE, { firmware: "3.21.08" });
  await desk.talk("> 01 < 01 00 0000 12  00 0000000000000000000000 80 06 1f");
  // 29 is what Escape has printed on it, so it is stored as zeros, while 3b on F1 differs from the
  // printed action and is kept.
  await desk.ask(`18 00 0000 38 00290000 00000000 003b0000 ${noKeys(11)}`);
  expect(memoryOf(desk).keys).toMatchObject({
    Escape: { base: [0, 0, 0, 0] },
    F1: { base: [0, 0x3b, 0, 0] },
  });
});

test("a key moves gradually, and its depth is reported a thousand times a second", async () => {
  // The rate is measured with performance.now(), so this test needs time that really passes.
  vi.useRealTimers();
  const desk = await Desk.with(ALUMINIUM, {}, { clock: steadyClock() });
  await desk.ask("21 01 0000 01 01 | 01 05");
  const samples: Buffer[] = [];
  const travel = () => {
    // Ten hex digits are the five header bytes. Padding to 40 restores the zeros at the end, which
    // gives 20 bytes: five keys with two bytes of position and two of travel.
    samples.push(...desk.heard().map((report) => Buffer.from(report.slice(10).padEnd(40, "0"), "hex")));
    return samples.at(-1)?.readUInt16BE(2);
  };
  desk.keyboard.press("Space", 4);
  // 4 millimeters arrive as 40.
  await expect.poll(travel).toBe(40);
  const travels = samples.map((sample) => sample.readUInt16BE(2));
  expect(travels).toEqual(travels.toSorted((left, right) => left - right));
  // More than 15 values in between show that the key doesn't jump to its end.
  expect(travels.filter((travel) => travel > 0 && travel < 40).length).toBeGreaterThan(15);
  // The position is a row of 22 slots and a column: 5 * 22 + 6 = 116 for Space, which comes first,
  // followed by two neighbors on each side.
  const slots = [0, 4, 8, 12, 16].map((at) => (samples[0]?.[at] ?? 0) * 22 + (samples[0]?.[at + 1] ?? 0));
  expect(slots).toEqual([116, 114, 115, 117, 118]);

  // Reports per millisecond, as the distance from 1: 95 reports in 100 ms give 0.05. The first
  // heard() discards what arrived earlier.
  const rateError = async () => {
    desk.heard();
    const start = performance.now();
    await pause(100);
    return Math.abs(desk.heard().length / (performance.now() - start) - 1);
  };
  // Polling repeats the measurement, so a single slow stretch on a busy machine doesn't fail the
  // test.
  await expect.poll(rateError).toBeLessThan(0.2);

  desk.keyboard.release("Space");
  await expect.poll(travel).toBe(0);
  await pause(20);
  // Nothing is sent while the keys are at rest, although the stream is still on.
  expect(desk.heard()).toEqual([]);
});

test("key colors that are written during an effect turn the light off until an effect is written", async () => {
  const desk = await Desk.with(LARGE);
  const keyboard = desk.keyboard.firmware as HeKeyboard;
  const effect = (mode: string) => desk.ask(`06 00 0000 0c 00 ${mode} 04 04 00 00 ff0000 000000 | 01 01`);
  const lights = [keyboard.light];
  // A layer has 132 slots * 3 = 396 bytes, which is seven pages of 56 and one of 4. Sub-command 01
  // writes layer 1.
  for (let page = 0; page < 8; page += 1) {
    await desk.ask(`09 01 000${page} ${page < 7 ? "38" : "04"} 0a0b0c0d | 08 01`);
  }
  lights.push(keyboard.light);
  // 0a is KEY_COLORS, which makes the stored colors visible.
  await effect("0a");
  lights.push(keyboard.light);
  await effect("03");
  lights.push(keyboard.light);
  expect(lights).toEqual(["effect", "off", "colors", "effect"]);
  expect(memoryOf(desk).keys.Escape?.colors[1]).toEqual([10, 11, 12]);
});

test("Fn + Win switches Game Lock if the keyboard still has an Fn key", async () => {
  const desk = await Desk.with(PLASTIC);
  const press = async () => {
    desk.keyboard.press("KeyFn+MetaLeft");
    await pause(60);
    desk.keyboard.release("KeyFn+MetaLeft");
    await pause(60);
    // Twelve digits are the header and the first data byte, which is 01 while Game Lock is on.
    return desk.heard().map((report) => report.slice(0, 12));
  };
  expect(await press()).toEqual(["010000001201"]);
  expect(await press()).toEqual(["010000001200"]);
  // Zeros for slots 112 to 125 remove the action of the Fn key, and with it the combination.
  await desk.ask(`18 00 0008 38 ${"00".repeat(56)}`);
  expect(await press()).toEqual([]);
});

const writeKeys = `> 18 00 0000 38 00050000 00060000 ${noKeys(12)}
  < 18 00 0000 00`;
/** Returns the beginning of the key map's first page. */
const firstPage = async (desk: Desk) => (await desk.ask("18 80"))[0]?.slice(10);

/** Fault, request, and what the keyboard has stored afterwards. */
const SPOILED: [string, string, (desk: Desk) => Promise<unknown>, unknown][] = [
  [
    "busy",
    "> 04 00 0000 01 08 | 01 01 < 04 ff 0000 02 00 06 | 01 01",
    async (desk) => memoryOf(desk).pollRate,
    1,
  ],
  ["skipped-key", writeKeys, firstPage, "000000000006"],
  [
    "forgotten-write",
    writeKeys,
    async (desk) => {
      const before = await firstPage(desk);
      await pause(500);
      return [before, await firstPage(desk)];
    },
    ["000500000006", ""],
  ],
  [
    "partial-triggers",
    "> 11 00 0000 08 05 00 0001 0000 0000 | 01 01 < 11 00 0000 00 | 01 01",
    async (desk) => memoryOf(desk).keys.F4?.trigger.actuation,
    15,
  ],
];

test.each(SPOILED)("fault: %s", async (fault, script, look, expected) => {
  const desk = await Desk.with(LARGE);
  // The fault applies to the first request of the script, so the reads in `look` are undisturbed.
  desk.keyboard.fail(fault);
  await desk.talk(script);
  expect(await look(desk)).toEqual(expected);
});

test("faults: missing-page, stale-page", async () => {
  const desk = await Desk.with(LARGE);
  const pages = await desk.ask("18 82");
  // 132 slots * 4 bytes = 528, which takes ten pages.
  expect(pages).toHaveLength(10);
  desk.keyboard.fail("missing-page");
  expect(await desk.ask("18 82")).toEqual(pages.slice(0, -1));
  const information = await desk.ask("01");
  desk.keyboard.fail("stale-page");
  // The stale page still has its header, with the length 12, but its data is blank.
  expect(await desk.ask("01")).toEqual(["0100000012", ...information]);
});

test("mistakes that could cause problems with a real keyboard are recorded", async () => {
  const desk = await Desk.with(LARGE);
  await desk.ask("77");
  await desk.ask("04 00 0000 02 08 08 | 01 01");
  // parseRequest fills the absent bytes with 0, so this is recorded for its length and still
  // handled as command 01.
  await desk.device.sendReport(1, Uint8Array.of(1));
  const hasty = new Uint8Array(63).fill(0x18, 0, 1).fill(0x80, 1, 2);
  // Both requests leave without waiting for an answer, so the second falls into the transfer time
  // of the first.
  await Promise.all([desk.device.sendReport(1, hasty), desk.device.sendReport(1, hasty)]);
  expect(desk.keyboard.violations()).toEqual([
    "Command 77/00: unknown",
    "Command 04/00: 2 bytes of data",
    "Report of 1 bytes",
    "Command 18 before the answer to command 18 had arrived",
  ]);
});
