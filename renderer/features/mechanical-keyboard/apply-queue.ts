import type { MechanicalManager } from "../../devices/mechanical-manager";
import type { MechanicalContext } from "./context";

/** Brings what was edited onto the keyboard. */
export interface ApplyQueue {
  /** An edit was made. It is written when none follows for that long; one made during a write comes right after it. */
  schedule(delay?: number): void;
  /** Writes what still waits. Fails when the keyboard doesn't take it. */
  flush(): Promise<void>;
  /** Drops what waits. Resolves when no write is under way any more, however it ended. */
  cancel(): Promise<void>;
  progress(): ApplyProgress;
}

export interface ApplyProgress {
  /** Edits made, and how many of them the keyboard has. */
  readonly revision: number;
  readonly appliedRevision: number;
  /** Changes with every cancellation. */
  readonly generation: number;
  readonly isWriting: boolean;
}

export interface Turn {
  readonly manager: MechanicalManager;
  /** False once the keyboard was changed or the write cancelled. */
  isCurrent(): boolean;
  /** False too once there is a newer edit: the page belongs to that one. */
  isLatest(): boolean;
}

/** While a slider is dragged */
const REST_MS = 140;
/** While a profile is brought onto the keyboard, or the keyboard is read */
const BUSY_MS = 100;

/**
 * `write` takes everything that differs. What it fails with is told; then `showHeld` puts onto the page what the
 * keyboard holds. Without it, or without an answer, the edit stays and is tried again with the next one.
 */
export function createApplyQueue(
  { runtime, ports, parts }: Pick<MechanicalContext, "runtime" | "ports" | "parts">,
  write: (turn: Turn) => Promise<void>,
  showHeld?: (turn: Turn) => Promise<unknown>,
): ApplyQueue {
  let revision = 0;
  let appliedRevision = 0;
  let generation = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let writing: Promise<void> | null = null;
  /** Two writes at once would take each other's values for failures. */
  let cancelled = Promise.resolve();

  async function writeAll(): Promise<void> {
    await cancelled;
    const { manager } = runtime;
    const began = generation;
    const isCurrent = () => runtime.manager === manager && generation === began;
    while (manager && isCurrent() && appliedRevision < revision) {
      const taken = revision;
      const isLatest = () => isCurrent() && revision === taken;
      const turn = { manager, isCurrent, isLatest };
      try {
        await write(turn);
      } catch (error) {
        const isShown = isLatest() && (await showHeld?.(turn).then(isLatest, () => false));
        if (isShown) appliedRevision = taken;
        // A newer edit is written all the same, and tells for both.
        if (isCurrent() && !isLatest()) continue;
        throw error;
      }
      if (isCurrent()) appliedRevision = taken;
    }
  }

  function flush(): Promise<void> {
    if (writing) return writing;
    const started = writeAll().finally(() => {
      if (writing === started) writing = null;
    });
    writing = started;
    return started;
  }

  function flushAfter(delay: number): void {
    clearTimeout(timer);
    timer = setTimeout(() => {
      const isBusy = runtime.manager && (!runtime.hardware || parts.isSyncingHardware());
      if (isBusy) flushAfter(BUSY_MS);
      else void ports.runAction(null, flush);
    }, delay);
  }

  return {
    flush,

    schedule(delay = REST_MS) {
      revision += 1;
      flushAfter(delay);
    },

    cancel() {
      clearTimeout(timer);
      generation += 1;
      revision = 0;
      appliedRevision = 0;
      if (writing) cancelled = writing.catch(() => {});
      writing = null;
      return cancelled;
    },

    progress: () => ({ revision, appliedRevision, generation, isWriting: writing !== null }),
  };
}
