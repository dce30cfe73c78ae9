/** A report as the descriptor declares it. `bytes` is its length without the report id. */
export interface Report {
  reportId: number;
  bytes: number;
}

export interface Collection {
  usagePage: number;
  usage: number;
  inputReports?: Report[];
  outputReports?: Report[];
  featureReports?: Report[];
  children?: Collection[];
}

/** One HID interface. The page sees each one as a separate device. */
export interface Face {
  /** The firmware's name for the interface. The page never sees it. */
  id: string;
  vendorId: number;
  productId: number;
  productName: string;
  collections: Collection[];
}

/** A simulated device of a family. It decodes requests and answers them with its own code. */
export interface Firmware {
  readonly modelKey: string;
  /** Returns its current interfaces. Called each time the device connects. */
  faces(): Face[];
  output(face: string, reportId: number, data: Uint8Array): void;
  setFeature(face: string, reportId: number, data: Uint8Array): void;
  /** Returns the report without its id, or null if the read fails. */
  getFeature(face: string, reportId: number): Uint8Array | null;
  /**
   * Returns everything that is kept after unplugging, as plain data and byte arrays. Data about keys is
   * stored by key code.
   */
  memory(): object;
  /** Restores what `memory` returned, and nothing else. Never called for a device with factory settings. */
  restore(memory: object): void;
  /** The codes that `press` accepts, in the order of the list on screen. */
  readonly codes?: readonly string[];
  /** Presses a key until `release`. */
  press?(code: string, millimeters: number): void;
  release?(code: string): void;
  /** Names of the faults that only this family has. */
  readonly faults?: readonly string[];
  /** Sets one of these faults for the exchange that follows at once. */
  fault?(name: string): void;
}

/** The functions that the bench offers to a firmware. */
export interface Board {
  /** False once the device was unplugged, so that anything that needs power is lost. */
  readonly powered: boolean;
  /** Sends an input report. The page gets it half a millisecond later, if the interface is open. */
  input(face: string, reportId: number, data: Uint8Array): void;
  /**
   * Runs the task after this time in milliseconds, which may have fractions, unless the device is unplugged
   * first.
   */
  after(milliseconds: number, task: () => void): void;
  /**
   * Disconnects and comes back after the pause with its current interfaces. It keeps its power, and its tasks
   * continue.
   */
  replug(pause: number): void;
  /** Reports a mistake that could cause problems with a real device. */
  violation(text: string): void;
}

export interface PlugOptions {
  /** True if the page may use the device without asking. */
  granted?: boolean;
  /** The type of connection, if there are others than the cable. */
  link?: string;
  /** The firmware version, if there are several. */
  firmware?: string;
}

export type FirmwareFactory = (board: Board, options: PlugOptions) => Firmware;

export interface Model {
  /** Name for the user. */
  name: string;
  create: FirmwareFactory;
  /** True if it is plugged in when the bench is used for the first time. */
  atFirstStart?: boolean;
  /** Other ways to plug it in, by name: `{ "2.4 GHz": { link: "receiver" } }`. */
  variants?: Readonly<Record<string, PlugOptions>>;
}

/** Models by model key. */
export type Models = Readonly<Record<string, Model>>;
