import type { ProfileRecord } from "../../../core/state/profiles";
import type { ProfileContext } from "../context";
import { settingsAreMixed } from "../page-owner";
import { profileLayout, profileSettingsSignature } from "../records";
import type { RowMerging } from "./merge-row";
import { becomeRecord, type CloudProfileRow } from "./rows";

/**
 * Applies changes from the account to the active profile. The record, the page and the device change together
 * or not at all. Otherwise the next edit would save the page's old settings over the new ones.
 */
export interface TakeOver {
  /**
   * Returns the settings on the page as text, to find out if the user changes something, even if it isn't
   * saved yet.
   */
  settingsOnPage(): string;
  /**
   * Applies the row. `known` are the settings on the page when the sync began. Returns false if this has to
   * wait for another sync.
   */
  takeOverFromCloud(
    profile: ProfileRecord,
    row: CloudProfileRow,
    userId: string,
    known: string,
  ): Promise<boolean>;
  /**
   * Shows the profile's settings and writes them to the device. If the device refuses them, `change` is
   * undone.
   */
  applyActiveProfileAfterCloudSync(profile: ProfileRecord, change?: () => void): Promise<boolean>;
}

export function createTakeOver(context: ProfileContext, { mergeRow, replace }: RowMerging): TakeOver {
  const { state, page, profiles } = context;

  /** Returns true during an update or a change of the controller mode, which come first. */
  const deviceIsOccupied = () =>
    state.firmwareUpdate.busy ||
    Boolean(page.firmware?.firmwareUpdateClaims(state.manager?.hidDevice)) ||
    Boolean(page.gamepad?.activeGamepadTransition());

  const settingsOnPage = () => profileSettingsSignature(profiles.snapshotProfileState());

  async function applyActiveProfileAfterCloudSync(
    profile: ProfileRecord,
    change = () => {},
  ): Promise<boolean> {
    if (
      profile !== profiles.currentProfile() ||
      profileLayout(profile) !== profiles.currentProfileModelKey()
    ) {
      return false;
    }
    if (state.profileBusy || deviceIsOccupied()) return false;
    return profiles.whileProfileBusy(async () => {
      const previous = profiles.profileRollbackPoint();
      const former = { ...profile };
      profiles.setProfileSwitchBusy(true, profile);
      try {
        await profiles.waitForProfileSwitchPaint();
        change();
        const settings = profileSettingsSignature(profile.data);
        await profiles.showActiveProfile(profile);
        if (await profiles.syncProfileToHardware(profile, { isChosen: false })) {
          profiles.upgradeProfileAfterVerifiedSync(profile, true, settings);
          profiles.persistProfiles({ syncCloud: false });
          page.core.log("Cloud profile applied", profile.name);
          return true;
        }
        const { name } = profile;
        becomeRecord(profile, former);
        const restored = await profiles.restoreProfileHardwareSnapshot(previous.name, previous.data);
        page.core.log(
          "Cloud profile apply paused",
          restored
            ? `${name} was not activated because hardware verification failed. The previous settings were restored.`
            : `${name} was not activated, and the previous hardware settings need a reconnect to finish restoring.`,
        );
        return false;
      } finally {
        profiles.setProfileSwitchBusy(false);
      }
    });
  }

  /** Switches to another profile, because this one was deleted. */
  async function leave(
    profile: ProfileRecord,
    row: CloudProfileRow,
    userId: string,
    isConnecting: boolean,
  ): Promise<boolean> {
    const modelKey = profileLayout(profile);
    const others = profiles.profilesForLayout(modelKey).filter((other) => other !== profile);
    // The user may have chosen one in another window.
    const chosen = profiles.latestActiveProfileIds()[modelKey];
    const next =
      others.find(({ id }) => id === chosen) ?? others[0] ?? profiles.ensureDefaultProfile(modelKey);
    if (isConnecting) profiles.rememberActiveProfile(next);
    else if (!(await profiles.selectLocalProfile(next.id))) return false;
    // The last edits may have been saved in it during the switch.
    return mergeRow(profile, row, userId) === "nothing";
  }

  return {
    settingsOnPage,
    applyActiveProfileAfterCloudSync,

    async takeOverFromCloud(profile, row, userId, known) {
      // A device that is just connecting gets its profile after it has been read.
      const isConnecting = settingsAreMixed(context);
      if (!isConnecting) {
        if (deviceIsOccupied()) return false;
        await profiles.waitForLastEdits();
        // The profile may not have an edit yet that the device is still getting.
        if (profiles.profileDeviceConnected(profileLayout(profile))) profiles.saveActiveProfile();
      }
      const isEdited = !isConnecting && settingsOnPage() !== known;
      if (state.profileBusy || isEdited || mergeRow(profile, row, userId) !== "take-over") {
        state.auth.syncPending = true;
        return false;
      }
      if (row.deleted_at) return leave(profile, row, userId, isConnecting);
      const change = () => replace(profile, row, userId);
      if (!isConnecting) return applyActiveProfileAfterCloudSync(profile, change);
      change();
      return true;
    },
  };
}
