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

/** One HID interface. The page sees each as a device of its own. */
export interface Face {
  /** The firmware's name for it; the page never sees it. */
  id: string;
  vendorId: number;
  productId: number;
  productName: string;
  collections: Collection[];
}

/** What a device family brings to the bench: its device, decoding and answering with code of its own. */
export interface Firmware {
  readonly modelKey: string;
  /** Its interfaces right now. Asked again each time the device comes onto the bus. */
  faces(): Face[];
  output(face: string, reportId: number, data: Uint8Array): void;
  setFeature(face: string, reportId: number, data: Uint8Array): void;
  /** The report without its id; null: the read fails. */
  getFeature(face: string, reportId: number): Uint8Array | null;
  /** What survives unplugging: plain data and byte arrays, by key code where it is about keys. */
  memory(): object;
  /** Replaces what `memory` gives, and nothing else. Never called for a device that is fresh from the factory. */
  restore(memory: object): void;
  /** What `press` takes, in the order in which a list shows it. */
  readonly codes?: readonly string[];
  /** Held until released. */
  press?(code: string, millimetres: number): void;
  release?(code: string): void;
  /** Names of the faults that only this family has. */
  readonly faults?: readonly string[];
  /** One of them is due: it spoils the exchange that follows at once. */
  fault?(name: string): void;
}

/** What the bench gives a firmware. */
export interface Board {
  /** False once it was unplugged: what needs power to be remembered is gone. */
  readonly powered: boolean;
  /** Sends an input report. It reaches the page half a millisecond later, if the page has the interface open. */
  input(face: string, reportId: number, data: Uint8Array): void;
  /** Runs the task after so many milliseconds, fractions too, unless the device is unplugged before. */
  after(milliseconds: number, task: () => void): void;
  /** Leaves the bus and comes back after the pause with its present faces. It stays powered: tasks go on. */
  replug(pause: number): void;
  /** Something that a real device would have punished. */
  violation(text: string): void;
}

export interface PlugOptions {
  /** As if the page had been allowed to use it before. */
  granted?: boolean;
  /** How the device reaches the computer, where it has more than its cable. */
  link?: string;
  /** Which firmware it carries, where there are several. */
  firmware?: string;
}

export type FirmwareFactory = (board: Board, options: PlugOptions) => Firmware;

export interface Model {
  /** As a person would call it. */
  name: string;
  create: FirmwareFactory;
  /** Lies plugged in on a bench that is used for the first time. */
  atFirstStart?: boolean;
  /** Other ways to plug it in, by the words that say so: `{ "2.4 GHz": { link: "receiver" } }`. */
  variants?: Readonly<Record<string, PlugOptions>>;
}

/** Models by model key. */
export type Models = Readonly<Record<string, Model>>;
