/*
 * Reads short values from the mouse through one run of a PowerShell script. The commands are
 * checked first, then passed as hexadecimal text, and the script's JSON answer is turned into
 * bytes. Reports belong to commands by their position, so both lists must have the same order and
 * length. One wrong report rejects the whole read.
 */
import { TORMAK_V2_SHORT_READ_COMMANDS } from "../renderer/devices/mouse/tormak-v2";
import { failureLine, KIB, ModuleError, runScript, type ScriptHost } from "./script-runner";

const TORMAK_V2_SHORT_REPORT_ID = 0x05;
const TORMAK_V2_SHORT_REPORT_LENGTH = 6;
const MAX_COMMANDS = 8;

const SCRIPT = { name: "ov-tormak-v2-hid", timeout: 15_000, maxBytes: 64 * KIB };

/**
 * Reads short values from the mouse. It only answers if the request asks for a few bytes, but the web view always asks
 * for the length of the longest report.
 */
export async function readTormakV2Short(host: ScriptHost, commands: unknown): Promise<number[][]> {
  // This comes before the check of the platform, so that a wrong command is refused on every
  // system.
  const wanted = validateTormakV2ReadCommands(commands);
  if (host.platform !== "win32") {
    throw new ModuleError(
      "OV TORMAK V2 native reads are available only on Windows.",
      "OV_MOUSE_HID_UNSUPPORTED",
    );
  }
  const reports = (await run(host, wanted)).map(hexBytes);
  if (reports.length !== wanted.length) {
    throw new Error("OV TORMAK V2 native read returned the wrong number of reports.");
  }
  // For command 0x1a, a valid report is 05 1a followed by four more bytes.
  wanted.forEach((command, index) => {
    const report = reports[index] ?? [];
    if (
      report.length !== TORMAK_V2_SHORT_REPORT_LENGTH ||
      report[0] !== TORMAK_V2_SHORT_REPORT_ID ||
      report[1] !== command
    ) {
      throw new Error(
        `OV TORMAK V2 native read of command ${command.toString(16)} returned an invalid report.`,
      );
    }
  });
  return reports;
}

export function validateTormakV2ReadCommands(commands: unknown): number[] {
  // Anything but an array becomes an empty list, which the check of the length refuses.
  const wanted = Array.isArray(commands) ? commands.map(Number) : [];
  if (wanted.length < 1 || wanted.length > MAX_COMMANDS) {
    throw new RangeError(`OV TORMAK V2 native reads take one to ${MAX_COMMANDS} commands.`);
  }
  if (!wanted.every((command) => TORMAK_V2_SHORT_READ_COMMANDS.includes(command))) {
    throw new RangeError("Only OV TORMAK V2 read commands (01, 02, 1A, 1B) may be sent natively.");
  }
  return wanted;
}

async function run(host: ScriptHost, commands: readonly number[]): Promise<unknown[]> {
  // The commands 2 and 0x1a become "02,1a".
  const list = commands.map((command) => command.toString(16).padStart(2, "0")).join(",");
  try {
    const output = await runScript(host, SCRIPT, ["-Commands", list]);
    const { reports = [] } = (JSON.parse(output.trim()) ?? {}) as { reports?: unknown };
    return Array.isArray(reports) ? reports : [reports]; // PowerShell writes a list with one entry as that entry
  } catch (error) {
    // The script's own error text comes first, because `message` only describes how PowerShell
    // ended.
    throw new Error(failureLine(error, ["stderr", "message"]) || "OV TORMAK V2 native read failed.");
  }
}

function hexBytes(text: unknown): number[] {
  // `Buffer.from` silently stops at the first invalid digit, so the text is checked before.
  if (typeof text !== "string" || !/^([0-9a-f]{2})+$/i.test(text)) {
    throw new Error("OV TORMAK V2 native read returned invalid data.");
  }
  return [...Buffer.from(text, "hex")];
}
