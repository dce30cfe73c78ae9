import type { Face } from "../firmware";
import { describeCollections, fits, type ReportKind } from "./descriptor";
import { hidError } from "./errors";

/** Connects a device object to one interface of a plugged-in device. */
export interface Wire {
  readonly face: Face;
  /** Each returns false or null if the system or the device refuses. */
  open(): Promise<boolean>;
  write(reportId: number, data: Uint8Array): Promise<boolean>;
  writeFeature(reportId: number, data: Uint8Array): Promise<boolean>;
  readFeature(reportId: number): Promise<Uint8Array | null>;
  /** Called when the page returns its permission. */
  forget(): void;
}

class InputReportEvent extends Event {
  constructor(
    readonly device: SimulatedDevice,
    readonly reportId: number,
    readonly data: DataView,
  ) {
    super("inputreport");
  }
}

/** Replaces the platform's `HIDDevice`. It is valid until its interface disconnects. */
export class SimulatedDevice
  extends EventTarget
  implements Omit<HIDDevice, keyof EventTarget | "oninputreport">
{
  oninputreport: ((event: InputReportEvent) => void) | null = null;
  readonly vendorId: number;
  readonly productId: number;
  readonly productName: string;
  readonly collections: HIDCollectionInfo[];
  readonly #wire: Wire;
  #opened = false;
  #changing = false;
  #gone = false;
  #forgotten = false;
  /** Functions that abort the transfers in progress. */
  readonly #aborts = new Set<() => void>();

  constructor(wire: Wire) {
    super();
    this.#wire = wire;
    this.vendorId = wire.face.vendorId;
    this.productId = wire.face.productId;
    this.productName = wire.face.productName;
    this.collections = describeCollections(wire.face.collections);
  }

  get opened(): boolean {
    return this.#opened;
  }

  async open(): Promise<void> {
    this.#checkState("open");
    if (this.#opened) throw hidError("alreadyOpen", "open");
    this.#changing = true;
    try {
      if (this.#gone || !(await this.#wire.open()) || this.#gone) throw hidError("openRefused", "open");
      this.#opened = true;
    } finally {
      this.#changing = false;
    }
  }

  async close(): Promise<void> {
    this.#checkState("close");
    this.#shut();
  }

  async forget(): Promise<void> {
    this.#forgotten = true;
    this.#shut();
    this.#wire.forget();
  }

  async sendReport(reportId: number, data: BufferSource): Promise<void> {
    const call = "sendReport";
    const bytes = this.#outgoing(call, "outputReports", reportId, data);
    if (!bytes || !(await this.#transfer(call, this.#wire.write(reportId, bytes)))) {
      throw hidError("writeFailed", call);
    }
  }

  async sendFeatureReport(reportId: number, data: BufferSource): Promise<void> {
    const call = "sendFeatureReport";
    const bytes = this.#outgoing(call, "featureReports", reportId, data);
    if (!bytes || !(await this.#transfer(call, this.#wire.writeFeature(reportId, bytes)))) {
      throw hidError("featureWriteFailed", call);
    }
  }

  async receiveFeatureReport(reportId: number): Promise<DataView> {
    const call = "receiveFeatureReport";
    this.#checkOpen(call);
    const declared = fits(this.#wire.face, "featureReports", reportId, 0);
    const bytes = declared ? await this.#transfer(call, this.#wire.readFeature(reportId)) : null;
    if (!bytes) throw hidError("featureReadFailed", call);
    return viewOf(bytes);
  }

  /** Called by the bench, in a separate task. */
  receive(reportId: number, data: Uint8Array): void {
    if (!this.#opened) return;
    const event = new InputReportEvent(this, reportId, viewOf(data));
    this.oninputreport?.(event);
    this.dispatchEvent(event);
  }

  /** Called by the bench when the interface has disconnected. */
  leave(): void {
    this.#gone = true;
    this.#shut();
  }

  #shut(): void {
    this.#opened = false;
    for (const abort of this.#aborts) abort();
  }

  #checkState(call: string): void {
    if (this.#changing) throw hidError("changing", call);
    if (this.#forgotten) throw hidError("forgotten", call);
  }

  #checkOpen(call: string): void {
    this.#checkState(call);
    if (!this.#opened) throw hidError("notOpen", call);
  }

  /**
   * Returns a copy, so that the page can reuse its buffer at once. Returns null if the interface doesn't have
   * the report.
   */
  #outgoing(call: string, kind: ReportKind, reportId: number, data: BufferSource): Uint8Array | null {
    const bytes = copyOf(data);
    this.#checkOpen(call);
    return fits(this.#wire.face, kind, reportId, bytes.length) ? bytes : null;
  }

  #transfer<T>(call: string, outcome: Promise<T>): Promise<T> {
    return new Promise((resolve, reject) => {
      const abort = () => reject(hidError("closed", call));
      this.#aborts.add(abort);
      outcome.then(resolve, reject).finally(() => this.#aborts.delete(abort));
    });
  }
}

function copyOf(data: BufferSource): Uint8Array {
  if (ArrayBuffer.isView(data)) {
    return new Uint8Array(data.buffer, data.byteOffset, data.byteLength).slice();
  }
  if (Object.prototype.toString.call(data) !== "[object ArrayBuffer]") {
    throw new TypeError("The report's data is neither an ArrayBuffer nor a view of one.");
  }
  return new Uint8Array(data).slice();
}

/**
 * Returns a view inside a larger buffer, because the platform doesn't guarantee that the buffer contains only
 * the report.
 */
function viewOf(data: Uint8Array): DataView {
  const margin = 3;
  const buffer = new Uint8Array(data.length + 2 * margin).fill(0xee);
  buffer.set(data, margin);
  return new DataView(buffer.buffer, margin, data.length);
}
