/*
 * Connects the SOCD section's controls to the editor and the rules. Choosing and editing go to the
 * editor alone, while reading, deleting and saving a rule run under the clicked button's feedback.
 * The switch has no such feedback and is locked during its write instead.
 */
import { bindAll } from "../../core/bind";
import { keepFocus } from "../../core/button-feedback";
import type { Studio } from "../../core/page";
import type { SocdEditor } from "./editor";
import type { SocdRules } from "./rules";

/** Binds the SOCD section's switch, its list of saved rules and its editor. */
export function bindSocdControls(studio: Studio, editor: SocdEditor, rules: SocdRules): void {
  const { dom, page } = studio;
  const { socdPowerToggle: toggle } = dom;

  async function switchPower(): Promise<void> {
    // Taken before the switch is disabled, since a disabled control can lose focus.
    const refocus = keepFocus(toggle);
    toggle.disabled = true;
    toggle.setAttribute("aria-busy", "true");
    try {
      await rules.applySocdPower(toggle.checked);
    } finally {
      toggle.disabled = false;
      toggle.removeAttribute("aria-busy");
      refocus();
    }
  }

  function pressSlot({ target }: MouseEvent): unknown {
    const button = target instanceof Element && target.closest("button");
    if (!button) return;
    const slot = Number(button.closest<HTMLElement>("[data-socd-slot]")?.dataset.socdSlot);
    if ("socdSelect" in button.dataset) return editor.selectSocdRule(slot);
    // A button with neither mark deletes its slot, so a new kind of button in this list needs its
    // own case first.
    const task = "socdRead" in button.dataset ? rules.readSocdSlot : rules.deleteSocd;
    return page.core.runButtonFeedback(button, () => task(slot), editor.renderSocdSummary);
  }

  bindAll(studio, [
    [toggle, "change", switchPower],
    [dom.socdList, "click", pressSlot],
    [dom.newSocdButton, "click", editor.startNewSocdRule],
    [dom.socdKey1, "change", editor.editSocdRule],
    [dom.socdKey2, "change", editor.editSocdRule],
    [
      dom.applySocdButton,
      "click",
      () => {
        // The first rule can be saved without a click on "New rule".
        editor.editSocdRule();
        // `editSocdRule` clears this button's previous feedback, so it has to come before the new
        // run.
        return page.core.runButtonFeedback(dom.applySocdButton, rules.applySocd, editor.renderSocdSummary);
      },
    ],
  ]);
}
