import type { Studio } from "../core/page";
import type { AuthState } from "../core/state/account";

export interface CloudRefresh {
  /** Profiles from other computers come first, before one of them is written to a device. */
  refreshCloudProfilesBeforeDeviceApply(): Promise<boolean>;
}

const CLOUD_PROFILES_FRESH_MS = 10_000;

/** A sync from a moment ago counts, and so does one that is under way. */
export const cloudProfilesAreFresh = ({ syncPromise, cloudProfilesSyncedAt }: AuthState): boolean =>
  syncPromise !== null || Date.now() - cloudProfilesSyncedAt < CLOUD_PROFILES_FRESH_MS;

export function createCloudRefresh({ state: { auth }, page }: Studio): CloudRefresh {
  return {
    async refreshCloudProfilesBeforeDeviceApply() {
      if (!auth.user || !auth.localProfilesReady || !page.profiles) return false;
      const isLoaded = !auth.syncPromise && auth.cloudProfilesLoadedFor === auth.user.id;
      // Another one would only hold up the device.
      if (isLoaded && cloudProfilesAreFresh(auth)) return true;
      const sync = page.profiles.synchronizeCloudProfiles();
      // What is newer in a slow account follows once it is known.
      return (await page.startUp.waitForAccount(sync)) && sync;
    },
  };
}
