/*
 * Exchanges fixed-size packets with the mouse over WebHID and builds reads and writes of its store
 * on top of them. A request runs from sendCommand through exchange into the shared queue, where
 * #attempts sends it and waits on the reply slot that handleInput feeds. Status reports arrive
 * unasked and become events instead of replies. A device has to be opened with connect or open
 * first, because exchanges and store operations lease the held device and throw without one. The
 * lease also ties a running operation to that device, so it can't continue on another one.
 */
import type { MouseCapability } from "../../../registry/mice";
import { clampWhole, sameBytes, spans } from "../../hid/bytes";
import { hasReportPair, type InputReport } from "../../hid/hid-device";
import { pause } from "../../hid/pause";
import { ReplySlot, ReplyTimeout } from "../../hid/reply-slot";
import { SerialQueue } from "../../hid/serial-queue";
import { matchesUsbIdentity } from "../../hid/usb-identity";
import {
  asleepGarrowError,
  hexByte,
  messageOf,
  TormakProtocolError,
  TormakUnsupportedCommandError,
} from "../errors";
import { listDevices } from "../find-device";
import { HeldMouse } from "../held-mouse";
import type { ConnectOptions, DisconnectOptions, HidNavigator } from "../mouse-session";
import type { MouseSettings } from "../mouse-settings";
import type { MouseSpec } from "../mouse-spec";
import {
  DATA_BYTES,
  type PacketFields,
  replyData,
  requestPacket,
  TORMAK_COMMANDS,
  tormakPacketHasValidChecksum,
  valuePair,
} from "./packet";
import { BASE_FLASH_BYTES, neededCapabilities } from "./store-map";

const DEFAULT_TIMEOUT = 240;
/**
 * Counts the first attempt as well. With the default time limit, a silent mouse fails after 5 ×
 * 240 = 1200 ms.
 */
const DEFAULT_RETRIES = 5;
/** Pause in which the mouse restores its store and doesn't answer. */
const RESET_PAUSE = 1200;

export interface GarrowSessionOptions {
  spec: MouseSpec;
  navigatorRef?: HidNavigator;
  /** Time limit for one attempt. */
  timeoutMs?: number;
  /**
   * Total number of attempts, including the first. A negative number becomes 1, and 0 gives the
   * default.
   */
  retries?: number;
}

export interface CommandOptions extends PacketFields {
  /**
   * Returns a reply whose status byte is 1 instead of throwing.
   */
  allowUnsupported?: boolean;
}

interface ExchangeOptions {
  /** Number of bytes at the start of a reply that must repeat the request. For store commands. */
  matchLength?: number;
  /** Accepts "unknown command" as a valid answer. */
  allowUnsupported?: boolean;
}

/**
 * Opens the mouse, and reads and writes its store in requests and replies of 16 bytes. Only one exchange runs at a
 * time, but longer operations may alternate.
 */
export class GarrowTransport extends HeldMouse {
  readonly spec: MouseSpec;
  readonly navigator: HidNavigator;
  readonly timeoutMs: number;
  readonly retries: number;
  /** The settings that were last read. The setters use them to see what the connected firmware offers. */
  lastSettings: MouseSettings | null = null;
  /**
   * Starts as the sensor of the spec and goes back to it on disconnect.
   */
  activeSensorId: string;
  /** Number of status reports since the start. */
  statusReports = 0;
  /**
   * Runs after a status report has been emitted and counted. It does nothing here, and a subclass
   * can replace it.
   */
  protected readonly followStatus: () => void = () => {};
  readonly #reportId: number;
  readonly #packetSize: number;
  readonly #reply = new ReplySlot();
  /**
   * Exchanges and the factory reset share this queue, so no request goes out while another waits
   * for its reply or the mouse resets.
   */
  readonly #queue = new SerialQueue();

  constructor({ spec, navigatorRef = navigator, timeoutMs, retries }: GarrowSessionOptions) {
    super();
    // A report ID of 0 is refused too.
    if (!spec?.usbFilters?.length || !spec.reportId) {
      throw new Error("A Tormak mouse product spec is required.");
    }
    this.spec = spec;
    this.navigator = navigatorRef;
    // A missing time limit, 0 or text that isn't a number gives 240 ms, while 20 is raised to 50.
    this.timeoutMs = Math.max(50, Number(timeoutMs) || DEFAULT_TIMEOUT);
    // At least one attempt must remain. Otherwise #attempts would skip its loop and throw an
    // undefined failure.
    this.retries = Math.max(1, Number(retries) || DEFAULT_RETRIES);
    this.activeSensorId = spec.sensor;
    this.#reportId = spec.reportId;
    this.#packetSize = spec.packetSize ?? 16;
  }

  get device(): HIDDevice | null {
    return this.held.device;
  }

