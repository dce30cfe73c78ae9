/*
 * Checks the byte layouts of the Selka protocol without a mouse. Three complete frames serve as
 * fixtures: they are parsed into settings, and the encoders' results are compared with them byte
 * by byte. Macros go through a round trip, in which the written pages are rebuilt into the single
 * frame that the parser expects. The remaining tests cover events, labels and key codes.
 */
import { describe, expect, test } from "vitest";
import { bytes } from "../test/desk";
import {
  applySelkaChecksum,
  createSelkaFeaturePayload,
  createSelkaReadRequest,
  decodeSelkaEvent,
  isGranted,
  isValidFrame,
  normalizeSelkaFrame,
} from "./frames";
import { encodeSelkaMacro, normalizeSelkaMacro, parseSelkaMacro, selkaMacroMatches } from "./macros";
import {
  encodeSelkaButtonRecord,
  encodeSelkaDpiTable,
  encodeSelkaPolling,
  encodeSelkaPreferences,
  normalizeSelkaDpi,
  parseSelkaButtonTable,
  parseSelkaDpiTable,
  parseSelkaPreferences,
  type SelkaDpiChanges,
  type SelkaPreferenceChanges,
} from "./tables";
import {
  describeSelkaAction,
  SELKA_BUTTON_ASSIGNMENTS,
  SELKA_KEYS,
  selkaKeyLabel,
  selkaShortcutLabel,
  selkaUsageForKeyboardCode,
} from "./vocabulary";

/**
 * Stage n, from 0, has its low DPI byte at 8 + n, its high byte at 16 + n and its colour at 25 +
 * 3n. Stage 0 is 0x0320, or 800. Byte 5 has one bit for each enabled stage, and byte 24 is the
 * active stage from 1, so 2 means stage 1. The content adds up to 3097, the 0x0C19 at the end.
 */
const DPI = bytes(
  `04 34 01 10 10 3F 00 00 20 40 60 C0 40 80 00 00 03 06 09 12 1F 3E 00 00 02
   FF 00 00 00 FF 00 00 00 FF 00 FF FF FF FF 00 FF 00 FF 00 00 00 00 00 00 00 0C 19`,
);
/**
 * Deep sleep is split over the high halves of bytes 4 and 5: 0x00 and 0xA0 give 0x0A, or 10
 * minutes. Byte 10 counts steps of 2 ms, so 4 is a debounce of 8 ms.
 */
const PREFERENCES = bytes("05 0D 01 00 00 A0 00 00 00 0A 04 00 AE");
/**
 * The record of slot n starts at byte 3n, so slot 9 with its 0x0D is at byte 27.
 */
const BUTTONS = bytes(
  `08 3B 01 02 00 00 03 00 00 04 00 00 05 00 00 06 00 00 ${"00 ".repeat(9)} 0D 00 00 ${"00 ".repeat(21)}
   09 00 00 0A 00 00 00 34`,
);

test("payloads have the full length, without their report id", () => {
  const request = createSelkaReadRequest(0x08, 59);
  expect([request.length, ...request.subarray(0, 5)]).toEqual([131, 8, 0x3b, 0, 1, 0]);
  // The frame's id 0x04 is dropped, so each byte moves down by one and the checksum from byte 50
  // is found at 49. Zeros fill the rest.
  const write = createSelkaFeaturePayload(DPI);
  expect([write.length, ...write.subarray(0, 2), ...write.subarray(49, 52)]).toEqual([
    131, 0x34, 1, 0x0c, 0x19, 0,
  ]);
});

test("frames are read with and without their report id", () => {
  const padded = new Uint8Array(131);
  padded.set(DPI.subarray(1));
  expect(normalizeSelkaFrame(padded, 4, 52)).toEqual(DPI);
  // The two extra bytes at the end must be cut off.
  expect(normalizeSelkaFrame(new DataView(Uint8Array.of(...DPI, 0, 0).buffer), 4, 52)).toEqual(DPI);
  expect(normalizeSelkaFrame(BUTTONS, 4, 52)).toBeNull();
  // A leading 0xA0 is the report id, and the status follows it. Otherwise the first byte is the
  // status.
  expect([[0xa0, 1], [1, 0], [0xa0, 0], [0], null].map(isGranted)).toEqual([true, true, false, false, false]);
});

