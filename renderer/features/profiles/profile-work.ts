import { pause } from "../../devices/hid/pause";
import type { PeripheralType } from "../../registry";
import type { ProfileContext } from "./context";
import { screensOf, showsKeyboard } from "./page-owner";

export interface ProfileWork {
  /**
   * Runs a task that writes a profile to the device on the page, after earlier ones. Until it ends, nothing is saved from
   * this device's screens, and settings from the account wait. Don't call this in such a task.
   */
  whileProfileBusy<Result>(task: () => Promise<Result>): Promise<Result>;
  /** Returns true while a profile is being written to this device. Its screens are then saved afterwards. */
  savesAfterWork(screens: PeripheralType): boolean;
  /** Resolves when no profile is being written to a device. */
  profileWorkEnded(): Promise<void>;
  /** Resolves when the device on the page has been opened and has its profile and the user's last edits. */
  deviceSettled(): Promise<void>;
}

const BUSY_POLL_MS = 50;

export function createProfileWork({ state, page, profiles }: ProfileContext): ProfileWork {
  let running: Promise<unknown> | null = null;
  let written: PeripheralType | "" = "";
  let savesAfterwards = false;

  async function profileWorkEnded(): Promise<void> {
    while (running) await running;
  }

  return {
    profileWorkEnded,

    async deviceSettled() {
      const isMoving = () =>
        state.profileBusy || page.readIn.settingsAreMixed(screensOf(profiles.currentProfileModelKey()));
      // A keyboard that was just opened is about to be read, and may be of another model.
      if (showsKeyboard(state)) await page.connection.keyboardConnectionsSettled();
      do {
        while (isMoving()) await pause(BUSY_POLL_MS);
        await profiles.waitForLastEdits();
      } while (isMoving());
    },

    savesAfterWork(screens) {
      const isWritten = state.profileBusy && written === screens;
      savesAfterwards ||= isWritten;
      return isWritten;
    },

    async whileProfileBusy(task) {
      while (running) await running;
      state.profileBusy = true;
      written = screensOf(profiles.currentProfileModelKey());
      try {
        const work = task();
        running = Promise.allSettled([work]);
        return await work;
      } finally {
        running = null;
        state.profileBusy = false;
        state.profileApplyingId = "";
        if (savesAfterwards) profiles.saveActiveProfile();
        savesAfterwards = false;
        // The device list disables the cards of other keyboards while a profile is being written.
        page.hub.renderDeviceHub();
        if (state.auth.syncPending) profiles.scheduleCloudProfileSync();
        void profiles.flushDeferredCloudApply();
      }
    },
  };
}
