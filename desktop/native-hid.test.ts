/*
 * Runs the headset and mouse functions against a simulated PowerShell. A test sets the script's
 * behavior with `play`, calls the function, and then checks its result and the arguments that were
 * recorded in `windows.runs`. All tests share one simulation, and a script stays in place until
 * the next `play`. Tests of refused input use a plain `testHost()` instead, since they must fail
 * before a script is needed.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { type PlayScript, PROGRAMS_START, SimulatedWindows } from "../simulator/windows/powershell";
import { queryOvCordaHid, setOvCordaFeature } from "./headset-hid";
import { readTormakV2Short } from "./mouse-hid";
import { testHost } from "./test/host";

let windows: SimulatedWindows;
beforeEach(({ skip }) => skip(!PROGRAMS_START));
beforeAll(async () => {
  windows = await SimulatedWindows.start();
});
// Empties the shared list in place, so that `runs[0]` is the first run of the current test.
beforeEach(() => void windows.runs.splice(0));
afterAll(() => windows.stop());

const onWindows = () => testHost({ platform: "win32", env: windows.env });
const play = (script: PlayScript) => {
  windows.play = script;
};
/**
 * Exit code 1 makes `runScript` reject, so the function under test has to find its message in the
 * output.
 */
const complain =
  (text: string): PlayScript =>
  (run) => {
    run.complain(text);
    run.exit(1);
  };
/**
 * Fills up with zeros to 15 bytes: `payload(2, 14, 1)` is 2, 14, 1 and twelve zeros.
 */
const payload = (...bytes: number[]) => [...bytes, ...Array(15).fill(0)].slice(0, 15);

describe("headset", () => {
  it("requests a feature by its decimal number and returns the 15 bytes after the report's id", async () => {
    play(() => ({ report: [0xed, ...payload(2, 14, 1)] }));
    await expect(queryOvCordaHid(onWindows(), 14)).resolves.toMatchObject({ bytes: payload(2, 14, 1) });
    expect(windows.runs[0]?.arguments).toEqual(["-Action", "query", "-Command", "14"]);
  });

  it("writes a feature as hexadecimal digits", async () => {
    play(() => ({}));
    await expect(setOvCordaFeature(onWindows(), payload(3, 14, 1, 0))).resolves.toMatchObject({
      success: true,
    });
    // Four bytes give the eight digits 030e0100, and the other eleven zero bytes give 22 zeros.
    expect(windows.runs[0]?.parameters.PayloadHex).toBe(`030e0100${"0".repeat(22)}`);
  });

  // The short report has the right id but only 14 bytes after it. In the last case, the output has
  // no line break, so the message is its beginning, cut to 500 characters.
  it.each<[string, PlayScript, string | RegExp]>([
    ["a short report", () => ({ report: [0xed, ...payload().slice(1)] }), "invalid 0xED report"],
    ["another report", () => ({ report: [0xec, ...payload()] }), "invalid 0xED report"],
    ["an empty answer", () => " \r\n", "OV Corda native HID control returned no result."],
    ["a message", complain("\r\n Unplugged.\r\n at line 4"), "Unplugged."],
    ["only blank lines", complain(" \n"), "OV Corda native HID control failed."],
    ["an endless answer", (run) => run.print("x".repeat(300_000)), /^x{500}$/],
  ])("fails on %s", async (_name, script, message) => {
    play(script);
    const failure = queryOvCordaHid(onWindows(), 0);
    await expect(failure).rejects.toThrow(message);
  });

  // The first byte declares a length, of which 1 and 15 are both refused. The second is the
  // feature's number, which ends at 14. The first case has only 14 bytes.
  it.each([
    [payload(3, 14).slice(1), "must contain 15 bytes"],
    [payload(3, 14, 256), "an invalid byte"],
    [payload(15, 14), "an invalid declared length"],
    [payload(1, 14), "an invalid declared length"],
    [payload(3, 15), "write ID must be between"],
    ["text", "must contain 15 bytes"],
  ])("refuses to write %j, on every system", async (bytes, message) => {
    await expect(setOvCordaFeature(testHost(), bytes)).rejects.toThrow(message);
    await expect(queryOvCordaHid(testHost(), 15)).rejects.toThrow("between 0x00 and 0x0E");
    expect(windows.runs).toHaveLength(0);
  });
});

describe("mouse", () => {
  it("reads several values in one run", async () => {
    // Digits may be in upper or lower case: "0A" becomes 10 and "Ff" becomes 255.
    play(() => ({ reports: ["050201000000", "051A0A0000Ff"] }));
    await expect(readTormakV2Short(onWindows(), [2, 0x1a])).resolves.toEqual([
      [5, 2, 1, 0, 0, 0],
      [5, 0x1a, 10, 0, 0, 255],
    ]);
    expect(windows.runs[0]?.arguments).toEqual(["-Commands", "02,1a"]);
  });

  it("treats a single text as a list with one entry", async () => {
    play(() => ({ reports: "050201000000" }));
    await expect(readTormakV2Short(onWindows(), [2])).resolves.toHaveLength(1);
  });

  // In order: three bytes instead of six, a report of command 1a instead of 02, an odd number of
  // digits, no reports for one command, no list at all, and output that isn't JSON.
  it.each([
    [{ reports: ["05021a"] }, "of command 2 returned an invalid report"],
    [{ reports: ["051a01000000"] }, "of command 2 returned an invalid report"],
    [{ reports: ["05020"] }, "returned invalid data"],
    [{ reports: [] }, "wrong number of reports"],
    [{}, "wrong number of reports"],
    ["", "JSON"],
  ])("fails on %j", async (answer, message) => {
    play(() => answer);
    await expect(readTormakV2Short(onWindows(), [2])).rejects.toThrow(message);
  });

  it("sends no command that could change the mouse", async () => {
    await expect(readTormakV2Short(testHost(), [3])).rejects.toThrow("Only OV TORMAK V2 read commands");
    await expect(readTormakV2Short(testHost(), Array(9).fill(2))).rejects.toThrow("one to 8 commands");
    // Command 2 is allowed, so this call passes the validation and only fails because the host
    // isn't Windows.
    await expect(readTormakV2Short(testHost(), [2])).rejects.toMatchObject({
      code: "OV_MOUSE_HID_UNSUPPORTED",
    });
  });
});
