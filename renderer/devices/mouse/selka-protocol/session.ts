import { clampWhole } from "../../hid/bytes";
import { pause } from "../../hid/pause";
import { SelkaProtocolError, SelkaUnsupportedError } from "../errors";
import { SELKA_REPORTS } from "../identity";
import type { DebounceKind, MouseSession, SensorSettingName, StageChange } from "../mouse-session";
import type { ButtonAction, KeyContext, MouseSettings, NamedShortcut, SelkaMacro } from "../mouse-settings";
import type { MouseButton } from "../mouse-spec";
import { SELKA_FRAME_LENGTHS } from "../selka";
import { applyDesiredSettings } from "./apply-profile";
import { type Frame, parseSelkaProfiles, type SelkaTable } from "./frames";
import {
  encodeSelkaMacro,
  type MacroDraft,
  normalizeSelkaMacro,
  parseSelkaMacro,
  selkaMacroMatches,
} from "./macros";
import { buildSelkaSettings, playedMacro, type SelkaMacros, type SelkaTables } from "./settings-record";
import {
  encodeSelkaButtonRecord,
  encodeSelkaDpiTable,
  encodeSelkaPolling,
  encodeSelkaPreferences,
  isSelkaRate,
  parseSelkaButtonTable,
  type SelkaDpiChanges,
  type SelkaPreferenceChanges,
} from "./tables";
import { type SelkaSessionOptions, SelkaTransport } from "./transport";
import { SELKA_ACTIONS } from "./vocabulary";

const SENSOR_SWITCHES: readonly string[] = ["motionSync", "angleSnapping", "rippleControl"];

export function createSelkaMouseSession(options: SelkaSessionOptions = {}): SelkaMouseSession {
  return new SelkaMouseSession(options);
}

/**
 * The session of the OV SELKA. Its settings are four tables for each onboard profile, and macros. Each change reads one
 * table, writes it once and keeps the table that is read back, so that the next read of the settings needs no radio.
 */
export class SelkaMouseSession extends SelkaTransport implements MouseSession {
  /** Macros by id. They are kept longer than the settings, because they are slow to read. */
  cacheMacros = new Map<number, SelkaMacro | null>();
  verifiedAt = 0;

  async activeProfile(): Promise<number> {
    const frame = await this.readFrameRaw(SELKA_REPORTS.profiles, SELKA_FRAME_LENGTHS.profiles, 0);
    return clampWhole(parseSelkaProfiles(frame).current, 1, 5);
  }

  async readTables(profile: number): Promise<SelkaTables & Record<SelkaTable, Frame>> {
    const read = (table: SelkaTable) =>
      this.readFrameRaw(SELKA_REPORTS[table], SELKA_FRAME_LENGTHS[table], profile);
    return {
      profile,
      dpi: await read("dpi"),
      preferences: await read("preferences"),
      polling: await read("polling"),
      buttons: await read("buttons"),
    };
  }

  async readMacroRaw(id: number): Promise<SelkaMacro | null> {
    return parseSelkaMacro(await this.readFrameRaw(SELKA_REPORTS.macro, SELKA_FRAME_LENGTHS.macroRead, id));
  }

  buildSettings(tables: SelkaTables, macros: SelkaMacros): MouseSettings {
    return buildSelkaSettings(this.spec, tables, macros, this.receiver);
  }

