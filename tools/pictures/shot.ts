import type { Light } from "./light";

/** A finish as the viewers' configurations write it. */
export interface ShotFinish {
  readonly textures?: Readonly<Record<string, string>>;
  readonly materials?: Readonly<Record<string, ShotMaterial>>;
}

export interface ShotMaterial {
  readonly color?: number;
  readonly opacity?: number;
  readonly transparent?: boolean;
  readonly depthWrite?: boolean;
  readonly roughness?: number;
  readonly metalness?: number;
  readonly emissive?: number;
  readonly emissiveIntensity?: number;
}

export interface Pose {
  readonly node: string;
  readonly move?: readonly [x: number, y: number, z: number];
  readonly turn?: readonly [x: number, y: number, z: number]; // degrees
  readonly colour?: number;
}

/** Where the camera stands, seen from the model's middle: degrees to the right, degrees up, roll. */
export interface Camera {
  readonly right: number;
  readonly up: number;
  readonly roll?: number;
  /** Degrees from the bottom to the top of the picture; without it the lines stay parallel. */
  readonly angle?: number;
  /** Metres from the aim, for a camera with an angle. */
  readonly distance?: number;
  readonly aim?: readonly [x: number, y: number, z: number];
  /** How far the aim lies left of and above the picture's middle, in shares of its width and height. */
  readonly shift?: readonly [x: number, y: number];
}

export interface Shot {
  /** Address of the model file, seen from the studio's page. */
  readonly model: string;
  readonly finish?: ShotFinish;
  /** Material names by node, for parts that a finish colours apart from their neighbours. */
  readonly isolated?: Readonly<Record<string, string>> | undefined;
  /** How many degrees the model is turned to the left. */
  readonly turn?: number;
  readonly poses?: readonly Pose[];
  readonly hidden?: readonly string[] | undefined;
  readonly camera: Camera;
  /** Pixels for a metre; the picture is cut close around the model. Or its width and height. */
  readonly scale?: number;
  readonly size?: readonly [width: number, height: number];
  /** How often the scene is lit anew, from another spot of the lamps each time. */
  readonly passes?: number;
  readonly exposure?: number;
  readonly light?: Light;
}

/** Pixels from the top left corner, red, green, blue and opacity, a byte each, in Base64. */
export interface Photo {
  readonly width: number;
  readonly height: number;
  readonly pixels: string;
}
