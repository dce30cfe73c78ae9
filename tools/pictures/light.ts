import { Vector3 } from "three";

/** A soft light: its position, its size as seen from the model, and its share of the light. */
interface Lamp {
  readonly right: number; // degrees around the model, 0 at the viewer
  readonly up: number;
  readonly spread: number; // degrees from its center to its edge
  readonly power: number;
  /** Distance in meters from the model's center. Near lights make the far side darker. */
  readonly distance?: number;
}

const LIGHTS = {
  /** Even and bright, so that users can compare products. */
  product: [
    { right: -118, up: 58, spread: 16, power: 1.6 },
    { right: 20, up: 62, spread: 24, power: 0.7 },
    { right: 14, up: 14, spread: 12, power: 0.45 },
    { right: 72, up: 22, spread: 22, power: 0.75 },
    { right: 0, up: 90, spread: 88, power: 0.85 },
    { right: 168, up: 44, spread: 24, power: 0.9 },
  ],
  /** One light near the far left corner, and little else. */
  stage: [
    { right: -118, up: 50, spread: 9, power: 1.9, distance: 0.42 },
    { right: -30, up: 40, spread: 20, power: 0.28, distance: 0.6 },
    { right: 0, up: 90, spread: 88, power: 0.42 },
  ],
} as const satisfies Record<string, readonly Lamp[]>;

export type Light = keyof typeof LIGHTS;

export interface Ray {
  /** Vector from the model's center to the point on the light. */
  readonly from: Vector3;
  readonly power: number;
}

/** Returns points that are spread evenly over all lights. If a scene is drawn once for each, its shadows are soft. */
export function lightRays(light: Light, count: number): Ray[] {
  const lamps: readonly Lamp[] = LIGHTS[light];
  const whole = lamps.reduce((sum, { power }) => sum + power, 0);
  return lamps.flatMap((lamp) => {
    const rays = Math.max(1, Math.round((count * lamp.power) / whole));
    return Array.from({ length: rays }, (_, place) => ({
      from: spot(lamp, (place + 0.5) / rays, (place * 0.618034) % 1),
      power: lamp.power / rays,
    }));
  });
}

/** Returns a point on a light. `rim` goes from its center to its edge, in equal areas, and `around` once around it. */
function spot({ right, up, spread, distance = 1 }: Lamp, rim: number, around: number): Vector3 {
  const edge = (1 - Math.cos(radians(spread))) * rim;
  const [away, angle] = [Math.acos(1 - edge), 2 * Math.PI * around];
  const ray = new Vector3(Math.sin(away) * Math.cos(angle), Math.cos(away), Math.sin(away) * Math.sin(angle));
  return ray
    .applyAxisAngle(new Vector3(1, 0, 0), radians(90 - up))
    .applyAxisAngle(new Vector3(0, 1, 0), radians(right))
    .multiplyScalar(distance);
}

export function radians(degrees: number): number {
  return (degrees * Math.PI) / 180;
}
