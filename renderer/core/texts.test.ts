/*
 * Checks how raw messages from devices, the SDK, Electron and the browser become the text that
 * users read. The first table calls sanitizeUiText alone, so it shows the rewriting rules and
 * their order. The other two call errorMessage: one shows how a text is found in a thrown value of
 * any form, the next how that text is put into the user's words. A row is an input with its exact
 * result, so a reworded message must be changed here too.
 */
import { expect, test } from "vitest";
import { errorMessage, sanitizeUiText } from "./texts";

/**
 * JSON.stringify throws on an object that contains itself, which leads technicalMessage into its
 * catch branch.
 */
const circular: Record<string, unknown> = {};
circular.self = circular;

// In the second row, removing the Chinese words leaves spaces at the start and in the middle. The
// rule for repeated spaces and the final trim must therefore come after that removal.
test.each([
  ['事件 "readTriggerData" 等待超时 (5000ms)', "readTriggerData timed out (5000ms)"],
  ["设备 offline 错误  now", "offline now"],
  ["DT61USQMHMHEARGB and VO61USQMJDLHEARGB", "VO61HE-PL and VO61HE-AL"],
  ["ov75he - paired", "RI75 RO"],
  ["DT61 HE USB/config, vo61he-al", "VO61HE, VO61HE-AL"],
  ["VO61HE-PL", "VO61HE-PL"],
  [12, "12"],
  [null, ""],
])("shows %j as %j", (value, shown) => expect(sanitizeUiText(value)).toBe(shown));

// An empty string stays empty because strings are handled before the check for falsy values, which
// gives undefined and 0 the fixed text. The object without a prototype has the JSON "{}", so
// String() is tried on it, which throws because it has no toString.
test.each([
  [undefined, "Unknown hardware error"],
  [0, "Unknown hardware error"],
  ["", ""],
  [new Error("VE75VIRADU gone"), "RI75 RO gone"],
  [new Error("Error invoking remote method 'auth': Error: No connection."), "No connection."],
  [{ detail: "busy" }, "busy"],
  [{ error: { message: "inner" } }, "inner"],
  [{ code: 7 }, '{"code":7}'],
  [circular, "[object Object]"],
  [Object.create(null), "[object Object]"],
])("names the failure %o", (failure, line) => expect(errorMessage(failure)).toBe(line));

test.each([
  ["setPollRate timed out (5000ms)", "The keyboard didn't answer. Reconnect it and try again."],
  ["OVR87 did not answer command 0x2C.", "OVR87 didn't answer. Reconnect it and try again."],
  ["VO61PROFACTORY did not answer command 0x14.", "VO61 Pro didn't answer. Reconnect it and try again."],
  ["OV87RPRO layer 1 key 3 did not verify.", "OV87R PRO layer 1 key 3 did not verify."],
  [
    new Error(
      "Lighting: Failed to execute 'sendFeatureReport' on 'HIDDevice': Failed to write the feature report.",
    ),
    "Lighting: The connection to the device failed. Reconnect it and try again.",
  ],
  [
    new Error(
      "OV SELKA refused the request (Failed to execute 'sendFeatureReport' on 'HIDDevice': Failed to write the feature report.). Unplug it.",
    ),
    "OV SELKA refused the request. Unplug it.",
  ],
  [
    new Error("Mouse command 0x1b timed out."),
    "The mouse didn't answer. Move it or reconnect it, then try again.",
  ],
  [new Error("OV SELKA rejected the 0x08 settings write."), "OV SELKA didn't keep the change. Try again."],
  [
    new DOMException(
      "Failed to execute 'setItem' on 'Storage': Setting the value of 'a:b' exceeded the quota.",
    ),
    "The browser's storage for Studio is full. Delete profiles that you don't need.",
  ],
  [
    new TypeError("Cannot read properties of null (reading 'x')"),
    "Something went wrong in Studio. Reload the page and try again. (Cannot read properties of null (reading 'x'))",
  ],
  [
    new Error("Firmware size mismatch for RI75 RO: expected 163456, received 12. No firmware was written."),
    "The firmware file for RI75 RO is damaged or outdated. Reload the page, then try again. No firmware was written.",
  ],
  [new Error("Reconnect the mouse."), "Reconnect the mouse."],
])("shows the user what %s means", (failure, words) => expect(errorMessage(failure)).toBe(words));