// The damaged DPI table has one byte raised by 1 under its old checksum. Polling and profiles are
// guarded by inverse bytes instead: 01 needs FE. An erased macro passes although its sum is wrong,
// because 0xFF in byte 3 marks an empty slot, which is a proper answer.
test.each<[string, Uint8Array<ArrayBuffer> | null, reportId: number, param: number, boolean]>([
  ["a DPI table", DPI, 4, 1, true],
  ["another profile's", DPI, 4, 2, false],
  ["a damaged one", DPI.with(9, 0x41), 4, 1, false],
  ["preferences", PREFERENCES, 5, 1, true],
  ["buttons", BUTTONS, 8, 1, true],
  ["polling", bytes("06 09 01 01 FE 00 00 00 00"), 6, 1, true],
  ["damaged polling", bytes("06 09 01 01 FF 00 00 00 00"), 6, 1, false],
  ["profiles", bytes("0C 06 01 FE 01 FE"), 0x0c, 0, true],
  ["damaged profiles", bytes("0C 06 01 FF 01 FE"), 0x0c, 0, false],
  ["an erased macro", Uint8Array.of(9, 131, 5, ...Array(128).fill(0xff)), 9, 5, true],
  ["another report", DPI, 5, 1, false],
  ["nothing", null, 4, 1, false],
])("valid or not: %s", (_name, frame, reportId, param, valid) =>
  expect(isValidFrame(reportId, frame, param)).toBe(valid),
);

// The bytes are model, code and two values. Only the fourth case starts with the report id 03,
// which is removed because the data has five bytes. Battery state 4 and stage 7 are out of range,
// so both become "other".
test.each([
  ["07 41 03 57", { type: "battery", level: 87, charging: true, full: false }],
  ["07 41 04 57", { type: "other" }],
  ["07 50 01 04", { type: "acknowledgement", status: 1, reportId: 4 }],
  ["03 07 10 02 00", { type: "stage", stage: 1 }],
  ["07 10 07 00", { type: "other" }],
  ["07 80 02 00", { type: "profile", profile: 2 }],
])("the event %s", (hex, event) => expect(decodeSelkaEvent(bytes(hex))).toEqual({ modelId: 7, event }));

test("tables are decoded into settings", () => {
  expect(parseSelkaDpiTable(DPI)).toMatchObject({
    lod: 1,
    motionSync: true,
    angleSnapping: false,
    currentStage: 1,
  });
  expect(parseSelkaDpiTable(DPI).stages.map(({ dpi }) => dpi)).toEqual([800, 1600, 2400, 4800, 8000, 16000]);
  expect(parseSelkaPreferences(PREFERENCES)).toMatchObject({
    deepSleepMinutes: 10,
    sleepHalfMinutes: 10,
    debounceMs: 8,
  });
  // Slots whose action is 0 are left out, which is why the list jumps from 5 to 9.
  expect(parseSelkaButtonTable(BUTTONS).map(({ slot, type }) => [slot, type])).toEqual([
    [1, 2],
    [2, 3],
    [3, 4],
    [4, 5],
    [5, 6],
    [9, 13],
    [17, 9],
    [18, 10],
  ]);
});

/** Returns the bytes that a change writes, by position, without the checksum at the end. */
function differences(before: Uint8Array, after: Uint8Array): Record<number, number> {
  expect(applySelkaChecksum(after)).toEqual(after);
  // The last two bytes are the checksum, which would otherwise show up in nearly every expected
  // result.
  return Object.fromEntries(
    [...after.subarray(0, -2)].flatMap((byte, index) => (byte === before[index] ? [] : [[index, byte]])),
  );
}

describe("changes of the DPI table", () => {
  // 16000 is 0x3E80, so one stage changes two separate bytes. "red" can't be read as a colour and
  // is written as black; two of its bytes were zero already. Switching stage 3 off clears bit 3,
  // from 0x3F to 0x37. Lift-off 9 is limited to 2, in the high half of byte 3.
  test.each<[SelkaDpiChanges, Record<number, number>]>([
    [{ stages: { 2: { dpi: 16000 } } }, { 10: 0x80, 18: 0x3e }],
    [{ stages: { 0: { color: "00ff80" } } }, { 25: 0, 26: 0xff, 27: 0x80 }],
    [{ stages: { 0: { color: "red" } } }, { 25: 0 }],
    [{ stages: { 3: { enabled: false } } }, { 5: 0x37 }],
    [{ currentStage: 5 }, { 24: 6 }],
    [{ angleSnapping: true }, { 3: 0x11 }],
    [{ motionSync: false, rippleControl: true }, { 4: 0x01 }],
    [{ lod: 9 }, { 3: 0x20 }],
  ])("%j", (changes, expected) =>
    expect(differences(DPI, encodeSelkaDpiTable(DPI, changes))).toEqual(expected),
  );

  test("the active stage stays on", () => {
    expect(() => encodeSelkaDpiTable(DPI, { stages: { 1: { enabled: false } } })).toThrow(
      "The active DPI stage must stay enabled.",
    );
    // With all stages off, the message about the last stage wins over the one about the active
    // stage.
    const off = Object.fromEntries([0, 1, 2, 3, 4, 5].map((stage) => [stage, { enabled: false }]));
    expect(() => encodeSelkaDpiTable(DPI, { stages: off })).toThrow("Keep at least one DPI stage enabled.");
    // None of these bytes names one of the six stages. 34 is the tricky one: shift counts in
    // JavaScript wrap at 32, so `1 << 33` equals `1 << 1` and would wrongly find stage 1 enabled.
    for (const active of [0, 7, 34]) {
      expect(() => encodeSelkaDpiTable(DPI.with(24, active), { lod: 1 })).toThrow("must stay enabled");
    }
    expect(() => encodeSelkaDpiTable(BUTTONS, {})).toThrow("A fresh Selka DPI table is required.");
  });
});

