/*
 * Lets the user edit the name of a profile inside its row. One variable holds the id of the
 * profile being edited, and the lists read it through renamingProfileId when they draw, so
 * starting or ending an edit means changing the variable and then redrawing. The editor checks the
 * text and shows faults next to the field, while renameLocalProfile checks again, changes the
 * record and stores it.
 */
import type { ProfileRecord } from "../../../core/state/profiles";
import {
  MAX_PROFILE_NAME_LENGTH,
  profileIsDefault,
  profileNameIsReservedForDefault,
  touchProfile,
} from "../records";
import type { ListContext } from "./parts";
import { createProfileActionButton } from "./row-controls";

const RESERVED = "Default profile is reserved for the device's built-in profile.";

export interface ProfileRenaming {
  /** Returns the id of the profile whose name is being edited, or "". */
  renamingProfileId(): string;
  beginProfileRename(id: string): void;
  cancelProfileRename(): void;
  createProfileRenameEditor(profile: ProfileRecord): HTMLElement;
  renameLocalProfile(id: string, name: string): boolean;
}

export function createProfileRenaming(context: ListContext): ProfileRenaming {
  const { state, dom, page } = context;
  // At most one name is edited at a time. Starting another edit replaces the id.
  let renaming = "";

  // Default profiles are never found here, so they can't be renamed.
  const customProfile = (id: string) =>
    state.profiles.find((profile) => profile.id === id && !profileIsDefault(profile));

  function beginProfileRename(id: string): void {
    if (!customProfile(id)) return;
    renaming = id;
    context.profiles.renderProfileLists();
    // The editor is created by the redraw above, so its field is looked up in the next frame.
    requestAnimationFrame(() => {
      // Both lists may contain an editor for this profile. The field in the dialog gets the focus
      // if the dialog is open, otherwise the one in the menu.
      const list = dom.profileManagerOverlay.hidden ? dom.profileSelectMenu : dom.profileManagerList;
      const field = list.querySelector<HTMLInputElement>(
        `[data-profile-id="${CSS.escape(id)}"] .profile-rename input`,
      );
      field?.focus();
      field?.select();
    });
  }

  function cancelProfileRename(): void {
    if (!renaming) return;
    renaming = "";
    context.profiles.renderProfileLists();
  }

  // Returns true only if the name was changed and stored. An unknown or default profile, a blank
  // name and a reserved name all leave the record as it is.
  function renameLocalProfile(id: string, name: string): boolean {
    const profile = customProfile(id);
    if (!profile) {
      context.profiles.renderProfileLists();
      return false;
    }
    const trimmed = name.trim();
    if (!trimmed) return false;
    if (profileNameIsReservedForDefault(trimmed)) {
      page.core.log("Profile rename skipped", RESERVED);
      return false;
    }
    profile.name = trimmed;
    touchProfile(profile);
    context.profiles.persistProfiles();
    context.profiles.renderProfileLists();
    page.core.log("Profile renamed", trimmed);
    return true;
  }

  return {
    renamingProfileId: () => renaming,
    beginProfileRename,
    cancelProfileRename,
    renameLocalProfile,

    createProfileRenameEditor({ id, name }) {
      const editor = document.createElement("form");
      editor.className = "profile-rename";
      const field = document.createElement("input");
      field.className = "text-input";
      field.maxLength = MAX_PROFILE_NAME_LENGTH;
      field.value = name;
      field.ariaLabel = `Rename ${name}`;
      const fault = document.createElement("p");
      fault.className = "field-error";
      fault.role = "alert";

      // An empty text clears the fault everywhere: in the field's validity, for screen readers and
      // in the visible message.
      const setFault = (text: string) => {
        field.setCustomValidity(text);
        field.ariaInvalid = text ? "true" : null;
        fault.textContent = text;
      };
      const save = () => {
        // An entry of only spaces becomes "" and gets the message "Enter a profile name."
        const entered = field.value.trim();
        setFault(
          entered ? (profileNameIsReservedForDefault(entered) ? RESERVED : "") : "Enter a profile name.",
        );
        // With a fault, the editor stays open and keeps the typed text.
        if (fault.textContent) return field.focus();
        // This comes before the rename, because the redraw in renameLocalProfile would otherwise
        // show the editor again.
        renaming = "";
        renameLocalProfile(id, entered);
      };
      field.addEventListener("input", () => setFault(""));
      field.addEventListener("keydown", (event) => {
        if (event.key !== "Escape") return;
        // Keep the list around it open.
        event.stopPropagation();
        cancelProfileRename();
      });
      // Otherwise the browser would hold back the submit event while a fault is set, and show its
      // own message.
      editor.noValidate = true;
      // Enter in the field arrives here, while the save button calls save directly. The form has
      // no submit button, so Enter submits it only as long as it has a single text field.
      editor.addEventListener("submit", (event) => {
        event.preventDefault();
        save();
      });
      editor.append(
        field,
        createProfileActionButton(context, { icon: "save", label: `Save name for ${name}`, onClick: save }),
        fault,
      );
      return editor;
    },
  };
}
