/** A report that was exchanged with the dongle, for finding faults. */
export interface ReportEntry {
  /** Time in ISO 8601 format. */
  readonly capturedAt: string;
  readonly direction:
    | "input"
    | "official-query"
    | "feature-read"
    | "verified-feature-write"
    | "feature-rollback";
  readonly reportId: number;
  /** The feature that the report is about. */
  readonly command?: number | null;
  /** The report's bytes, without its id. */
  readonly bytes: readonly number[];
  readonly hex: string;
}

const LIMIT = 250;

/** Returns the log with the new entry at the top. */
export function withEntry(reports: readonly ReportEntry[], entry: ReportEntry): ReportEntry[] {
  return [entry, ...reports.slice(0, LIMIT - 1)];
}

export function copyOfEntry(entry: ReportEntry): ReportEntry {
  return { ...entry, bytes: [...entry.bytes] };
}

export function bytesToHex(bytes: ArrayLike<number>): string {
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0")).join(" ");
}
