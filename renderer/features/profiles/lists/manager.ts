/*
 * Draws the dialog that lists the profiles, and opens and closes it. Each drawing builds new rows
 * and hands them to redraw, which keeps the elements that haven't changed. No state is held here:
 * the active profile comes from the shared state, and the name being edited from
 * renamingProfileId. Functions of the other list modules are looked up on context.profiles at the
 * time of use, because createListParts adds them only after this factory has run.
 */
import type { ProfileRecord } from "../../../core/state/profiles";
import { setText } from "../../../core/texts";
import { profileIsDefault } from "../records";
import type { ListContext } from "./parts";
import { redraw } from "./redraw";
import {
  createFactoryResetButtons,
  createProfileActionButton,
  createProfileRow,
  createRowButton,
  createText,
} from "./row-controls";

export interface ProfileManager {
  renderProfileManager(): void;
  openProfileManager(): void;
  closeProfileManager(): void;
}

export function createProfileManager(context: ListContext): ProfileManager {
  const { state, dom } = context;

  function createNameParts(profile: ProfileRecord): HTMLElement[] {
    const { profiles } = context;
    const { id, name } = profile;
    // The editor takes the place of both the name and its rename button.
    if (profiles.renamingProfileId() === id) return [profiles.createProfileRenameEditor(profile)];
    const shown = createText("profile-row-name", name);
    if (profileIsDefault(profile)) return [shown];
    const rename = createProfileActionButton(context, {
      icon: "rename",
      label: `Rename ${name}`,
      onClick: () => profiles.beginProfileRename(id),
    });
    return [shown, rename];
  }

  function createRow(profile: ProfileRecord, isOnly: boolean): HTMLElement {
    const { profiles } = context;
    const { id, name } = profile;
    const isActive = id === state.activeProfileId;
    const isDefault = profileIsDefault(profile);
    const duplicate = createProfileActionButton(context, {
      icon: "duplicate",
      label: `Duplicate ${name}`,
      // A button that redraw keeps also keeps its first click handler, so handlers capture the id
      // and not the record.
      onClick: () => profiles.requestDuplicateProfile(id, { keepManagerOpen: true }),
    });
    const use = createRowButton(context, {
      className: "button",
      text: isActive ? "Active" : "Use",
      disabled: isActive,
      onClick: () => profiles.selectLocalProfile(id),
    });
    // This is a function so that the button is built only for rows that show it. Default rows get
    // the factory reset instead.
    const remove = () =>
      createRowButton(context, {
        className: "button is-text is-danger",
        text: "DELETE",
        label: `Delete ${name}`,
        disabled: isOnly,
        onClick: () => profiles.deleteLocalProfile(id),
      });
    return createProfileRow(profile, { "is-active": isActive, "is-default": isDefault }, [
      profiles.createProfileSyncIndicator(profile),
      profiles.createProfileAvatar(profile, { interactive: true }),
      ...createNameParts(profile),
      duplicate,
      use,
      ...(isDefault ? createFactoryResetButtons(context) : [remove()]),
    ]);
  }

  function renderProfileManager(): void {
    const all = context.profiles.displayProfilesForLayout();
    // The dialog covers the activity log.
    const note = context.profiles.profileLimitNote();
    dom.profileLimitNote.hidden = !note;
    setText(dom.profileLimitNote, note);
    // With a single profile, the second argument is true and its delete button is disabled, so the
    // list can't be emptied from here.
    redraw(
      dom.profileManagerList,
      all.map((profile) => createRow(profile, all.length === 1)),
    );
  }

  return {
    renderProfileManager,

    openProfileManager() {
      const { profiles } = context;
      profiles.setProfileSelectOpen(false);
      renderProfileManager();
      dom.profileManagerOverlay.hidden = false;
      // The overlay has to be shown first, because a hidden button can't take the focus.
      dom.closeProfileManagerButton.focus({ preventScroll: true });
    },

    closeProfileManager() {
      // Without this return, closing a closed dialog would cancel a rename in the menu and move
      // the focus.
      if (dom.profileManagerOverlay.hidden) return;
      const { profiles } = context;
      // The focus isn't restored here because it goes to the select button at the end.
      profiles.closeProfileIconPicker({ restoreFocus: false });
      dom.profileManagerOverlay.hidden = true;
      // Another account may be signed in when the manager opens again.
      dom.profileManagerList.replaceChildren();
      profiles.cancelProfileRename();
      dom.profileSelectButton.focus({ preventScroll: true });
    },
  };
}
