import type { MechanicalManager } from "../../devices/mechanical-manager";
import type { MechanicalContext } from "./context";
import { readHeld } from "./read-back";

/** Writes the user's edits to the keyboard. */
export interface ApplyQueue {
  /**
   * Notes an edit. It is written if no other follows within `delay`. Edits made during a write are written right after
   * it. Without a keyboard, only the profile gets them.
   */
  schedule(delay?: number): void;
  /** Writes waiting edits now. Throws if the keyboard doesn't accept them. */
  flush(): Promise<void>;
  /** Drops waiting edits. Resolves when no write is running, whether it succeeded or not. */
  cancel(): Promise<void>;
  progress(): ApplyProgress;
}

export interface ApplyProgress {
  /** Number of edits, and how many of them the keyboard has. */
  readonly revision: number;
  readonly appliedRevision: number;
  /** Increases each time that the queue is canceled. */
  readonly generation: number;
  readonly isWriting: boolean;
}

export interface Turn {
  readonly manager: MechanicalManager;
  /** Returns false if another keyboard was connected or the write was canceled. */
  isCurrent(): boolean;
  /** Like `isCurrent`, but also returns false if there is a newer edit. The page then shows that one. */
  isLatest(): boolean;
}

/** Pause after an edit, long enough for the next step of a dragged slider. */
const REST_MS = 140;
/** Pause while a profile is being written or the keyboard is being read. */
const BUSY_MS = 100;

/**
 * Creates a queue. `write` writes everything that differs. If it fails, `showHeld` puts the keyboard's values on the
 * page and returns true if they are the user's, because only an answer was lost. Otherwise the error is reported.
 * Without `showHeld`, or if that fails too, the edit is tried again with the next one.
 */
export function createApplyQueue(
  { runtime, ports, parts }: Pick<MechanicalContext, "runtime" | "ports" | "parts">,
  write: (turn: Turn) => Promise<void>,
  showHeld?: (turn: Turn) => Promise<boolean>,
): ApplyQueue {
  let revision = 0;
  let appliedRevision = 0;
  let generation = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let writing: Promise<void> | null = null;
  /** The write that was running when the queue was canceled. Two writes at once would read back each other's values. */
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
        const held = showHeld && isLatest() ? readHeld(manager, error, () => showHeld(turn)) : undefined;
        const isHeld = await held?.catch(() => undefined);
        if (isHeld !== undefined && isLatest()) appliedRevision = taken;
        // The newer edit is written next and reports the result of both.
        if (isCurrent() && !isLatest()) continue;
        if (!isHeld) throw error;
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
      // The next connection writes the profile.
      if (!runtime.manager) return ports.saveActiveProfile();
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
