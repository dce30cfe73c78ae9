/*
 * Holds one TORMAK V2 mouse over WebHID: it finds and opens the device, passes on its DPI reports
 * as events, and reads and changes its settings through queued tasks. A public operation enters
 * the queue, mostly by way of the setters, and its steps come back to the session's raw methods,
 * which send and receive the reports. Three shared values coordinate these steps: `busyUntil`
 * holds back writes and table reads while the mouse saves, `notices` shows a slow step that the
 * mouse reported a change meanwhile, and `activeProfile` selects the tables. A device must be open
 * before any transfer, and opening or closing drops what was remembered about the profile and the
 * short values.
 */
import { clampWhole } from "../../hid/bytes";
import { DeviceTasks } from "../../hid/held-device";
import type { InputReport } from "../../hid/hid-device";
import { pause } from "../../hid/pause";
import { matchesUsbIdentity } from "../../hid/usb-identity";
import { messageOf, TormakV2ProtocolError, TormakV2UnsupportedError } from "../errors";
import { candidates, listDevices } from "../find-device";
import { HeldMouse } from "../held-mouse";
import { hasTormakV2ConfigCollection, isTormakV2Identity } from "../identity";
import type {
  ConnectOptions,
  DebounceKind,
  DisconnectOptions,
  HidNavigator,
  MouseSession,
  SensorSettingName,
  StageChange,
} from "../mouse-session";
import type {
  ButtonAction,
  ContextMacro,
  DpiLighting,
  KeyContext,
  MouseLighting,
  MouseSettings,
} from "../mouse-settings";
import type { MouseSpec } from "../mouse-spec";
import { TORMAK_V2_FIRMWARE_MESSAGE } from "../tormak-v2";
import { ENTRY_BYTES, entryBytes } from "./button-table";
import {
  createTormakV2LongPayload,
  createTormakV2ShortPayload,
  parseDpiNotice,
  parseTormakV2LongPayload,
  TORMAK_V2_COMMANDS,
  TORMAK_V2_LENGTHS,
} from "./frames";
import {
  parseTormakV2LightingTable,
  type TormakV2LightingTable,
  writeCurrentStage,
  writeReportRate,
  writeStage,
  writeStageCount,
} from "./lighting-table";
import * as setters from "./setters";
import { buildTormakV2Settings, entryShortcut, macroKey, type ShortValues } from "./settings-record";
import * as transfers from "./transfers";

/** The length that the lighting table declares. */
const LIGHTING_LENGTH_FIELD = TORMAK_V2_LENGTHS.lighting + 8;

/** Reads short reports if the page can't do it itself. Returns six bytes for each command. */
export type ShortFeatureReader = (commands: number[]) => Promise<readonly ArrayLike<number>[]>;

/**
 * `spec` must contain a model key and both report IDs, or the constructor throws. Without
 * `navigatorRef`, the global `navigator` is used.
 */
export interface TormakV2SessionOptions {
  spec: MouseSpec;
  navigatorRef?: HidNavigator;
  /**
   * Anything that isn't a function counts as no reader. Short values are then read one by one
   * through WebHID feature reports.
   */
  shortFeatureReader?: ShortFeatureReader | null | undefined;
  /** The macros that earlier sessions have written, by `macroKey`. */
  macros?: ReadonlyMap<number, ContextMacro>;
  /** Stores all macros after a change. */
  storeMacros?(macros: ReadonlyMap<number, ContextMacro>): void;
}

export function createTormakV2MouseSession(options: TormakV2SessionOptions): TormakV2MouseSession {
  return new TormakV2MouseSession(options);
}

/**
 * The session of the OV TORMAK V2. Short feature reports contain single values, long ones the tables of the two onboard
 * profiles. The mouse confirms nothing, so everything that can be read is read back. Every public operation is one task
 * of the queue. The functions named "raw" are steps of a task and never use the queue themselves.
 */
export class TormakV2MouseSession extends HeldMouse implements MouseSession {
  readonly spec: MouseSpec;
  readonly navigator: HidNavigator;
  readonly shortFeatureReader: ShortFeatureReader | null;
  /** The active profile, which the user can also switch on the mouse. */
  activeProfile: number | null = null;
  /** Short values, kept while the mouse is open, because a native read takes almost a second. */
  shortCache: ShortValues | null = null;
  /** Time before which no write and no table read may start. */
  busyUntil = 0;
  /** Number of changes that the user has made on the mouse itself. */
  notices = 0;
  /** The macros that were written to the mouse, by `macroKey`. */
  readonly macroCache: Map<number, ContextMacro>;
  /**
   * Called by `setMacro` with the whole `macroCache` after a macro was written or cleared, not
   * with the single change.
   */
  readonly storeMacros: TormakV2SessionOptions["storeMacros"];
  /** Keys of the macros that were written since the mouse was connected. */
  readonly writtenMacros = new Set<number>();
  /**
   * `requireDevice` takes the device from here too, so the raw steps get it from the same object
   * that runs their tasks.
   */
  readonly #tasks = new DeviceTasks(this.held);

