/**
 * The settings of a mouse, in one format for all families. Colors are "#rrggbb" in lower case, and DPI values are whole
 * numbers. Stages, buttons and onboard profiles count from 0. Features that a family lacks have `supported: false`.
 */
export interface MouseSettings {
  modelKey: string;
  /** Selka: the onboard profile that the tables belong to, from 1. */
  profile?: number;
  /** Selka: the receiver's tables, as last verified. */
  tables?: SelkaTableBytes;
  identity: MouseIdentity;
  connection: MouseLink;
  battery: MouseBattery;
  version: { device: string; dongle: string };
  /** The mouse's access code of four bytes. */
  password?: number[];
  hardwareProfile: number | null;
  /** In Hz, never above the connection's limit. */
  reportRate: number;
  dpiStageCount: number;
  currentDpiStage: number;
  dpiStages: DpiStage[];
  buttons: ButtonSettings;
  sensor: SensorSettings;
  power: PowerSettings;
  flywheel: FlywheelSettings;
  virtualCenter: VirtualCenterSettings;
  motor: MotorSettings;
  lighting: MouseLighting;
  dpiLighting: DpiLighting;
  dongle: DongleLighting;
  /** The controls that the connected firmware really offers. */
  optional: MouseOptions;
}

export interface SelkaTableBytes {
  dpi: number[];
  preferences: number[];
  polling: number[];
  buttons: number[];
}

export interface MouseIdentity {
  cid: number;
  mid: number;
  type: number;
  wired: boolean;
  maxReportRate: number;
}

export interface MouseLink {
  online: boolean;
  address: number[];
}

export interface MouseBattery {
  /** In percent. */
  level: number | null;
  charging: boolean | null;
  voltage: number | null;
}

export interface DpiStage {
  index: number;
  x: number;
  y: number;
  color: string;
  enabled?: boolean;
  supported: boolean;
}

export interface ButtonSettings {
  /** Advanced click mode of the two main buttons. */
  leftOperation: boolean;
  rightOperation: boolean;
  /** In milliseconds, like the next two. */
  debouncePress: number;
  debounceRelease: number;
  wheelDebounce: number;
  assignments: ButtonAssignment[];
  shortcuts: (MouseShortcut | null)[];
  macros: (MouseMacro | null)[];
  trigger: { left: ButtonTrigger; right: ButtonTrigger };
}

/** An action for a session to write. If there are bytes, they are sent unchanged, and type and param are ignored. */
export interface ButtonAction {
  readonly type?: number;
  readonly param?: number;
  readonly bytes?: readonly number[] | undefined;
}

/** An action that the workspace offers for a button. */
export interface ButtonPreset {
  readonly id: string;
  readonly label: string;
  readonly group?: string;
  readonly type: number;
  readonly param: number;
  readonly bytes?: readonly number[];
  /** The action needs an editor before it can be written. */
  readonly advanced?: boolean;
}

export interface ButtonAssignment {
  index: number;
  type: number;
  param: number;
  bytes?: number[];
  slot?: number;
  supported: boolean;
}

/** A key in the codes of the mouse's own firmware. */
export interface KeyContext {
  type: number;
  value: number;
}

/** Selka: a HID usage with its modifier bits. */
export interface NamedShortcut {
  modifiers: number;
  key: number;
}

export type MouseShortcut = KeyContext[] | NamedShortcut;

export interface MacroContext extends KeyContext {
  /** 0 is a press, 1 a release. */
  status: number;
  delay: number;
}

export interface ContextMacro {
  name: string;
  contexts: MacroContext[];
}

export interface SelkaMacroEvent {
  action: "press" | "release";
  /** A HID keyboard usage or a mouse-button code. */
  code: number;
  /** In milliseconds. */
  delay: number;
}

export interface SelkaMacro {
  id?: number;
  name: string;
  mode: string;
  repeat: number;
  events: SelkaMacroEvent[];
}

export type MouseMacro = ContextMacro | SelkaMacro;

/** A Hall-effect main button. */
export interface ButtonTrigger {
  supported: boolean;
  point: number;
  fastEnabled: boolean;
  fastPower: number;
  sound: boolean;
  tactilePower: number;
  /** Live travel, 0 to 255. */
  route: number;
}

export interface SensorSettings {
  id: string;
  name?: string;
  typeCode?: number;
  direction?: number;
  lod: number;
  motionSync: boolean;
  angleSnapping: boolean;
  rippleControl: boolean;
  performanceState: boolean;
  performanceTime: number;
  mode: number;
  fps20k: boolean;
  angleTune: { supported: boolean; enabled: boolean; value: number };
}

export interface PowerSettings {
  /** In the family's own unit. */
  sleepTime: number;
  /** In minutes. */
  deepSleep?: number;
  longDistance: boolean;
  longDistanceSupported: boolean;
}

export interface FlywheelSettings {
  supported: boolean;
  state: boolean;
  maxSpeed: number;
  maxSpeedTime: number;
  reduceSpeed: number;
}

export interface VirtualCenterSettings {
  supported: boolean;
  state: boolean;
  location: number;
}

export interface MotorSettings {
  supported: boolean;
  mode: number;
  levels: number[];
  buttons: number[];
  switches: number;
}

export interface MouseLighting {
  supported: boolean;
  state: boolean;
  mode: number;
  color: string;
  speed: number;
  brightness: number;
  movingOff: boolean;
  extended?: Partial<ExtendedLighting>;
}

/** Levels (0 to 15) and colors of each effect. */
export interface ExtendedLighting {
  flowSpeed: number;
  flowBrightness: number;
  flowDirection: boolean;
  breathingSpeed: number;
  breathingBrightness: number;
  breathingColorCount: number;
  breathingColors: string[];
  breathingCycleSpeed: number;
  breathingCycleBrightness: number;
  neonSpeed: number;
  neonBrightness: number;
  mixedBrightness: number;
  mixedColors: string[];
  blinkSpeed: number;
  blinkBrightness: number;
  blinkColors: string[];
  scrollSpeed: number;
  scrollBrightness: number;
  waveSpeed: number;
  waveBrightness: number;
}

export interface DpiLighting {
  supported: boolean;
  state: boolean;
  mode: number;
  brightness: number;
  speed: number;
}

/** Lights on the receiver. */
export interface DongleLighting {
  fourK: { supported: boolean; mode: number; colors: string[] };
  bar: {
    supported: boolean;
    mode: number;
    color: string;
    speed: number;
    brightness: number;
    time: number;
  };
  threeLed: { supported: boolean; modes: number[] };
}

export type MouseOption =
  | "angleSnapping"
  | "angleTune"
  | "buttonOperations"
  | "debouncePress"
  | "debounceRelease"
  | "deepSleep"
  | "dpiLightMode"
  | "dpiStageEnable"
  | "extendedLighting"
  | "flywheel"
  | "fps20k"
  | "leftTrigger"
  | "lod"
  | "motionSync"
  | "password"
  | "performance"
  | "rightTrigger"
  | "rippleControl"
  | "sensorMode"
  | "sleepTime"
  | "virtualCenter"
  | "wheelDebounce";

export type MouseOptions = Partial<Record<MouseOption, boolean>>;
