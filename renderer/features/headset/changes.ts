import type { ProfileData } from "../../core/state/profiles";
import type { HeadsetContext } from "./context";
import { type HeadsetProfile, normalizedHeadsetProfile, type ProfileChange, withChanges } from "./profile";

const RETRY_MS = 150;

/** Follows each change to the headset, and saves it in the profile. */
export interface HeadsetChanges {
  /** Makes `settled` wait for the operation. `change` is what the user changes with it. */
  track<Result>(operation: Promise<Result>, change?: ProfileChange): Promise<Result>;
  /**
   * Saves the user's change in the profile once the headset has it. If the headset was unplugged meanwhile, it gets the
   * change from the profile later.
   */
  keep(change: ProfileChange, operation: Promise<boolean>): void;
  /** Waits until all operations have ended, successful or not, and their changes are saved. */
  settled(): Promise<void>;
  /** Saves the profile once no other operation uses the profiles. Several requests share one save. */
  saveWhenProfileIdle(change: ProfileChange): void;
  /** Returns the profile's data with the changes that aren't saved yet. */
  withUnsavedChanges(data: ProfileData): ProfileData;
  /** Returns the profile with the changes that the next save has to include. */
  withChangesToSave(profile: HeadsetProfile): HeadsetProfile;
  /** Returns what the user has changed on the page and the profile doesn't have yet. */
  unsavedChanges(): ProfileChange[];
  /** Returns a function that returns what the user has changed since this call. */
  watchChanges(): () => ProfileChange[];
}

export function createHeadsetChanges({ ports, state, parts }: HeadsetContext): HeadsetChanges {
  const running = new Map<Promise<void>, ProfileChange | undefined>();
  const unsaved: ProfileChange[] = [];
  const latest = new Map<ProfileChange["part"], ProfileChange>();
  let timer: ReturnType<typeof setTimeout> | undefined;

  function note(change: ProfileChange): void {
    // A preset of the equalizer replaces earlier levels, but not later ones.
    latest.delete(change.part);
    latest.set(change.part, change);
  }

  function track<Result>(operation: Promise<Result>, change?: ProfileChange): Promise<Result> {
    const ended: Promise<void> = operation.then(forget, forget);
    function forget(): void {
      running.delete(ended);
    }
    running.set(ended, change);
    if (change) note(change);
    return operation;
  }

  const unsavedChanges = () => [...unsaved, ...running.values()].filter((change) => change !== undefined);
  /** Returns what the next save has to include. The headset must have a change first, unless the page closes. */
  const changesToSave = () => (state.closing ? unsavedChanges() : unsaved);

  function withUnsavedChanges(data: ProfileData): ProfileData {
    const changes = changesToSave();
    if (changes.length === 0) return data;
    return { ...data, ovCorda: withChanges(normalizedHeadsetProfile(data.ovCorda), changes) };
  }

  function isAway(part: ProfileChange["part"]): boolean {
    if (part.startsWith("features")) return !parts.connected();
    if (part.startsWith("equalizer")) return !parts.equalizerIsReady();
    return parts.endpointIsAway(part.startsWith("output") ? "render" : "capture");
  }

  function save(): void {
    timer = undefined;
    if (unsaved.length === 0) return;
    if (ports.profileBusy()) timer = setTimeout(save, RETRY_MS);
    else {
      if (!ports.saveActiveProfile() && !ports.changeProfile(withUnsavedChanges)) return;
      state.profile = withChanges(state.profile, unsaved);
      unsaved.length = 0;
    }
  }

  function saveWhenProfileIdle(change: ProfileChange): void {
    unsaved.push(change);
    note(change);
    if (timer === undefined) save();
  }

  // Changes that are still on their way can't be confirmed now, so save them for the next start. This has to run before
  // other parts save the page.
  const close = () => {
    state.closing = true;
    ports.changeProfile(withUnsavedChanges);
  };
  window.addEventListener("pagehide", close, { capture: true });
  window.addEventListener("pageshow", () => {
    state.closing = false;
  });

  return {
    track,
    saveWhenProfileIdle,
    withUnsavedChanges,
    withChangesToSave: (profile) => withChanges(profile, changesToSave()),
    unsavedChanges,

    keep(change, operation) {
      void track(
        operation.then((made) => {
          if (made || isAway(change.part)) saveWhenProfileIdle(change);
          else latest.delete(change.part);
        }),
        change,
      );
    },

    async settled() {
      while (running.size > 0) await Promise.all(running.keys());
      if (ports.profileBusy()) return;
      // Otherwise the profile that is chosen next would get the last change.
      clearTimeout(timer);
      save();
    },

    watchChanges() {
      const before = new Set(latest.values());
      return () => [...latest.values()].filter((change) => !before.has(change));
    },
  };
}
