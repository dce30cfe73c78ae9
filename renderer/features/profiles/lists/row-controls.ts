/*
 * Creates the building blocks that both profile lists share: rows, texts, and buttons with text or
 * an icon. The other button functions go through createRowButton, so they all treat double clicks,
 * labels and errors in the same way. The elements are drawn anew each time and passed to redraw,
 * which relies on the profile id that createProfileRow stores on a row.
 */
import type { ProfileRecord } from "../../../core/state/profiles";
import { errorMessage } from "../../../core/texts";
import { lineIcon } from "../../../ui/line-icon";
import { profileDriverForModel } from "../drivers";
import type { ListContext } from "./parts";

/** Outlines on a 24 × 24 grid, based on Lucide. */
const ICONS = {
  settings:
    "M9.671 4.136a2.34 2.34 0 0 1 4.659 0 2.34 2.34 0 0 0 3.319 1.915 2.34 2.34 0 0 1 2.33 4.033 2.34 2.34 0 0 0 0 3.831 2.34 2.34 0 0 1-2.33 4.033 2.34 2.34 0 0 0-3.319 1.915 2.34 2.34 0 0 1-4.659 0 2.34 2.34 0 0 0-3.32-1.915 2.34 2.34 0 0 1-2.33-4.033 2.34 2.34 0 0 0 0-3.831A2.34 2.34 0 0 1 6.35 6.051a2.34 2.34 0 0 0 3.319-1.915M15 12a3 3 0 1 1-6 0 3 3 0 0 1 6 0",
  rename:
    "M21.174 6.812a1 1 0 0 0-3.986-3.987L3.842 16.174a2 2 0 0 0-.5.83l-1.321 4.352a.5.5 0 0 0 .623.622l4.353-1.32a2 2 0 0 0 .83-.497zM15 5l4 4",
  duplicate:
    "M10 8h10a2 2 0 0 1 2 2v10a2 2 0 0 1-2 2H10a2 2 0 0 1-2-2V10a2 2 0 0 1 2-2zM4 16c-1.1 0-2-.9-2-2V4c0-1.1.9-2 2-2h10c1.1 0 2 .9 2 2",
  delete:
    "M10 11v6M14 11v6M19 6v14a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2V6M3 6h18M8 6V4a2 2 0 0 1 2-2h4a2 2 0 0 1 2 2v2",
  save: "M20 6 9 17l-5-5",
} as const;

interface RowButton {
  /** Label for screen readers, if the text isn't enough. */
  label?: string;
  /**
   * Buttons with an icon leave this empty and depend on their label.
   */
  text?: string;
  className?: string;
  disabled?: boolean;
  /**
   * May return a promise, which is awaited so that a late failure is logged too.
   */
  onClick(): unknown;
}

/** Creates a button. Errors of its action are logged, so that the user sees them. */
export function createRowButton(
  { page }: ListContext,
  { label, text = "", className = "", disabled = false, onClick }: RowButton,
): HTMLButtonElement {
  const button = document.createElement("button");
  // Inside a form, a button submits by default. The save button of the name editor would then save
  // twice.
  button.type = "button";
  button.className = className;
  button.textContent = text;
  button.disabled = disabled;
  // The label serves as the tooltip and as the name for screen readers.
  if (label) {
    button.title = label;
    button.ariaLabel = label;
  }
  button.addEventListener("click", async ({ detail }) => {
    // A double click counts as one click.
    if (detail > 1) return;
    try {
      // The await catches errors thrown at once as well as rejected promises. The button isn't
      // disabled in the meantime, so a later single click starts the action again.
      await onClick();
    } catch (error) {
      page.core.log("Action failed", errorMessage(error));
    }
  });
  return button;
}

export function createProfileActionButton(
  context: ListContext,
  { icon, className = "", ...button }: RowButton & { icon: keyof typeof ICONS; label: string },
): HTMLButtonElement {
  // The trim removes the space that is left if no further class is given.
  const control = createRowButton(context, { ...button, className: `icon-button ${className}`.trim() });
  control.append(lineIcon(ICONS[icon]));
  return control;
}

/** Returns no button for devices that can't be reset. */
export function createFactoryResetButtons(context: ListContext): HTMLButtonElement[] {
  const { page, profiles } = context;
  // Only an explicit false hides the button. A model without a driver, or a driver that doesn't
  // say, still gets it.
  if (profileDriverForModel(page, profiles.currentProfileModelKey())?.factoryReset === false) return [];
  return [
    createRowButton(context, {
      className: "button is-text",
      text: "Factory Reset",
      label: "Factory reset keyboard",
      disabled: profiles.factoryResetIsRunning(),
      // The reset concerns the connected device and not one profile, so no id is passed.
      onClick: () => profiles.factoryResetKeyboard(),
    }),
  ];
}

/** Creates a row for either list, with its content from left to right. */
export function createProfileRow(
  { id }: ProfileRecord,
  classes: Readonly<Record<string, boolean>>,
  parts: readonly HTMLElement[],
): HTMLElement {
  const row = document.createElement("div");
  row.className = "profile-row";
  // For example, is-active true and is-default false give the classes "profile-row is-active".
  for (const [name, holds] of Object.entries(classes)) row.classList.toggle(name, holds);
  // The id lets redraw match a new row with the one on screen, and beginProfileRename find the
  // field to focus.
  row.dataset.profileId = id;
  row.append(...parts);
  return row;
}

export function createText(className: string, text: string): HTMLElement {
  const element = document.createElement("span");
  element.className = className;
  // Names are set as text, so markup characters in them are shown as typed.
  element.textContent = text;
  return element;
}