  async readSettingsRaw(): Promise<MouseSettings> {
    this.switched.profile = false;
    const tables = await this.readTables(await this.activeProfile());
    const ids = parseSelkaButtonTable(tables.buttons, this.spec).map(playedMacro);
    const macros = new Map<number, SelkaMacro | null>();
    for (const id of new Set(ids.filter((each) => each !== null))) {
      macros.set(id, await this.#tryMacro(id));
    }
    if (this.switched.profile) return this.readSettingsRaw();
    this.cacheMacros = macros;
    return structuredClone(this.#keep({ ...tables, dpi: this.withSwitchedStage(tables.dpi) }));
  }

  readSettings({ fresh = false }: { fresh?: boolean } = {}): Promise<MouseSettings> {
    return this.enqueue(async () => {
      const isRecent = performance.now() - this.verifiedAt < this.timing.cacheReuseMs;
      return !fresh && this.cache && isRecent ? structuredClone(this.cache) : this.readSettingsRaw();
    });
  }

  async ensureCache(): Promise<MouseSettings> {
    return this.cache ?? this.readSettingsRaw();
  }

  /** Reads a table, changes it, and writes it back. */
  async updateTable(table: SelkaTable, change: (fresh: Frame) => Frame): Promise<Frame> {
    const { profile = 1 } = await this.ensureCache();
    const [reportId, length] = [SELKA_REPORTS[table], SELKA_FRAME_LENGTHS[table]];
    const next = change(await this.readFrameRaw(reportId, length, profile));
    const held = await this.writeVerified(next, length, profile).catch((error) => {
      // For two seconds, the receiver still reports a table that the mouse has just rejected. Until then, the known one
      // is more accurate.
      if (this.cache) this.verifiedAt = performance.now();
      throw error;
    });
    // If the mouse has switched its profile since, it has other tables. They are read when they are needed.
    if (this.cache?.tables) this.#keep({ profile, ...this.cache.tables, [table]: held });
    return held;
  }

  updateDpi(changes: SelkaDpiChanges): Promise<Frame> {
    return this.updateTable("dpi", (fresh) => encodeSelkaDpiTable(fresh, changes, this.spec));
  }

  updatePreferences(changes: SelkaPreferenceChanges): Promise<Frame> {
    return this.updateTable("preferences", (fresh) => encodeSelkaPreferences(fresh, changes, this.spec));
  }

  buttonFor(index: number): MouseButton {
    const button = this.spec.buttons[clampWhole(index, 0, this.spec.buttons.length - 1)];
    if (!button) throw new SelkaProtocolError("Unknown OV SELKA button.");
    return button;
  }

  /** Returns the bytes for a button's action. The button's macro is in the macro slot with the same number. */
  assignmentBytes(index: number, { type = 0, param = 0, bytes = [] }: ButtonAction): number[] {
    const slot = this.#slot(index);
    if (bytes.length >= 3) {
      const [action = 0, high = 0, low = 0] = bytes.map((byte) => byte & 0xff);
      return [action, high, action === SELKA_ACTIONS.macro && low === 0 ? slot : low];
    }
    if ((type & 0xff) === SELKA_ACTIONS.macro) return [SELKA_ACTIONS.macro, 0, slot];
    const parameter = clampWhole(param, 0, 0xffff);
    return [type & 0xff, parameter >> 8, parameter & 0xff];
  }

  setButtonAssignment(index: number, value: ButtonAction): Promise<Frame> {
    return this.enqueue(() =>
      this.updateTable("buttons", (fresh) =>
        encodeSelkaButtonRecord(fresh, this.#slot(index), this.assignmentBytes(index, value)),
      ),
    );
  }

  setRawButtonAction(index: number, bytes: readonly number[]): Promise<Frame> {
    return this.setButtonAssignment(index, { bytes });
  }

  async setShortcut(
    index: number,
    shortcut: Partial<NamedShortcut & KeyContext> | readonly Partial<NamedShortcut & KeyContext>[],
  ): Promise<Frame> {
    const [chosen = {}] = [shortcut].flat();
    const key = Number(chosen.key ?? chosen.value) & 0xff;
    const modifiers = Number(chosen.modifiers ?? chosen.type) & 0x0f;
    if (key === 0) throw new SelkaProtocolError("Choose a key for the shortcut.");
    return this.setButtonAssignment(index, { bytes: [SELKA_ACTIONS.keyboard, modifiers, key] });
  }

  readMacro(index: number): Promise<SelkaMacro | null> {
    return this.enqueue(() => this.readMacroRaw(this.#slot(index)));
  }

  /**
   * Writes a macro and returns it as stored on the mouse. If the mouse doesn't acknowledge a page, it may lack that page,
   * so all pages are written again. After the last attempt, the macro that is read back shows whether the mouse has it.
   */
  async writeMacroRaw(slot: number, macro: MacroDraft): Promise<SelkaMacro> {
    const { writeAttempts, unconfirmedRecheckMs } = this.timing;
    const wanted = normalizeSelkaMacro(macro, this.spec);
    const pages = encodeSelkaMacro(slot, wanted, this.spec);
    let missed = 0;
    for (let [page, ...rest] = pages; page; [page, ...rest] = rest) {
      if ((await this.writeFrameRaw(page)) !== null) continue;
      missed += 1;
      if (missed < writeAttempts) rest = pages;
    }
    // Until then, the receiver may report a page that the mouse never received.
    if (missed >= writeAttempts) await pause(unconfirmedRecheckMs);
    const held = await this.readMacroRaw(slot);
    if (!held || !selkaMacroMatches(held, wanted, this.spec)) {
      throw new SelkaProtocolError("OV SELKA did not keep the macro. Try a shorter macro.");
    }
    this.cacheMacros.set(slot, held);
    return held;
  }

  async setMacro(index: number, macro: MacroDraft): Promise<SelkaMacro> {
    const slot = this.#slot(index);
    const draft = structuredClone(macro);
    encodeSelkaMacro(slot, draft, this.spec); // refuse what the mouse can't store before sending anything
    return this.enqueue(async () => {
      await this.ensureCache();
      return structuredClone(await this.writeMacroRaw(slot, draft));
    });
  }

  /** Forgets the macro without sending anything. The caller gives the button another action. */
  async clearMacro(index: number): Promise<void> {
    this.cacheMacros.delete(this.#slot(index));
  }

  async setPollRate(rate: number): Promise<Frame> {
    if (!isSelkaRate(rate)) throw new SelkaUnsupportedError(`${rate} Hz polling`);
    return this.enqueue(() =>
      this.updateTable("polling", (fresh) => encodeSelkaPolling(fresh[2] ?? 1, rate)),
    );
  }

  /** Sets how many stages are switched on. There are always six. */
  async setDpiStageCount(count: number): Promise<number> {
    const { dpiStages } = this.spec;
    if (clampWhole(count, 1, dpiStages) === dpiStages) return dpiStages;
    throw new SelkaUnsupportedError(
      "changing the DPI stage count; switch individual stages on or off instead",
    );
  }

  setDpiStage(index: number, { x, color, enabled }: StageChange): Promise<Frame> {
    return this.enqueue(() =>
      this.updateDpi({ stages: { [this.#stage(index)]: { dpi: x, color, enabled } } }),
    );
  }

  setCurrentDpiStage(index: number): Promise<Frame> {
    const stage = this.#stage(index);
    return this.enqueue(() =>
      this.updateDpi({ currentStage: stage, stages: { [stage]: { enabled: true } } }),
    );
  }

  async setSensorSetting(name: SensorSettingName, value: unknown): Promise<Frame> {
    if (!SENSOR_SWITCHES.includes(name)) throw new SelkaUnsupportedError(name);
    return this.enqueue(() => this.updateDpi({ [name]: Boolean(Number(value)) }));
  }

  async setDebounce(kind: DebounceKind, value: number): Promise<Frame> {
    if (kind !== "press") throw new SelkaUnsupportedError(`${kind} debounce`);
    return this.enqueue(() => this.updatePreferences({ debounceMs: value }));
  }

  /** Sets the sleep time in half minutes. */
  setSleepTime(value: number): Promise<Frame> {
    return this.enqueue(() => this.updatePreferences({ sleepHalfMinutes: value }));
  }

  setDeepSleep(minutes: number): Promise<Frame> {
    return this.enqueue(() => this.updatePreferences({ deepSleepMinutes: minutes }));
  }

  applyDesiredSettings(desired: MouseSettings): Promise<MouseSettings> {
    return this.enqueue(() => applyDesiredSettings(this, desired));
  }

  factoryReset = lacks("factory reset from Studio");
  setProfile = lacks("onboard profile switching");
  setPassword = lacks("a device access code");
  setButtonOperation = lacks("advanced click modes");
  setButtonTrigger = lacks("Hall-click triggers");
  setButtonFastTrigger = lacks("rapid Hall-click triggers");
  setButtonTactile = lacks("click haptics");
  setAngleTune = lacks("angle tuning");
  setLongDistance = lacks("long-distance mode");
  setFlywheel = lacks("a smart flywheel");
  setVirtualCenter = lacks("virtual center");
  setMotor = lacks("a vibration motor");
  setDecorationLighting = lacks("decorative lighting");
  setDpiLighting = lacks("DPI indicator effects");
  setDongle4kLighting = lacks("receiver RGB");
  setDongleBarLighting = lacks("a receiver light bar");
  setDongleLedMode = lacks("receiver status LEDs");
  setOledPicture = lacks("an OLED display");
  restoreOledPicture = lacks("an OLED display");

  #keep(tables: SelkaTables): MouseSettings {
    const settings = this.buildSettings(tables, this.cacheMacros);
    this.cache = settings;
    this.verifiedAt = performance.now();
    return settings;
  }

  /** Returns null if the macro can't be read, so that the other settings can still be shown. */
  async #tryMacro(id: number): Promise<SelkaMacro | null> {
    try {
      return await this.readMacroRaw(id);
    } catch {
      this.requireDevice();
      return null;
    }
  }

  #slot(index: number): number {
    const button = this.buttonFor(index);
    return button.slot ?? button.index + 1;
  }

  #stage(index: number): number {
    return clampWhole(index, 0, this.spec.dpiStages - 1);
  }
}

function lacks(feature: string): () => Promise<never> {
  return () => Promise.reject(new SelkaUnsupportedError(feature));
}
