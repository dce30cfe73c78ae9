import { Vector3 } from "three";

/** A soft lamp: where it stands, how wide it looks from the model, and its share of the light. */
interface Lamp {
  readonly right: number; // degrees around the model, 0 where the viewer sits
  readonly up: number;
  readonly spread: number; // degrees from its middle to its edge
  readonly power: number;
  /** Metres from the model's middle: near lamps leave the far side darker. */
  readonly distance?: number;
}

const LIGHTS = {
  /** Even and bright, so that products can be compared. */
  product: [
    { right: -118, up: 58, spread: 16, power: 1.6 },
    { right: 20, up: 62, spread: 24, power: 0.7 },
    { right: 14, up: 14, spread: 12, power: 0.45 },
    { right: 72, up: 22, spread: 22, power: 0.75 },
    { right: 0, up: 90, spread: 88, power: 0.85 },
    { right: 168, up: 44, spread: 24, power: 0.9 },
  ],
  /** One lamp close to the far left corner, little else. */
  stage: [
    { right: -118, up: 50, spread: 9, power: 1.9, distance: 0.42 },
    { right: -30, up: 40, spread: 20, power: 0.28, distance: 0.6 },
    { right: 0, up: 90, spread: 88, power: 0.42 },
  ],
} as const satisfies Record<string, readonly Lamp[]>;

export type Light = keyof typeof LIGHTS;

export interface Ray {
  /** From the model's middle to the spot on the lamp. */
  readonly from: Vector3;
  readonly power: number;
}

/** Spots spread evenly over all lamps: drawn once for each, a scene gets soft shadows in every gap. */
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

/** A spot of a lamp: `rim` runs from its middle to its edge by area, `around` once around it. */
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
