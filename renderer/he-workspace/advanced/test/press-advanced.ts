/*
 * Gives page tests one function for each remap button, so that they need neither the markup nor
 * its selectors.
 */
import type { Studio } from "../../../core/page";
import { press } from "../../../core/test/press";
import type { AdvancedMode } from "../forms";

/** For page tests: presses the buttons under "Advanced remaps". Each returns whether it succeeded. */
export function pressAdvanced({ dom }: Pick<Studio, "dom">) {
  // Looks the button up at each call, so a test can switch modes or redraw the section in between.
  // A mode without that button yields null.
  const action = (mode: AdvancedMode, name: string) =>
    dom.advancedRemaps.querySelector<HTMLButtonElement>(
      `[data-advanced-mode="${mode}"] [data-advanced-action="${name}"]`,
    );
  return {
    applyComboKey: () => press(dom.applyComboButton),
    applyMacro: () => press(dom.applyMacroButton),
    readMacros: () => press(dom.readMacroButton),
    deleteMacro: () => press(dom.deleteMacroButton),
    applyAdvancedKey: (mode: AdvancedMode) => press(action(mode, "bind")),
    readAdvancedKeys: (mode: AdvancedMode) => press(action(mode, "read")),
    deleteAdvancedKey: (mode: AdvancedMode) => press(action(mode, "delete")),
  };
}
