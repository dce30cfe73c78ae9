import { pause } from "../../devices/hid/pause";
import type { Studio } from "../core/page";

export interface CloudRefresh {
  /** Profiles from other computers come first, before one of them is written to a device. */
  refreshCloudProfilesBeforeDeviceApply(): Promise<boolean>;
}

/** A sync from a moment ago counts: another one would only hold up the device. */
const FRESH_MS = 10_000;
/** A slow account doesn't keep a device waiting: what is newer there follows once it is known. */
const PATIENCE_MS = 4_000;

export function createCloudRefresh({ state: { auth }, page }: Studio): CloudRefresh {
  return {
    async refreshCloudProfilesBeforeDeviceApply() {
      if (!auth.user || !auth.localProfilesReady || !page.profiles) return false;
      const fresh =
        !auth.syncPromise &&
        auth.cloudProfilesLoadedFor === auth.user.id &&
        Date.now() - auth.cloudProfilesSyncedAt < FRESH_MS;
      if (fresh) return true;
      return Promise.race([page.profiles.synchronizeCloudProfiles(), pause(PATIENCE_MS).then(() => false)]);
    },
  };
}
