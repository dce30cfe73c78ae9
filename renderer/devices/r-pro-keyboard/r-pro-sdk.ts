/*
 * Adapts the shared pro-keyboard manager to R PRO keyboards on two routes, a USB cable and a
 * 32-byte receiver interface. openDevice picks the route, and while a ReceiverLink is set, session
 * starts and exchanges go through it instead of the base class. The device information is read on
 * opening, cached, and checked against the selected layout; it then supplies the limits for
 * speeds, color banks and macro memory. A layout must therefore be set before openDevice, and key
 * writes are refused for indexes that setLayout did not accept. Closing ends the link and the
 * notice listeners before the port.
 */
import { OV_PRO_VENDOR_ID, OV_R_PRO_RECEIVER_PRODUCT_ID } from "../../registry/usb-identities";
import { sameBytes } from "../hid/bytes";
import type { SdkLayout } from "../keyboard-manager";
import type {
  AccentLightingState,
  KeyboardSettings,
  KeyColorEntry,
  MechanicalKeyEntry,
  MechanicalLightingState,
} from "../mechanical-manager";
import { CABLE, type Transport } from "../pro-keyboard/pro-connection";
import {
  COMMAND,
  isWhole,
  type ProRequest,
  repeatsRequest,
  SessionExpired,
} from "../pro-keyboard/pro-frames";
import { colorBank, selectColorBank, writeBacklight } from "../pro-keyboard/pro-function-block";
import { isKeySlot } from "../pro-keyboard/pro-key-tables";
import { HIDManager as ProManager } from "../pro-keyboard/pro-series-sdk";
import { assertRProIdentity, PRODUCTS, parseRProDeviceInfo, type RProDeviceInfo } from "./r-pro-device-info";
import { isConfigInterface, isRProReceiver, outputReportBytes } from "./r-pro-interfaces";
import { R_PRO_LIGHTING } from "./r-pro-lighting";
import {
  decodeRProMacros,
  encodeRProMacros,
  R_PRO_MACRO_SLOT_COUNT,
  validateRProMacroData,
} from "./r-pro-macros";
import { ReceiverLink, type ReceiverStatus } from "./receiver-link";
import { followNotices, isSettingsNotice } from "./settings-notices";

export { Key } from "../mechanical-manager";

const RECEIVER: Transport = {
  reportBytes: 32,
  readChunkBytes: 24,
  commandIntervalMs: 20,
  replyTimeoutMs: 5000,
  stopCommunicationOnClose: false,
};

const FUNCTION_BYTES = 64;
/** Lengths of the function block in older backups. */
const SHORT_FUNCTION_BYTES = [59, 63];
const SLOWEST_SCAN_DELAY = 3;
/**
 * Taken from the lighting table, so writeLighting follows the table if the mode number changes
 * there. It is undefined if no entry is marked perKey.
 */
const PER_KEY_MODE = R_PRO_LIGHTING.find(({ perKey }) => perKey)?.mode;

/** Controls an R-Pro keyboard, connected by cable or through its 2.4 GHz receiver. */
export class HIDManager extends ProManager {
  override readonly protocolFamily = "r-pro";
  /**
   * Starting value only; readDeviceInfo replaces it with the size that the keyboard reports.
   */
  override macroMemoryBytes = 3072;
  override macroSlotCount = R_PRO_MACRO_SLOT_COUNT;
  /**
   * Set before the port is closed and "disconnected" is emitted, so a listener can already read
   * it.
   */
  isOutOfReach = false;
  #info: RProDeviceInfo | null = null;
  /**
   * Decides the route of startCommunication and exchange. Closing ends the link but keeps it here,
   * so isReceiver gives the same answer afterwards.
   */
  #link: ReceiverLink | null = null;
  /** The color bank that was last read or written. */
  #colorBank = 0;
  /**
   * Does nothing until openDevice has started listening, so close can run at any stage of opening.
   */
  #leaveNotices = async () => {};
  /** Keys whose addresses are known to be correct. */
  #writable = new Set<number>();

  constructor() {
    super();
    // Nobody awaits this close, so its error is dropped. When receiver monitoring reports a loss,
    // it has already closed the port, and close runs a second time here.
    this.on("disconnected", () => void this.close().catch(() => {}));
  }

  get isReceiver(): boolean {
    return this.#link !== null;
  }

  override setLayout(layout: SdkLayout): void {
    super.setLayout(layout);
    const keys = layout.keys.filter(({ hardwareUnverified }) => !hardwareUnverified);
    // The set is replaced, not extended, so keys of an earlier layout lose their permission.
    // Before the first layout it is empty and every key is refused.
    this.#writable = new Set(keys.map(({ index }) => Number(index)).filter(isKeySlot));
  }

