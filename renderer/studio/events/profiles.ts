import { bindAll, onBackdrop } from "../core/bind";
import type { Studio } from "../core/page";

/** The dialog of a device's profiles, and profiles as files. */
export function bindProfiles(studio: Studio): void {
  const { dom, page } = studio;
  const { profiles } = page;
  if (!profiles) return;

  const importFile = async () => {
    const [file] = dom.importProfileInput.files ?? [];
    if (file) await profiles.importProfile(file);
    // The same file can be chosen once more.
    dom.importProfileInput.value = "";
  };

  // An edit stands on the page before its write has ended, and a reload ends that.
  const keepLastEdits = () => {
    if (profiles.saveActiveProfile({ persist: false })) profiles.persistProfiles();
  };

  // A double click makes one.
  const createProfile = ({ detail }: MouseEvent) =>
    detail < 2 && profiles.requestNewProfile({ keepManagerOpen: true });

  /** Back and forward lead to another device's page. */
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
  // The picker stands beside its profile, which scrolls away.
  const closePicker = () => profiles.closeProfileIconPicker({ restoreFocus: false });
  bindAll(studio, [[dom.profileManagerList, "scroll", closePicker]], { passive: true });
}
