import type { ProfileContext } from "./context";

export interface ProfileWork {
  /**
   * A profile is brought onto its device. Meanwhile nothing is saved from the page, which holds a mixture, and the
   * cloud waits with what it has.
   */
  whileProfileBusy<Result>(task: () => Promise<Result>): Promise<Result>;
  /** Resolves when no profile is being brought onto its device any more. */
  profileWorkEnded(): Promise<unknown>;
}

export function createProfileWork({ state, profiles }: ProfileContext): ProfileWork {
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
        if (state.auth.syncPending) profiles.scheduleCloudProfileSync();
        void profiles.flushDeferredCloudApply();
      }
    },
  };
}
