import type { Studio } from "../../core/page";
import type { AuthState } from "../../core/state/account";

export interface CloudRefresh {
  /** Loads changes from other computers. Call it before a profile is written to a device. */
  refreshCloudProfilesBeforeDeviceApply(): Promise<boolean>;
}

const CLOUD_PROFILES_FRESH_MS = 10_000;

/** Returns true if a sync ended a moment ago or is still running. */
export const cloudProfilesAreFresh = ({ syncPromise, cloudProfilesSyncedAt }: AuthState): boolean =>
  syncPromise !== null || Math.abs(Date.now() - cloudProfilesSyncedAt) < CLOUD_PROFILES_FRESH_MS;

export function createCloudRefresh({ state: { auth }, page }: Studio): CloudRefresh {
  return {
    async refreshCloudProfilesBeforeDeviceApply() {
      if (!auth.user || !auth.localProfilesReady || !page.profiles) return false;
      const isLoaded = !auth.syncPromise && auth.cloudProfilesLoadedFor === auth.user.id;
      // Another sync would only delay the device.
      if (isLoaded && cloudProfilesAreFresh(auth)) return true;
      const sync = page.profiles.synchronizeCloudProfiles();
      // If the account is slow, newer settings are applied when they arrive.
      return (await page.startUp.waitForAccount(sync)) && sync;
    },
  };
}