// 45 minutes is 0x2D, split into 0x20 and 0xD0. 90 is limited to 60, or 0x3C. An odd debounce is
// rounded up to the next 2 ms step, so 5 ms becomes 3 steps, and 60 ms stops at 25.
test.each<[SelkaPreferenceChanges, Record<number, number>]>([
  [{ deepSleepMinutes: 45 }, { 4: 0x20, 5: 0xd0 }],
  [{ deepSleepMinutes: 90 }, { 4: 0x30, 5: 0xc0 }],
  [{ sleepHalfMinutes: 0 }, { 9: 1 }],
  [{ debounceMs: 5 }, { 10: 3 }],
  [{ debounceMs: 3 }, { 10: 2 }],
  [{ debounceMs: 60 }, { 10: 25 }],
])("preferences: %j", (changes, expected) =>
  expect(differences(PREFERENCES, encodeSelkaPreferences(PREFERENCES, changes))).toEqual(expected),
);

test("polling and button records", () => {
  expect(encodeSelkaPolling(1, 500)).toEqual(bytes("06 09 01 02 FD 00 00 00 00"));
  expect(() => encodeSelkaPolling(1, 2000)).toThrow("OV SELKA supports 125, 250, 500, 1000 Hz.");
  const changed = encodeSelkaButtonRecord(BUTTONS, 9, [0x11, 1, 6]);
  expect(differences(BUTTONS, changed)).toEqual({ 27: 0x11, 28: 1, 29: 6 });
  expect(() => encodeSelkaButtonRecord(BUTTONS, 9, [0, 1, 6])).toThrow("three bytes with a non-zero action");
});

test("DPI values are multiples of 50", () => {
  // 75 lies halfway and goes up to 100. Unusable and too small values become 50, and large ones
  // stop at 16000.
  expect([0, "x", 10, 75, 1620, 16020, 40000].map((dpi) => normalizeSelkaDpi(dpi))).toEqual([
    50, 50, 50, 100, 1600, 16000, 16000,
  ]);
});

