import { bindAll } from "../../core/bind";
import type { Studio } from "../../core/page";

/** Saves the profile and closes its dialog when the user leaves the page. */
export function bindProfiles(studio: Studio): void {
  const { lighting, profiles } = studio.page;
  if (!profiles) return;

  // Save edits that the page shows but hasn't finished writing, because a reload ends the write.
  const keepLastEdits = () => {
    lighting.writeLightingNow();
    if (profiles.saveActiveProfile({ persist: false })) profiles.persistProfiles();
  };

  /** Closes the dialog when back or forward opens another device's page. */
  const leave = () => {
    profiles.setProfileSelectOpen(false);
    profiles.closeProfileManager();
  };

  bindAll(studio, [
    [window, "pagehide", keepLastEdits],
    [window, "popstate", leave],
  ]);
}
