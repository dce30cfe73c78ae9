/*
 * Lets a signed-in user change a profile's picture, either to a game icon or to an uploaded one.
 * Opening rebuilds the grid for that profile, measures the clicked button and the visible picker,
 * and places the picker above the button with its arrow pointing at the button's center. Between
 * opening and closing, only the profile's id is kept, so that closing can find its button and
 * focus it again. Saving a choice is left to `context.profiles`.
 */
import type { ProfileRecord } from "../../../core/state/profiles";
import { GAME_PROFILE_ICONS, type GameProfileIcon } from "../game-icons";
import { createAvatarImages } from "./avatar-picture";
import type { ListContext } from "./parts";
import { createRowButton, createText } from "./row-controls";

export interface IconPicker {
  /** Opens the picker above the picture that it changes. */
  openProfileIconPicker(profile: ProfileRecord, trigger: HTMLElement): void;
  /**
   * Does nothing while the picker is hidden. The focus returns to the profile's picture unless
   * `restoreFocus` is false.
   */
  closeProfileIconPicker(options?: { restoreFocus?: boolean }): void;
}

const MARGIN = 12;
const GAP = 11;
/** Height of the picker's title, and the smallest height of the grid below it. */
const HEAD_HEIGHT = 78;
const MIN_GRID_HEIGHT = 58;
const MIN_ROOM = 120;
const ARROW_INSET = 20;
/**
 * Distance of the arrow from the picker's left edge as long as the window's edges don't force the
 * picker aside.
 */
const ARROW_FROM_LEFT = 28;

/**
 * Returns the picker's position in whole pixels: from the window's top left corner, and for the arrow, from
 * the picker's left edge. `highest` is the bottom of the title bar, which would receive the clicks.
 */
export function placeIconPicker(
  trigger: Pick<DOMRect, "left" | "top" | "width">,
  picker: { width: number; height: number },
  windowWidth: number,
  highest: number,
): { left: number; top: number; arrow: number } {
  // For a button at 680 with a width of 40, the center is 700. In a window of 800, a picker of 300
  // may start at 488 at most, so it starts there instead of at 672, and the arrow moves to 212.
  const center = trigger.left + trigger.width / 2;
  // If the window is narrower than the picker, the left margin wins and the picker extends past
  // the right edge.
  const right = Math.max(MARGIN, windowWidth - picker.width - MARGIN);
  const left = Math.min(Math.max(center - ARROW_FROM_LEFT, MARGIN), right);
  return {
    left: Math.round(left),
    top: Math.round(Math.max(highest, trigger.top - GAP - picker.height)),
    arrow: Math.round(Math.min(Math.max(center - left, ARROW_INSET), picker.width - ARROW_INSET)),
  };
}

export function createIconPicker(context: ListContext): IconPicker {
  const { state, dom } = context;
  const { profileIconPickerOverlay: picker, profileIconPickerGrid: grid } = dom;
  let profileId = "";

  function closeProfileIconPicker({ restoreFocus = true } = {}): void {
    // Without this check, a scroll of the list or a closing dialog would move the focus although
    // no picker was open.
    if (picker.hidden) return;
    picker.hidden = true;
    picker.removeAttribute("style");
    if (!restoreFocus) return;
    // The list may have been redrawn with a new button.
    const trigger = dom.profileManagerList.querySelector<HTMLElement>(
      `.profile-avatar[data-profile-id="${CSS.escape(profileId)}"]`,
    );
    trigger?.focus({ preventScroll: true });
  }

  function createChoice(profile: ProfileRecord, icon: GameProfileIcon): HTMLButtonElement {
    const choice = createRowButton(context, {
      className: "profile-icon-choice",
      label: `Use ${icon.label} for ${profile.name}`,
      async onClick() {
        choice.classList.add("is-selecting");
        grid.ariaBusy = "true";
        await context.profiles.selectProfileAvatarPreset(profile, icon.id);
        choice.classList.remove("is-selecting");
        grid.ariaBusy = null;
      },
    });
    choice.title = icon.label;
    // An uploaded picture takes precedence over an icon, so no icon is marked while there is one.
    choice.ariaPressed = String(!profile.avatarPath && profile.avatarPreset === icon.id);
    choice.append(...createAvatarImages(icon.src));
    return choice;
  }

  function createUpload(profile: ProfileRecord): HTMLButtonElement {
    const upload = createRowButton(context, {
      className: "profile-icon-choice profile-icon-choice-custom",
      label: `Upload a custom icon for ${profile.name}`,
      onClick() {
        closeProfileIconPicker({ restoreFocus: false });
        context.profiles.requestProfileAvatarUpload(profile);
      },
    });
    upload.title = "Upload your own icon";
    upload.append(createText("", "+"), createText("", "Yours"));
    return upload;
  }

  // Escape closes only the picker, not the dialog under it.
  picker.addEventListener("keydown", (event) => {
    if (event.key !== "Escape") return;
    event.stopPropagation();
    closeProfileIconPicker();
  });

  return {
    closeProfileIconPicker,

    openProfileIconPicker(profile, trigger) {
      if (!state.auth.user) return;
      profileId = profile.id;
      grid.replaceChildren(
        ...GAME_PROFILE_ICONS.map((icon) => createChoice(profile, icon)),
        createUpload(profile),
      );
      // A choice made before the picker was reopened may still be running and have marked the grid
      // as busy.
      grid.ariaBusy = null;

      const place = trigger.getBoundingClientRect();
      const highest = dom.profileManagerOverlay.getBoundingClientRect().top + MARGIN;
      const room = Math.max(MIN_ROOM, place.top - GAP - highest);
      // With the button at 400 and `highest` at 52, there is room for 337 pixels, which leaves 259
      // for the grid.
      const gridHeight = Math.max(MIN_GRID_HEIGHT, Math.floor(room - HEAD_HEIGHT));
      picker.style.setProperty("--icon-grid-height", `${gridHeight}px`);
      // The order matters: the grid's height determines the picker's size, and a picker that isn't
      // displayed would measure 0 by 0.
      picker.hidden = false;
      const size = picker.getBoundingClientRect();
      const { left, top, arrow } = placeIconPicker(place, size, window.innerWidth, highest);
      picker.style.left = `${left}px`;
      picker.style.top = `${top}px`;
      picker.style.setProperty("--arrow", `${arrow}px`);

      const first = grid.querySelector<HTMLElement>('[aria-pressed="true"]') ?? grid.querySelector("button");
      // The focus must not scroll the profile list, because that would close the picker.
      requestAnimationFrame(() => first?.focus({ preventScroll: true }));
    },
  };
}
