import { clampWhole } from "../hid/bytes";

export interface DpiRange {
  readonly min: number;
  readonly max: number;
  readonly step: number;
  /** Extension bits. Each of the two halves the code for a DPI. */
  readonly extension: number;
}

export interface SensorSpec {
  readonly id: string;
  /** DPI ranges in ascending order. The step of the first one is the unit of all codes. */
  readonly ranges: readonly [DpiRange, ...DpiRange[]];
  /** Size of a DPI stage in the store of a Garrow PRO or related mouse. */
  readonly dpiBytes: 4 | 6;
  /** Lift-off distances that the sensor offers, as level and label. */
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

/** Returns the facts about a sensor. Unknown ids are treated as the most common sensor. */
export function tormakSensorSpec(id: string): SensorSpec {
  return SENSORS.find((sensor) => sensor.id === id) ?? DEFAULT_SENSOR;
}

/** Returns the nearest DPI that the sensor supports. Returns its lowest for 0 or anything that isn't a number. */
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

/** Returns the code in which the mouse stores a DPI, and the DPI that the code really means. */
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

/** Returns the DPI for each step of the code. */
function unit([{ step }]: SensorSpec["ranges"], extension: number): number {
  return step * (extension & 1 ? 2 : 1) * (extension & 2 ? 2 : 1);
}

function holds({ min, max }: DpiRange, value: number): boolean {
  return min <= value && value <= max;
}

function distance({ min }: DpiRange, value: number): number {
  return Math.abs(value - min);
}
