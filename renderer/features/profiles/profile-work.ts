import type { ProfileContext } from "./context";

export interface ProfileWork {
  /**
   * Runs a task that writes a profile to its device. Until it ends, no profile is saved from the page, and settings
   * from the account wait.
   */
  whileProfileBusy<Result>(task: () => Promise<Result>): Promise<Result>;
  /** Resolves when no profile is being written to a device. */
  profileWorkEnded(): Promise<unknown>;
}

export function createProfileWork({ state, page, profiles }: ProfileContext): ProfileWork {
  let ended: Promise<unknown> = Promise.resolve();
  return {
    profileWorkEnded: () => ended,

    async whileProfileBusy(task) {
      if (state.profileBusy) return task();
      state.profileBusy = true;
      try {
        const work = task();
        ended = Promise.allSettled([work]);
        return await work;
      } finally {
        state.profileBusy = false;
        state.profileApplyingId = "";
        // The device list disables the cards of other keyboards while a profile is being written.
        page.hub.renderDeviceHub();
        if (state.auth.syncPending) profiles.scheduleCloudProfileSync();
        void profiles.flushDeferredCloudApply();
      }
    },
  };
}
