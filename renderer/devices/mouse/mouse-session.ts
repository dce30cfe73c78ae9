import type { DeviceDescriptor } from "../hid/held-device";
import type {
  ButtonAction,
  DongleLighting,
  DpiLighting,
  DpiStage,
  FlywheelSettings,
  MotorSettings,
  MouseLighting,
  MouseMacro,
  MouseSettings,
  MouseShortcut,
  VirtualCenterSettings,
} from "./mouse-settings";

/*
 * The name "Tormak" is used for three things: the registry's family of all mice, the protocol of the Garrow PRO
 * (garrow-protocol), and the product "OV TORMAK V2", which has its own protocol (tormak-v2-protocol). The Selka, a
 * mouse with a receiver, uses the third protocol (selka-protocol). All three sessions implement the interface below.
 */

export type MouseSide = "left" | "right";

export type DebounceKind = "press" | "release" | "wheel";

export type SensorSettingName =
  | "lod"
  | "motionSync"
  | "angleSnapping"
  | "rippleControl"
  | "performanceState"
  | "performanceTime"
  | "sensorMode"
  | "fps20k";

export type MouseEvent =
  | { type: "connect"; device: DeviceDescriptor | null }
  | { type: "connect"; descriptor: DeviceDescriptor | null }
  /** "closed" by Studio, or "removed" from the computer. */
  | { type: "disconnect"; reason: string }
  /** The Garrow PRO's settings, after every read. */
  | { type: "settings"; settings: MouseSettings }
  | { type: "report"; direction: "in"; packet: Uint8Array }
  | { type: "invalid-report"; packet: Uint8Array }
  | {
      type: "status";
      flags: number;
      extendedFlags: number;
      /** Live travel of Hall-effect buttons. */
      route: { left: number; right: number };
      packet: Uint8Array;
    }
  /** The DPI stage was changed on the mouse. */
  | { type: "dpi"; profile: number | null; stage: number; x: number | null; y: number | null }
  | { type: "battery"; level: number; charging: boolean; full: boolean }
  | { type: "profile"; profile: number }
  /** The mouse woke up while a read was waiting for it. */
  | { type: "waking" }
  | { type: "awake" };

export type MouseListener = (event: MouseEvent) => void;

export interface ConnectOptions {
  /** Lets the user choose a device. Otherwise, only devices that the page may already use are opened. */
  request?: boolean;
  /** The preferred device. Its other interfaces are preferred too. */
  device?: HIDDevice | null;
}

export interface DisconnectOptions {
  close?: boolean;
  reason?: string;
}

/** Any object with the page's HID access. */
export interface HidNavigator {
  readonly hid?: HID | undefined;
}

export type StageChange = Partial<Pick<DpiStage, "x" | "y" | "color" | "enabled">>;

/**
 * The functions and state of a connected mouse, for the workspace. If a mouse lacks a feature, the function rejects
 * with the family's unsupported error. Functions that only some families have are optional. Setters resolve once the
 * mouse has confirmed the value. Their results are only for information, because the settings are read again.
 */
export interface MouseSession {
  /** A device is connected and open. */
  readonly connected: boolean;
  descriptor(): DeviceDescriptor | null;
  /** Adds a listener and returns the function that removes it. */
  subscribe(listener: unknown): () => void;
  /** Returns null if no usable device was chosen. */
  connect(options?: ConnectOptions): Promise<HIDDevice | null>;
  open(device: HIDDevice): Promise<HIDDevice>;
  disconnect(options?: DisconnectOptions): Promise<void>;

  /** Without `fresh`, a session may return settings that it has just verified. */
  readSettings(options?: { fresh?: boolean }): Promise<MouseSettings>;
  readProfile?(): Promise<number | null>;
  setProfile(index: number): Promise<unknown>;
  setPollRate(rate: number): Promise<unknown>;
  setDpiStageCount(count: number): Promise<unknown>;
  setCurrentDpiStage(index: number): Promise<unknown>;
  setDpiStage(index: number, stage: StageChange): Promise<unknown>;
  setSensorSetting(name: SensorSettingName, value: unknown): Promise<unknown>;
  setAngleTune(value: number, enabled?: boolean): Promise<unknown>;
  setDebounce(kind: DebounceKind, value: number): Promise<unknown>;

  setButtonAssignment(index: number, assignment: ButtonAction): Promise<unknown>;
  readShortcut?(index: number): Promise<MouseShortcut | null>;
  setShortcut(index: number, shortcut: MouseShortcut): Promise<unknown>;
  readMacro(index: number): Promise<MouseMacro | null>;
  setMacro(index: number, macro: MouseMacro): Promise<unknown>;
  clearMacro(index: number): Promise<unknown>;
  setRawButtonAction?(index: number, bytes: readonly number[]): Promise<unknown>;
  setButtonOperation(side: MouseSide, advanced: boolean): Promise<unknown>;
  setButtonTrigger(side: MouseSide, value: number): Promise<unknown>;
  setButtonFastTrigger(side: MouseSide, enabled: boolean, power: number): Promise<unknown>;
  setButtonTactile(side: MouseSide, sound: boolean, power: number): Promise<unknown>;

  setDecorationLighting(lighting: Partial<MouseLighting>): Promise<unknown>;
  setDpiLighting(lighting: Partial<DpiLighting>): Promise<unknown>;
  setMotor(motor: Omit<MotorSettings, "supported">): Promise<unknown>;
  setFlywheel(flywheel: Omit<FlywheelSettings, "supported">): Promise<unknown>;
  setVirtualCenter(center: Omit<VirtualCenterSettings, "supported">): Promise<unknown>;
  setLongDistance(enabled: boolean): Promise<unknown>;
  setDongle4kLighting(lighting: Omit<DongleLighting["fourK"], "supported">): Promise<unknown>;
  setDongleBarLighting(lighting: Omit<DongleLighting["bar"], "supported">): Promise<unknown>;
  setDongleLedMode(index: number, mode: number): Promise<unknown>;
  setSleepTime(value: number): Promise<unknown>;
  setDeepSleep?(minutes: number): Promise<unknown>;
  factoryReset(): Promise<unknown>;
  setOledPicture(bytes: Uint8Array): Promise<unknown>;
  restoreOledPicture(): Promise<unknown>;
  setPassword?(bytes: readonly number[]): Promise<unknown>;

  /** Briefly checks whether a sleeping mouse answers again. */
  isAwake?(): Promise<boolean>;
  /**
   * Returns whether the mouse has switched to another onboard profile since the last read. For mice that may not report
   * this.
   */
  hasOtherProfile?(): Promise<boolean>;
  /** Returns whether the mouse surely has the button's macro from the settings. For mice that can't report their macros. */
  hasMacro?(index: number): boolean;
  /** Writes a whole profile, with one verified write for each table that differs. */
  applyDesiredSettings?(desired: MouseSettings): Promise<MouseSettings>;
}
