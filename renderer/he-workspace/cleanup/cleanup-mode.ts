import type { CleanupIdentity } from "../../core/state/view";
import { FN_SELECTOR_MAPPING } from "../../devices/he-keyboard/fn-layer";
import { layerName } from "../../devices/he-keyboard/keymap-pages";
import type { KeyLayer } from "../../devices/he-keyboard/sdk-types";
import { pause } from "../../devices/hid/pause";
import { type Entries, hasPausedKey, newRecord, normalizeEntries, sameCleanupMappings } from "./backup";
import {
  type CleanupRecoveryRecord,
  type CleanupRecoveryStore,
  createCleanupRecoveryStore,
  isSameKeyboard,
  type MappingEntries,
} from "./recovery";

export { createCleanupRecoveryStore, FN_SELECTOR_MAPPING };

/**
 * Pauses all keys of a keyboard, so that it can be wiped while it is plugged in, and restores them. The backup is in
 * storage before the first key is changed, and stays there until every key has been read back correctly.
 */

export const CLEANUP_LAYERS = ["default", "fn"] as const satisfies readonly KeyLayer[];
const STATUS_NAMES = { default: "main", fn: "fn" } as const;
/** Some keyboards lose keys half a second after they have confirmed them. */
const KEPT_AFTER_MS = 900;
const BLOCKED_INPUT_EVENT_TYPES = ["keydown", "keypress", "keyup", "beforeinput"];

export interface CleanupModeState {
  readonly active: boolean;
  readonly busy: boolean;
  readonly phase: "idle" | "backing-up" | "locking" | "active" | "restoring" | "recovery" | "error";
  readonly message: string;
  /** True if a backup hasn't been restored yet. */
  readonly recoveryPending: boolean;
  /** The keyboard that the backup belongs to. */
  readonly backupOf: CleanupIdentity | null;
  /** True if the connected keyboard isn't that one. */
  readonly isElsewhere: boolean;
}

/** Access to the keyboard, by layout index. A layer's entries are those of all keys that can be remapped. */
export interface CleanupHardware {
  isReady(): boolean;
  /** Identifies the keyboard. If it could be one of two models, it counts as the saved one. */
  getIdentity(saved?: CleanupIdentity): Promise<CleanupIdentity>;
  readLayer(layer: KeyLayer): Promise<Entries>;
  writeLayer(layer: KeyLayer, entries: MappingEntries): Promise<unknown>;
  capture(): Promise<{ identity: CleanupIdentity; layers: Record<KeyLayer, Entries> }>;
}

export interface CleanupModeController {
  getState(): CleanupModeState;
  enable(): Promise<CleanupModeState>;
  disable(): Promise<CleanupModeState>;
  /** Ends the mode or restores an earlier backup. If there is neither, starts the mode. */
  toggle(): Promise<CleanupModeState>;
  recover(): Promise<CleanupModeState>;
  /** Deletes a backup that is no longer needed. Its keyboard keeps its keys as they are. */
  forget(): CleanupModeState;
  /** Looks for the backup again. Another window may have created or restored one. */
  refresh(): CleanupModeState;
  /**
   * Removes an error message once the user has had time to read it. A backup that still has to be restored stays on
   * screen.
   */
  dismissError(): void;
  handleDisconnect(): void;
  /** Handles a change of the stored backup by another window, which may have restored this page's own backup too. */
  handleStorageChange(): void;
  destroy(): void;
}

/** Thrown when the keyboard was unplugged during a run. That run must not change anything after this. */
class Voided extends Error {}

/** Thrown when a backup would be restored to a keyboard that it doesn't belong to. */
class AnotherKeyboard extends Error {
  override message = "The saved recovery backup belongs to a different keyboard or layout.";
}

