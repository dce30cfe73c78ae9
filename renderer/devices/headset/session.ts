/*
 * Exchanges control reports with the headset's dongle, over WebHID or through the desktop app. A
 * request names a feature, and the answer is then read as a feature report, repeatedly if it is
 * not the awaited one. Public operations queue up as tasks, while the private methods do the work
 * inside a task. A write needs the list of features and a read of that feature first, and it is
 * confirmed by reading back. Exchanged reports go to the log, and listeners hear of each change.
 * Losing the dongle clears what was read from it, but not the log.
 */
import { OV_CORDA_USB_FILTER } from "../../registry/usb-identities";
import { copyBytes, sameBytes } from "../hid/bytes";
import { DeviceTasks, HeldDevice } from "../hid/held-device";
import { ListenerSet } from "../hid/listeners";
import { pause } from "../hid/pause";
import {
  type CapabilityManifest,
  CONTROL_BYTES,
  CONTROL_REPORT,
  type ControlResponse,
  decodeOvCordaControlResponse,
  type FeatureReading,
  featureWrite,
} from "./control-messages";
import {
  controlInterface,
  type HeadsetDescriptor,
  hasOutputReport,
  ovCordaDeviceDescriptor,
  ovCordaHasFeatureReport,
} from "./device-description";
import { type HeadsetFeature, OV_CORDA_REPORTS, ovCordaFeatureById } from "./features";
import { isOvCordaIdentity } from "./identity";
import { bytesToHex, copyOfEntry, type ReportEntry, withEntry } from "./report-log";

/**
 * The feature-state event follows each accepted reading, including the readback after a write, so
 * it can carry values other than the requested ones.
 */
export type HeadsetEvent =
  | { readonly type: "connect"; readonly descriptor: HeadsetDescriptor }
  | { readonly type: "disconnect" }
  | { readonly type: "report"; readonly report: ReportEntry }
  | { readonly type: "capabilities"; readonly response: CapabilityManifest }
  | { readonly type: "feature-state"; readonly response: FeatureReading }
  | { readonly type: "reports-cleared" };

/** The desktop app's direct access to the control report. On Windows, WebHID pads that report. */
interface NativeControlReport {
  /**
   * Sends the request and reads its answer in one call. The session rejects answers that aren't
   * exactly 15 bytes long.
   */
  query(command: number): Promise<{ supported: boolean; bytes: number[] }>;
  setFeature(payload: Iterable<number>): Promise<unknown>;
}

/**
 * Leaving an option out selects what the browser or desktop app offers. Null switches that access
 * off.
 */
export interface HeadsetSessionOptions {
  hid?: HID | null;
  nativeHid?: NativeControlReport | null;
}

/** Pauses before each attempt to read the dongle's answer, counted from the previous read. */
const READ_DELAYS = [0, 20, 60, 140];
/**
 * Highest feature id that may be queried. It has to grow together with the table of features.
 */
const LAST_FEATURE = 0x0e;

/** Studio's connection to the headset's dongle. Its operations run one after another. */
export class OvCordaHidSession {
  readonly hid: HID | null;
  readonly nativeHid: NativeControlReport | null;
  /** The exchanged reports, newest first. */
  reports: readonly ReportEntry[] = [];
  /** Features that the connected dongle has. */
  capabilities: readonly number[] = [];
  /** Parameters that the connected dongle last confirmed, by feature. */
  readonly featureStates = new Map<number, readonly number[]>();
  readonly #held = new HeldDevice();
  readonly #tasks = new DeviceTasks(this.#held);
  readonly #listeners = new ListenerSet<HeadsetEvent>();
  /** The answer that the desktop app has read together with the request. */
  #nativeResponse: number[] | null = null;

  constructor({
    hid = navigator.hid ?? null,
    nativeHid = window.ovDesktop?.headsetHid ?? null,
  }: HeadsetSessionOptions = {}) {
    this.hid = hid;
    this.nativeHid = nativeHid;
  }

  get device(): HIDDevice | null {
    return this.#held.device;
  }

  /**
   * Anything but a function is ignored, and the caller still gets a function that it can call.
   */
  subscribe(listener: (event: HeadsetEvent) => void): () => void {
    return typeof listener === "function" ? this.#listeners.add(listener) : () => {};
  }