  override getSDKVersion(): string {
    return "r-pro-webhid-1";
  }

  // Connection

  override async openDevice(device?: HIDDevice | null): Promise<HIDDevice | null> {
    const product = PRODUCTS.get(this.layout?.product ?? "");
    // A wireless model may arrive under its own USB id or the receiver's. For a wired model with a
    // receiver this is false, the model's own id is expected, and the check below throws.
    const throughReceiver = product?.wireless && device?.productId === OV_R_PRO_RECEIVER_PRODUCT_ID;
    const expected = throughReceiver ? OV_R_PRO_RECEIVER_PRODUCT_ID : product?.productId;
    if (!product || !device || !isConfigInterface(device) || device.productId !== expected) {
      throw new Error("This USB interface does not match the selected R PRO model.");
    }
    if (throughReceiver && outputReportBytes(device) !== RECEIVER.reportBytes) {
      throw new Error("The R PRO receiver requires its verified 32-byte configuration interface.");
    }
    // Drops the cached identity, so that the check below asks the connected keyboard and not an
    // earlier one.
    this.#info = null;
    try {
      if (throughReceiver) await this.#openReceiver(device);
      else {
        // Must be cleared before the base class opens the port, or its frames would still go to
        // the old link.
        this.#link = null;
        this.transport = CABLE;
        await super.openDevice(device);
      }
      await this.readDeviceInfo();
      if (throughReceiver) {
        // The receiver's USB id is the same for each wireless model, so the binding it reports
        // must also name the selected one.
        const { connected, vendorId, productId } = await this.readReceiverStatus();
        if (!connected || vendorId !== OV_PRO_VENDOR_ID || productId !== product.productId) {
          throw new Error("The receiver is not bound to the selected R PRO V2.");
        }
      }
      const changed = () => this.emit("settingsChanged", undefined);
      this.#leaveNotices = await followNotices(device, changed);
      return this.port.connected();
    } catch (error) {
      // A failure while closing is ignored, so that the caller gets the error that stopped the
      // opening.
      await this.close().catch(() => {});
      throw error;
    }
  }

