/*
 * Connects the buttons and fields of the section to the actions handed in. Button tasks run with
 * shared feedback, and tasks that read the keyboard first wait for a check of earlier changes and
 * don't start if it fails. The four advanced key types get the same set of bindings, each looked
 * up in its own drawer.
 */
import { type Binding, bindAll } from "../../core/bind";
import type { Studio } from "../../core/page";
import type { AdvancedRemapAvailability } from "./availability";
import type { Combos } from "./combos";
import { ADVANCED_MODES } from "./forms";
import type { Macros } from "./macros";
import type { AdvancedSlots } from "./slots";

/** Actions that only the controls start. */
type Actions = Combos &
  Pick<AdvancedRemapAvailability, "endAdvancedTicks"> &
  Pick<Macros, "applyMacro" | "deleteMacro"> &
  Pick<AdvancedSlots, "applyAdvancedKey" | "deleteAdvancedKey" | "showNamedSlot">;

/** Binds the controls under "Advanced remaps". */
export function bindAdvancedControls(studio: Studio, actions: Actions): void {
  // The handlers look up page.advanced when a button is pressed, not here, because
  // createAdvancedRemaps binds the controls before it returns its methods.
  const { dom, page } = studio;

  /** The button itself shows whether the task is running and whether it succeeded. */
  const press = (button: HTMLButtonElement | null, task: () => Promise<boolean>): Binding => [
    button,
    "click",
    () => page.core.runButtonFeedback(button, task, page.advanced.renderAdvancedRemapAvailability),
  ];

  /** Like `press`, for tasks that show what the keyboard stores. It may have lost the last change, which is checked first. */
  const read = (button: HTMLButtonElement | null, task: () => Promise<boolean>): Binding =>
    press(button, async () => (await page.readIn.changesChecked()) && task());

  // Input events bubble, so one listener on the section serves the ranges inside it. The check of
  // the target leaves out selects and number fields.
  function slide({ target }: Event): void {
    if (target instanceof HTMLInputElement && target.type === "range")
      page.ranges.updateRangeProgress(target);
  }

  bindAll(studio, [
    press(dom.applyComboButton, actions.applyComboKey),
    press(dom.applyMacroButton, actions.applyMacro),
    read(dom.readMacroButton, () => page.advanced.readMacros()),
    press(dom.deleteMacroButton, actions.deleteMacro),
    [dom.advancedRemaps, "input", slide],
    [dom.advancedRemaps, "input", actions.endAdvancedTicks],
    [dom.advancedRemaps, "change", actions.endAdvancedTicks],
    ...ADVANCED_MODES.flatMap((mode) => {
      // The search for buttons and fields starts at the drawer because the types share action and
      // field names.
      const drawer = dom.advancedRemaps.querySelector(`[data-advanced-mode="${mode}"]`);
      const button = (action: string) =>
        drawer?.querySelector<HTMLButtonElement>(`[data-advanced-action="${action}"]`) ?? null;
      // The slot field uses change, not input, so that typing 12 doesn't load slot 1 on the way.
      return [
        press(button("bind"), () => actions.applyAdvancedKey(mode)),
        read(button("read"), () => page.advanced.readAdvancedKeys()),
        press(button("delete"), () => actions.deleteAdvancedKey(mode)),
        [
          drawer?.querySelector('[data-advanced-field="slot"]'),
          "change",
          () => actions.showNamedSlot(mode),
        ] as const,
      ];
    }),
  ]);
}