  /**
   * Browsers offer WebHID only in secure contexts, so the message depends on whether the browser
   * or the page's address is the obstacle.
   */
  assertSupported(): HID {
    if (this.hid) return this.hid;
    throw new Error(
      isSecureContext
        ? "Use Chrome or Edge for the OV Corda WebHID connection."
        : "Open Studio on HTTPS or localhost to use WebHID.",
    );
  }

  /** Returns the dongle's interfaces that the page is already allowed to use. */
  async authorizedDevices(): Promise<HIDDevice[]> {
    return (await this.assertSupported().getDevices()).filter(isOvCordaIdentity);
  }

  /** Connects the dongle. Returns null if the user chose none, or if the page isn't allowed to use any yet. */
  async connect({ request = true }: { request?: boolean } = {}): Promise<HeadsetDescriptor | null> {
    const hid = this.assertSupported();
    // requestDevice shows the browser's chooser and needs a user gesture. Without `request`, only
    // devices that were allowed earlier are considered.
    const devices = request
      ? (await hid.requestDevice({ filters: [OV_CORDA_USB_FILTER] })).filter(isOvCordaIdentity)
      : await this.authorizedDevices();
    // Falls back to the first interface if none declares the control report in both directions. An
    // empty list gives undefined, hence null.
    const device = controlInterface(devices) ?? devices[0];
    return device ? this.open(device) : null;
  }

