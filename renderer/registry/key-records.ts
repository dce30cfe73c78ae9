/**
 * The forms of the key data that all keyboards share. In the files every value is text: `index`, `code1`,
 * `code4`, positions and sizes decimal, `hidCode` and `code3` hexadecimal.
 */

/** One action that a key can be given: a record of the key library. */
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

/** `data/keys.json` */
export interface KeyLibraryFile {
  readonly keysConfig: readonly KeyGroup[];
}

/** What only mechanical boards' layout files add to a key. */
interface MechanicalKeyFacts {
  readonly factoryMapping?: readonly [type: number, code1: number, code2: number, code3: number];
  readonly matrixRow?: number;
  readonly matrixCol?: number;
  /** The key's address was never seen to work, so nothing may be written to it. */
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

/** `data/layouts/<model key>.json` */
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

/** A key as the page draws and selects it. Its `index` identifies it everywhere in the studio. */
export interface LayoutKey extends KeyAction, MechanicalKeyFacts {
  readonly index: number;
  readonly name: string;
  readonly width: number;
  readonly height: number;
  readonly x: number;
  readonly y: number;
}

export interface LayoutRecord {
  /** The model key, as `product` is. */
  readonly name: string;
  readonly type: string;
  readonly product: string;
  readonly width: number;
  readonly height: number;
  readonly keys: readonly LayoutKey[];
}
