import type { HeadsetContext } from "./context";

const RETRY_MS = 150;

/** The way of a change to the headset, and from there into the profile. */
export interface HeadsetChanges {
  /** `settled` waits for it. */
  track<Result>(operation: Promise<Result>): Promise<Result>;
  /** Once the headset has the person's change, so has the profile. */
  keep(change: Promise<boolean>): void;
  /** Everything that was begun has ended, well or not. */
  settled(): Promise<void>;
  /** Saves the profile as soon as nobody else works with profiles, and then only once. */
  saveWhenProfileIdle(): void;
  /** The headset took them when its page was left already, so its profile doesn't have them. */
  hasUnsavedChanges(): boolean;
}

export function createHeadsetChanges({ ports }: Pick<HeadsetContext, "ports">): HeadsetChanges {
  const running = new Set<Promise<unknown>>();
  let unsaved = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function track<Result>(operation: Promise<Result>): Promise<Result> {
    const ended: Promise<void> = operation.then(forget, forget);
    function forget(): void {
      running.delete(ended);
    }
    running.add(ended);
    return operation;
  }

  function save(): void {
    timer = undefined;
    if (!unsaved) return;
    if (ports.profileBusy()) timer = setTimeout(save, RETRY_MS);
    else unsaved = !ports.saveActiveProfile();
  }

  function saveWhenProfileIdle(): void {
    unsaved = true;
    if (timer === undefined) save();
  }

  return {
    track,
    saveWhenProfileIdle,
    hasUnsavedChanges: () => unsaved && timer === undefined,

    keep(change) {
      void track(change.then((made) => made && saveWhenProfileIdle()));
    },

    async settled() {
      while (running.size > 0) await Promise.all(running);
    },
  };
}
