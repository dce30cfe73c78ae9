/*
 * Draws the profile menu and handles its arrow keys and row clicks. The menu's children are a head
 * line, one row for each profile and a button for a new profile, and moveFocus walks over exactly
 * these children. Both listeners sit on the menu element itself, so they are added once and go on
 * working when redraw replaces rows. A choice goes through choose to selectLocalProfile. As in the
 * manager, functions of other list modules are looked up when they are needed.
 */
import type { ProfileRecord } from "../../../core/state/profiles";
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

export interface ProfileMenuRows {
  renderProfileMenu(): void;
  /** Draws the menu that was just opened, and scrolls to the active profile. */
  enterProfileMenu(): void;
}

/**
 * Other keys give undefined, which the key handler treats as no step.
 */
const STEPS: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 };

export function createProfileMenuRows(context: ListContext): ProfileMenuRows {
  const { state } = context;
  const { profileSelectButton, profileSelectMenu } = context.dom;

  /** Moves the focus to the next row that can be used. After the last row, it continues with the first. */
  function moveFocus(from: Element | null, step: number): void {
    // Each child of the menu counts as one stop, however many buttons it holds.
    const lines = [...profileSelectMenu.children];
    const start = lines.findIndex((line) => line.contains(from));
    // The last distance leads back to the starting line, so the loop ends even if no other line
    // has a usable button.
    for (let distance = 1; distance <= lines.length; distance += 1) {
      // With 5 lines, going down from index 4 gives 5 % 5 = 0, the head. Going up from index 0
      // gives -1 % 5 = -1, which at() reads as the last line.
      const line = lines.at((start + step * distance) % lines.length);
      // The button for a new profile is a line of its own. In other lines the first enabled button
      // is used, apart from the sync mark. The name of the active profile is disabled, so its row
      // offers an action button instead.
      const control = line?.matches("button")
        ? line
        : line?.querySelector("button:enabled:not(.profile-sync)");
      if (control instanceof HTMLElement) {
        control.focus();
        return;
      }
    }
  }

  profileSelectMenu.addEventListener("keydown", (event) => {
    const step = STEPS[event.key];
    const target = event.target as Element;
    // A name field keeps its arrow keys for the text cursor.
    if (!step || target.matches("input")) return;
    event.preventDefault();
    moveFocus(target, step);
  });

  // A click on a free part of a row, such as its avatar, acts like a click on the name. The click
  // sent to the name arrives here again, but stops at the first check because it comes from a
  // button. For the active profile nothing happens, since its name is disabled.
  profileSelectMenu.addEventListener("click", ({ target }) => {
    const element = target as Element;
    if (element.closest("button, form, .profile-sync")) return;
    element.closest(".profile-row")?.querySelector<HTMLElement>(".profile-row-name")?.click();
  });

  function createActions({ id, name }: ProfileRecord, isOnly: boolean): HTMLElement[] {
    const { profiles } = context;
    return [
      createProfileActionButton(context, {
        icon: "rename",
        label: `Rename ${name}`,
        onClick: () => profiles.beginProfileRename(id),
      }),
      createProfileActionButton(context, {
        icon: "duplicate",
        label: `Duplicate ${name}`,
        onClick: () => profiles.requestDuplicateProfile(id, { keepManagerOpen: true }),
      }),
      createProfileActionButton(context, {
        icon: "delete",
        label: `Delete ${name}`,
        disabled: isOnly,
        onClick: () => profiles.deleteLocalProfile(id),
      }),
    ];
  }

  function createNameParts(profile: ProfileRecord, isActive: boolean, isOnly: boolean): HTMLElement[] {
    const { profiles } = context;
    // While the name is edited, the editor also replaces the action buttons of the row.
    if (profiles.renamingProfileId() === profile.id) return [profiles.createProfileRenameEditor(profile)];
    const name = createRowButton(context, {
      className: "profile-row-name",
      text: profile.name,
      disabled: isActive,
      onClick: () => choose(profile.id),
    });
    // Screen readers announce the names as a set of options, with the active profile as the
    // checked one.
    name.role = "menuitemradio";
    name.ariaChecked = String(isActive);
    const actions = profileIsDefault(profile)
      ? createFactoryResetButtons(context)
      : createActions(profile, isOnly);
    return [name, ...actions];
  }

  function createRow(profile: ProfileRecord, isActive: boolean, isOnly: boolean): HTMLElement {
    const { profiles } = context;
    return createProfileRow(profile, { "is-active": isActive }, [
      profiles.createProfileSyncIndicator(profile),
      profiles.createProfileAvatar(profile),
      ...createNameParts(profile, isActive, isOnly),
    ]);
  }

  // Ignores the choice while a profile operation is running. Otherwise the result goes back to
  // createRowButton, which awaits it and logs a failure.
  function choose(id: string): unknown {
    return !state.profileBusy && context.profiles.selectLocalProfile(id);
  }

  function renderProfileMenu(): void {
    const { profiles } = context;
    const head = document.createElement("div");
    head.className = "profile-menu-head";
    head.append(
      createText("", `${profiles.currentProfileModelName()} profiles`),
      createProfileActionButton(context, {
        icon: "settings",
        label: "Profile settings",
        onClick: () => profiles.openProfileManager(),
      }),
    );
    const all = profiles.displayProfilesForLayout();
    const rows = all.map((profile) =>
      createRow(profile, profile.id === state.activeProfileId, all.length === 1),
    );
    const create = createRowButton(context, {
      className: "profile-menu-new",
      onClick: () => profiles.requestNewProfile(),
    });
    create.role = "menuitem";
    create.append(createText("", "+"), " New profile");
    // The head and the last button have no profile id, so redraw keeps them only as long as they
    // look the same.
    redraw(profileSelectMenu, [head, ...rows, create]);
  }

  return {
    renderProfileMenu,

    enterProfileMenu() {
      // The rows have to exist before the active one can be scrolled to and the first one focused.
      renderProfileMenu();
      profileSelectMenu.querySelector(".is-active")?.scrollIntoView({ block: "nearest" });
      // If the menu was opened with a key, focus its first row. After a click, the button may still look
      // focused.
      if (profileSelectButton.matches(":focus-visible:not(:hover)"))
        moveFocus(profileSelectMenu.firstElementChild, 1);
    },
  };
}
