import type { HsvBytes } from "./hsv-bytes";
import type { KeyboardManager } from "./keyboard-manager";

/** What one key does on one layer. The meaning of type and codes is its family's; each is a byte. */
export interface MechanicalKeyEntry {
  index: number;
  type: number;
  code1: number;
  code2: number;
  code3: number;
}

export interface KeyColorEntry {
  index: number;
  r: number;
  g: number;
  b: number;
}

interface LightState extends HsvBytes {
  /** The effect's number in the model's table. */
  mode: number;
  brightness: number;
  /** Larger is faster, in every family. */
  speed: number;
  /** Rainbow or one colour. Which number means which is the family's. */
  colorMode: number;
  paletteIndex: number;
}

/** The backlight. Mode 0 is off. */
export interface MechanicalLightingState extends LightState {
  type: number;
  /** R Series only: 1 reverses the effect. */
  direction: number;
}

/** The second light zone: around the knob, along the edge or behind the logo. */
export interface AccentLightingState extends LightState {
  enabled: boolean;
}

/** What a keyboard can store beside its keys and lights. A write changes only what its record holds. */
export interface KeyboardSettings {
  /** Seconds, as `deepSleepTime`. */
  autoSleepTime?: number;
  deepSleepTime?: number;
  nKeyRollover?: boolean;
  macMode?: boolean;
  winLock?: boolean;
  scanDelay?: number;
}

/** What a keyboard says about itself. Which fields there are depends on its family. */
export interface MechanicalKeyboardConfig extends KeyboardSettings {
  /** Comparable as a number: "1.04" is 1.04. */
  firmware: string | number | null;
  firmwareRaw?: number;
  protocol?: number;
  version?: number;
  pid?: number;
  workMode?: number;
  linkStatus?: number;
  battery?: number;
  charge?: number;
  profileCount?: number;
  profile?: number;
  layerCount: number;
  layer?: number;
  lightMaxBrightness?: number;
  lightMaxSpeed?: number;
  knobMaxBrightness?: number;
  knobMaxSpeed?: number;
  showKnobLight?: boolean;
  macroSlotCount?: number;
  macroMemoryBytes?: number;
  settingsSupported?: boolean;
}

/** One step of a macro. */
export interface MacroEvent {
  /** 1 mouse button, 2 key, 3 wheel up and down, 4 wheel left and right. */
  type: number;
  /** 1 press, 2 release. */
  action: number;
  /** A key's usage, a mouse button's bit, a wheel's step as a byte; a 16-bit keycode on the VIA board. */
  code: number;
  /** Milliseconds to wait after it. */
  delay: number;
}

/** A keyboard whose settings can be read and written: a real one, or a preview that lives in memory. */
export interface MechanicalKeyboard {
  readonly hidDevice: HIDDevice | null;
  readonly isPreview?: boolean;
  /** Connected through its 2.4 GHz receiver. */
  readonly isReceiver?: boolean;
  readonly protocolFamily?: string;
  readonly macroMemoryBytes?: number;
  readonly macroSlotCount?: number;
  /** Resolves when all edits queued so far have ended; never rejects. */
  readonly functionQueue?: Promise<void>;
  getKeyboardConfig(): Promise<MechanicalKeyboardConfig>;
  updateSettings?(settings: KeyboardSettings): Promise<boolean>;
  readKeyMap(layer?: number): Promise<MechanicalKeyEntry[]>;
  /** Writes these entries; the layer's other slots keep what they hold. */
  writeKeyMap(entries: readonly MechanicalKeyEntry[], layer?: number): Promise<void>;
  writeKey(entry: MechanicalKeyEntry, layer?: number): Promise<void>;
  readKeyColors(): Promise<KeyColorEntry[]>;
  writeKeyColors(entries: readonly KeyColorEntry[]): Promise<void>;
  readLighting(): Promise<MechanicalLightingState>;
  /** Selects an effect where the family needs that before its settings are written. */
  setLightingEffect(mode: number): Promise<unknown>;
  writeLighting(lighting: MechanicalLightingState): Promise<void>;
  readKnobLighting?(): Promise<AccentLightingState>;
  writeKnobLighting?(lighting: AccentLightingState): Promise<void>;
  readMacroData(): Promise<Uint8Array>;
  writeMacroData(bytes: Uint8Array): Promise<void>;
  close(): Promise<void>;
}

/** What the keyboard tells on its own. */
export interface ManagerEvents {
  /** It left, or its receiver lost it. */
  disconnected: undefined;
  /** Something was changed on the keyboard itself. */
  settingsChanged: undefined;
  error: unknown;
}

/** Drives one keyboard of its family. Every read asks the keyboard; calls made at once are served in their order. */
export interface MechanicalManager extends KeyboardManager, MechanicalKeyboard {
  on<Name extends keyof ManagerEvents>(
    name: Name,
    listener: (value: ManagerEvents[Name]) => void,
  ): () => void;
  deviceLabel(): string;
  getSDKVersion(): string;
  close(): Promise<void>;
  setAutoSleepTime(seconds: number): Promise<unknown>;
  resetKeyboard(): Promise<boolean>;
  /** What the keys show right now. */
  readLiveKeyColors?(): Promise<KeyColorEntry[]>;
  /** Settings and both lights as they were at one moment. */
  readFunctionState?(): Promise<{
    config: MechanicalKeyboardConfig;
    lighting: MechanicalLightingState;
    knobLighting: AccentLightingState;
  }>;
  startReceiverMonitoring?(): void;
}

/** An empty key value, as the page fills it. */
export class Key {
  index = 0;
  name = "";
  code = "";
  code1 = 0;
  hidCode = 0;
  code3 = 0;
  code4 = 0;
}
