/**
 * What the 3D view knows about one mouse. Points, boxes and directions are in the model file's own frame, in metres:
 * the front is -Z, the top +Y, the thumb side -X. Names of meshes are beginnings, compared without punctuation and
 * case. Each record exists once and never changes: the view keeps what it works out by the record's identity.
 */
export interface MouseViewerConfig {
  readonly id: string;
  /** Named in "Loading …". */
  readonly label: string;
  readonly defaultSkin: string;
  readonly models: Readonly<Record<string, MouseModelFile>>;
  /** Largest extent of the model as it is drawn. */
  readonly fitSize: number;
  readonly exposure: number;
  readonly defaultView: string;
  readonly views: Readonly<Record<string, MouseView>>;
  /** How far a drag turns the model away from its view, in radians. */
  readonly dragLimits: { readonly yaw: number; readonly pitch: number };
  /** Width of the soft edge of a lit region. */
  readonly regionSoftness: number;
  /** The mesh of the regions that name none. */
  readonly shellMeshPrefix?: string;
  readonly hiddenMeshPrefixes?: readonly string[];
  /** Emitters glow in the lighting's colour; diffusers are the frosted covers over them. */
  readonly rgb?: { readonly emitters: readonly string[]; readonly diffusers: readonly string[] };
  /** The buttons that can be pointed at, by the id that the mouse's declaration gives them. */
  readonly controls: Readonly<Record<string, MouseControl>>;
  /** How far the model moves aside for the open popover. */
  readonly popoverFocusShift?: number;
}

export interface MouseModelFile {
  readonly label: string;
  readonly url: string;
}

export interface MouseView {
  readonly label: string;
  /** Reached only by opening a control that is best seen there. */
  readonly hidden?: boolean;
  /** Radians, first about y, then about x. */
  readonly rotation: { readonly x: number; readonly y: number };
  readonly cameraDistance: number;
  readonly cameraY: number;
  readonly lookAtY: number;
}

export type Vector = readonly [x: number, y: number, z: number];

/** Part of a shared mesh, or whole meshes. */
export interface MouseControl {
  readonly label: string;
  readonly region?: MouseRegion;
  readonly meshPrefixes?: readonly string[];
  /** Takes only the first or last of the matching meshes, from front to back. */
  readonly pick?: "front" | "rear";
  /** Where the hotspot lies; without it, in the middle of the meshes' side that `normal` points at. */
  readonly anchor?: Vector;
  /** False keeps the anchor from being dropped onto the model's surface. */
  readonly projectAnchor?: boolean;
  /** Where the hotspot faces: upwards when missing. */
  readonly normal?: Vector;
  readonly view: string;
}

export interface MouseRegion {
  readonly mesh?: string;
  readonly min: Vector;
  readonly max: Vector;
  /** Upwards when missing. */
  readonly facing?: Vector;
  /** The least cosine between a surface and `facing`. */
  readonly minFacing?: number;
}

/** How the lights of the 3D model look. Without one they show the model's own colours. */
export interface MouseLightingPreview {
  readonly effect: "off" | "static" | "breathing" | "flow" | "wave" | "spectrum" | "mixed" | "flash";
  readonly colors?: readonly string[];
  /** 1 to 4. */
  readonly speed?: number;
  /** 0 to 1, which it is when missing. */
  readonly brightness?: number;
  /** A flow that runs the other way. */
  readonly reverse?: boolean;
}

export const UP: Vector = [0, 1, 0];
export const DOWN: Vector = [0, -1, 0];
export const THUMB_SIDE: Vector = [-1, 0, 0];

/** What the views of all mice have in common. */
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

/** Both finishes of a mouse, each with a model file of its own. */
export function blackAndWhite(name: string): Readonly<Record<string, MouseModelFile>> {
  return {
    black: { label: "Black", url: `./assets/models/mice/${name}-black.glb` },
    white: { label: "White", url: `./assets/models/mice/${name}-white.glb` },
  };
}
