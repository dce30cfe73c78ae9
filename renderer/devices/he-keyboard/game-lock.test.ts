/*
 * Checks the game lock from host detection to the verified write. The tables pair an input with
 * its exact result, so platform detection, device capabilities, rule filtering and flag bits are
 * covered without a keyboard. The write tests pass in stub functions, and what `read` returns
 * alone decides whether the write succeeds.
 */
import { describe, expect, test } from "vitest";
import {
  detectGameLockPlatform,
  encodeWinLockFlags,
  gameLockCapabilities,
  gameLockPlatformCopy,
  supportedWinLockSettings,
  writeWinLockVerified,
} from "./game-lock";

// The order of the patterns matters: an Android browser also says Linux, so Android has to match
// first to give "other".
test.each([
  ["windows", { platform: "Win32", userAgent: "Mozilla/5.0 (Windows NT 10.0)" }],
  ["macos", { userAgentData: { platform: "macOS" } }],
  ["macos", { userAgent: "Mozilla/5.0 (Macintosh; Intel Mac OS X)" }],
  ["linux", { platform: "Linux x86_64", userAgent: "Mozilla/5.0 (X11; Linux x86_64)" }],
  ["other", { platform: "Linux armv8l", userAgent: "Mozilla/5.0 (Linux; ANDROID 14)" }],
  ["other", {}],
])("%s is %o", (platform, navigator) => {
  expect(detectGameLockPlatform(navigator)).toBe(platform);
});

// "toString" exists on every plain object through its prototype. A bare lookup would return that
// function instead of texts.
test("a platform that has no texts of its own gets the common ones", () => {
  expect(gameLockPlatformCopy("toString")).toBe(gameLockPlatformCopy("other"));
});

test.each([
  [null, { ready: false, gameLockActive: false, rolloverSwitch: false }],
  [{}, { ready: false, gameLockActive: false, rolloverSwitch: false }],
  [{ isAllAnd6KeySwitch: false }, { ready: true, gameLockActive: false, rolloverSwitch: false }],
  [{ lockKeyEnable: true }, { ready: true, gameLockActive: true, rolloverSwitch: false }],
])("device information %o", (info, capabilities) => {
  expect(gameLockCapabilities(info)).toEqual(capabilities);
});

// Alt+F4 comes before Alt+Tab here, so bit 2 is 0x04 and bit 3 is 0x08.
test.each([
  ["lockWin", 0x01],
  ["lockShiftTab", 0x02],
  ["lockAltF4", 0x04],
  ["lockAltTab", 0x08],
])("%s has the keyboard's bit", (rule, flag) => {
  expect(encodeWinLockFlags({ [rule]: true })).toBe(flag);
});

// If both names of the six-key limit are present, `is6Key` wins even when it is false.
test.each([
  [
    { lockAltTab: 1, is6KeyMode: true, other: 1 },
    { lockAltTab: true, is6Key: true },
  ],
  [{ is6Key: false, is6KeyMode: true }, { is6Key: false }],
  [null, {}],
  ["lockWin", {}],
])("of %o, only the known rules are used", (settings, rules) => {
  expect(supportedWinLockSettings(settings)).toEqual(rules);
});

describe("a write", () => {
  const write = async () => {};

  test("returns what the keyboard has", async () => {
    const held = { lockWin: true, lockAltF4: true };
    expect(await writeWinLockVerified({ desired: { lockWin: true }, write, read: async () => held })).toBe(
      held,
    );
  });

  // With both rules swapped, the error names the first in the order of `desired`. A rule missing
  // from the read-back counts as off.
  test.each([
    ["swapped", { lockAltTab: true, lockAltF4: false }, { lockAltTab: false, lockAltF4: true }, "lockAltTab"],
    ["missing", { lockAltF4: true }, {}, "lockAltF4"],
  ])("fails when a rule is %s in what comes back", async (_case, desired, held, rule) => {
    const result = writeWinLockVerified({ desired, write, read: async () => held });
    await expect(result).rejects.toThrow(`${rule} did not pass firmware read-back.`);
  });
});
