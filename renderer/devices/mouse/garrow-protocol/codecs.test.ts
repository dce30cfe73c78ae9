/*
 * Pins the byte formats of the protocol to fixed examples: request packets, DPI stage blocks, rate
 * and brightness codes, colors, shortcuts and macros. The functions under test turn plain values
 * into bytes and back, so no session or simulated mouse takes part. Checksums recur throughout: a
 * stored block adds up to 0x55 modulo 256, while a packet's sum also counts its report id.
 */
import { expect, test } from "vitest";
import { PB318_SPEC } from "../pb318";
import { bytes } from "../test/desk";
import {
  encodeTormakMacro,
  encodeTormakShortcut,
  parseTormakMacro,
  parseTormakShortcut,
} from "./action-blocks";
import { migrateTormakAssignment } from "./button-actions";
import { requestPacket, tormakPacketHasValidChecksum, valuePair } from "./packet";
import { detectTormakSensorId } from "./settings-record";
import { decodeStageBlock, encodeStageBlock } from "./stage-blocks";
import { tormakValueIsSupported } from "./store-map";
import {
  decodeIndicatorBrightness,
  decodeTormakReportRate,
  encodeIndicatorBrightness,
  encodeTormakReportRate,
  normalizeGarrowColor,
} from "./value-codes";

const wire = { size: 16, reportId: 8 };

test("request packets", () => {
  const read = requestPacket(0x08, [], { address: 0xfa, length: 6 }, wire);
  // The report id 8 plus 08, FA and 06 is 0x110, and 0x45 brings the low byte to 0x55. The length
  // is 6 although no data follow, since a read states how much it wants.
  expect(read).toEqual(bytes("08 00 00 FA 06 00 00 00 00 00 00 00 00 00 00 45"));
  const write = requestPacket(0x07, [4, 0x51], { address: 0xa9 }, wire);
  expect(write).toEqual(bytes("07 00 00 A9 02 04 51 00 00 00 00 00 00 00 00 46"));
  expect(tormakPacketHasValidChecksum(write)).toBe(true);
  expect(tormakPacketHasValidChecksum(write.with(15, 0x47))).toBe(false);
  expect(() => requestPacket(0x07, new Uint8Array(11), {}, wire)).toThrow("carries at most 10 data bytes");
});

test("a pair of stored bytes shows whether the firmware supports the value", () => {
  expect(valuePair(1)).toEqual([0x01, 0x54]);
  expect(["01 54", "00 00", "FF FF"].map((pair) => tormakValueIsSupported(bytes(pair), 0))).toEqual([
    true,
    false,
    false,
  ]);
});

// For the 3950, 800 DPI is 800 / 50 - 1 = 0x0F. The third byte has a nibble per axis, x in the low
// one: 24000 gives 0x1DF, whose ninth bit makes the nibble 4. At 60000 the step is 100 DPI, marked
// by the nibble's lowest bit: 0x257 gives 9. The 3955 stores DPI minus 1 in two bytes, low byte
// first.
test.each([
  ["3950", 800, 800, "0F 0F 00 37"],
  ["3950", 24000, 24000, "DF DF 44 53"],
  ["3950", 60000, 60000, "57 57 99 0E"],
  ["3950", 800, 60000, "0F 57 90 5F"],
  ["3955", 800, 60000, "1F 03 5F EA 00 EA"],
])("sensor %s: a stage of %i by %i DPI", (sensor, x, y, hex) => {
  expect(encodeStageBlock(sensor, x, y)).toEqual([...bytes(hex)]);
  expect(decodeStageBlock(sensor, bytes(hex))).toEqual({ x, y });
});

// Rates halfway between two steps go to the lower one: 1500 becomes 1000. Up to 1000 the code is
// 1000 / rate, above it rate / 125. Text that isn't a number gets the code of 1000 Hz.
test.each([
  [125, 8],
  [187.5, 8],
  [1000, 1],
  [1500, 1],
  [3000, 0x10],
  [8000, 0x40],
  ["fast", 1],
])("a report rate of %s has the code %i", (rate, code) => expect(encodeTormakReportRate(rate)).toBe(code));