  constructor(options: TormakV2SessionOptions) {
    const { spec, navigatorRef = navigator, shortFeatureReader } = options;
    super();
    // The report IDs are tested for truth, so an ID of 0 is refused as well. For a spec that
    // passes, the `?? 0` at the send and receive calls therefore has no effect.
    if (!spec?.modelKey || !spec.shortReportId || !spec.longReportId) {
      throw new Error("A TORMAK V2 product spec is required.");
    }
    this.spec = spec;
    this.navigator = navigatorRef;
    this.shortFeatureReader = typeof shortFeatureReader === "function" ? shortFeatureReader : null;
    // The map is copied, so later changes by `setMacro` don't alter the caller's map. Without
    // stored macros, it starts empty.
    this.macroCache = new Map(options.macros);
    this.storeMacros = options.storeMacros;
  }

  matchesIdentity(device: HIDDevice): boolean {
    return isTormakV2Identity(device) && matchesUsbIdentity(device, this.spec.usbFilters);
  }

  hasConfigCollection(device: HIDDevice): boolean {
    return hasTormakV2ConfigCollection(device);
  }

  /**
   * Returns null if there is no candidate at all. If there are candidates but none can be used, it
   * throws, so a caller can tell an empty choice from a wrong device.
   */
  async connect({ request = true, device = null }: ConnectOptions = {}): Promise<HIDDevice | null> {
    const found = candidates(device, await listDevices(this.#hid(), request, this.spec.usbFilters));
    if (found.length === 0) return null;
    const mine = found.filter((candidate) => this.matchesIdentity(candidate));
    // A given `device` narrows the choice by vendor and product ID, not by object. Another
    // HIDDevice with the same IDs is opened if that one has the configuration collection.
    const target = mine.find(
      (candidate) =>
        this.hasConfigCollection(candidate) &&
        (!device || (candidate.vendorId === device.vendorId && candidate.productId === device.productId)),
    );
    if (target) return this.open(target);
    throw new TormakV2ProtocolError(
      mine.length > 0
        ? TORMAK_V2_FIRMWARE_MESSAGE
        : "The selected device does not expose the TORMAK V2 report 0x04/0x05 configuration interface.",
    );
  }

  /**
   * Checks the identity and the collection itself, because a caller can come here without
   * `connect`. Both checks run before the device is opened, so a wrong device stays untouched.
   */
  async open(device: HIDDevice): Promise<HIDDevice> {
    if (!this.matchesIdentity(device)) {
      throw new TormakV2ProtocolError(
        "The selected HID interface is not the TORMAK V2 configuration interface.",
      );
    }
    if (!this.hasConfigCollection(device)) throw new TormakV2ProtocolError(TORMAK_V2_FIRMWARE_MESSAGE);
    const failure = (cause: unknown) =>
      new TormakV2ProtocolError(
        "The mouse could not be opened. Close any other Orvanta Studio tab or mouse configuration app and try again.",
        { causeMessage: messageOf(cause) },
      );
    await this.openDevice(this.#hid(), device, failure);
    // The remembered profile and short values may belong to a mouse that was held before. They are
    // dropped before the event, so a listener that reads the settings at once doesn't get old
    // values.
    this.#forget();
    this.emit({ type: "connect", descriptor: this.descriptor() });
    return device;
  }

  async disconnect(options: DisconnectOptions = {}): Promise<void> {
    // The closing is started but not awaited yet, so `#forget` runs in the same turn and no other
    // code sees the old values in between. The event follows only if `closeDevice` reports that it
    // closed something.
    const closed = this.closeDevice(options);
    this.#forget();
    if (await closed) this.emit({ type: "disconnect", reason: options.reason ?? "closed" });
  }

  handleInput({ reportId, bytes }: InputReport): void {
    if (reportId !== this.spec.dpiReportId) return;
    const notice = parseDpiNotice(bytes, this.spec.sensor);
    if (!notice) return;
    // A step that noted the count before it started sees that it has changed. `#keepProfile` then
    // leaves the newer profile below alone, and `writeUndisturbed` may repeat its write.
    this.notices += 1;
    this.activeProfile = notice.profile;
    // The mouse saves the change that it reports.
    this.busyUntil = Math.max(this.busyUntil, performance.now() + transfers.TORMAK_V2_SAVE_SETTLE_MS);
    this.emit({ type: "dpi", ...notice });
  }

  enqueue<Result>(task: () => Promise<Result>): Promise<Result> {
    return this.#tasks.run(task);
  }

  /**
   * Steps call this again after a wait instead of keeping the device, because the mouse can be
   * unplugged or replaced during the wait.
   */
  requireDevice(): HIDDevice {
    const { device } = this.#tasks;
    if (device) return device;
    throw new TormakV2ProtocolError(`Connect ${this.spec.displayName} before changing settings.`);
  }

  /**
   * If `busyUntil` is 1040 and the time is 1015, this waits 25 ms. A time that has passed, or the
   * initial 0, causes no wait.
   */
  async settle(): Promise<void> {
    const left = this.busyUntil - performance.now();
    if (left > 0) await pause(left);
  }

  /** Sends a short report. If all values are zero, it requests the command's value or table. */
  async sendShortRaw(command: number, values: readonly number[] = []): Promise<void> {
    // Checked before the wait, so that a missing device fails at once. The send below checks
    // again, because the device may have gone meanwhile.
    this.requireDevice();
    const payload = createTormakV2ShortPayload(command, values);
    // The first byte of the payload doesn't count, only the values after it. A request changes
    // nothing on the mouse, so it neither waits here nor starts a new busy time.
    const writes = payload.subarray(1).some((value) => value !== 0);
    if (writes) await this.settle();
    await this.requireDevice().sendFeatureReport(this.spec.shortReportId ?? 0, payload);
    // Counted from the end of the send: a write that is done at 1000 holds back the next write or
    // table read until 1040.
    if (writes) this.busyUntil = performance.now() + transfers.TORMAK_V2_SAVE_SETTLE_MS;
  }

  /**
   * If there is no answer, the result is an empty array. `#keepProfile` rejects that, because its
   * missing first byte counts as 0.
   */
  async readShortRaw(command: number): Promise<Uint8Array> {
    const [values = new Uint8Array()] = await this.readShortMany([command]);
    return values;
  }

  readShortMany(commands: readonly number[]): Promise<Uint8Array[]> {
    return transfers.readShortMany(this, commands);
  }

  /**
   * Takes two reports: a short one without values asks for the table, then the long one fetches
   * it. Another request in between could change which table is fetched, so both belong in one
   * task. The wait is needed here because `sendShortRaw` doesn't wait for mere requests.
   */
  async readLongRaw(command: number, length: number): Promise<Uint8Array> {
    await this.settle();
    await this.sendShortRaw(command);
    const answer = await this.requireDevice().receiveFeatureReport(this.spec.longReportId ?? 0);
    return parseTormakV2LongPayload(answer, command, length);
  }

  /**
   * Sends without checking and leaves `busyUntil` as it is. The callers take care of that:
   * `writeLongVerified` polls until the table matches, and `setMacro` sets a fixed time.
   */
  async writeLongRaw(command: number, values: Uint8Array, lengthField: number): Promise<void> {
    const payload = createTormakV2LongPayload(command, values, lengthField);
    await this.settle();
    await this.requireDevice().sendFeatureReport(this.spec.longReportId ?? 0, payload);
  }

  async readProfileRaw(): Promise<number> {
    // Must be taken before the read. Taken afterwards, it would hide a profile change that the
    // mouse reported during the read, and the older answer would replace the newer profile.
    const notices = this.notices;
    return this.#keepProfile(await this.readShortRaw(TORMAK_V2_COMMANDS.profile), notices);
  }

  /**
   * Asks the mouse only while the profile is unknown, such as after connecting. Later, DPI reports
   * and profile reads keep it current.
   */
  async currentProfile(): Promise<number> {
    return this.activeProfile ?? this.readProfileRaw();
  }

  readLightingRaw(profile: number | null = null): Promise<Uint8Array> {
    return transfers.readTable(this, "lighting", profile);
  }

  readButtonsRaw(profile: number | null = null): Promise<Uint8Array> {
    return transfers.readTable(this, "buttons", profile);
  }

  writeLongVerified(
    command: number,
    table: Uint8Array,
    lengthField: number,
    dataLength: number,
    label: string,
  ): Promise<Uint8Array> {
    return transfers.writeLongVerified(this, command, table, lengthField, dataLength, label);
  }

  /**
   * The length declared to the mouse is 8 more than the number of table bytes that are sent and
   * compared, so the two are passed separately. For the button table, both are the same.
   */
  writeLightingRaw(profile: number, table: Uint8Array): Promise<Uint8Array> {
    const { lighting } = TORMAK_V2_LENGTHS;
    const command = transfers.profileCommands(profile).lighting;
    return this.writeLongVerified(command, table, LIGHTING_LENGTH_FIELD, lighting, "lighting/DPI table");
  }

  writeButtonsRaw(profile: number, table: Uint8Array): Promise<Uint8Array> {
    const { buttons } = TORMAK_V2_LENGTHS;
    const command = transfers.profileCommands(profile).buttons;
    return this.writeLongVerified(command, table, buttons, buttons, "button table");
  }

  /**
   * Works on the active profile. `change` must edit `table` in place, because only that array is
   * written back. `parsed` shows the values from before the change.
   */
  updateLightingRaw(change: (table: Uint8Array, parsed: TormakV2LightingTable) => void): Promise<Uint8Array> {
    return transfers.updateTable(this, "lighting", (table) =>
      change(table, parseTormakV2LightingTable(table, this.spec)),
    );
  }

  /**
   * A caller that has already worked out its bytes for one profile passes that profile. Otherwise
   * a switch on the mouse in between would send the change to the other one.
   */
  updateButtonsRaw(change: (table: Uint8Array) => void, profile: number | null = null): Promise<Uint8Array> {
    return transfers.updateTable(this, "buttons", change, profile);
  }

  assignmentBytes(index: number, value: ButtonAction): number[] {
    return entryBytes(index, value, this.spec);
  }

  readPassword(): Promise<number[]> {
    return this.enqueue(async () => Array.from(await this.readShortRaw(TORMAK_V2_COMMANDS.password)));
  }

  setPassword(values: readonly number[]) {
    return setters.setPassword(this, values);
  }

  readProfile(): Promise<number> {
    return this.enqueue(() => this.readProfileRaw());
  }

  setProfile(index: number) {
    return setters.setProfile(this, index);
  }

  readSettings({ fresh = false }: { fresh?: boolean } = {}): Promise<MouseSettings> {
    return this.enqueue(async () => {
      // The short values come from the cache unless the caller wants fresh ones or something is
      // missing. The two tables are read from the mouse at every call.
      if (fresh || !this.shortCache || this.activeProfile === null) await this.#readShortValues();
      // Determined once, so that both tables and the macro keys belong to the same profile even if
      // the user switches it during the reads.
      const profile = await this.currentProfile();
      return buildTormakV2Settings({
        spec: this.spec,
        profile,
        short: this.shortCache as ShortValues,
        lighting: await this.readLightingRaw(profile),
        buttons: await this.readButtonsRaw(profile),
        macros: this.macroCache,
      });
    });
  }

  setPollRate(rate: number) {
    return setters.changeTable(this, (table) => writeReportRate(table, rate));
  }

  setDpiStageCount(count: number) {
    return setters.changeTable(this, (table) => writeStageCount(table, count));
  }

  setCurrentDpiStage(index: number) {
    return setters.changeTable(this, (table) => {
      writeCurrentStage(table, index);
      // The mouse itself skips stages that are switched off.
      writeStage(table, clampWhole(index, 0, this.spec.dpiStages - 1), { enabled: true }, this.spec);
    });
  }

  setDpiStage(index: number, stage: StageChange) {
    return setters.setDpiStage(this, index, stage);
  }

  setSensorSetting(name: SensorSettingName, value: unknown) {
    return setters.setSensorSetting(this, name, value);
  }

  setDebounce(kind: DebounceKind, value: number) {
    return setters.setDebounce(this, kind, value);
  }

  setButtonAssignment(index: number, value: ButtonAction) {
    return setters.setButtonAssignment(this, index, value);
  }

  /**
   * `entryShortcut` looks only at the first three bytes, so the rest of the table can stay
   * attached. The result is null if the button doesn't have a keyboard entry.
   */
  readShortcut(index: number): Promise<KeyContext[] | null> {
    const offset = ENTRY_BYTES * this.#entry(index);
    return this.enqueue(async () => entryShortcut([...(await this.readButtonsRaw()).subarray(offset)]));
  }

  setShortcut(index: number, contexts: KeyContext[]) {
    return setters.setShortcut(this, index, contexts);
  }

  /** Returns the macro that was written last. The mouse can't report its macros. */
  async readMacro(index: number): Promise<ContextMacro | null> {
    // A clone is returned, so that edits by the caller don't reach the cache.
    return structuredClone(this.macroCache.get(this.#macroKey(index)) ?? null);
  }

  /**
   * Returns whether the mouse surely has the remembered macro. Before this connection, another computer may have changed
   * it, or this may be another mouse.
   */
  hasMacro(index: number): boolean {
    return this.writtenMacros.has(this.#macroKey(index));
  }

  setMacro(index: number, macro: ContextMacro) {
    return setters.setMacro(this, index, macro);
  }

  /**
   * Writes a macro without contexts to the button's slot and forgets the remembered one.
   * Afterwards `readMacro` returns null while `hasMacro` returns true, because the mouse's state
   * is known.
   */
  async clearMacro(index: number): Promise<void> {
    await setters.setMacro(this, index, null);
  }

  /**
   * Bytes beyond one table entry are cut off, because they would run into the next button's entry.
   */
  setRawButtonAction(index: number, bytes: readonly number[]) {
    return this.setButtonAssignment(index, { bytes: bytes.slice(0, ENTRY_BYTES) });
  }

  setDecorationLighting(lighting: Partial<MouseLighting>) {
    return setters.setLighting(this, { lighting });
  }

  setDpiLighting(dpiLighting: Partial<DpiLighting>) {
    return setters.setLighting(this, { dpiLighting });
  }

  /**
   * These members exist because callers work with the general session type. They return a rejected
   * promise rather than throw, so a caller handles them like any other failed operation.
   */
  factoryReset = lacks("factory reset");
  setButtonOperation = lacks("advanced click modes");
  setButtonTrigger = lacks("Hall-click triggers");
  setButtonFastTrigger = lacks("rapid Hall-click triggers");
  setButtonTactile = lacks("click haptics");
  setAngleTune = lacks("angle tuning");
  setSleepTime = lacks("a sleep timer");
  setLongDistance = lacks("long-distance mode");
  setFlywheel = lacks("a smart flywheel");
  setVirtualCenter = lacks("virtual center");
  setMotor = lacks("a vibration motor");
  setDongle4kLighting = lacks("receiver RGB");
  setDongleBarLighting = lacks("a receiver light bar");
  setDongleLedMode = lacks("receiver status LEDs");
  setOledPicture = lacks("an OLED display");
  restoreOledPicture = lacks("an OLED display");

  async #readShortValues(): Promise<void> {
    const { profile, password, debounceRelease, sensor } = TORMAK_V2_COMMANDS;
    const notices = this.notices;
    // With a native reader, all four values come from a single slow call. The answers arrive in
    // the order of the commands, so the destructuring below must keep that order.
    const values = await this.readShortMany([profile, password, debounceRelease, sensor]);
    const [active, code, debounce, tuple] = values as [Uint8Array, Uint8Array, Uint8Array, Uint8Array];
    // Comes before the cache is replaced: if the profile is invalid, this throws and the earlier
    // short values stay.
    this.#keepProfile(active, notices);
    this.shortCache = { password: code, debounce, sensor: tuple };
  }

  /**
   * Stores the profile that was read. A read can take long, so if the mouse has reported its profile since `notices`,
   * that one is newer.
   */
  #keepProfile([number = 0]: Uint8Array, notices: number): number {
    // The mouse numbers its profiles 1 and 2, the session 0 and 1. Anything else, including a
    // missing byte, is refused.
    if (number !== 1 && number !== 2) {
      throw new TormakV2ProtocolError("TORMAK V2 returned an invalid onboard profile.");
    }
    // The number read is returned even if it isn't stored. If the answer is 1 but the user
    // switched to the second profile meanwhile, `activeProfile` stays 1 and the result is 0.
    if (notices === this.notices) this.activeProfile = number - 1;
    return number - 1;
  }

  #entry(index: number): number {
    return clampWhole(index, 0, this.spec.buttonCount - 1);
  }

  /**
   * While no profile is known, the macros of the first one are meant.
   */
  #macroKey(index: number): number {
    return macroKey(this.activeProfile ?? 0, this.#entry(index), this.spec);
  }

  /**
   * `macroCache` stays, so remembered macros can still be shown, but `hasMacro` returns false
   * until they are written again. `notices` stays too, because running steps compare it with an
   * earlier count.
   */
  #forget(): void {
    this.activeProfile = null;
    this.shortCache = null;
    this.writtenMacros.clear();
  }

  /**
   * Looked up only when connecting or opening, so a session can be created where WebHID is
   * missing.
   */
  #hid(): HID {
    const { hid } = this.navigator;
    if (!hid) throw new TormakV2ProtocolError("WebHID is unavailable in this browser.");
    return hid;
  }
}

/**
 * The error is created at the call, not when the session is built, so its stack leads to the
 * caller.
 */
function lacks(feature: string): () => Promise<never> {
  return () => Promise.reject(new TormakV2UnsupportedError(feature));
}
