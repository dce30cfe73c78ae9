import { bindAll, onBackdrop } from "../core/bind";
import type { Studio } from "../core/page";

/** Binds the dialog of a device's profiles, and importing and exporting them. */
export function bindProfiles(studio: Studio): void {
  const { dom, page } = studio;
  const { profiles } = page;
  if (!profiles) return;

  const importFile = async () => {
    const [file] = dom.importProfileInput.files ?? [];
    if (file) await profiles.importProfile(file);
    // Reset the field so that the same file can be chosen again.
    dom.importProfileInput.value = "";
  };

  // Save edits that the page shows but hasn't finished writing, because a reload ends the write.
  const keepLastEdits = () => {
    if (profiles.saveActiveProfile({ persist: false })) profiles.persistProfiles();
  };

  // A double click creates only one profile.
  const createProfile = ({ detail }: MouseEvent) =>
    detail < 2 && profiles.requestNewProfile({ keepManagerOpen: true });

  /** Closes the dialog when back or forward opens another device's page. */
  const leave = () => {
    profiles.setProfileSelectOpen(false);
    profiles.closeProfileManager();
  };

  bindAll(studio, [
    [window, "pagehide", keepLastEdits],
    [window, "popstate", leave],
    [dom.managerNewProfileButton, "click", createProfile],
    [dom.closeProfileManagerButton, "click", () => profiles.closeProfileManager()],
    onBackdrop(dom.profileManagerOverlay, () => profiles.closeProfileManager()),
    [dom.closeProfileIconPickerButton, "click", () => profiles.closeProfileIconPicker()],
    [dom.profileStorageNoticeCloseButton, "click", () => profiles.dismissProfileStorageNotice()],
    [dom.exportProfileButton, "click", () => profiles.exportProfile()],
    [dom.importProfileInput, "change", importFile],
  ]);
  // The picker is placed next to its profile, so close it when that scrolls away.
  const closePicker = () => profiles.closeProfileIconPicker({ restoreFocus: false });
  bindAll(studio, [[dom.profileManagerList, "scroll", closePicker]], { passive: true });
}
