const defaults = {
  /** The firmware offers controller USB modes. */
  gamepad: false,
  has3dModel: false,
  /** Finishes with an accurate 3D model; null means all of them. */
  model3dSkins: null as readonly string[] | null,
  /** The Fn layer holds a selector that the firmware fixes, so it is read and written differently. */
  fixedFnLayer: false,
  /** Models of one non-empty group look alike on USB; the firmware tells them apart once connected. */
  usbIdentityGroup: "",
  /** Declared but not released: can be looked at, not connected. */
  launchLocked: false,
  accentLightLabel: "",
  /** Where the second lighting zone sits; empty means there is none. */
  accentLightLocation: "",
  /** The keyboard streams the colours that it shows. */
  liveLightingPreview: false,
  perKeyLighting: true,
  /** Deep sleep, rollover, Mac mode, Windows-key lock and scan delay can be written and read back. */
  proSettings: false,
  softwareSleep: true,
  factoryReset: true,
  /** Rainbow is a firmware effect, not a colour flag. */
  rainbowModeIsEffect: false,
  /** Highest speed step offered; 0 means what the keyboard reports. */
  lightingSpeedSteps: 0,
  viaMacros: false,

  // Mice only
  buttonTriggers: false,
  advancedActions: false,
  buttonOperations: false,
  extendedLighting: false,
  flywheel: false,
  haptics: false,
  independentDpiStageEnable: false,
  motor: false,
  oled: false,
  password: false,
  sensorFps20k: false,
  virtualCenter: false,
};

/** What a model can do, known before it is connected. */
export type ModelCapabilities = Readonly<typeof defaults>;
export type Capability = keyof ModelCapabilities;

export const DEFAULT_CAPABILITIES: ModelCapabilities = Object.freeze(defaults);

/** A model states only what makes it different. */
export function capabilities(differences: Partial<ModelCapabilities> = {}): ModelCapabilities {
  return Object.freeze({ ...DEFAULT_CAPABILITIES, ...differences });
}