  async open(chosen: HIDDevice): Promise<HeadsetDescriptor> {
    if (!isOvCordaIdentity(chosen)) throw new Error("The selected HID device is not OV Corda.");
    const hid = this.assertSupported();
    // The user may have chosen another interface of the dongle, so the settings interface replaces
    // it if the page may use one.
    const device = controlInterface([chosen, ...(await this.authorizedDevices())]) ?? chosen;
    // Releases the former device before the new one is opened, so that its capabilities and
    // parameters can't be taken for those of the new one. Listeners get a disconnect before the
    // connect.
    if (this.device && this.device !== device) await this.disconnect();
    try {
      await this.#held.open(hid, device, {
        report: ({ reportId, bytes }) => this.#remember({ direction: "input", reportId, bytes }),
        removed: () => {
          // The state is cleared before the event, so listeners that look at the session already
          // find it empty.
          this.#letGo();
          this.#listeners.emit({ type: "disconnect" });
        },
      });
    } catch (error) {
      // Another call may have taken over the session while this one was opening, and its device
      // must stay.
      if (this.device === device) this.#letGo();
      throw error;
    }
    // The descriptor is null only for a null device, which can't occur here.
    const descriptor = ovCordaDeviceDescriptor(device) as HeadsetDescriptor;
    this.#listeners.emit({ type: "connect", descriptor });
    return descriptor;
  }

  async disconnect(): Promise<void> {
    // Forgets the device before closing it, so the session is empty even while closing is still
    // pending.
    const device = this.#letGo();
    try {
      if (device?.opened) await device.close();
    } finally {
      // Listeners are told even if closing fails. The error still reaches the caller.
      this.#listeners.emit({ type: "disconnect" });
    }
  }

  async destroy(): Promise<void> {
    // A failed close doesn't matter any more. The listeners are removed afterwards, so they still
    // receive the disconnect.
    await this.disconnect().catch(() => {});
    this.#listeners.clear();
  }

  /**
   * Only sends the request. The answer needs a separate readFeatureReport, and another queued
   * operation may run between the two.
   */
  sendOfficialQuery(command: number): Promise<ReportEntry> {
    return this.#tasks.run(() => this.#ask(command));
  }

  /**
   * For the control report, this first returns an answer that the desktop app has already fetched.
   */
  readFeatureReport(reportId: number = CONTROL_REPORT): Promise<ReportEntry> {
    return this.#tasks.run(() => this.#read(reportId));
  }

  /** Reads which features the dongle has. */
  readCapabilities(): Promise<CapabilityManifest> {
    return this.#tasks.run(async () => {
      const response = await this.#poll(0, ({ kind }) => kind === "capabilities");
      // Polling returns its last response even if it isn't the awaited one, so the kind has to be
      // checked again.
      if (response.kind !== "capabilities") {
        throw new Error(`Expected the capability manifest, received feature ${hex(response.featureId)}.`);
      }
      this.capabilities = [...response.featureIds];
      this.#listeners.emit({ type: "capabilities", response });
      return response;
    });
  }

  /**
   * Feature 0 is refused here, because it is the list of features and not a feature in the table.
   */
  queryFeature(featureId: number): Promise<FeatureReading> {
    return this.#tasks.run(() => this.#query(featureId));
  }

  /**
   * Writes all parameters of a feature and reads them back. If that fails, restores the previous ones. The caller
   * passes these, and they must match the last read.
   */
  sendFeatureParams(
    featureId: number,
    params: readonly number[],
    { rollbackParams = null }: { rollbackParams?: readonly number[] | null } = {},
  ): Promise<FeatureReading> {
    return this.#tasks.run(() => this.#write(featureId, params, rollbackParams));
  }

  setFeatureEnabled(featureId: number, enabled: boolean): Promise<FeatureReading> {
    // Reading and writing share one task, so no other operation can change the feature in between.
    // They use the private methods, because a queued operation awaited in here would wait for this
    // very task.
    return this.#tasks.run(async () => {
      const { feature, params } = await this.#query(featureId);
      const [state, ...others] = params;
      // The first byte is taken for a switch only if it holds 0 or 1. Anything else, or no
      // parameters at all, stops before the write.
      if (state !== 0 && state !== 1) {
        throw new Error(`${feature?.label ?? "Feature"} enable byte is not a proven boolean.`);
      }
      // Turns [0, 2, 5] into [1, 2, 5] when enabling. The parameters just read serve as the former
      // ones, so they match the stored state that the write demands.
      return this.#write(featureId, [enabled ? 1 : 0, ...others], params);
    });
  }

  clearReports(): void {
    this.reports = [];
    this.#listeners.emit({ type: "reports-cleared" });
  }

  descriptor(): HeadsetDescriptor | null {
    return ovCordaDeviceDescriptor(this.device);
  }

  /** Returns everything that helps to find a fault, as plain data. */
  diagnostics() {
    // Lists are copied and the map becomes an object, because a Map would lose its entries in
    // JSON.
    return {
      schemaVersion: 1,
      exportedAt: new Date().toISOString(),
      safetyMode: "official-query-and-readback-gated-feature-write",
      controlTransport: this.nativeHid ? "windows-hidd" : "webhid",
      device: this.descriptor(),
      knownReports: OV_CORDA_REPORTS,
      advertisedFeatureIds: [...this.capabilities],
      featureStates: Object.fromEntries([...this.featureStates].map(([id, params]) => [id, [...params]])),
      reports: this.reports.map(copyOfEntry),
    };
  }

  /**
   * Clears everything that belongs to one connection, including an answer not yet read, and
   * returns the device for closing. The log stays, so that it can still explain a lost connection.
   */
  #letGo(): HIDDevice | null {
    this.capabilities = [];
    this.featureStates.clear();
    this.#nativeResponse = null;
    return this.#held.release();
  }

  #remember(report: Pick<ReportEntry, "direction" | "reportId" | "command"> & { bytes: ArrayLike<number> }) {
    // Copies the bytes, so that a buffer reused later can't alter the log. The frozen copy
    // replaces the original from the spread below.
    const bytes = Object.freeze(Array.from(report.bytes));
    const entry = Object.freeze({
      ...report,
      capturedAt: new Date().toISOString(),
      bytes,
      hex: bytesToHex(bytes),
    });
    this.reports = withEntry(this.reports, entry);
    this.#listeners.emit({ type: "report", report: entry });
    return entry;
  }

  /**
   * Must run inside a task, as the answer belongs to whichever request came last.
   */
  async #ask(command: number): Promise<ReportEntry> {
    const { device } = this.#tasks;
    if (!device) throw new Error("Connect OV Corda before querying it.");
    // Lets whole numbers from 0 to 14 through. -1, 1.5 and 15 are refused before anything is sent.
    if (!Number.isInteger(command) || command < 0 || command > LAST_FEATURE) {
      throw new RangeError("Only official OV Corda capability/feature queries 0x00–0x0E are allowed.");
    }
    if (!hasOutputReport(device, CONTROL_REPORT)) {
      throw new Error("The connected device does not declare the OV Corda 0xED output report.");
    }
    // Drops an answer that nobody has read, so that it can't pass for the answer to this request
    // if the request fails.
    this.#nativeResponse = null;
    if (this.nativeHid) {
      const { bytes } = await this.nativeHid.query(command);
      if (bytes.length !== CONTROL_BYTES) {
        throw new Error(
          `OV Corda native query returned ${bytes.length} bytes; ${CONTROL_BYTES} are required.`,
        );
      }
      // Kept for the next read of the control report, because the desktop app has already fetched
      // the answer.
      this.#nativeResponse = [...bytes];
    } else {
      await device.sendReport(CONTROL_REPORT, Uint8Array.of(command));
    }
    // Reached only if sending succeeded, so the log holds no queries that failed.
    return this.#remember({
      direction: "official-query",
      reportId: CONTROL_REPORT,
      command,
      bytes: [command],
    });
  }

  async #read(reportId: number): Promise<ReportEntry> {
    const { device } = this.#tasks;
    if (!device) throw new Error("Connect OV Corda before reading a feature report.");
    if (!ovCordaHasFeatureReport(device, reportId)) {
      throw new Error(`Feature report ${hex(reportId)} is not declared by this device.`);
    }
    let bytes: ArrayLike<number> | null = null;
    // The stored answer serves a single read. Further attempts have to fetch from the device, or
    // they would see the same bytes again.
    if (reportId === CONTROL_REPORT) {
      bytes = this.#nativeResponse;
      this.#nativeResponse = null;
    }
    bytes ??= withoutReportId(copyBytes(await device.receiveFeatureReport(reportId)), reportId);
    return this.#remember({ direction: "feature-read", reportId, command: null, bytes });
  }

  /** Reads until the awaited response arrives. Returns the last response in any case. */
  async #poll(command: number, awaited: (response: ControlResponse) => boolean): Promise<ControlResponse> {
    // The request goes out once; only the reading is repeated. The attempts are spread over pauses
    // of 220 ms in total, plus the time that the reads take.
    await this.#ask(command);
    let response: ControlResponse | null = null;
    for (const delay of READ_DELAYS) {
      await pause(delay);
      // A failed read or an invalid length ends the polling with an error; only a valid but
      // unawaited response leads to another attempt.
      response = decodeOvCordaControlResponse(await this.#read(CONTROL_REPORT));
      if (awaited(response)) break;
    }
    // Never null, because the loop runs at least once.
    return response as ControlResponse;
  }

  /**
   * Reads a feature. If the answer differs from `expected`, reads again for a while, because WebHID may still return
   * the answer from before a write.
   */
  async #query(featureId: number, expected?: readonly number[]): Promise<FeatureReading> {
    const feature = ovCordaFeatureById(featureId);
    if (!feature) throw new Error(`Unknown OV Corda feature ${hex(featureId)}.`);
    const { id, label, parameterCount } = feature;
    // With the desktop app, the feature id suffices, since its answer was fetched together with
    // this request. Over WebHID, the parameters must also match `expected`, if given. A mismatch
    // isn't an error here; the write compares again.
    const response = await this.#poll(
      id,
      (answer) =>
        answer.kind === "feature" &&
        answer.featureId === id &&
        (!expected || this.nativeHid !== null || sameBytes(answer.params, expected)),
    );
    // These checks deal with a last response that was never the awaited one, so that a wrong
    // answer can't end up in `featureStates`.
    if (response.kind === "capabilities") {
      throw new Error(
        `${label} is advertised, but this transport returned the capability manifest instead of feature readback.`,
      );
    }
    if (response.featureId !== id) {
      throw new Error(`Expected ${label} readback, received feature ${hex(response.featureId)}.`);
    }
    // An incomplete set must not be stored, since it would later serve as the parameters to
    // restore. Features without a known count are accepted at any length.
    if (parameterCount !== undefined && response.params.length !== parameterCount) {
      throw new Error(
        `${label} returned ${response.params.length} parameters; ${parameterCount} are required for safe writes.`,
      );
    }
    // Stores what the dongle reports, even if it differs from `expected`.
    this.featureStates.set(id, [...response.params]);
    this.#listeners.emit({ type: "feature-state", response });
    return response;
  }

  /**
   * Checks, sends, reads back and, if needed, restores. Must run inside a task.
   */
  async #write(
    featureId: number,
    params: readonly number[],
    rollbackParams: readonly number[] | null,
  ): Promise<FeatureReading> {
    const feature = this.#writable(featureId, params, rollbackParams);
    // Outside the try block, so an error while sending is passed on without a rollback.
    await this.#send(feature, params);
    this.#rememberWrite("verified-feature-write", feature, params);
    try {
      const reading = await this.#query(feature.id, params);
      // Polling also ends when its attempts run out, so the reading may still hold other values
      // than the requested ones.
      if (sameBytes(reading.params, params)) return reading;
      throw new Error(`${feature.label} readback did not match the requested values.`);
    } catch (error) {
      // Runs for a mismatch as well as for a failed read. The check before the write has already
      // refused null, so the empty list only satisfies the type.
      await this.#rollBack(feature, rollbackParams ?? []);
      throw error;
    }
  }

  /**
   * Throws unless the write may go out, and sends nothing itself. The feature must be known in
   * full, be listed by this dongle and have a stored read that equals the caller's former
   * parameters.
   */
  #writable(
    featureId: number,
    params: readonly number[],
    rollbackParams: readonly number[] | null,
  ): HeadsetFeature {
    const feature = ovCordaFeatureById(featureId);
    if (feature?.parameterCount === undefined || params.length !== feature.parameterCount) {
      throw new Error("A confirmed OV Corda feature and complete parameter set are required.");
    }
    const { id, label } = feature;
    if (!this.capabilities.includes(id)) throw new Error(`${label} is not advertised by this dongle.`);
    const state = this.featureStates.get(id);
    if (!state || !rollbackParams || !sameBytes(state, rollbackParams)) {
      throw new Error(`${label} requires a fresh complete readback before writing.`);
    }
    // A Uint8Array would silently wrap such values: 256 would become 0 and -1 would become 255.
    if (!params.every((byte) => Number.isInteger(byte) && byte >= 0 && byte <= 255)) {
      throw new RangeError("OV Corda feature parameters must be bytes.");
    }
    return feature;
  }

  async #send({ id }: HeadsetFeature, params: readonly number[]): Promise<void> {
    const { device } = this.#tasks;
    if (!device) throw new Error("Connect OV Corda before writing to it.");
    // Always the full report of 15 bytes, with zeros after the parameters.
    const bytes = featureWrite(id, params);
    if (this.nativeHid) await this.nativeHid.setFeature(bytes);
    else await device.sendFeatureReport(CONTROL_REPORT, bytes);
  }

  #rememberWrite(
    direction: "verified-feature-write" | "feature-rollback",
    { id }: HeadsetFeature,
    params: readonly number[],
  ): void {
    // Logs the complete padded report rather than the parameters alone, so the entry shows the
    // same bytes as the one sent.
    this.#remember({
      direction,
      reportId: CONTROL_REPORT,
      command: id,
      bytes: featureWrite(id, params),
    });
  }

  /** Restores the parameters. Errors here must not hide why the write failed. */
  async #rollBack(feature: HeadsetFeature, params: readonly number[]): Promise<void> {
    // Without a device there is nothing to restore, and the state has been cleared already.
    if (!this.#tasks.device) return;
    await this.#send(feature, params).catch(() => {});
    this.#rememberWrite("feature-rollback", feature, params);
    // The dongle may have gone during the send. Storing the parameters then would bring back state
    // that the disconnect has cleared.
    if (!this.#tasks.device) return;
    this.featureStates.set(feature.id, [...params]);
    // Replaces the assumed state with what the dongle reports. If this read fails, the former
    // parameters stay in place.
    await this.#query(feature.id, params).catch(() => {});
  }
}

/** Removes the report id, which some platforms put in front. */
function withoutReportId(bytes: Uint8Array, reportId: number): Uint8Array {
  // Only a report of 16 bytes that starts with its own id is shortened, to 15. The length check
  // keeps a first data byte that happens to equal the id.
  return bytes.length === CONTROL_BYTES + 1 && bytes[0] === reportId ? bytes.subarray(1) : bytes;
}

/**
 * Doesn't pad, so 14 becomes 0xe.
 */
function hex(number: number): string {
  return `0x${Number(number).toString(16)}`;
}