test("report rates and indicator brightness are decoded as they were encoded", () => {
  expect([0, 1, 2, 8, 0x10, 0x40].map(decodeTormakReportRate)).toEqual([1000, 1000, 500, 125, 2000, 8000]);
  for (let level = 1; level <= 10; level += 1) {
    expect(decodeIndicatorBrightness(encodeIndicatorBrightness(level))).toBe(level);
  }
  expect([0x78, 0x7f, 0xf0, 0].map(decodeIndicatorBrightness)).toEqual([5, 5, 9, 1]);
});

test.each([
  [" #00FF80 ", "#00ff80"],
  ["RGB( 255 , 8 , 300 )", "#ff08ff"],
  ["blue", "#ff0000"],
])("the color %s is %s", (text, color) => expect(normalizeGarrowColor(text)).toBe(color));

test("swapped bytes in the actions of old profiles are corrected", () => {
  const params = [
    [0x01, 0x0800],
    [0x0a, 0x0c00],
    [0x01, 0x0108],
  ] as const;
  expect(params.map(([type, param]) => migrateTormakAssignment({ type, param }).param)).toEqual([
    0x0008, 0x0c00, 0x0108,
  ]);
});

test("shortcuts press in order and release in reverse", () => {
  const [ctrl, c] = [
    { type: 1, value: 4 },
    { type: 2, value: 0x1234 },
  ];
  expect(encodeTormakShortcut([ctrl])).toEqual(bytes("02 81 04 00 41 04 00 89"));
  const two = bytes("04 81 04 00 82 34 12 42 34 12 41 04 00 37");
  expect(encodeTormakShortcut([ctrl, c])).toEqual(two);
  expect(parseTormakShortcut(two)).toEqual([ctrl, c]);
  expect(parseTormakShortcut(two.with(5, 0x35))).toBeNull();
  // Six contexts would need 1 + 12 × 3 + 1 = 38 bytes. The block ends at 32, which leaves room for
  // five presses and their releases.
  expect(encodeTormakShortcut(Array(6).fill(ctrl))).toHaveLength(32);
  expect(() => encodeTormakShortcut([])).toThrow("at least one HID context");
});

test("a macro's checksum leaves out the name, and its delays begin with the high byte", () => {
  const macro = {
    name: "A",
    contexts: [
      { status: 0, type: 1, value: 4, delay: 20 },
      { status: 1, type: 1, value: 4, delay: 0 },
    ],
  };
  // The 31 bytes of name length and padded name stay out of the sum: 02 + 81 + 04 + 14 + 41 + 04 =
  // 0xE0, and 0x55 - 0xE0 is 0x75 modulo 256.
  const block = bytes(`01 41 ${"FF ".repeat(29)} 02 81 04 00 00 14 41 04 00 00 00 75`);
  expect(encodeTormakMacro(macro)).toEqual(block);
  expect(parseTormakMacro(block)).toEqual(macro);
  expect(parseTormakMacro(block.with(33, 5))).toBeNull();
  expect([0, 0xff].map((byte) => parseTormakMacro(new Uint8Array(384).fill(byte)))).toEqual([null, null]);
  expect(parseTormakMacro(encodeTormakMacro({}))).toEqual({ name: "", contexts: [] });
  // A euro sign takes three bytes in UTF-8, so ten of them fill the name and the x is one too
  // many.
  expect(() => encodeTormakMacro({ name: `${"€".repeat(10)}x` })).toThrow("at most 30 UTF-8 bytes");
});

test("a sensor with long codes is recognized by the blocks of all stages in use", () => {
  const spec = { ...PB318_SPEC, sensorCandidates: ["3950", "3955"] };
  const flash = new Uint8Array(256);
  flash[2] = 3;
  const stages = Uint8Array.from([0, 1, 2].flatMap(() => encodeStageBlock("3955", 800, 800)));
  expect(detectTormakSensorId(spec, flash, stages)).toBe("3955");
  // With 17 of 18 bytes the third block is incomplete, and two good blocks out of three aren't
  // enough.
  expect(detectTormakSensorId(spec, flash, stages.subarray(0, 17))).toBe("3950");
  expect(detectTormakSensorId(PB318_SPEC, flash, stages)).toBe("3950");
});
