import { clampWhole } from "../hid/bytes";

export interface DpiRange {
  readonly min: number;
  readonly max: number;
  readonly step: number;
  /** Each of the two bits halves the code that stands for a DPI. */
  readonly extension: number;
}

export interface SensorSpec {
  readonly id: string;
  /** Ascending; the first one's step is the unit of all codes. */
  readonly ranges: readonly [DpiRange, ...DpiRange[]];
  /** Size of a DPI stage in the store of a Garrow PRO or its kin. */
  readonly dpiBytes: 4 | 6;
  /** Lift-off distances that the sensor offers: level and label. */
  readonly lod: readonly (readonly [number, string])[];
}

const FIVE_DISTANCES = [
  [1, "0.7 mm"],
  [2, "0.9 mm"],
  [3, "1.2 mm"],
  [4, "1.4 mm"],
  [5, "1.5 mm"],
] as const;

const SENSORS: readonly SensorSpec[] = [
  {
    id: "3950",
    ranges: [
      { min: 50, max: 30000, step: 50, extension: 0 },
      { min: 30100, max: 60000, step: 100, extension: 1 },
    ],
    dpiBytes: 4,
    lod: FIVE_DISTANCES,
  },
  {
    id: "3955",
    ranges: [{ min: 50, max: 60000, step: 1, extension: 0 }],
    dpiBytes: 6,
    lod: FIVE_DISTANCES,
  },
  {
    id: "3327",
    ranges: [{ min: 100, max: 12000, step: 100, extension: 0 }],
    dpiBytes: 4,
    lod: [
      [1, "1 mm"],
      [2, "2 mm"],
    ],
  },
  {
    id: "selka",
    ranges: [{ min: 50, max: 16000, step: 50, extension: 0 }],
    dpiBytes: 4,
    lod: [
      [0, "Low"],
      [1, "Medium"],
      [2, "High"],
    ],
  },
];
const [DEFAULT_SENSOR] = SENSORS as [SensorSpec];

/** What is known of a sensor; an unknown id is taken for the most common one. */
export function tormakSensorSpec(id: string): SensorSpec {
  return SENSORS.find((sensor) => sensor.id === id) ?? DEFAULT_SENSOR;
}

/** The nearest DPI that the sensor can hold. What is no number, or 0, gives its lowest. */
export function normalizeTormakDpi(sensorId: string, requested: unknown): number {
  const { ranges } = tormakSensorSpec(sensorId);
  const lowest = ranges[0].min;
  const highest = (ranges.at(-1) ?? ranges[0]).max;
  const value = clampWhole(Math.round(Number(requested)) || lowest, lowest, highest);
  const { min, max, step } =
    ranges.find((range) => holds(range, value)) ??
    ranges.reduce((best, range) => (distance(range, value) < distance(best, value) ? range : best));
  return clampWhole(min + Math.round((value - min) / step) * step, min, max);
}

/** The code by which the mouse stores a DPI, beside the DPI that it really stands for. */
export function encodeTormakDpi(
  sensorId: string,
  requested: unknown,
): { value: number; encoded: number; extension: number } {
  const { ranges } = tormakSensorSpec(sensorId);
  const value = normalizeTormakDpi(sensorId, requested);
  const { extension } = ranges.find((range) => holds(range, value)) ?? ranges[0];
  return { value, encoded: Math.round(value / unit(ranges, extension)) - 1, extension };
}

export function decodeTormakDpi(sensorId: string, encoded: number, extension: number): number {
  return (encoded + 1) * unit(tormakSensorSpec(sensorId).ranges, extension);
}

/** DPI for each step of the code. */
function unit([{ step }]: SensorSpec["ranges"], extension: number): number {
  return step * (extension & 1 ? 2 : 1) * (extension & 2 ? 2 : 1);
}

function holds({ min, max }: DpiRange, value: number): boolean {
  return min <= value && value <= max;
}

function distance({ min }: DpiRange, value: number): number {
  return Math.abs(value - min);
}
