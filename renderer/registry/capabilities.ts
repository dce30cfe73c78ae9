const defaults = {
  /** The firmware offers controller USB modes. */
  gamepad: false,
  has3dModel: false,
  /** Finishes that have an accurate 3D model; null means all of them. */
  model3dSkins: null as readonly string[] | null,
  /** The Fn layer has a selector that the firmware fixes, so it is read and written differently. */
  fixedFnLayer: false,
  /** Models of one non-empty group look alike on USB. Once connected, their firmware identifies them. */
  usbIdentityGroup: "",
  /** Listed but not released: the model can be viewed, not connected. */
  launchLocked: false,
  accentLightLabel: "",
  /** Location of the second lighting zone; "" means there is none. */
  accentLightLocation: "",
  /** The keyboard reports the colors that it is showing. */
  liveLightingPreview: false,
  perKeyLighting: true,
  /** Deep sleep, rollover, Mac mode, Windows-key lock and scan delay can be written and read back. */
  proSettings: false,
  softwareSleep: true,
  factoryReset: true,
  /** Rainbow is a firmware effect, not a color flag. */
  rainbowModeIsEffect: false,
  /** Highest speed step offered; 0 means the maximum that the keyboard reports. */
  lightingSpeedSteps: 0,
  viaMacros: false,

  // Mice only
  extendedLighting: false,
  haptics: false,
};

/** The features of a model, known before it is connected. */
export type ModelCapabilities = Readonly<typeof defaults>;
export type Capability = keyof ModelCapabilities;

export const DEFAULT_CAPABILITIES: ModelCapabilities = Object.freeze(defaults);

/** Returns all capabilities of a model. `differences` lists only those that differ from the defaults. */
export function capabilities(differences: Partial<ModelCapabilities> = {}): ModelCapabilities {
  return Object.freeze({ ...DEFAULT_CAPABILITIES, ...differences });
}
