/*
 * Checks the byte layouts of the mouse's frames, button table, lighting table and macros. Expected
 * bytes are written out beside the round trips, because an encoder and a decoder with the same
 * mistake would still agree with each other. The lighting cases apply a change to a prepared table
 * and compare all positions, so a byte that changes by accident is noticed too.
 */
import { expect, test } from "vitest";
import { TORMAK_V2_SPEC } from "../tormak-v2";
import { entryBytes, parseTormakV2ButtonTable, TORMAK_V2_BUTTON_ASSIGNMENTS } from "./button-table";
import {
  createTormakV2LongPayload,
  createTormakV2ShortPayload,
  parseDpiNotice,
  parseShortAnswer,
  parseTormakV2LongPayload,
} from "./frames";
import {
  defaultTormakV2LightingTable,
  encodeTormakV2LightingTable,
  type LightingTableSettings,
  parseTormakV2LightingTable,
} from "./lighting-table";
import { encodeTormakV2Macro, parseTormakV2Macro } from "./macro-table";

// A short payload has room for the command and four parameters, so the last 4 is dropped. A long
// one has 7 bytes of header and 512 of data, 519 in all. Its length is stored high byte first: 512
// becomes 2, 0.
test("short and long payloads", () => {
  expect([...createTormakV2ShortPayload(0x1a, [7, 1, 2, 3, 4])]).toEqual([0x1a, 7, 1, 2, 3]);
  // The length in the header can be given separately: it says 123 here, though the data has two
  // bytes.
  const long = createTormakV2LongPayload(0x11, Uint8Array.of(0x64, 9), 123);
  expect(long).toHaveLength(519);
  expect([...long.subarray(0, 10)]).toEqual([0x11, 0, 123, 0, 0, 0, 0, 0x64, 9, 0]);
  expect([...createTormakV2LongPayload(0x30, new Uint8Array(512)).subarray(0, 3)]).toEqual([0x30, 2, 0]);
  expect(() => createTormakV2LongPayload(0x30, new Uint8Array(513))).toThrow("cannot exceed 512 bytes");
});

test("answers are valid with and without their report id, if they are complete and for this command", () => {
  const values = [1, 0, 0, 0];
  expect([...parseShortAnswer([5, 2, ...values], 2)]).toEqual(values);
  expect([...parseShortAnswer(new DataView(Uint8Array.of(2, ...values).buffer), 2)]).toEqual(values);
  expect(() => parseShortAnswer([5, 2, ...values], 0x1a)).toThrow("command 0x1a returned an invalid short");
  // These are 7 bytes of header and 115 of data. Each byte after the command equals its position,
  // so a slice that starts at the wrong place can't pass.
  const table = Uint8Array.from({ length: 122 }, (_, index) => (index === 0 ? 0x11 : index));
  expect(parseTormakV2LongPayload([4, ...table], 0x11, 115)).toEqual(table.slice(7));
  // The command is missing here as well, but the length is checked first.
  expect(() => parseTormakV2LongPayload(table.subarray(1), 0x11, 115)).toThrow(
    "returned 121 bytes; 122 are required.",
  );
  expect(() => parseTormakV2LongPayload(table.with(0, 0x21), 0x11, 115)).toThrow(
    "Expected TORMAK V2 command 0x11, received 0x21.",
  );
});

// Profile and stage count from 1 in the notice and from 0 in the result, and 0 stays 0. The 3327
// has steps of 100, so code 7 means (7 + 1) * 100 = 800 DPI. Code 255 would be 25600 and is
// limited to 12000.
test.each([
  [[2, 3, 7, 15], { profile: 1, stage: 2, x: 800, y: 1600 }],
  [[0, 0, 0, 255], { profile: 0, stage: 0, x: 100, y: 12000 }],
  [[1, 1, 7], null],
])("the notice %j", (bytes, notice) =>
  expect(parseDpiNotice(Uint8Array.from(bytes), "3327")).toEqual(notice),
);

/** Returns a table with a value in every byte, if that byte allows one. */
function fullTable(): Uint8Array<ArrayBuffer> {
  const table = Uint8Array.from({ length: 115 }, (_, index) => (index * 7) % 120);
  table.set([0x64, 0x93, 0xf3, 0x35, 0x5a]);
  // The pattern would put 75 here, but this is the mode, which goes no higher than 10.
  table.set([9], 45);
  table.set([5], 53);
  return table;
}

test("a table that is decoded and encoded again doesn't change", () => {
  // The table is also the base of the encoding, which keeps bytes that the settings don't mention.
  const table = fullTable();
  expect(encodeTormakV2LightingTable(parseTormakV2LightingTable(table), table)).toEqual(table);
});

test("the factory's table", () => {
  const table = defaultTormakV2LightingTable();
  // 0x15 is the current stage, counted from 1, and the number of stages. In 0xe0 a set bit turns a
  // stage off, here the last three of eight. The codes 3 to 119 mean 400 to 12000 DPI.
  expect([...table.subarray(0, 13)]).toEqual([0x64, 0, 4, 0x15, 0xe0, 3, 7, 15, 31, 63, 119, 119, 119]);
  expect(parseTormakV2LightingTable(table)).toMatchObject({
    reportRate: 1000,
    dpiStageCount: 5,
    lighting: { mode: 2, color: "#ff0000", brightness: 4, extended: { blinkColors: ["#ff0000", "#0000ff"] } },
    dpiLighting: { state: true },
  });
});

