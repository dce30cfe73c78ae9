/**
 * The formats of the key data that all keyboards share. In the files every value is text: `index`, `code1`,
 * `code4`, positions and sizes are decimal; `hidCode` and `code3` are hexadecimal.
 */

/** An action from the key library that a key can have. */
export interface KeyRecord {
  readonly name: string;
  readonly code: string;
  readonly code1: string;
  readonly hidCode: string;
  readonly code3: string;
  readonly code4: string;
}

export interface KeyGroup {
  readonly name: string;
  readonly keys: readonly KeyRecord[];
}

/** Contents of `data/keys.json` */
export interface KeyLibraryFile {
  readonly keysConfig: readonly KeyGroup[];
}

/** Fields that only mechanical boards' layout files add to a key. */
interface MechanicalKeyFacts {
  readonly factoryMapping?: readonly [type: number, code1: number, code2: number, code3: number];
  readonly matrixRow?: number;
  readonly matrixCol?: number;
  /** True if the key's address was never seen to work, so nothing may be written to it. */
  readonly hardwareUnverified?: boolean;
}

interface KeyAction {
  readonly code: string;
  readonly hidCode: string;
  readonly code1?: string;
  readonly code3?: string;
  readonly code4?: string;
}

/** A key of a layout file. */
export interface RawLayoutKey extends KeyAction, MechanicalKeyFacts {
  readonly index: string;
  readonly name: string;
  readonly width: string;
  readonly height: string;
  readonly x: string;
  readonly y: string;
}

/** Contents of `data/layouts/<model key>.json` */
export interface RawLayout {
  /** Regional layout; "us" when absent. */
  readonly type?: string;
  readonly keys: readonly RawLayoutKey[];

  // Mechanical boards only
  readonly product?: string;
  readonly keySlotCount?: number;
  readonly matrixRows?: number;
  readonly matrixColumns?: number;
  readonly width?: number;
  readonly height?: number;
  readonly hardwareAddressSource?: string;
}

/** A key as the page draws and selects it. Its `index` identifies it everywhere in Studio. */
export interface LayoutKey extends KeyAction, MechanicalKeyFacts {
  readonly index: number;
  readonly name: string;
  readonly width: number;
  readonly height: number;
  readonly x: number;
  readonly y: number;
}

export interface LayoutRecord {
  /** The model key, like `product`. */
  readonly name: string;
  readonly type: string;
  readonly product: string;
  readonly width: number;
  readonly height: number;
  readonly keys: readonly LayoutKey[];
}
