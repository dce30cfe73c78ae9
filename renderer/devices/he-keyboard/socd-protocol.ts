import type { SdkSocdRule } from "./sdk-types";

export const SOCD_MAX_SLOTS = 20;
export const SOCD_SLOTS_PER_PAGE = 10;
export const SOCD_PAGE_COUNT = SOCD_MAX_SLOTS / SOCD_SLOTS_PER_PAGE;

export interface SocdMode {
  readonly label: string;
  /**
   * The key that the keyboard sends over time, in percent, for a drawing. Key 1 is held from 0 to 60 and
   * again from 80, key 2 from 25 on.
   */
  readonly sends: readonly (readonly [key: 1 | 2, from: number, to: number])[];
}

/** Ways to handle two keys that are held together. Their positions are the keyboard's numbers for them. */
export const SOCD_MODES: readonly SocdMode[] = Object.freeze([
  {
    label: "Last wins",
    sends: [
      [1, 0, 25],
      [2, 25, 80],
      [1, 80, 100],
    ],
  },
  {
    label: "Key 1 wins",
    sends: [
      [1, 0, 60],
      [2, 60, 80],
      [1, 80, 100],
    ],
  },
  {
    label: "Key 2 wins",
    sends: [
      [1, 0, 25],
      [2, 25, 100],
    ],
  },
  {
    label: "Neutral",
    sends: [
      [1, 0, 25],
      [2, 60, 80],
    ],
  },
]);

const REPORT_BYTES = 63;
const HEADER = 5;
const RULE_BYTES = 4;
const COMMAND = 0x24;

/** On US boards, the firmware expects the neighboring key's usage for Backslash as the second key. */
export const BACKSLASH = 0x31;
export const US_BACKSLASH = 0x32;

/** Returns the report that replaces the rules of ten slots. Slots without a rule are emptied. */
export function socdReportForPage(
  list: readonly SdkSocdRule[] | null | undefined,
  page: number,
  deviceType = "us",
): Uint8Array {
  if (!Number.isInteger(page) || page < 0 || page >= SOCD_PAGE_COUNT) {
    throw new RangeError(`SOCD page must be 0-${SOCD_PAGE_COUNT - 1}.`);
  }
  const report = new Uint8Array(REPORT_BYTES);
  report.set([COMMAND, 0, page >> 8, page, SOCD_SLOTS_PER_PAGE * RULE_BYTES]);
  for (const { index, model, keyCode1, keyCode2 } of Array.isArray(list) ? list : []) {
    const slot = Number(index) - page * SOCD_SLOTS_PER_PAGE;
    if (!Number.isInteger(slot) || slot < 0 || slot >= SOCD_SLOTS_PER_PAGE) continue;
    const second = deviceType === "us" && Number(keyCode2) === BACKSLASH ? US_BACKSLASH : keyCode2;
    report.set([1, model, keyCode1, second], HEADER + slot * RULE_BYTES);
  }
  return report;
}