  requireCapability(capability: MouseCapability, label: string): void {
    // A capability that the spec leaves out counts as missing.
    if (this.spec.capabilities[capability] === true) return;
    throw new TormakProtocolError(`${this.spec.displayName} does not support ${label}.`, { capability });
  }

  requireButton(index: number): void {
    if (this.spec.buttons.some((button) => button.index === Number(index))) return;
    throw new TormakProtocolError("Unknown physical button.");
  }

  matchesIdentity(device: HIDDevice): boolean {
    // The filters decide only if the spec declares no identities of its own.
    return matchesUsbIdentity(device, this.spec.usbIdentities ?? this.spec.usbFilters);
  }

  hasConfigCollection(device: HIDDevice): boolean {
    return hasReportPair(device, this.#reportId);
  }

  /**
   * Tries the matching interfaces in order of rank until one reports that the mouse is online.
   * Returns null if neither the given device nor the list contains this model, and throws if no
   * interface can be used.
   */
  async connect({ request = true, device = null }: ConnectOptions = {}): Promise<HIDDevice | null> {
    const hid = this.#hid();
    const isMine = (candidate: HIDDevice) => this.matchesIdentity(candidate);
    const isTarget = (candidate: HIDDevice) => isMine(candidate) && this.hasConfigCollection(candidate);
    const found = device ? [device] : await listDevices(hid, request, this.spec.usbFilters);
    if (!found.some(isMine)) return null;
    // The browser may list a receiver's pointer interface first. Its configuration interface is allowed as well.
    const approved = await hid.getDevices();
    // Without a request or a given device, the list isn't the user's choice. Nothing counts as
    // picked then, so an interface that fails to open is skipped instead of ending the search.
    const picked = device || request ? found : [];
    // The set drops an interface that is in both lists. Sorting keeps the order of equal ranks, so
    // those found first stay ahead of the others.
    const targets = [...new Set([...found, ...approved])]
      .filter(isTarget)
      .toSorted((one, other) => this.#rank(one, picked) - this.#rank(other, picked));
    let failure: unknown;
    // The mouse can be behind any of its interfaces. If it is connected by cable, its receiver only reports that it is
    // offline.
    for (const target of targets) {
      try {
        await this.open(target);
      } catch (error) {
        // Another program holds it. Any other mouse will do, unless the user has picked this one.
        if (picked.includes(target)) throw error;
        // Keeps the first failure, which is thrown if no later interface is online.
        failure ??= error;
        continue;
      }
      // The last interface is returned without asking if all earlier ones opened, so a sleeping
      // mouse can still be connected. With two interfaces and the first offline, the second is
      // taken as it is. If the first failed to open, the second must report that it is online.
      const isLastHope = !failure && target === targets.at(-1);
      if (isLastHope || (await this.#isOnline())) return target;
    }
    // Reached if no interface has the report, or if one failed to open and none of the rest was
    // online.
    throw (
      failure ??
      new TormakProtocolError(
        `The mouse permission did not include its report ${hexByte(this.#reportId)} configuration interface. Choose the mouse or receiver again.`,
      )
    );
  }

  /** Ranks the interface that the user picked first, then others like it, then the cable. */
  #rank(target: HIDDevice, picked: readonly HIDDevice[]): number {
    const { vendorId, productId } = target;
    if (picked.includes(target)) return 0;
    if (picked.some((device) => device.vendorId === vendorId && device.productId === productId)) return 1;
    return productId === this.spec.cableProductId ? 2 : 3;
  }

  async #isOnline(): Promise<boolean> {
    // A failed or unanswered query counts as offline, so the search can go on.
    const reply = await this.sendCommand(TORMAK_COMMANDS.online).catch(() => null);
    return reply !== null && replyData(reply)[0] === 1;
  }

  async open(device: HIDDevice): Promise<HIDDevice> {
    if (!this.matchesIdentity(device)) {
      throw new TormakProtocolError("The selected HID device is not declared for this mouse model.");
    }
    if (!this.hasConfigCollection(device)) {
      throw new TormakProtocolError(`The selected device does not expose report ${hexByte(this.#reportId)}.`);
    }
    const failure = (cause: unknown) =>
      new TormakProtocolError(
        "The mouse or receiver could not be opened. Close any other Orvanta Studio tab or mouse configuration app, then reconnect the USB cable or dongle and try again.",
        { cause, causeMessage: messageOf(cause) },
      );
    await this.openDevice(this.#hid(), device, failure);
    this.emit({ type: "connect", device: this.descriptor() });
    return device;
  }

  async disconnect(options: DisconnectOptions = {}): Promise<void> {
    // The close starts before the pending reply is cancelled, but is awaited last. The cancelled
    // exchange lands in the catch of #attempts, which stops only when its lease no longer gives a
    // device.
    const closed = this.closeDevice(options);
    this.#reply.cancel(disconnected());
    this.lastSettings = null;
    this.activeSensorId = this.spec.sensor;
    if (await closed) this.emit({ type: "disconnect", reason: options.reason ?? "closed" });
  }

  handleInput({ reportId, bytes: packet }: InputReport): void {
    if (reportId !== this.#reportId) return;
    // A damaged packet doesn't reach the reply slot. The running attempt keeps waiting and sends
    // again after its time limit.
    if (packet.length !== this.#packetSize || !tormakPacketHasValidChecksum(packet, reportId)) {
      this.emit({ type: "invalid-report", packet });
      return;
    }
    if (packet[0] === TORMAK_COMMANDS.statusChanged) {
      // The six bytes between the extended flags and the route are skipped, so left and right are
      // data bytes 8 and 9.
      const [flags = 0, extendedFlags = 0, , , , , , , left = 0, right = 0] = replyData(packet);
      this.emit({ type: "status", flags, extendedFlags, route: { left, right }, packet });
      this.statusReports += 1;
      this.followStatus();
      return;
    }
    this.#reply.offer(packet);
  }

  /** Runs exchanges one after another. If one fails, the next ones still run. */
  enqueue<Result>(task: () => Promise<Result>): Promise<Result> {
    return this.#queue.run(task);
  }

  /**
   * Returns a check for operations with several exchanges. It throws if the device has been released since. Single
   * exchanges check this themselves.
   */
  sameDevice(): () => void {
    const device = this.held.lease();
    if (!device()) throw this.#notConnected();
    return () => {
      if (!device()) throw disconnected();
    };
  }

  async exchange(packet: Uint8Array<ArrayBuffer>, options: ExchangeOptions = {}): Promise<Uint8Array> {
    // The lease is taken before the task joins the queue. A packet that waits there can't go to a
    // device that was connected in the meantime.
    const device = this.held.lease();
    if (!device()) throw this.#notConnected();
    const reply = await this.enqueue(async () => {
      try {
        return await this.#attempts(device, packet, options);
      } catch (error) {
        throw (await this.#isAsleep(device, error)) ? asleepGarrowError() : error;
      }
    });
    // Listeners get a copy, so they can't change the reply that the caller receives.
    this.emit({ type: "report", direction: "in", packet: reply.slice() });
    return reply;
  }

  commandPacket(
    command: number,
    payload: ArrayLike<number> = [],
    fields: PacketFields = {},
  ): Uint8Array<ArrayBuffer> {
    return requestPacket(command, payload, fields, { size: this.#packetSize, reportId: this.#reportId });
  }

  async sendCommand(
    command: number,
    payload: ArrayLike<number> = [],
    { allowUnsupported = false, ...fields }: CommandOptions = {},
  ): Promise<Uint8Array> {
    const isStoreCommand = command === TORMAK_COMMANDS.readEeprom || command === TORMAK_COMMANDS.writeEeprom;
    const packet = this.commandPacket(command, payload, fields);
    // With 5, bytes 2 to 4 must repeat the request as well as the command byte, so a late reply to
    // another store request isn't accepted. Byte 1 is left out because it holds the status. With
    // 1, only the command byte counts.
    return this.exchange(packet, { matchLength: isStoreCommand ? 5 : 1, allowUnsupported });
  }

  async readEeprom(address: number, length: number): Promise<Uint8Array<ArrayBuffer>> {
    const checkDevice = this.sameDevice();
    const bytes = new Uint8Array(clampWhole(length, 0, 0xffff));
    for (const span of spans(bytes.length, DATA_BYTES)) {
      // sendCommand takes a new lease for its own exchange. Without this check, a reconnect
      // between two spans could mix bytes from two devices.
      checkDevice();
      const reply = await this.sendCommand(TORMAK_COMMANDS.readEeprom, [], {
        address: address + span.offset,
        length: span.length,
      });
      bytes.set(replyData(reply, span.length), span.offset);
    }
    return bytes;
  }

  /** Throws if the range contains a feature that the mouse lacks. */
  requireWritable(address: number, length: number): void {
    for (const capability of neededCapabilities(address, length)) {
      this.requireCapability(capability, capability);
    }
  }

  async writeEeprom(
    address: number,
    values: ArrayLike<number>,
    { verify = true }: { verify?: boolean } = {},
  ): Promise<Uint8Array<ArrayBuffer>> {
    // The copy fixes the values for both the writes and the readback, even if the caller changes
    // its array meanwhile. Numbers above 255 keep only their low byte.
    const bytes = Uint8Array.from(values);
    // Runs before the first packet, so a range that touches one forbidden setting writes nothing
    // at all.
    this.requireWritable(address, bytes.length);
    const checkDevice = this.sameDevice();
    for (const { offset, length } of spans(bytes.length, DATA_BYTES)) {
      checkDevice();
      await this.sendCommand(TORMAK_COMMANDS.writeEeprom, bytes.subarray(offset, offset + length), {
        address: address + offset,
      });
    }
    if (!verify) return bytes;
    checkDevice();
    // Reads the whole range after the last write. A mismatch throws, but the bytes already sent
    // aren't rolled back.
    const held = await this.readEeprom(address, bytes.length);
    if (!sameBytes(held, bytes)) {
      throw new TormakProtocolError(`EEPROM readback failed at 0x${address.toString(16).padStart(4, "0")}.`);
    }
    return held;
  }

  writeValue(address: number, value: number): Promise<Uint8Array> {
    return this.writeEeprom(address, valuePair(value));
  }

  readBaseFlash(): Promise<Uint8Array> {
    return this.readEeprom(0, BASE_FLASH_BYTES);
  }

  /**
   * Returns the clamped value, which can differ from the requested one: with the default limits,
   * 300 is written and returned as 255.
   */
  async setSimpleValue(address: number, value: unknown, min = 0, max = 255): Promise<number> {
    const written = clampWhole(value, min, max);
    await this.writeValue(address, written);
    return written;
  }

  async factoryReset(): Promise<true> {
    const device = this.held.lease();
    if (!device()) throw this.#notConnected();
    const packet = this.commandPacket(TORMAK_COMMANDS.factoryReset);
    // Sends the packet once and doesn't wait for a reply. The pause is part of the queued task, so
    // later commands wait until it ends.
    await this.enqueue(async () => {
      const target = device();
      if (!target) throw disconnected();
      await target.sendReport(this.#reportId, packet);
      await pause(RESET_PAUSE);
    });
    return true;
  }

  /**
   * Must run inside a queued task, since it doesn't join the queue itself. A reply can be lost
   * after the mouse has acted, so a command may reach it several times and must bear repeating.
   */
  async #attempts(
    device: () => HIDDevice | null,
    packet: Uint8Array<ArrayBuffer>,
    { matchLength = 1, allowUnsupported = false }: ExchangeOptions,
  ): Promise<Uint8Array> {
    const command = packet[0] ?? 0;
    const isAnswer = (reply: Uint8Array) =>
      reply[0] === command && sameBytes(reply.subarray(2, matchLength), packet.subarray(2, matchLength));
    const timeoutText = `Mouse command ${hexByte(command)} timed out.`;
    const judge = (reply: Uint8Array) => {
      if (!isAnswer(reply)) return undefined;
      if (reply[1] === 1 && !allowUnsupported) throw new TormakUnsupportedCommandError(command);
      return reply;
    };
    let failure: unknown;
    for (let attempt = 1; attempt <= this.retries; attempt += 1) {
      const target = device();
      if (!target) throw disconnected();
      try {
        return await this.#reply.ask({ judge, within: this.timeoutMs, timeoutText }, () =>
          target.sendReport(this.#reportId, packet),
        );
      } catch (error) {
        // Trying again wouldn't change this answer, so it ends the attempts at once.
        if (error instanceof TormakUnsupportedCommandError) throw error;
        // The last failure wins. #isAsleep relies on the timedOut mark to tell silence from other
        // errors.
        failure =
          error instanceof ReplyTimeout
            ? new TormakProtocolError(timeoutText, { attempt, timedOut: true })
            : error;
      }
    }
    // A lost device explains the failure better than the timeout that it caused.
    throw device() ? failure : disconnected();
  }

  /** Asks the receiver whether a command had no answer because the mouse is asleep. */
  async #isAsleep(device: () => HIDDevice | null, error: unknown): Promise<boolean> {
    const isSilent = error instanceof TormakProtocolError && error.details.timedOut === true;
    if (!isSilent || !device()) return false;
    const question = this.commandPacket(TORMAK_COMMANDS.online);
    // Calls #attempts directly because the failed exchange still occupies the queue, and
    // sendCommand would wait for it forever. With the defaults, a silent receiver adds up to
    // another 1200 ms.
    const reply = await this.#attempts(device, question, {}).catch(() => null);
    // Only an explicit 0 means asleep. If the receiver doesn't answer either, the caller gets the
    // original timeout.
    return reply !== null && replyData(reply)[0] === 0;
  }

  #hid(): HID {
    const { hid } = this.navigator;
    if (!hid) throw new TormakProtocolError("WebHID is unavailable in this browser.");
    return hid;
  }

  #notConnected(): TormakProtocolError {
    return new TormakProtocolError(
      `Connect ${this.spec.displayName || "the mouse"} before changing settings.`,
    );
  }
}

function disconnected(): TormakProtocolError {
  return new TormakProtocolError("The mouse disconnected while a command was pending.");
}
