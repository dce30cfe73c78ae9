import { DeviceTasks } from "../../hid/held-device";
import type { InputReport } from "../../hid/hid-device";
import { pause } from "../../hid/pause";
import { ReplySlot, ReplyTimeout } from "../../hid/reply-slot";
import { messageOf, SelkaProtocolError } from "../errors";
import { candidates, listDevices } from "../find-device";
import { HeldMouse } from "../held-mouse";
import { hasSelkaConfigCollection, isSelkaIdentity, isSelkaUsbIdentity, SELKA_REPORTS } from "../identity";
import type { ConnectOptions, DisconnectOptions, HidNavigator } from "../mouse-session";
import type { MouseSettings } from "../mouse-settings";
import type { MouseSpec } from "../mouse-spec";
import { SELKA_FRAME_LENGTHS, SELKA_SPEC } from "../selka";
import {
  createSelkaFeaturePayload,
  createSelkaReadRequest,
  decodeSelkaEvent,
  type Frame,
  isGranted,
  isValidFrame,
  normalizeSelkaFrame,
  SELKA_TIMING,
  type SelkaReceiverEvent,
  type SelkaTiming,
} from "./frames";
import { withActiveStage } from "./tables";
import { selkaHex } from "./vocabulary";

export interface SelkaSessionOptions {
  spec?: MouseSpec;
  navigatorRef?: HidNavigator;
  timing?: Partial<SelkaTiming>;
}

interface Acknowledgement {
  status: number;
  reportId: number;
}

/** The times at which a session has left a receiver. The next session pauses as if it had sent something then. */
const leftAt = new WeakMap<HIDDevice, number>();

const DENIED = "read request denied";
const STALE = "stale or invalid frame";

/** Facts that the receiver has reported about itself and the mouse. They are kept after a disconnection. */
export interface ReceiverFacts {
  modelId: number | null;
  level: number | null;
  charging: boolean;
}

/**
 * The radio link to the mouse through its receiver. The receiver requests every table from the mouse, which has to be
 * awake. The mouse itself acknowledges writes, but a read may return the receiver's own copy. Both need pauses.
 */
export class SelkaTransport extends HeldMouse {
  readonly spec: MouseSpec;
  readonly navigator: HidNavigator;
  readonly timing: SelkaTiming;
  /** The settings, as last read or verified. */
  cache: MouseSettings | null = null;
  readonly receiver: ReceiverFacts = { modelId: null, level: null, charging: false };
  /**
   * Changes made on the mouse itself: its stage since the DPI table was last requested, and its profile since all
   * tables were.
   */
  readonly switched: { stage: number | null; profile: boolean } = { stage: null, profile: false };
  /**
   * Time of the last exchange. Starts at 0, the page's start, so that anything sent by the previous page gets its pause
   * too.
   */
  lastSendAt = 0;
  lastWriteAt = 0;
  readonly #tasks = new DeviceTasks(this.held);
  readonly #acknowledgement = new ReplySlot<Acknowledgement>();
  /** The table that is being written, as it must read back. */
  #expected: Frame | null = null;

  constructor({ spec = SELKA_SPEC, navigatorRef = navigator, timing }: SelkaSessionOptions = {}) {
    super();
    this.spec = spec;
    this.navigator = navigatorRef;
    this.timing = { ...SELKA_TIMING, ...timing };
  }

