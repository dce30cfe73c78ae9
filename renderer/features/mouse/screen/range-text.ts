export interface RangeReading {
  value: number;
  min: number;
  max: number;
}

const FORMATS: Readonly<Record<string, (reading: RangeReading) => string>> = {
  percent: ({ value, min, max }) => `${Math.round(((value - min) / Math.max(1, max - min)) * 100)}%`,
  ms: ({ value }) => `${value} ms`,
  degrees: ({ value }) => `${value > 0 ? "+" : ""}${value}°`,
  sleep: ({ value }) => (value === 0 ? "Never" : `${value * 10} s`),
  halfMinutes: ({ value }) => (value <= 1 ? "30 s" : `${value / 2} min`),
  minutes: ({ value }) => `${value} min`,
};

/** Returns the text for a slider's value. If the format is unknown, returns the plain number. */
export function rangeText(format: string | undefined, reading: RangeReading): string {
  return FORMATS[format ?? ""]?.(reading) ?? String(reading.value);
}
