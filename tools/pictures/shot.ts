import type { Light } from "./light";

/** A finish in the form of the viewers' configurations. */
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
  readonly color?: number;
}

/** Position of the camera as seen from the model's center: degrees to the right, degrees up, roll. */
export interface Camera {
  readonly right: number;
  readonly up: number;
  readonly roll?: number;
  /** Angle of view in degrees, from the bottom to the top of the picture. Without it, parallel lines stay parallel. */
  readonly angle?: number;
  /** Distance in meters from the aim, for a camera with an angle. */
  readonly distance?: number;
  readonly aim?: readonly [x: number, y: number, z: number];
  /** Distance of the aim to the left of and above the picture's center, as fractions of its width and height. */
  readonly shift?: readonly [x: number, y: number];
}

export interface Shot {
  /** Address of the model file, as the studio's page uses it. */
  readonly model: string;
  readonly finish?: ShotFinish;
  /** Material names by node, for parts that a finish colors separately. */
  readonly isolated?: Readonly<Record<string, string>> | undefined;
  /** Degrees that the model is turned to the left. */
  readonly turn?: number;
  readonly poses?: readonly Pose[];
  readonly hidden?: readonly string[] | undefined;
  readonly camera: Camera;
  /** Pixels per meter. The picture is cropped to the model. Set either this or `size`. */
  readonly scale?: number;
  readonly size?: readonly [width: number, height: number];
  /** Number of times that the scene is drawn, each with light from other positions. */
  readonly passes?: number;
  readonly exposure?: number;
  /**
   * Adds the shades that the 3D views draw in place of shadows. They show turned metal and soft shadows next to tall
   * parts.
   */
  readonly shaded?: boolean;
  readonly light?: Light;
}

/** Pixels in Base64, from the top left corner, with a byte each for red, green, blue and opacity. */
export interface Photo {
  readonly width: number;
  readonly height: number;
  readonly pixels: string;
}
