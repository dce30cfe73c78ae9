import { clampByte, clampWhole } from "../../hid/bytes";
import { colorBytes, colorText } from "../colors";
import type { MotorSettings } from "../mouse-settings";

const REPORT_RATES = [125, 250, 500, 1000, 2000, 4000, 8000];

/**
 * Returns the nearest rate that the protocol supports. Between two, returns the lower one. Returns 1000 Hz if `rate`
 * isn't a number.
 */
export function snapReportRate(rate: unknown): number {
  const wanted = Number(rate);
  return REPORT_RATES.reduce(
    (best, candidate) => (Math.abs(candidate - wanted) < Math.abs(best - wanted) ? candidate : best),
    1000,
  );
}

export function encodeTormakReportRate(rate: unknown): number {
  const snapped = snapReportRate(rate);
  return snapped > 1000 ? (snapped / 2000) * 0x10 : 1000 / snapped;
}

export function decodeTormakReportRate(code: number | undefined): number {
  if (!code) return 1000;
  return code >= 0x10 ? (code / 0x10) * 2000 : 1000 / code;
}

/** Stored brightness of the DPI indicator for levels 1 to 10. */
const BRIGHTNESS = [0x10, 0x1e, 0x3c, 0x5a, 0x80, 0x96, 0xb4, 0xd2, 0xe6, 0xff];
const BRIGHTNESS_STEP = 0x1e;

export function encodeIndicatorBrightness(level: unknown): number {
  return BRIGHTNESS[clampWhole(level, 1, 10) - 1] ?? 0;
}

export function decodeIndicatorBrightness(byte: number): number {
  const known = BRIGHTNESS.indexOf(byte);
  if (known >= 0) return known + 1;
  return byte % BRIGHTNESS_STEP === 0 ? clampWhole(byte / BRIGHTNESS_STEP + 1, 1, 10) : 5;
}

/** Returns the bytes of "#rrggbb" or rgb(…). Any other text is red. */
export function garrowColorBytes(text: unknown): number[] {
  const numbers = /^rgba?\(\s*(-?\d+)\s*,\s*(-?\d+)\s*,\s*(-?\d+)/i.exec(String(text ?? "").trim());
  return colorBytes(text) ?? numbers?.slice(1).map(clampByte) ?? [0xff, 0, 0];
}

export function normalizeGarrowColor(text: unknown): string {
  return colorText(garrowColorBytes(text));
}

export function versionText(major: number, minor: number): string {
  return `v${major}.${minor.toString(16).padStart(2, "0")}`;
}

const CONNECTIONS: Readonly<Record<number, { wired: boolean; maxReportRate: number }>> = {
  0: { wired: false, maxReportRate: 1000 },
  1: { wired: false, maxReportRate: 4000 },
  2: { wired: true, maxReportRate: 1000 },
  3: { wired: true, maxReportRate: 8000 },
  4: { wired: false, maxReportRate: 2000 },
  5: { wired: false, maxReportRate: 8000 },
};

export function connectionFacts(type: number): { wired: boolean; maxReportRate: number } {
  return CONNECTIONS[type] ?? { wired: false, maxReportRate: 1000 };
}

/**
 * Encodes the motor settings. The mode and three levels share the first two bytes. Then come six buttons and the
 * switches.
 */
export function encodeMotor({ mode, levels, buttons, switches }: Omit<MotorSettings, "supported">): number[] {
  const [first = 0, second = 0, third = 0] = [0, 1, 2].map((index) => clampWhole(levels?.[index], 0, 4));
  return [
    clampWhole(mode, 0, 3) | (first << 4),
    second | (third << 4),
    ...[0, 1, 2, 3, 4, 5].map((index) => clampWhole(buttons?.[index], 0, 2)),
    clampByte(switches),
  ];
}

export function decodeMotor(data: Uint8Array): MotorSettings {
  const [first = 0, second = 0] = data;
  return {
    supported: true,
    mode: first & 0x0f,
    levels: [first >> 4, second & 0x0f, second >> 4],
    buttons: Array.from(data.subarray(2, 8)),
    switches: data[8] ?? 0,
  };
}