  async connect({ request = true, device = null }: ConnectOptions = {}): Promise<HIDDevice | null> {
    const found = candidates(device, await listDevices(this.#hid(), request, this.spec.usbFilters));
    const target = found.find(isConfigurable);
    if (target) return this.open(target);
    if (found.some((candidate) => isSelkaUsbIdentity(candidate) && !isSelkaIdentity(candidate))) {
      throw new SelkaProtocolError(
        "This 2.4 GHz receiver belongs to a different mouse. Select the OV SELKA receiver.",
      );
    }
    if (found.some(isSelkaIdentity)) {
      throw new SelkaProtocolError("Select the OV SELKA configuration interface in the device chooser.");
    }
    return null;
  }

  async open(device: HIDDevice): Promise<HIDDevice> {
    if (!isConfigurable(device)) {
      throw new SelkaProtocolError("The selected HID interface is not the OV SELKA configuration interface.");
    }
    const failure = (cause: unknown) =>
      new SelkaProtocolError(
        "The receiver could not be opened. Close any other Orvanta Studio tab or mouse app and try again.",
        { causeMessage: messageOf(cause) },
      );
    await this.openDevice(this.#hid(), device, failure);
    const left = leftAt.get(device) ?? 0;
    this.lastSendAt = Math.max(this.lastSendAt, left);
    this.lastWriteAt = Math.max(this.lastWriteAt, left);
    this.cache = null;
    this.emit({ type: "connect", descriptor: this.descriptor() });
    return device;
  }

  async disconnect(options: DisconnectOptions = {}): Promise<void> {
    const { device } = this.held;
    if (device) leftAt.set(device, performance.now());
    const closed = this.closeDevice(options);
    this.cache = null;
    this.#acknowledgement.cancel(this.#notConnected());
    if (await closed) this.emit({ type: "disconnect", reason: options.reason ?? "closed" });
  }

  handleInput({ reportId, bytes }: InputReport): void {
    const decoded = reportId === SELKA_REPORTS.event && decodeSelkaEvent(bytes, this.spec.dpiStages);
    if (!decoded) return;
    this.receiver.modelId = decoded.modelId;
    this.#hear(decoded.event);
  }

  #hear(event: SelkaReceiverEvent): void {
    const { cache } = this;
    if (event.type === "battery") {
      const { level, charging } = event;
      Object.assign(this.receiver, { level, charging });
      if (cache) cache.battery = { level, charging, voltage: null };
      this.emit(event);
    } else if (event.type === "acknowledgement") {
      this.#acknowledgement.offer(event);
    } else if (event.type === "stage") {
      const { stage } = event;
      this.switched.stage = stage;
      const x = cache?.dpiStages[stage]?.x ?? null;
      if (cache?.tables) {
        cache.tables.dpi = Array.from(withActiveStage(cache.tables.dpi, stage));
        cache.currentDpiStage = stage;
      }
      if (this.#expected?.[0] === SELKA_REPORTS.dpi) this.#expected = withActiveStage(this.#expected, stage);
      this.emit({ type: "dpi", profile: null, stage, x, y: x });
    } else if (event.type === "profile") {
      this.switched.profile = true;
      this.cache = null;
      this.emit(event);
    }
  }

  /**
   * Runs operations one after another. Their steps must not use the queue: an operation that waits for another one
   * would wait forever.
   */
  enqueue<Result>(task: () => Promise<Result>): Promise<Result> {
    return this.#tasks.run(task);
  }

  requireDevice(): HIDDevice {
    const { device } = this.#tasks;
    if (device) return device;
    throw this.#notConnected();
  }

  async pace(gapMs: number, since = this.lastSendAt): Promise<void> {
    const left = since + gapMs - performance.now();
    if (left > 0) await pause(left);
  }

  /**
   * Sends a report, and repeats it if the receiver refuses it, as it sometimes does. Without the repeat, mice have lost
   * the connection to their receiver.
   */
  async sendFeature(reportId: number, payload: Frame, attempts = this.timing.sendAttempts): Promise<void> {
    for (let attempt = 1; ; attempt += 1) {
      try {
        await this.requireDevice().sendFeatureReport(reportId, payload);
        this.lastSendAt = performance.now();
        return;
      } catch (cause) {
        this.requireDevice();
        if (attempt >= attempts) throw refusal(reportId, attempts, messageOf(cause));
        await pause(this.timing.sendRetryDelayMs);
      }
    }
  }

  validFrame(reportId: number, frame: Frame | null, param: number): frame is Frame {
    return isValidFrame(reportId, frame, param);
  }

  /**
   * Waits until a read is granted. Checks often, because the receiver holds back pointer motion until the answer is
   * fetched.
   */
  async readGranted(): Promise<boolean> {
    const { statusPollMs, statusTimeoutMs } = this.timing;
    const sent = performance.now();
    do {
      await pause(statusPollMs);
      if (isGranted(await this.#receive(SELKA_REPORTS.readRequest))) return true;
    } while (performance.now() - sent < statusTimeoutMs);
    return false;
  }

  /**
   * Reads a table. `param` is the profile, or a macro's id. Waits for a sleeping mouse to wake up, unless `single` is
   * set.
   */
  async readFrameRaw(
    reportId: number,
    length: number,
    param = 1,
    { single = false }: { single?: boolean } = {},
  ): Promise<Frame> {
    const { readGapMs, retryDelayMs, readAttempts, readTimeoutMs, wakeNoticeAttempts } = this.timing;
    const deadline = performance.now() + readTimeoutMs;
    const goesOn = (attempt: number) =>
      single ? attempt === 0 : attempt < readAttempts || performance.now() < deadline;
    let problem = "no answer";
    let denials = 0;
    for (let attempt = 0; goesOn(attempt); attempt += 1) {
      await this.pace(attempt === 0 ? readGapMs : retryDelayMs);
      if (reportId === SELKA_REPORTS.dpi) this.switched.stage = null;
      await this.sendFeature(SELKA_REPORTS.readRequest, createSelkaReadRequest(reportId, length, param));
      if (!(await this.readGranted())) {
        problem = DENIED;
        this.lastSendAt = performance.now();
        denials += 1;
        if (denials === wakeNoticeAttempts) this.emit({ type: "waking" });
        continue;
      }
      if (denials >= wakeNoticeAttempts) this.emit({ type: "awake" });
      const frame = normalizeSelkaFrame(await this.#receive(reportId), reportId, length);
      this.lastSendAt = performance.now();
      if (this.validFrame(reportId, frame, param)) return this.withSwitchedStage(frame);
      problem = STALE;
    }
    throw new SelkaProtocolError("OV SELKA did not answer. Move the mouse to wake it, then try again.", {
      reportId,
      problem,
      asleep: problem === DENIED,
    });
  }

  /** Returns the DPI table with the stage that was last chosen on the mouse. Other tables stay as they are. */
  protected withSwitchedStage(table: Frame): Frame {
    const { stage } = this.switched;
    return stage === null || table[0] !== SELKA_REPORTS.dpi ? table : withActiveStage(table, stage);
  }

  isAwake(): Promise<boolean> {
    return this.enqueue(async () => {
      try {
        await this.readFrameRaw(SELKA_REPORTS.profiles, SELKA_FRAME_LENGTHS.profiles, 0, { single: true });
        return true;
      } catch (error) {
        const { problem } = error instanceof SelkaProtocolError ? error.details : {};
        if (problem !== DENIED && problem !== STALE) throw error;
        return problem === STALE;
      }
    });
  }

  async #paceWrite(): Promise<void> {
    await this.pace(this.timing.writeGapMs, this.lastWriteAt);
    await this.pace(this.timing.readGapMs);
  }

  /** Returns the mouse's answer: 0 if it accepted the table, null if it didn't answer. */
  async writeFrameRaw(frame: Frame): Promise<number | null> {
    const { ackTimeoutMs } = this.timing;
    await this.#paceWrite();
    const [reportId = 0] = frame;
    let sending = Promise.resolve();
    const acknowledged = this.#acknowledgement
      .ask(
        {
          judge: (event) => (event.reportId === reportId ? event.status : undefined),
          within: ackTimeoutMs,
          timeoutText: "The mouse didn't acknowledge the write.",
        },
        () => {
          sending = this.sendFeature(reportId, createSelkaFeaturePayload(frame)).finally(() => {
            this.lastWriteAt = performance.now();
          });
          return sending;
        },
      )
      .catch((error) => {
        if (error instanceof ReplyTimeout) return null;
        throw error;
      });
    const [status] = await Promise.all([acknowledged, sending]);
    if (status === 1) {
      throw new SelkaProtocolError(`OV SELKA rejected the ${selkaHex(reportId)} settings write.`, {
        reportId,
      });
    }
    return status;
  }

  /**
   * Writes a table and returns it as stored on the mouse. A table that was acknowledged is never sent again, because it
   * may only take a moment to read back. One without an answer is sent again if it still can't be read back after a
   * while.
   */
  async writeVerified(frame: Frame, length: number, param: number): Promise<Frame> {
    const { writeAttempts, unconfirmedRecheckMs } = this.timing;
    const [reportId = 0] = frame;
    const read = () =>
      this.readFrameRaw(reportId, length, param).catch((error) => {
        // The mouse may have accepted the table anyway.
        this.cache = null;
        throw error;
      });
    // The second byte is the requested length.
    const matches = (held: Frame, wanted: Frame | null) =>
      held.every((byte, index) => index === 1 || byte === wanted?.[index]);
    this.#expected = frame;
    try {
      let status: number | null = null;
      for (let attempt = 1; attempt <= writeAttempts; attempt += 1) {
        // Decide after the pause what to send. Otherwise, a press of the DPI button during the pause would be undone.
        await this.#paceWrite();
        const sent = this.#expected;
        status = await this.writeFrameRaw(sent);
        if (status === null) await pause(unconfirmedRecheckMs);
        let held = await read();
        if (status === 0 && !matches(held, this.#expected)) {
          await pause(unconfirmedRecheckMs);
          held = await read();
        }
        // If the user pressed the button while the frame was being sent, the frame has undone that.
        if (matches(held, this.#expected) || (status === 0 && matches(held, sent))) return held;
        if (status === 0) break;
      }
      this.cache = null;
      throw new SelkaProtocolError(
        status === null
          ? "OV SELKA did not confirm the change. Try it again in a moment."
          : `OV SELKA did not keep the ${selkaHex(reportId)} settings table.`,
        { reportId, acknowledged: status === 0 },
      );
    } finally {
      this.#expected = null;
    }
  }

  /** Returns null if a read fails while the receiver is still connected. The next attempt may succeed. */
  async #receive(reportId: number): Promise<DataView | null> {
    try {
      return await this.requireDevice().receiveFeatureReport(reportId);
    } catch {
      this.requireDevice();
      return null;
    }
  }

  #hid(): HID {
    const { hid } = this.navigator;
    if (!hid) throw new SelkaProtocolError("WebHID is unavailable in this browser. Use Chrome or Edge.");
    return hid;
  }

  #notConnected(): SelkaProtocolError {
    return new SelkaProtocolError(`Connect ${this.spec.displayName} before changing settings.`);
  }
}

function isConfigurable(device: HIDDevice): boolean {
  return isSelkaIdentity(device) && hasSelkaConfigCollection(device);
}

function refusal(reportId: number, attempts: number, cause: string): SelkaProtocolError {
  return new SelkaProtocolError(
    reportId === SELKA_REPORTS.readRequest
      ? `OV SELKA's receiver refused the request ${attempts} times in a row (${cause}). Unplug the receiver, plug it straight into the PC and connect again.`
      : `OV SELKA's receiver did not take the change after ${attempts} tries (${cause}). If the mouse stopped responding, switch it off and on, then try again.`,
    { reportId, causeMessage: cause },
  );
}
