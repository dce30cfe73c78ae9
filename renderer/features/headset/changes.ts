import type { ProfileData } from "../../core/state/profiles";
import type { HeadsetContext } from "./context";
import { type HeadsetProfile, normalizedHeadsetProfile } from "./profile";

const RETRY_MS = 150;

/** The part of the profile that a change belongs to. */
export type ProfilePart = Exclude<keyof HeadsetProfile, "schemaVersion" | "features"> | FeatureName;
type FeatureName = keyof HeadsetProfile["features"];

/** Follows each change to the headset, and saves it in the profile. */
export interface HeadsetChanges {
  /** Makes `settled` wait for the operation. `part` is what the user changes with it. */
  track<Result>(operation: Promise<Result>, part?: ProfilePart): Promise<Result>;
  /** Saves the user's change in the profile once the headset has it. */
  keep(part: ProfilePart, change: Promise<boolean>): void;
  /** Waits until all operations have ended, successful or not, and their changes are saved. */
  settled(): Promise<void>;
  /** Saves the profile once no other operation uses the profiles. Several requests share one save. */
  saveWhenProfileIdle(part: ProfilePart): void;
  /** Returns the profile's data with the changes that aren't saved yet. */
  withUnsavedChanges(data: ProfileData): ProfileData;
  /** Returns true if the user has changed this part on the page, and the profile doesn't have it yet. */
  isUnsaved(part: ProfilePart): boolean;
  /** Returns true if the next save has to include the user's change of this part. */
  isReadyToSave(part: ProfilePart): boolean;
  /** Returns a function that reports whether the user has changed a part since this call. */
  watchChanges(): (part: ProfilePart) => boolean;
}

export function createHeadsetChanges({ ports, state, parts }: HeadsetContext): HeadsetChanges {
  const running = new Map<Promise<void>, ProfilePart | undefined>();
  const unsaved = new Set<ProfilePart>();
  const counts = new Map<ProfilePart, number>();
  let timer: ReturnType<typeof setTimeout> | undefined;

  function count(part: ProfilePart): void {
    counts.set(part, (counts.get(part) ?? 0) + 1);
  }

  function track<Result>(operation: Promise<Result>, part?: ProfilePart): Promise<Result> {
    const ended: Promise<void> = operation.then(forget, forget);
    function forget(): void {
      running.delete(ended);
    }
    running.set(ended, part);
    if (part) count(part);
    return operation;
  }

  /** Returns what the next save has to include. The headset must have a change first, unless the page closes. */
  function readyToSave(): Set<ProfilePart | undefined> {
    const changed = new Set([...unsaved, ...(state.closing ? running.values() : [])]);
    changed.delete(undefined);
    return changed;
  }

  function withUnsavedChanges(data: ProfileData): ProfileData {
    const changed = readyToSave();
    if (changed.size === 0) return data;
    const current = parts.currentProfile();
    const profile = normalizedHeadsetProfile(data.ovCorda);
    for (const part of changed) {
      if (part === "surround" || part === "aiNoiseReduction") profile.features[part] = current.features[part];
      else if (part) Object.assign(profile, { [part]: current[part] });
    }
    return { ...data, ovCorda: structuredClone(profile) };
  }

  function save(): void {
    timer = undefined;
    if (unsaved.size === 0) return;
    if (ports.profileBusy()) timer = setTimeout(save, RETRY_MS);
    else {
      const { output } = parts.currentProfile();
      if (!ports.saveActiveProfile() && !ports.changeProfile(withUnsavedChanges)) return;
      state.profile.output = output;
      unsaved.clear();
    }
  }

  function saveWhenProfileIdle(part: ProfilePart): void {
    unsaved.add(part);
    count(part);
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
    isUnsaved: (part) => unsaved.has(part) || [...running.values()].includes(part),
    isReadyToSave: (part) => readyToSave().has(part),

    keep(part, change) {
      void track(
        change.then((made) => made && saveWhenProfileIdle(part)),
        part,
      );
    },

    async settled() {
      while (running.size > 0) await Promise.all(running.keys());
      if (timer === undefined || ports.profileBusy()) return;
      // Otherwise the profile that is chosen next would get the last change.
      clearTimeout(timer);
      save();
    },

    watchChanges() {
      const before = new Map(counts);
      return (part) => counts.get(part) !== before.get(part);
    },
  };
}
