import type { Studio } from "../core/page";

export interface CloudRefresh {
  /** Profiles from other computers come first, before one of them is written to a device. */
  refreshCloudProfilesBeforeDeviceApply(): Promise<boolean>;
}

/** A sync from a moment ago counts: another one would only hold up the device. */
const FRESH_MS = 10_000;

export function createCloudRefresh({ state: { auth }, page }: Studio): CloudRefresh {
  return {
    async refreshCloudProfilesBeforeDeviceApply() {
      if (!auth.user || !auth.localProfilesReady || !page.profiles) return false;
      const fresh =
        !auth.syncPromise &&
        auth.cloudProfilesLoadedFor === auth.user.id &&
        Date.now() - auth.cloudProfilesSyncedAt < FRESH_MS;
      if (fresh) return true;
      const sync = page.profiles.synchronizeCloudProfiles();
      // What is newer in a slow account follows once it is known.
      return (await page.startUp.waitForAccount(sync)) && sync;
    },
  };
}
