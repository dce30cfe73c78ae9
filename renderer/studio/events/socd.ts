/*
 * Connects the controls for opposing key pairs to the functions in page.socd. Clicks inside the
 * saved list go through one delegated handler that reads the slot and the task from data
 * attributes. Both power changes and slot tasks block or mark their control while the work runs.
 */
import { bindAll } from "../core/bind";
import { keepFocus } from "../core/button-feedback";
import type { Studio } from "../core/page";

/** Pairs of opposing keys: the switch, the saved pairs and the editor. */
export function bindSocd(studio: Studio): void {
  const { dom, page } = studio;
  const { socdPowerToggle: toggle } = dom;

  async function switchPower(): Promise<void> {
    const refocus = keepFocus(toggle);
    toggle.disabled = true;
    toggle.setAttribute("aria-busy", "true");
    try {
      await page.socd.applySocdPower(toggle.checked);
    } finally {
      // This also runs when the write fails. Enabling comes before refocus because a disabled
      // control can't take focus.
      toggle.disabled = false;
      toggle.removeAttribute("aria-busy");
      refocus();
    }
  }

  function pressSlot({ target }: MouseEvent): unknown {
    const button = target instanceof Element && target.closest("button");
    if (!button) return;
    const slot = Number(button.closest<HTMLElement>("[data-socd-slot]")?.dataset.socdSlot);
    if ("socdSelect" in button.dataset) return page.socd.selectSocdRule(slot);
    // Any button that marks neither select nor read counts as delete, so a new kind of button
    // needs its own branch first.
    const task = "socdRead" in button.dataset ? page.socd.readSocdSlot : page.socd.deleteSocd;
    return page.core.runButtonFeedback(button, () => task(slot), page.socd.renderSocdSummary);
  }

  bindAll(studio, [
    [toggle, "change", switchPower],
    [dom.socdList, "click", pressSlot],
    [dom.newSocdButton, "click", page.socd.startNewSocdRule],
    [dom.socdKey1, "change", page.socd.editSocdRule],
    [dom.socdKey2, "change", page.socd.editSocdRule],
    [
      dom.applySocdButton,
      "click",
      () =>
        page.core.runButtonFeedback(dom.applySocdButton, page.socd.applySocd, page.socd.renderSocdSummary),
    ],
  ]);
}