  async #openReceiver(device: HIDDevice): Promise<void> {
    // Stops the old link's timer and makes its queued commands fail instead of reaching the new
    // connection.
    this.#link?.end();
    this.transport = RECEIVER;
    // The link sends through transmit and not exchange, because exchange would lead straight back
    // into the link.
    this.#link = new ReceiverLink((request, timeout) =>
      this.port.commands.run(() => this.transmit(request, timeout)),
    );
    await this.openPort(device);
    // Needs three connected readings in a row, 500 ms apart, so it takes about a second at best.
    // Status reads need no session, which is why this can come before startCommunication.
    await this.#link.waitReceiverReady();
    await this.startCommunication();
  }

  /** Finds out which model a receiver is bound to, and closes the receiver again. Changes nothing. */
  async inspectReceiverDevice(device: HIDDevice): Promise<string> {
    if (!isRProReceiver(device) || outputReportBytes(device) !== RECEIVER.reportBytes) {
      throw new Error("Unrecognized R PRO receiver interface.");
    }
    try {
      await this.#openReceiver(device);
      const firmware = await this.#readInfo();
      // No layout is needed here: the model is found by the product id in the firmware's answer.
      // Without a match the empty array leaves modelKey undefined.
      const [modelKey] =
        [...PRODUCTS].find(([, { wireless, firmwareProductId }]) => {
          return wireless && firmwareProductId === firmware.productId;
        }) ?? [];
      if (!modelKey) throw new Error("Unsupported receiver keyboard identity.");
      assertRProIdentity(firmware, modelKey);
      const bound = await this.readReceiverStatus();
      if (
        !bound.connected ||
        bound.vendorId !== firmware.vendorId ||
        bound.productId !== firmware.productId
      ) {
        throw new Error("Receiver firmware identity and binding do not match.");
      }
      return modelKey;
    } finally {
      // Runs after success and failure alike, but not when the interface check above throws, as
      // nothing was opened then.
      await this.close();
    }
  }

  async readReceiverStatus(): Promise<ReceiverStatus> {
    if (!this.#link) throw new Error("This is a direct USB keyboard.");
    return this.#link.readStatus();
  }

  startReceiverMonitoring(): void {
    // Does nothing on a cable. A loss means three readings in a row without a connection, two
    // seconds apart; a reading that throws goes to failed and doesn't count as a miss.
    this.#link?.watch({
      lost: async () => {
        this.isOutOfReach = true;
        await this.close().catch(() => {});
        this.emit("disconnected", undefined);
      },
      failed: (error) => {
        if (this.hidDevice?.opened) this.emit("error", error);
      },
    });
  }

  override async close(): Promise<void> {
    this.#link?.end();
    const leaveNotices = this.#leaveNotices;
    // Swapped before the first await, so that a second close during this one doesn't stop the
    // listeners again.
    this.#leaveNotices = async () => {};
    try {
      await leaveNotices();
    } finally {
      // The port is closed even if a neighboring interface can't be released.
      await super.close();
    }
  }

  protected override receive(bytes: Uint8Array): void {
    super.receive(bytes);
    // Notices can also arrive on the configuration interface itself, not just on the ones that
    // followNotices listens to.
    if (isSettingsNotice(bytes)) this.emit("settingsChanged", undefined);
  }

  // Frames

  override startCommunication(): Promise<Uint8Array> {
    return this.#link ? this.#link.startSession() : super.startCommunication();
  }

  override exchange(request: ProRequest, timeout?: number): Promise<Uint8Array> {
    return this.#link ? this.#link.exchange(request, timeout) : super.exchange(request, timeout);
  }

  /** Never repeats a reset, because the keyboard may have received the first one. */
  protected override restartsSession(request: ProRequest): boolean {
    // ReceiverLink makes the same exception in its own check, so the two must be changed together.
    return super.restartsSession(request) && request.command !== COMMAND.factoryReset;
  }

  protected override sessionExpired(): SessionExpired {
    return new SessionExpired("The keyboard requires a new configuration session.");
  }

  protected override async readChunk(request: ProRequest): Promise<Uint8Array> {
    const reply = await this.exchange(request);
    // A late answer to an earlier request could otherwise be taken as the data for this one.
    if (!isWhole(reply, request) || !repeatsRequest(reply, request)) {
      const command = request.command.toString(16);
      throw new Error(`Incomplete or stale R PRO reply for command 0x${command}.`);
    }
    return reply;
  }

  // Settings and lights

  async #readInfo(): Promise<RProDeviceInfo> {
    // Stored only after parsing succeeds, so a failed read is tried again by the next call.
    this.#info ??= parseRProDeviceInfo(await this.readInfoBytes());
    return this.#info;
  }

  override async readDeviceInfo(): Promise<RProDeviceInfo> {
    const info = await this.#readInfo();
    // Checked on every call, even with cached information, because the layout may have changed
    // since.
    assertRProIdentity(info, this.layout?.product);
    this.macroMemoryBytes = info.macroMemoryBytes;
    return info;
  }

  override readFuncInfo(): Promise<Uint8Array<ArrayBuffer>> {
    return this.readBytes(COMMAND.readFunctions, FUNCTION_BYTES);
  }

  /**
   * Writes the function block. If it is shorter, from an older backup, the keyboard's other bytes are kept.
   */
  override async writeFuncInfo(block: Uint8Array): Promise<void> {
    let bytes = block;
    if (block.length !== FUNCTION_BYTES) {
      if (!SHORT_FUNCTION_BYTES.includes(block.length)) throw new Error("Invalid R PRO function block size.");
      bytes = await this.readFuncInfo();
      // With a 59-byte backup, bytes 0 to 58 come from the backup and 59 to 63 stay as the
      // keyboard had them.
      bytes.set(block);
    }
    await this.writeFunctions(bytes);
  }

  /**
   * Writes the function block, and repeats the whole block if one of its frames was sent twice. If only the reply was
   * lost, the repeated frame may arrive after a complete block, and would start a new one that stays incomplete.
   */
  protected override async writeFunctions(block: Uint8Array): Promise<void> {
    let repeats: number | undefined;
    do {
      // If the counter goes from 2 to 3 during the write, the block is written again; if it then
      // stays at 3, the loop ends. On a cable both values are undefined, so one pass is enough.
      repeats = this.#link?.repeats;
      await super.writeFunctions(block);
    } while (this.#link?.repeats !== repeats);
  }

  protected override async fastest() {
    const { lightMaxSpeed, knobMaxSpeed } = await this.readDeviceInfo();
    return { backlight: lightMaxSpeed, accent: knobMaxSpeed };
  }

  override async updateSettings(settings: KeyboardSettings): Promise<boolean> {
    // The default serves only this check; the settings are passed on unchanged. Whole numbers from
    // 0 to 3 pass, while 4, 1.5 and NaN are refused.
    const { scanDelay = 0 } = settings;
    if (!Number.isInteger(scanDelay) || scanDelay < 0 || scanDelay > SLOWEST_SCAN_DELAY) {
      throw new Error(`R PRO scan delay must be between 0 and ${SLOWEST_SCAN_DELAY}.`);
    }
    return super.updateSettings(settings);
  }

  /**
   * Writes the lighting. The effect and the color bank are sent in one block, so that they change together.
   */
  override async writeLighting(lighting: MechanicalLightingState): Promise<void> {
    const { lightMaxSpeed } = await this.readDeviceInfo();
    await this.edit(() =>
      this.patchFunctions((block) => {
        writeBacklight(block, lighting, lightMaxSpeed);
        // Other modes leave the bank selection in the block as it is.
        if (lighting.mode === PER_KEY_MODE) selectColorBank(block, this.#colorBank);
      }),
    );
  }

  override async writeKnobLighting(lighting: AccentLightingState): Promise<void> {
    const { showKnobLight } = await this.readDeviceInfo();
    if (!showKnobLight) throw new Error("This R PRO has no independent logo light.");
    await super.writeKnobLighting(lighting);
  }

  // Keys

  /** Throws if any of the keys can't be written, before anything is sent. */
  #assertWritable(entries: readonly { index: number }[]): void {
    // One refused index rejects the whole list, so no part of it is written. An empty list passes.
    if (entries.some(({ index }) => !this.#writable.has(index))) {
      throw new Error("This key's address requires a hardware check before it can be changed.");
    }
  }

  override async writeKey(entry: MechanicalKeyEntry, layer?: number): Promise<void> {
    this.#assertWritable([entry]);
    await super.writeKey(entry, layer);
  }

  override async writeKeyMap(entries: readonly MechanicalKeyEntry[], layer?: number): Promise<void> {
    this.#assertWritable(entries);
    await super.writeKeyMap(entries, layer);
  }

  override async readKeyColors(): Promise<KeyColorEntry[]> {
    const { customLightingBankCount } = await this.readDeviceInfo();
    const bank = colorBank(await this.readFuncInfo());
    // Banks count from zero: with a count of 3, banks 0 to 2 pass. An unsupported bank is never
    // remembered for later lighting writes.
    if (bank >= customLightingBankCount) throw new Error("Unsupported R PRO custom lighting bank.");
    this.#colorBank = bank;
    // The read commands of neighboring banks are two apart, so bank 2 uses readColors + 4.
    return this.readColors(COMMAND.readColors + 2 * bank);
  }

  /** Writes key colors. Studio always uses the first bank and doesn't change the others. */
  override async writeKeyColors(entries: readonly KeyColorEntry[]): Promise<void> {
    this.#assertWritable(entries);
    await this.edit(async () => {
      // The colors go first, so the first bank is selected only once it holds them. If this fails,
      // the remembered bank stays unchanged.
      await this.patchColors(entries);
      this.#colorBank = 0;
      await this.patchFunctions((block) => selectColorBank(block, 0));
    });
  }

  // Macros

  override async readMacroData(): Promise<Uint8Array> {
    const { macroMemoryBytes } = await this.readDeviceInfo();
    const image = await this.readBytes(COMMAND.readMacros, macroMemoryBytes);
    // Follows the number of slots decoded from the keyboard, which replaces the starting value.
    this.macroSlotCount = decodeRProMacros(image).length;
    return image;
  }

  override async writeMacroData(image: Uint8Array): Promise<void> {
    validateRProMacroData(image, this.macroMemoryBytes);
    await this.edit(() => this.putMacros(image));
  }

  /** Resets the keyboard and then clears its macros, because the reset doesn't. */
  override async resetKeyboard(): Promise<boolean> {
    const { macroMemoryBytes } = await this.readDeviceInfo();
    // Built before the reset, so a failure here leaves the keyboard untouched. All slots share one
    // empty array, so the encoder must not modify it.
    const empty = encodeRProMacros(Array(R_PRO_MACRO_SLOT_COUNT).fill([]), macroMemoryBytes);
    await this.edit(async () => {
      await this.sendReset();
      await this.putMacros(empty);
      // Reads the whole memory back. A mismatch throws although the reset itself has already been
      // sent.
      if (!sameBytes(await this.readBytes(COMMAND.readMacros, macroMemoryBytes), empty)) {
        throw new Error(`${this.deviceLabel()} factory-reset macro memory did not verify.`);
      }
    });
    return true;
  }
}