/** The bytes that a change writes, by position. */
test.each<[string, LightingTableSettings, Record<number, number>]>([
  ["nothing", { xySeparate: true }, {}],
  ["mode", { xySeparate: true, lighting: { mode: 30 } }, { 45: 10 }],
  ["one half", { xySeparate: true, lighting: { extended: { breathingSpeed: 3 } } }, { 52: 3 }],
  ["direction", { xySeparate: true, lighting: { extended: { flowDirection: true } } }, { 47: 0xd9 }],
  ["brightness", { xySeparate: true, lighting: { brightness: 2 } }, { 48: 0x20 }],
  [
    "switches",
    { xySeparate: true, lighting: { state: false }, dpiLighting: { state: false } },
    { 114: 0x4f },
  ],
  ["bad color", { xySeparate: true, lighting: { color: "#abc" } }, { 49: 0, 50: 0, 51: 0 }],
  ["color", { xySeparate: true, lighting: { color: " #0A0B0C " } }, { 49: 10, 50: 11, 51: 12 }],
  ["no axes apart", { dpiStages: [{ x: 800, y: 800 }] }, { 2: 0x73, 5: 7, 13: 7 }],
  ["axes apart", { dpiStages: [{ x: 800, y: 1600 }] }, { 5: 7, 13: 15 }],
  ["stages", { xySeparate: true, currentDpiStage: 6, dpiStageCount: 9 }, { 3: 0x78 }],
  ["enabled", { xySeparate: true, dpiStages: [{ enabled: false }, { enabled: true }] }, { 4: 0x59 }],
])("encoding: %s", (_name, settings, expected) => {
  // Out-of-range numbers are limited: stage 6 and count 9 become 0x78, which is stage 7 counted
  // from 1 and a count of 8. Without `xySeparate`, equal axes clear the top bit of byte 2, so 0xf3
  // becomes 0x73.
  const table = fullTable();
  const changed = encodeTormakV2LightingTable(settings, table);
  const differing = [...changed].flatMap((byte, index) => (byte === table[index] ? [] : [[index, byte]]));
  expect(Object.fromEntries(differing)).toEqual(expected);
});

test("tables that are too short, and a rate that the mouse lacks", () => {
  expect(() => parseTormakV2LightingTable(new Uint8Array(114))).toThrow("must contain 115 bytes");
  expect(() => parseTormakV2ButtonTable(new Uint8Array(79))).toThrow("must contain 80 bytes");
  // A wrong rate is refused, not limited like a stage count.
  expect(() => encodeTormakV2LightingTable({ reportRate: 2000 })).toThrow("125, 250, 500, or 1000 Hz");
});

// A parameter is written low byte first, except for a key, whose modifier comes first. A macro
// ignores its parameter and takes the slot after its index, at most 12. Given `bytes` win over the
// type, but only if there are at least four.
test.each([
  [{ type: 0x11, param: 4 }, 3, [0x11, 4, 0, 0]],
  [{ type: 0x21, param: 0x0204 }, 3, [0x21, 2, 4, 0]],
  [{ type: 0x42, param: 0x030201 }, 3, [0x42, 1, 2, 3]],
  [{ type: 0x70, param: 9 }, 3, [0x70, 4, 2, 1]],
  [{ type: 0x70 }, 15, [0x70, 12, 2, 1]],
  [{ type: 1, bytes: [0x41, 2, 0, 0, 9] }, 3, [0x41, 2, 0, 0]],
  [{ bytes: [0x41, 2] }, 3, [0, 0, 0, 0]],
])("the action %j of entry %i", (action, index, bytes) =>
  expect(entryBytes(index, action, TORMAK_V2_SPEC)).toEqual(bytes),
);

test("presets read as they are written", () => {
  const wheelDown = TORMAK_V2_BUTTON_ASSIGNMENTS.find(({ id }) => id === "wheel-down");
  expect(wheelDown).toMatchObject({ type: 0x12, param: 0xff, bytes: [0x12, 0xff, 0, 0], advanced: false });
  const [entry] = parseTormakV2ButtonTable(Uint8Array.of(0x70, 1, 2, 1, ...Array(76).fill(0)));
  expect(entry).toEqual({ index: 0, type: 0x70, param: 0x010201, bytes: [0x70, 1, 2, 1], supported: true });
});

test("macros hold 169 actions of three bytes", () => {
  const action = { status: 1, type: 2, delay: 0x345, value: 0x67 };
  const table = encodeTormakV2Macro({ slot: 4, contexts: [action, { type: 0, delay: 5000 }] });
  // 0xa3 packs status 1 in the top bit, type 2 in the next three and the upper 4 bits of the delay
  // 0x345. In the second action, type 0 is raised to 1 and the delay 5000 is limited to 0xfff.
  expect([...table.subarray(0, 9)]).toEqual([4, 0, 2, 0xa3, 0x45, 0x67, 0x1f, 0xff, 0]);
  expect(parseTormakV2Macro(table)?.contexts[0]).toEqual(action);
  const full = encodeTormakV2Macro({ contexts: Array(169).fill({ ...action, value: 255 }) });
  // The last action ends at byte 509, as 3 + 169 * 3 = 510, so two bytes of the 512 stay zero.
  expect([...full.subarray(508)]).toEqual([0x45, 255, 0, 0]);
  expect(() => encodeTormakV2Macro({ contexts: Array(170).fill(action) })).toThrow("up to 169 actions");
  // Byte 2 is the number of actions, and 200 is more than a table can hold.
  expect(parseTormakV2Macro(table.with(2, 200))).toBeNull();
});
