/*
 * Connects the controls for combos, macros and the advanced modes to the page functions that carry
 * them out. Buttons go through press, which runs the task with feedback on the button and hands
 * over the function that renders availability.
 */
import { ADVANCED_MODES } from "../../he-workspace/advanced/forms";
import { type Binding, bindAll } from "../core/bind";
import type { Studio } from "../core/page";

/** Combos, macros and the behaviours that share a pool of slots. */
export function bindAdvancedRemaps(studio: Studio): void {
  const { dom, page } = studio;

  /** The button tells how it goes. */
  const press = (button: HTMLButtonElement | null, task: () => Promise<boolean>): Binding => [
    button,
    "click",
    () => page.core.runButtonFeedback(button, task, page.advanced.renderAdvancedRemapAvailability),
  ];

  // Listens on the container, so it gets the input events of every field inside and lets through
  // just the sliders.
  function slide({ target }: Event): void {
    if (target instanceof HTMLInputElement && target.type === "range")
      page.ranges.updateRangeProgress(target);
  }

  bindAll(studio, [
    press(dom.applyComboButton, page.advanced.applyComboKey),
    press(dom.applyMacroButton, page.advanced.applyMacro),
    press(dom.readMacroButton, page.advanced.readMacros),
    press(dom.deleteMacroButton, page.advanced.deleteMacro),
    [dom.advancedRemaps, "input", slide],
    [dom.advancedRemaps, "input", page.advanced.endAdvancedTicks],
    [dom.advancedRemaps, "change", page.advanced.endAdvancedTicks],
    ...ADVANCED_MODES.flatMap((mode) => {
      const drawer = dom.advancedRemaps.querySelector(`[data-advanced-mode="${mode}"]`);
      // The drawers use the same action names, so the search stays within one drawer. A missing
      // drawer or button gives null, which press accepts.
      const button = (action: string) =>
        drawer?.querySelector<HTMLButtonElement>(`[data-advanced-action="${action}"]`) ?? null;
      return [
        press(button("bind"), () => page.advanced.applyAdvancedKey(mode)),
        press(button("read"), page.advanced.readAdvancedKeys),
        press(button("delete"), () => page.advanced.deleteAdvancedKey(mode)),
        [
          drawer?.querySelector('[data-advanced-field="slot"]'),
          "change",
          () => page.advanced.showNamedSlot(mode),
        ] as const,
      ];
    }),
  ]);
}
