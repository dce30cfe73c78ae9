import type { ProfileData } from "../../studio/core/state/profiles";
import type { HeadsetContext } from "./context";
import { type HeadsetProfile, normalizedHeadsetProfile } from "./profile";

const RETRY_MS = 150;

/** What a change belongs to in the profile. */
export type ProfilePart = Exclude<keyof HeadsetProfile, "schemaVersion" | "features"> | FeatureName;
type FeatureName = keyof HeadsetProfile["features"];

/** The way of a change to the headset, and from there into the profile. */
export interface HeadsetChanges {
  /** `settled` waits for it. `part` is what the person changes with it. */
  track<Result>(operation: Promise<Result>, part?: ProfilePart): Promise<Result>;
  /** Once the headset has the person's change, so has the profile. */
  keep(part: ProfilePart, change: Promise<boolean>): void;
  /** Everything that was begun has ended, well or not. */
  settled(): Promise<void>;
  /** Saves the profile as soon as nobody else works with profiles, and then only once. */
  saveWhenProfileIdle(part: ProfilePart): void;
  /** The profile's data with the changes that it doesn't have yet; the rest stays as it is. */
  withUnsavedChanges(data: ProfileData): ProfileData;
  /** Tells what the person has changed since this call. */
  watchChanges(): (part: ProfilePart) => boolean;
}

export function createHeadsetChanges({ ports, state, parts }: HeadsetContext): HeadsetChanges {
  const running = new Map<Promise<void>, ProfilePart | undefined>();
  const unsaved = new Set<ProfilePart>();
  const counts = new Map<ProfilePart, number>();
  let timer: ReturnType<typeof setTimeout> | undefined;

  function track<Result>(operation: Promise<Result>, part?: ProfilePart): Promise<Result> {
    const ended: Promise<void> = operation.then(forget, forget);
    function forget(): void {
      running.delete(ended);
    }
    running.set(ended, part);
    if (part) counts.set(part, (counts.get(part) ?? 0) + 1);
    return operation;
  }

  function withUnsavedChanges(data: ProfileData): ProfileData {
    const changed = new Set([...unsaved, ...(state.closing ? running.values() : [])]);
    changed.delete(undefined);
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
    else if (ports.saveActiveProfile() || ports.changeProfile(withUnsavedChanges)) unsaved.clear();
  }

  function saveWhenProfileIdle(part: ProfilePart): void {
    unsaved.add(part);
    if (timer === undefined) save();
  }

  // Nothing can confirm a change any more that is still on its way: the profile brings it back. Others save their page
  // at this moment, too, and this comes first.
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

    keep(part, change) {
      void track(
        change.then((made) => made && saveWhenProfileIdle(part)),
        part,
      );
    },

    async settled() {
      while (running.size > 0) await Promise.all(running.keys());
    },

    watchChanges() {
      const before = new Map(counts);
      return (part) => counts.get(part) !== before.get(part);
    },
  };
}
