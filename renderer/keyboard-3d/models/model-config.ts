/** The 3D view's settings for a keyboard model. Missing fields have the viewer's defaults. */
export interface KeyboardModelConfig extends ModelFields {
  readonly layoutName: string;
  /** The name shown in "Loading … 3D model". */
  readonly label: string;
  readonly defaultSkin: string;
  readonly skins: Readonly<Record<string, KeyboardSkin>>;
}

/** Fields that a finish can replace if it has its own model file. */
export interface ModelFields {
  readonly modelName?: string;
  readonly modelUrl?: string;
  /** Node whose direct children are the keycaps. */
  readonly keycapGroupName?: string;
  /** Pattern for the names of keycaps. Other children are ignored. */
  readonly keycapObjectPattern?: RegExp;
  readonly knobObjectName?: string;
  /** Material of the knob, for models without a node of that name. */
  readonly knobMaterialName?: string;
  readonly knobKeyCode?: string;
  /** Pairs keys and keycaps by the nearest centers instead of in reading order. */
  readonly mapKeysByPosition?: boolean;
  readonly hiddenObjectNames?: readonly string[];
  /** Gives a mesh its own material, by the node's name. */
  readonly isolatedMaterialNames?: Readonly<Record<string, string>>;
  readonly accentLight?: AccentLight;
  readonly render?: RenderProfile;
  readonly rgb?: Underglow;
  readonly interiorLiner?: InteriorLiner;
  readonly refraction?: { readonly materials: Readonly<Record<string, RefractionProfile>> };
  readonly authoredLegends?: AuthoredLegends;
  readonly keycapDecalUvBounds?: DecalBounds;
}

export interface KeyboardSkin {
  readonly id: string;
  readonly label: string;
  /** The case and caps are light, which changes how light on them looks. */
  readonly light?: boolean;
  /** Pictures that replace the materials' color textures. */
  readonly textures?: Readonly<Record<string, string>>;
  readonly materials?: Readonly<Record<string, MaterialOverride>>;
  readonly model?: SkinModel;
}

/** `accentLight` and `rgb` are merged with the config's own. Every other field replaces the config's. */
export interface SkinModel extends Omit<ModelFields, "modelUrl"> {
  readonly url: string;
}

export interface MaterialOverride {
  readonly color?: number;
  readonly opacity?: number;
  readonly transparent?: boolean;
  readonly alphaTest?: number;
  readonly depthTest?: boolean;
  readonly depthWrite?: boolean;
  readonly roughness?: number;
  readonly metalness?: number;
  readonly envMapIntensity?: number;
  readonly emissive?: number;
  readonly emissiveIntensity?: number;
}

export interface RenderProfile {
  readonly toneMappingExposure?: number;
  readonly maxPixelRatio?: number;
  /** Above 1, the model is shown smaller. */
  readonly viewFitScale?: number;
  readonly hemisphereIntensity?: number;
  readonly softboxIntensity?: number;
  readonly frontFillIntensity?: number;
  readonly keyLightIntensity?: number;
  readonly rimLightIntensity?: number;
}

/** The look of the light under the keys, and the firmware whose effects it shows. */
export interface Underglow {
  readonly depthTest?: boolean;
  readonly depthWrite?: boolean;
  readonly materialOpacity?: number;
  readonly saturationBoost?: number;
  readonly bloomIntensity?: number;
  readonly bloomScaleX?: number;
  readonly bloomScaleY?: number;
  readonly renderOrder?: number;
  readonly opacityScale?: number;
  readonly colorIntensity?: number;
  /** For keys at or above this share of the board's height, the intensity is multiplied by `topRowIntensityScale`. */
  readonly topRowThreshold?: number;
  readonly topRowIntensityScale?: number;
  readonly scaleX?: number;
  readonly scaleY?: number;
  /** Height within the keycap, as a share of the cap's own. */
  readonly heightRatio?: number;
  readonly lift?: number;
  /** Node whose box limits the light. */
  readonly clipObjectName?: string;
  readonly clipInset?: number;
  readonly clipBelowTop?: number;
  /** The firmware's effects. By default, those of the Hall-effect boards. */
  readonly effectProfile?: "ov75-pro-v2" | "vo61-pro-factory" | "vo61-pro-via" | "r-series";
  readonly measuredEffects?: boolean;
  readonly reactiveModes?: readonly number[];
  readonly brightnessMax?: number;
  readonly brightnessFloor?: number;
  readonly brightnessCeiling?: number;
  readonly speedMax?: number;
  readonly preservePerKeyColor?: boolean;
  readonly liveColorOpacity?: number;
  readonly liveColorGamma?: number;
  readonly liveStaticModes?: readonly number[];
  readonly liveColorSmoothingMs?: number;
}

/** A light on the case that isn't under a key. */
export interface AccentLight {
  readonly objectName?: string;
  readonly followKeyboard?: boolean;
  readonly keyboardPosition?: { readonly logicalX: number; readonly logicalY: number };
  readonly offColor?: number;
  readonly bloom?: boolean;
  readonly emissiveIntensity?: number;
  readonly bloomOpacity?: number;
  readonly bloomScaleX?: number;
  readonly bloomScaleY?: number;
  readonly lift?: number;
  readonly breathingModes?: readonly number[];
}

/** A dark panel that closes the case. Otherwise, light and transparent finishes would show its inside. */
export interface InteriorLiner {
  readonly name?: string;
  readonly referenceObjectName: string;
  readonly visibleSkins: readonly string[];
  readonly color?: number;
  readonly insetX?: number;
  readonly insetZ?: number;
  readonly liftAboveTop?: number;
  readonly dropBelowTop?: number;
}

export interface RefractionProfile {
  readonly refractionRatio: number;
  readonly reflectivity: number;
  readonly shininess: number;
  readonly specular: number;
}

/** Legends that are part of the model and glow in their key's color. */
export interface AuthoredLegends {
  readonly objectNamePattern?: RegExp;
  readonly materialNamePattern?: RegExp;
  readonly screenSpacePrimaryLabels?: boolean;
  /** Colors of the unlit legends, by finish. */
  readonly offColors?: Readonly<Record<string, number>>;
  readonly colorIntensity?: number;
  readonly minimumOpacity?: number;
  readonly boundsPadding?: number;
  readonly maxDistance?: number;
}

/** The printed part of a keycap's texture. Outside it, the edge is repeated. */
export interface DecalBounds {
  readonly materialNamePattern: RegExp;
  readonly min: readonly [u: number, v: number];
  readonly max: readonly [u: number, v: number];
}

export type ModelConfigs = Readonly<Record<string, KeyboardModelConfig>>;

export interface BuilderOptions {
  readonly rgbVisualStyle?: Underglow;
}
