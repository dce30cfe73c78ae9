/*
 * Queries the headset and writes its features over HID by running one PowerShell script. Input is
 * validated first, then the platform is checked, and only then does the script start. A query
 * returns the report's payload without its leading id, while a write reports success once the
 * script has finished without an error.
 */
import { KIB, ModuleError, runJsonScript, type Script, type ScriptHost } from "./script-runner";

const CONTROL_REPORT_ID = 0xed;
/**
 * Counts the payload without the report id, so a full report has 16 bytes.
 */
export const FEATURE_PAYLOAD_BYTES = 15;
const LAST_FEATURE = 0x0e;

const SCRIPT: Script = {
  name: "ov-corda-hid",
  timeout: 15_000,
  maxBytes: 256 * KIB,
  code: "OV_CORDA_HID_ERROR",
  failure: "OV Corda native HID control failed.",
  empty: "OV Corda native HID control returned no result.",
};

/** Reads the control report right after requesting it, which the web view can't do. */
export async function queryOvCordaHid(host: ScriptHost, command: unknown) {
  const args = ["-Action", "query", "-Command", String(validateCommand(command))];
  checkPlatform(host);
  const answer = (await runJsonScript(host, SCRIPT, args)) as { report?: unknown } | null;
  // An answer without a list becomes an empty report and fails the length check below.
  const report = Array.isArray(answer?.report) ? answer.report.map(Number) : [];
  if (report.length !== FEATURE_PAYLOAD_BYTES + 1 || report[0] !== CONTROL_REPORT_ID) {
    throw new Error("OV Corda native HID query returned an invalid 0xED report.");
  }
  return { supported: true, transport: "windows-hidd", bytes: report.slice(1) };
}

export async function setOvCordaFeature(host: ScriptHost, payload: unknown) {
  // Each byte becomes two digits, so the script receives 30. A first byte of 2 is written as "02".
  const hex = Buffer.from(validateFeaturePayload(payload)).toString("hex");
  checkPlatform(host);
  await runJsonScript(host, SCRIPT, ["-Action", "set-feature", "-PayloadHex", hex]);
  return { success: true, transport: "windows-hidd" };
}

/** Returns a valid command: 0 asks for the list of features, the others for one feature each. */
export function validateCommand(command: unknown): number {
  const number = Number(command);
  if (Number.isInteger(number) && number >= 0 && number <= LAST_FEATURE) return number;
  throw new RangeError("OV Corda query command must be between 0x00 and 0x0E.");
}

/** Returns a valid payload: length of the rest, feature, its parameters, zeros. */
export function validateFeaturePayload(payload: unknown): number[] {
  const bytes = Array.isArray(payload) ? payload.map(Number) : [];
  if (bytes.length !== FEATURE_PAYLOAD_BYTES) {
    throw new RangeError(`OV Corda feature payload must contain ${FEATURE_PAYLOAD_BYTES} bytes.`);
  }
  if (!bytes.every((byte) => Number.isInteger(byte) && byte >= 0 && byte <= 255)) {
    throw new RangeError("OV Corda feature payload contains an invalid byte.");
  }
  // The declared length doesn't count its own byte, so 14 is the highest value that fits into 15
  // bytes. The defaults only satisfy the type checker, as the size is already known.
  const [length = 0, feature = 0] = bytes;
  if (length < 2 || length >= FEATURE_PAYLOAD_BYTES) {
    throw new RangeError("OV Corda feature payload has an invalid declared length.");
  }
  // Zero is valid for a query, where it asks for the list, but it names no feature to write.
  if (feature < 1 || feature > LAST_FEATURE) {
    throw new RangeError("OV Corda feature write ID must be between 0x01 and 0x0E.");
  }
  return bytes;
}

function checkPlatform({ platform }: ScriptHost): void {
  if (platform === "win32") return;
  throw new ModuleError(
    "OV Corda native HID control is available only on Windows.",
    "OV_CORDA_HID_UNSUPPORTED",
  );
}
