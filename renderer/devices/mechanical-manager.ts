import type { HsvBytes } from "./hsv-bytes";
import type { KeyboardManager } from "./keyboard-manager";

/** The action of one key on one layer. What type and codes mean depends on the family. Each is a byte. */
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
  /** Number of the effect in the model's table. */
  mode: number;
  brightness: number;
  /** Higher is faster in every family. */
  speed: number;
  /** Rainbow or a single color. The numbers depend on the family. */
  colorMode: number;
  paletteIndex: number;
}

/** The backlight. Mode 0 is off. */
export interface MechanicalLightingState extends LightState {
  type: number;
  /** Only for the R Series: 1 reverses the effect. */
  direction: number;
}

/** The second light zone: around the knob, along the edge or behind the logo. */
export interface AccentLightingState extends LightState {
  enabled: boolean;
}

/**
 * Settings that a keyboard can store, apart from keys and lights. A write changes only the fields in its
 * record.
 */
export interface KeyboardSettings {
  /** In seconds, like `deepSleepTime`. */
  autoSleepTime?: number;
  deepSleepTime?: number;
  nKeyRollover?: boolean;
  macMode?: boolean;
  winLock?: boolean;
  scanDelay?: number;
}

/** Information that a keyboard reports about itself. Its fields depend on the family. */
export interface MechanicalKeyboardConfig extends KeyboardSettings {
  /** Can be compared as a number: "1.04" is 1.04. */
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
  /** 1 mouse button, 2 key, 3 vertical wheel, 4 horizontal wheel. */
  type: number;
  /** 1 press, 2 release. */
  action: number;
  /** A key's usage, a mouse button's bit or a wheel's step as a byte. On the VIA board, a 16-bit keycode. */
  code: number;
  /** Pause after the step in milliseconds. */
  delay: number;
}

/** A keyboard whose settings can be read and written: a real one, or a preview in memory. */
export interface MechanicalKeyboard {
  readonly hidDevice: HIDDevice | null;
  readonly isPreview?: boolean;
  /** True if it is connected through its 2.4 GHz receiver. */
  readonly isReceiver?: boolean;
  readonly protocolFamily?: string;
  readonly macroMemoryBytes?: number;
  readonly macroSlotCount?: number;
  /** Resolves when all edits queued so far have ended. Never rejects. */
  readonly functionQueue?: Promise<void>;
  getKeyboardConfig(): Promise<MechanicalKeyboardConfig>;
  updateSettings?(settings: KeyboardSettings): Promise<boolean>;
  readKeyMap(layer?: number): Promise<MechanicalKeyEntry[]>;
  /** Writes these entries. The layer's other slots don't change. */
  writeKeyMap(entries: readonly MechanicalKeyEntry[], layer?: number): Promise<void>;
  writeKey(entry: MechanicalKeyEntry, layer?: number): Promise<void>;
  readKeyColors(): Promise<KeyColorEntry[]>;
  writeKeyColors(entries: readonly KeyColorEntry[]): Promise<void>;
  readLighting(): Promise<MechanicalLightingState>;
  /** Selects an effect, in families that need this before its settings are written. */
  setLightingEffect(mode: number): Promise<unknown>;
  writeLighting(lighting: MechanicalLightingState): Promise<void>;
  readKnobLighting?(): Promise<AccentLightingState>;
  writeKnobLighting?(lighting: AccentLightingState): Promise<void>;
  readMacroData(): Promise<Uint8Array>;
  writeMacroData(bytes: Uint8Array): Promise<void>;
  close(): Promise<void>;
}

/** Events that the keyboard causes. */
export interface ManagerEvents {
  /** The keyboard was disconnected, or its receiver lost it. */
  disconnected: undefined;
  /** Something was changed on the keyboard itself. */
  settingsChanged: undefined;
  error: unknown;
}

/** Controls one keyboard of its family. Every read asks the keyboard. Parallel calls run in their order. */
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
  /** Reads the colors that the keys are showing right now. */
  readLiveKeyColors?(): Promise<KeyColorEntry[]>;
  /** Reads the settings and both lights in one go. */
  readFunctionState?(): Promise<{
    config: MechanicalKeyboardConfig;
    lighting: MechanicalLightingState;
    knobLighting: AccentLightingState;
  }>;
  startReceiverMonitoring?(): void;
}

/** An empty key, which the page fills. */
export class Key {
  index = 0;
  name = "";
  code = "";
  code1 = 0;
  hidCode = 0;
  code3 = 0;
  code4 = 0;
}
