import { bindAll, onBackdrop } from "../../../core/bind";
import type { ListContext } from "./parts";

/** Binds the dialog of a device's profiles, and the picker of their icons. */
export function bindListControls(context: ListContext): void {
  const { dom, profiles } = context;

  // A double click creates only one profile.
  const createProfile = ({ detail }: MouseEvent) =>
    detail < 2 && profiles.requestNewProfile({ keepManagerOpen: true });

  bindAll(context, [
    [dom.managerNewProfileButton, "click", createProfile],
    [dom.closeProfileManagerButton, "click", () => profiles.closeProfileManager()],
    onBackdrop(dom.profileManagerOverlay, () => profiles.closeProfileManager()),
    [dom.closeProfileIconPickerButton, "click", () => profiles.closeProfileIconPicker()],
  ]);
  // The picker is placed next to its profile, so close it when that scrolls away.
  const closePicker = () => profiles.closeProfileIconPicker({ restoreFocus: false });
  bindAll(context, [[dom.profileManagerList, "scroll", closePicker]], { passive: true });
}