export function createCleanupModeController({
  eventTarget = document,
  hardware,
  recoveryStore = createCleanupRecoveryStore(),
  onChange = () => {},
}: {
  eventTarget?: EventTarget;
  hardware: CleanupHardware;
  recoveryStore?: CleanupRecoveryStore;
  onChange?: (state: CleanupModeState) => void;
}): CleanupModeController {
  let record = recoveryStore.read();
  /** True if the backup came from storage, where another window may have restored it already. */
  let isShared = record !== null;
  let state: Omit<CleanupModeState, "recoveryPending" | "backupOf" | "isElsewhere"> = {
    active: false,
    busy: false,
    phase: "idle",
    message: "",
  };
  let isElsewhere = false;
  /** True if the keyboard hasn't been unplugged since its backup was made. */
  let isAttached = false;
  let blocking = false;
  let latestRun = 0;

  const getState = (): CleanupModeState => ({
    ...state,
    recoveryPending: record !== null,
    backupOf: record?.identity ?? null,
    isElsewhere,
  });

  function show(change: Partial<typeof state>): CleanupModeState {
    state = { ...state, ...change };
    const shown = getState();
    onChange(shown);
    return shown;
  }

  function end(phase: CleanupModeState["phase"], message = ""): CleanupModeState {
    blockInput(false);
    return show({ active: false, busy: false, phase, message });
  }

  const swallow = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };

  function blockInput(wanted: boolean): void {
    if (blocking === wanted) return;
    blocking = wanted;
    for (const type of BLOCKED_INPUT_EVENT_TYPES) {
      if (wanted) eventTarget.addEventListener(type, swallow, { capture: true });
      else eventTarget.removeEventListener(type, swallow, { capture: true });
    }
  }

  /** Returns the backup that still has to be restored. */
  function pendingRecord(): CleanupRecoveryRecord | null {
    if (record && !isShared) return record;
    record = recoveryStore.read();
    isShared = record !== null;
    return record;
  }

  function setStatus(status: CleanupRecoveryRecord["status"]): void {
    if (!record) return;
    record = { ...record, status, updatedAt: Date.now() };
    try {
      recoveryStore.write(record);
    } catch {
      // The backup is already in storage. Only its progress isn't.
    }
  }

  /** Starts a run and returns the function that wraps each of its steps on the keyboard. */
  function startRun() {
    latestRun += 1;
    const thisRun = latestRun;
    const check = () => {
      if (thisRun !== latestRun) throw new Voided();
    };
    return async <Result>(step: () => Result | Promise<Result>): Promise<Result> => {
      check();
      try {
        return await step();
      } finally {
        check();
      }
    };
  }

  type Run = ReturnType<typeof startRun>;

  /** Reads a layer and returns true if the keyboard has these keys. */
  async function holds(run: Run, layer: KeyLayer, entries: MappingEntries): Promise<boolean> {
    return sameCleanupMappings(normalizeEntries(await run(() => hardware.readLayer(layer))), entries);
  }

  async function writeVerified(run: Run, layer: KeyLayer, entries: MappingEntries): Promise<void> {
    await run(() => hardware.writeLayer(layer, entries));
    if (!(await holds(run, layer, entries)))
      throw new Error(`${layerName(layer)} layer verification failed.`);
  }

  /** Writes the backup's keys and returns true if the keyboard still has them a moment later. */
  async function writeKept(run: Run, { layers }: CleanupRecoveryRecord): Promise<boolean> {
    for (const layer of CLEANUP_LAYERS) {
      setStatus(`restoring-${STATUS_NAMES[layer]}`);
      await writeVerified(run, layer, layers[layer]);
    }
    await run(() => pause(KEPT_AFTER_MS));
    return (await holds(run, "default", layers.default)) && holds(run, "fn", layers.fn);
  }

  /**
   * Returns whether the backup is the connected keyboard's. Two keyboards of a model look the same, but the other one's
   * keys aren't paused.
   */
  async function isTheirs(run: Run, { status, layers }: CleanupRecoveryRecord): Promise<boolean> {
    // The cable may have been pulled just before the first key was paused, or just after the last one was restored.
    let mayBeWhole = status !== "locking-fn" && status !== "active";
    for (const layer of CLEANUP_LAYERS) {
      const held = normalizeEntries(await run(() => hardware.readLayer(layer)));
      if (hasPausedKey(held, layers[layer])) return true;
      mayBeWhole &&= sameCleanupMappings(held, layers[layer]);
    }
    return mayBeWhole;
  }

  async function restore(run: Run, backup: CleanupRecoveryRecord): Promise<void> {
    const connected = await run(() => hardware.getIdentity(backup.identity));
    if (!isSameKeyboard(connected, backup.identity)) throw new AnotherKeyboard();
    if (!isAttached && !(await isTheirs(run, backup))) throw new AnotherKeyboard();
    // Macros and advanced keys are in no profile, so only the backup could bring them back.
    if (!(await writeKept(run, backup)) && !(await writeKept(run, backup)))
      throw new Error("The keyboard lost its restored keys again.");
    recoveryStore.clear();
    record = null;
  }

  async function pauseKeys(run: Run, backup: CleanupRecoveryRecord): Promise<void> {
    blockInput(true);
    for (const layer of CLEANUP_LAYERS) {
      setStatus(`locking-${STATUS_NAMES[layer]}`);
      show({ phase: "locking", message: `Pausing the ${layerName(layer)} layer…` });
      const paused = backup.layers[layer].map(([index]) => [index, FN_SELECTOR_MAPPING] as const);
      await writeVerified(run, layer, paused);
    }
    setStatus("active");
  }

  /** Saves a backup. If this fails, nothing on the keyboard has changed. */
  async function backUp(run: Run): Promise<CleanupRecoveryRecord> {
    const { identity, layers } = await run(() => hardware.capture());
    const backup = newRecord(identity, {
      default: normalizeEntries(layers.default),
      fn: normalizeEntries(layers.fn),
    });
    record = backup;
    isAttached = true;
    isShared = false;
    recoveryStore.write(backup);
    return backup;
  }

  async function undo(run: Run, backup: CleanupRecoveryRecord, failure: string): Promise<CleanupModeState> {
    show({
      active: false,
      busy: true,
      phase: "restoring",
      message: "Lock failed; restoring the saved mappings…",
    });
    try {
      await restore(run, backup);
      return end("error", failure);
    } catch (error) {
      if (error instanceof Voided) return getState();
      return end("recovery", `${failure} Recovery is still pending: ${textOf(error)}`);
    }
  }

  async function enable(): Promise<CleanupModeState> {
    if (state.busy || state.active) return getState();
    if (pendingRecord()) return recover();
    if (!hardware.isReady()) {
      return show({ phase: "error", message: "Connect the keyboard before enabling Clean up mode." });
    }
    const run = startRun();
    show({
      busy: true,
      phase: "backing-up",
      message: "Reading and saving the current Base and Fn mappings…",
    });
    let backup: CleanupRecoveryRecord | null = null;
    try {
      backup = await backUp(run);
      await pauseKeys(run, backup);
    } catch (error) {
      if (error instanceof Voided) return getState();
      if (backup) return undo(run, backup, textOf(error));
      return drop("error", textOf(error));
    }
    return show({
      active: true,
      busy: false,
      phase: "active",
      message: "All keyboard keys are paused. Use the mouse toggle to restore them.",
    });
  }

  /**
   * Deletes the backup. If that fails, the backup stays pending, because a forgotten one could overwrite newer settings
   * one day.
   */
  function drop(phase: "idle" | "error", message = ""): CleanupModeState {
    try {
      if (record) recoveryStore.clear();
      record = null;
      isElsewhere = false;
      return end(phase, message);
    } catch (error) {
      return end("recovery", `${message} ${textOf(error)}`.trim());
    }
  }

  async function recover(): Promise<CleanupModeState> {
    const backup = pendingRecord();
    if (!backup) return end("idle");
    if (!hardware.isReady()) {
      return show({
        active: false,
        phase: "recovery",
        message: "Reconnect this keyboard to restore its mappings.",
      });
    }
    const run = startRun();
    blockInput(true);
    show({ busy: true, phase: "restoring", message: "Restoring the saved Base and Fn mappings…" });
    try {
      await restore(run, backup);
      return end("idle");
    } catch (error) {
      if (error instanceof Voided) return getState();
      // The connected keyboard works as usual, and the backup is kept until its own keyboard is connected.
      isElsewhere = error instanceof AnotherKeyboard;
      return isElsewhere ? end("idle") : end("recovery", textOf(error));
    }
  }

  async function disable(): Promise<CleanupModeState> {
    if (state.busy || (!state.active && !pendingRecord())) return getState();
    return recover();
  }

  function refresh(): CleanupModeState {
    if (state.active || state.busy) return getState();
    return pendingRecord() || state.phase !== "recovery" ? show({}) : end("idle");
  }

  onChange(getState());
  return {
    getState,
    refresh,
    enable,
    disable,
    recover,
    forget: () => (state.active || state.busy ? getState() : drop("idle")),
    toggle: () => (state.active || pendingRecord() ? disable() : enable()),

    dismissError() {
      if (state.phase === "error") end("idle");
    },

    handleDisconnect() {
      latestRun += 1;
      const wasAnother = isElsewhere;
      isElsewhere = false;
      isAttached = false;
      if (pendingRecord() && !wasAnother) {
        end("recovery", "Keyboard disconnected. Reconnect it to restore the saved mappings.");
      } else end("idle");
    },

    handleStorageChange() {
      // This page has the keyboard, so it knows more than another window.
      if (state.active || state.busy) return;
      isShared = true;
      refresh();
    },

    destroy() {
      latestRun += 1;
      state = { ...state, active: false, busy: false };
      blockInput(false);
    },
  };
}

function textOf(error: unknown): string {
  return (error instanceof Error && error.message) || String(error);
}
