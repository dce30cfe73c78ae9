/*
 * Works out how a profile stands with the cloud and draws the small mark for it at the start of a
 * row. profileCloudSyncPresentation turns the shared state into a state, a label and an action,
 * and createProfileSyncIndicator turns those into a button or a plain mark. The cases are checked
 * in a fixed order and the first match wins, so a profile that fits several shows only the most
 * pressing one.
 */
import type { ProfileRecord } from "../../../core/state/profiles";
import { lineIcon } from "../../../ui/line-icon";
import { profileLayout, profilePeripheralType } from "../records";
import { cloudProfileKey } from "../signatures";
import type { ListContext } from "./parts";
import { createRowButton, createText } from "./row-controls";

export interface CloudSyncPresentation {
  readonly state: "applying" | "syncing" | "synced" | "unsynced" | "surplus";
  readonly label: string;
  /**
   * What a click does. With "" there is nothing to click, and the mark isn't a button.
   */
  readonly action: "" | "sign-in" | "retry";
}

export interface SyncIndicators {
  profileCloudSyncPresentation(profile: ProfileRecord): CloudSyncPresentation;
  createProfileSyncIndicator(profile: ProfileRecord): HTMLElement;
}

/** Outlines on a 24 × 24 grid, based on Lucide. */
const CLOUD = "M17.5 19H9a7 7 0 1 1 6.71-9h1.79a4.5 4.5 0 1 1 0 9z";
const CLOUD_CHECK = "M17 15l-5.5 5.5L9 18M5.516 16.07A7 7 0 1 1 15.71 8h1.79a4.5 4.5 0 0 1 3.501 7.327";
const CLOUD_ALERT = "M12 12v4M12 20h.01M8.128 16.949A7 7 0 1 1 15.71 8h1.79a1 1 0 0 1 0 9h-1.642";

export function createSyncIndicators(context: ListContext): SyncIndicators {
  const { state } = context;

  function profileCloudSyncPresentation(profile: ProfileRecord): CloudSyncPresentation {
    const { profiles } = context;
    const { user, syncingProfileKeys, syncErrorProfileKeys } = state.auth;
    // Loading onto the device comes first, so it is shown even if nobody is signed in.
    if (state.profileApplyingId === profile.id) {
      const device = profiles.currentProfileModelName(profileLayout(profile));
      return { state: "applying", label: `Loading this profile onto ${device}`, action: "" };
    }
    // The checks below concern the cloud copy, so they only matter with a user.
    if (!user) return { state: "unsynced", label: "Sign in to sync to the cloud", action: "sign-in" };
    // A retry can't help here, because the profile still waits for its device. The label names the
    // device type, or just "device" if the type is empty.
    if (profiles.profileNeedsDeviceSeed(profile)) {
      const device = profilePeripheralType(profile) || "device";
      return { state: "unsynced", label: `Connect this ${device} to finish cloud sync`, action: "" };
    }
    if (profiles.cloudIsFullFor(profile)) {
      return {
        state: "surplus",
        label: "Only on this computer. Delete another profile to sync it.",
        action: "",
      };
    }
    const key = cloudProfileKey(profile);
    // A running sync hides an earlier error of the same profile.
    if (syncingProfileKeys.has(key)) return { state: "syncing", label: "Syncing to the cloud", action: "" };
    if (profiles.profileIsCloudSynced(profile)) {
      return { state: "synced", label: "Synced to the cloud", action: "" };
    }
    // Both cases can be retried and differ only in the text. With a recorded error, the label
    // reads "Cloud sync paused — click to retry".
    const problem = syncErrorProfileKeys.has(key) ? "Cloud sync paused" : "Not synced to the cloud";
    return { state: "unsynced", label: `${problem} — click to retry`, action: "retry" };
  }

  return {
    profileCloudSyncPresentation,

    createProfileSyncIndicator(profile) {
      const { state: sync, label, action } = profileCloudSyncPresentation(profile);
      const busy = sync === "syncing" || sync === "applying";
      // A missing sign-in isn't a warning and gets the plain cloud.
      const isWarning = sync === "surplus" || action === "retry";
      // Redraw may keep a button with its old handler. The labels for signing in and retrying
      // differ, so a change of action always brings in the new button.
      const mark = action
        ? createRowButton(context, {
            className: "profile-sync",
            label:
              action === "retry"
                ? `Retry syncing ${profile.name} to the cloud`
                : `Sign in to sync ${profile.name} to the cloud`,
            onClick: () =>
              action === "retry"
                ? context.profiles.synchronizeCloudProfiles()
                : context.profiles.openProfileAuth(),
          })
        : createText("profile-sync", "");
      mark.dataset.state = sync;
      mark.dataset.action = action;
      // This replaces the tooltip from createRowButton with the state. The name for screen readers
      // still tells what the click does.
      mark.title = label;
      // Running work and a full cloud are announced as a status. Marks without an action that say
      // nothing pressing, such as "synced", are hidden from screen readers.
      if (busy || sync === "surplus") {
        mark.role = "status";
        mark.ariaLabel = `${profile.name}: ${label}`;
      } else if (!action) mark.ariaHidden = "true";
      // The spinner stands for both busy states. Otherwise a synced profile gets the check mark,
      // and a warning the alert.
      mark.append(
        busy
          ? createText("spinner", "")
          : lineIcon(sync === "synced" ? CLOUD_CHECK : isWarning ? CLOUD_ALERT : CLOUD),
      );
      return mark;
    },
  };
}
