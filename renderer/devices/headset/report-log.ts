/** As it was exchanged with the dongle, for whoever looks for a fault. */
export interface ReportEntry {
  /** ISO 8601. */
  readonly capturedAt: string;
  readonly direction:
    | "input"
    | "official-query"
    | "feature-read"
    | "verified-feature-write"
    | "feature-rollback";
  readonly reportId: number;
  /** The feature that it concerns. */
  readonly command?: number | null;
  /** Without the report id. */
  readonly bytes: readonly number[];
  readonly hex: string;
}

const LIMIT = 250;

/** The newest entry first. */
export function withEntry(reports: readonly ReportEntry[], entry: ReportEntry): ReportEntry[] {
  return [entry, ...reports.slice(0, LIMIT - 1)];
}

export function copyOfEntry(entry: ReportEntry): ReportEntry {
  return { ...entry, bytes: [...entry.bytes] };
}

export function bytesToHex(bytes: ArrayLike<number>): string {
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0")).join(" ");
}
