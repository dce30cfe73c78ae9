/**
 * The 3D view's settings for a mouse. Points, boxes and directions use the model file's own axes, in meters: the front
 * is -Z, the top +Y, the thumb side -X. Mesh names only need to match at the beginning, ignoring punctuation and case.
 * Each record exists once and never changes, because the view caches its results by record.
 */
export interface MouseViewerConfig {
  readonly id: string;
  /** The name shown in "Loading …". */
  readonly label: string;
  readonly defaultSkin: string;
  readonly models: Readonly<Record<string, MouseModelFile>>;
  /** Largest extent of the model as drawn. */
  readonly fitSize: number;
  readonly exposure: number;
  readonly defaultView: string;
  readonly views: Readonly<Record<string, MouseView>>;
  /** Limits for turning the model by dragging, in radians. */
  readonly dragLimits: { readonly yaw: number; readonly pitch: number };
  /** Width of a lit region's soft edge. */
  readonly regionSoftness: number;
  /** The mesh for regions that name none. */
  readonly shellMeshPrefix?: string;
  readonly hiddenMeshPrefixes?: readonly string[];
  /** Emitters glow in the lighting's color. Diffusers are the frosted covers over them. */
  readonly rgb?: { readonly emitters: readonly string[]; readonly diffusers: readonly string[] };
  /** The buttons that can be pointed at, by their ids in the mouse's declaration. */
  readonly controls: Readonly<Record<string, MouseControl>>;
  /** Distance by which the model moves aside for the open popover. */
  readonly popoverFocusShift?: number;
}

export interface MouseModelFile {
  readonly label: string;
  readonly url: string;
}

export interface MouseView {
  readonly label: string;
  /** The view is only used when a control opens that is best seen there. */
  readonly hidden?: boolean;
  /** In radians, first about y, then about x. */
  readonly rotation: { readonly x: number; readonly y: number };
  readonly cameraDistance: number;
  readonly cameraY: number;
  readonly lookAtY: number;
}

export type Vector = readonly [x: number, y: number, z: number];

/** A button on the model: part of a shared mesh, or whole meshes. */
export interface MouseControl {
  readonly label: string;
  readonly region?: MouseRegion;
  readonly meshPrefixes?: readonly string[];
  /** Uses only the first or last of the matching meshes, from front to back. */
  readonly pick?: "front" | "rear";
  /** The hotspot's place. By default, the middle of the meshes on the side that `normal` points to. */
  readonly anchor?: Vector;
  /** If false, the anchor isn't moved onto the model's surface. */
  readonly projectAnchor?: boolean;
  /** The direction that the hotspot faces. By default, up. */
  readonly normal?: Vector;
  readonly view: string;
}

export interface MouseRegion {
  readonly mesh?: string;
  readonly min: Vector;
  readonly max: Vector;
  /** By default, up. */
  readonly facing?: Vector;
  /** Smallest cosine between a surface and `facing`. */
  readonly minFacing?: number;
}

/** The lights of the 3D model. Without this, they have the model's own colors. */
export interface MouseLightingPreview {
  readonly effect: "off" | "static" | "breathing" | "flow" | "wave" | "spectrum" | "mixed" | "flash";
  readonly colors?: readonly string[];
  /** 1 to 4. */
  readonly speed?: number;
  /** 0 to 1. By default, 1. */
  readonly brightness?: number;
  /** Reverses the direction of a flow. */
  readonly reverse?: boolean;
}

export const UP: Vector = [0, 1, 0];
export const DOWN: Vector = [0, -1, 0];
export const THUMB_SIDE: Vector = [-1, 0, 0];

/** Settings that all mice share. */
export const SHARED_VIEWER_FIELDS = {
  fitSize: 0.3,
  exposure: 1.05,
  defaultView: "top",
  dragLimits: { yaw: 0.6, pitch: 0.3 },
  regionSoftness: 0.0025,
} as const;

export const TOP_AND_SIDE: Readonly<Record<string, MouseView>> = {
  top: { label: "Top", rotation: { x: 1.5, y: 0 }, cameraDistance: 0.82, cameraY: 0, lookAtY: 0 },
  side: { label: "Side", rotation: { x: 0.24, y: 1.5 }, cameraDistance: 0.84, cameraY: 0.01, lookAtY: 0 },
};

export const ALL_SIDES: Readonly<Record<string, MouseView>> = {
  ...TOP_AND_SIDE,
  bottom: {
    label: "Bottom",
    hidden: true,
    rotation: { x: -1.5, y: Math.PI },
    cameraDistance: 0.82,
    cameraY: 0,
    lookAtY: 0,
  },
};

/** Returns the black and white finishes of a mouse, each with its own model file. */
export function blackAndWhite(name: string): Readonly<Record<string, MouseModelFile>> {
  return {
    black: { label: "Black", url: `./assets/models/mice/${name}-black.glb` },
    white: { label: "White", url: `./assets/models/mice/${name}-white.glb` },
  };
}