describe("macros", () => {
  const macro = {
    name: "Hi",
    mode: "repeat",
    repeat: 2,
    events: [
      { action: "press" as const, code: 4, delay: 30 },
      { action: "release" as const, code: 4, delay: 1280 },
    ],
  };

  /** Returns the frame with which the mouse reports a macro that was written in these pages. */
  function readFrame(pages: Uint8Array[]): Uint8Array<ArrayBuffer> {
    // Without their 4-byte heads, the pages hold 180 bytes. The first 126 are the settings, the
    // name and the event area; the written checksum follows and is left out.
    const content = pages.flatMap((page) => [...page.subarray(4)]).slice(0, 126);
    const sum = content.reduce((total, byte) => total + byte, 0);
    // The mouse reports this sum with its low byte first, while the written pages have the high
    // byte first.
    return Uint8Array.of(9, 131, pages[0]?.[2] ?? 0, ...content, sum & 0xff, sum >> 8);
  }

  test("three pages share one checksum", () => {
    const pages = encodeSelkaMacro(9, macro);
    const [first, , last] = pages;
    expect([...(first?.subarray(0, 12) ?? [])]).toEqual([9, 64, 9, 0, 0, 0, 0, 0, 2, 0x48, 0x69, 0]);
    // The count 3 is in byte pairs, not events: the press takes one pair and the long release two.
    // 1280 ms is 6 blocks of 200 plus 80, so its first byte is 0x80 + 8, followed by the code, 6
    // and the mark 3.
    expect([...(first?.subarray(29, 37) ?? [])]).toEqual([3, 3, 4, 0x88, 4, 6, 3, 0]);
    expect([...(last?.subarray(0, 12) ?? [])]).toEqual([9, 64, 9, 2, 0, 0, 0, 0, 0, 0, 1, 0x52]);
    const frame = readFrame(pages);
    expect([...frame.subarray(129)]).toEqual([0x52, 0x01]);
    expect(parseSelkaMacro(frame)).toEqual({ id: 9, ...macro });
    expect(parseSelkaMacro(frame.with(30, 5))).toBeNull();
    // `fill` changes the frame itself, so this check has to come last.
    expect(parseSelkaMacro(frame.fill(0xff, 3))).toBeNull();
  });

  test("every delay is read as it was written, however long the macro is", () => {
    // 1270 is the longest delay that fits in 7 bits, in steps of 10 ms, and 1280 the first that
    // needs four bytes. 14 and 15 show the rounding, and 70,000 the limit.
    const delays = [10, 14, 15, 1270, 1280, 1999, 2000, 49_990, 50_000, 70_000];
    const events = delays.map((delay) => ({ code: 0xf1, delay }));
    const stored = parseSelkaMacro(readFrame(encodeSelkaMacro(1, { events })));
    expect(stored?.events.map(({ delay }) => delay)).toEqual([
      10, 10, 20, 1270, 1280, 2000, 2000, 49_990, 50_000, 50_000,
    ]);
    // The draft is rounded before the comparison, so its 14 matches the stored 10.
    expect(selkaMacroMatches(stored, { events })).toBe(true);
    expect(selkaMacroMatches(stored, { events: events.slice(1) })).toBe(false);
  });

  test("room for 49 short events, or 24 long ones", () => {
    // 99 bytes are usable. 49 short events take 98 and 24 long ones 96, while one more of either
    // kind makes 100.
    const events = (count: number, delay: number) => ({ events: Array(count).fill({ code: 4, delay }) });
    expect(parseSelkaMacro(readFrame(encodeSelkaMacro(1, events(49, 10))))?.events).toHaveLength(49);
    expect(parseSelkaMacro(readFrame(encodeSelkaMacro(1, events(24, 5000))))?.events).toHaveLength(24);
    expect(() => encodeSelkaMacro(1, events(50, 10))).toThrow("too long for the mouse memory");
    expect(() => encodeSelkaMacro(1, events(25, 5000))).toThrow("too long for the mouse memory");
    expect(() => encodeSelkaMacro(1, { events: [{ code: 0 }] })).toThrow("Add at least one macro event.");
  });

  test("a name is cut before the first character that doesn't fit", () => {
    // The euro sign takes 3 bytes in UTF-8, and 18 + 3 exceeds the 20 available. The name ends
    // there, even though "b" and "c" would fit.
    const named = { name: `${"a".repeat(18)}€bc`, events: [{ code: 4 }] };
    const stored = parseSelkaMacro(readFrame(encodeSelkaMacro(1, named)));
    expect(stored?.name).toBe("a".repeat(18));
    expect(selkaMacroMatches(stored, named)).toBe(true);
    expect(normalizeSelkaMacro({ repeat: 0, mode: "dance" })).toMatchObject({ repeat: 1, mode: "repeat" });
  });
});

test.each([
  ["11 01 06", "Copy"],
  ["11 01 05", "Ctrl + B"],
  ["11 03 06", "Ctrl + Shift + C"],
  ["11 00 00", "No key"],
  ["12 00 09", "Macro 9"],
  ["01 00 00", "Disabled"],
  ["00 00 00", "Not assigned"],
  ["2A 00 00", "Action 0x2A"],
  ["02 00 01", "Action 0x02"],
])("the action %s is %s", (hex, label) => expect(describeSelkaAction([...bytes(hex)])).toBe(label));

test("keys have the same code in labels, shortcuts and recordings", () => {
  expect([SELKA_KEYS.length, SELKA_BUTTON_ASSIGNMENTS.length]).toEqual([116, 45]);
  expect(selkaShortcutLabel({ modifiers: 0x0f, key: 0x2c })).toBe("Ctrl + Shift + Alt + Win + Space");
  const codes = {
    KeyQ: "Q",
    Digit0: "0",
    Backslash: "\\",
    Slash: "/",
    F12: "F12",
    PageDown: "Page Down",
    NumLock: "Num Lock",
    NumpadEnter: "Numpad Enter",
    NumpadDecimal: "Numpad .",
    ContextMenu: "Menu",
    F24: "F24",
    MetaRight: "Right Win",
    IntlBackslash: "Key 0x64",
    MediaPlayPause: "Key 0x00",
  };
  const labels = Object.keys(codes).map((code) => selkaKeyLabel(selkaUsageForKeyboardCode(code)));
  expect(labels).toEqual(Object.values(codes));
  expect(selkaKeyLabel(0xf3)).toBe("Middle click");
});
