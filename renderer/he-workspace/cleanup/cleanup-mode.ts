import { FN_SELECTOR_MAPPING } from "../../devices/he-keyboard/fn-layer";
import { layerName } from "../../devices/he-keyboard/keymap-pages";
import type { KeyLayer } from "../../devices/he-keyboard/sdk-types";
import { type Entries, newRecord, normalizeEntries, sameCleanupMappings } from "./backup";
import {
  type CleanupIdentity,
  type CleanupRecoveryRecord,
  type CleanupRecoveryStore,
  createCleanupRecoveryStore,
  isSameKeyboard,
  type MappingEntries,
} from "./recovery";

export { createCleanupRecoveryStore, FN_SELECTOR_MAPPING };

/**
 * Pauses all keys of a keyboard so that it can be wiped while it is plugged in, and gives them their actions back. The
 * backup is safe in storage before the first key is touched, and stays there until every key was read back as it was.
 */

export const CLEANUP_LAYERS = ["default", "fn"] as const satisfies readonly KeyLayer[];
const STATUS_NAMES = { default: "main", fn: "fn" } as const;
const BLOCKED_INPUT_EVENT_TYPES = ["keydown", "keypress", "keyup", "beforeinput"];

export interface CleanupModeState {
  readonly active: boolean;
  readonly busy: boolean;
  readonly phase: "idle" | "backing-up" | "locking" | "active" | "restoring" | "recovery" | "error";
  readonly message: string;
  /** There is a backup that hasn't gone back yet. */
  readonly recoveryPending: boolean;
  /** The keyboard that it belongs to. */
  readonly backupOf: CleanupIdentity | null;
}

/** The keyboard, by layout index. A layer's entries are those of all keys that can be remapped. */
export interface CleanupHardware {
  isReady(): boolean;
  /** Where its own word leaves open which keyboard it is, it is the given one. */
  getIdentity(saved?: CleanupIdentity): Promise<CleanupIdentity>;
  readLayer(layer: KeyLayer): Promise<Entries>;
  writeLayer(layer: KeyLayer, entries: MappingEntries): Promise<unknown>;
  capture(): Promise<{ identity: CleanupIdentity; layers: Record<KeyLayer, Entries> }>;
}

export interface CleanupModeController {
  getState(): CleanupModeState;
  enable(): Promise<CleanupModeState>;
  disable(): Promise<CleanupModeState>;
  /** Ends the mode, or restores what an earlier one has left; else begins it. */
  toggle(): Promise<CleanupModeState>;
  recover(): Promise<CleanupModeState>;
  /** Drops a backup that nobody waits for any more. Its keyboard keeps its keys as they are. */
  forget(): CleanupModeState;
  /** Looks for a backup again, which another window may have made or used up. */
  refresh(): CleanupModeState;
  /** The person has had the time to read what went wrong. What still has to be restored stays on screen. */
  dismissError(): void;
  handleDisconnect(): void;
  /** Another window has changed the stored backup, so what this page made itself may be used up too. */
  handleStorageChange(): void;
  destroy(): void;
}

/** What a step fails with when the keyboard left since the run began: then the run has no say any more. */
class Voided extends Error {}

/** What a restore fails with on any other keyboard than the backup's. */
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
  /** It came from storage, where another window may have used it up. */
  let isShared = record !== null;
  let state: Omit<CleanupModeState, "recoveryPending" | "backupOf"> = {
    active: false,
    busy: false,
    phase: "idle",
    message: "",
  };
  /** The connected keyboard isn't the backup's. */
  let isElsewhere = false;
  let blocking = false;
  let latestRun = 0;

  const getState = (): CleanupModeState => ({
    ...state,
    recoveryPending: record !== null,
    backupOf: record?.identity ?? null,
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

  /** The backup that still has to go back. */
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
      // The backup itself is in storage already; only how far it has come isn't.
    }
  }

  /** Wraps the steps of one run on the keyboard. */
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

  async function writeVerified(run: Run, layer: KeyLayer, entries: MappingEntries): Promise<void> {
    await run(() => hardware.writeLayer(layer, entries));
    const held = normalizeEntries(await run(() => hardware.readLayer(layer)));
    if (!sameCleanupMappings(held, entries))
      throw new Error(`${layerName(layer)} layer verification failed.`);
  }

  async function restore(run: Run, { identity, layers }: CleanupRecoveryRecord): Promise<void> {
    const connected = await run(() => hardware.getIdentity(identity));
    if (!isSameKeyboard(connected, identity)) throw new AnotherKeyboard();
    for (const layer of CLEANUP_LAYERS) {
      setStatus(`restoring-${STATUS_NAMES[layer]}`);
      await writeVerified(run, layer, layers[layer]);
    }
    recoveryStore.clear();
    record = null;
  }

  async function pause(run: Run, backup: CleanupRecoveryRecord): Promise<void> {
    blockInput(true);
    for (const layer of CLEANUP_LAYERS) {
      setStatus(`locking-${STATUS_NAMES[layer]}`);
      show({ phase: "locking", message: `Pausing the ${layerName(layer)} layer…` });
      const paused = backup.layers[layer].map(([index]) => [index, FN_SELECTOR_MAPPING] as const);
      await writeVerified(run, layer, paused);
    }
    setStatus("active");
  }

  /** Nothing is on the keyboard yet when this fails. */
  async function backUp(run: Run): Promise<CleanupRecoveryRecord> {
    const { identity, layers } = await run(() => hardware.capture());
    const backup = newRecord(identity, {
      default: normalizeEntries(layers.default),
      fn: normalizeEntries(layers.fn),
    });
    record = backup;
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
      await pause(run, backup);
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

  /** A backup that stayed behind would one day go over newer settings, so as long as it can't be removed it counts. */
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
      // This one is used as always, and the backup waits on.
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
      if (pendingRecord() && !wasAnother) {
        end("recovery", "Keyboard disconnected. Reconnect it to restore the saved mappings.");
      } else end("idle");
    },

    handleStorageChange() {
      // Whoever has the keyboard knows better than another window.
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
