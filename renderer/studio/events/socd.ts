import { keepFocus } from "../core/button-feedback";
import type { Studio } from "../core/page";
import { bindAll } from "./bind";

/** Pairs of opposing keys: the switch, the saved pairs and the editor. */
export function bindSocd(studio: Studio): void {
  const { dom, page } = studio;
  const { socdPowerToggle: toggle } = dom;

  async function switchPower(): Promise<void> {
    const refocus = keepFocus(toggle);
    toggle.disabled = true;
    toggle.setAttribute("aria-busy", "true");
    try {
      await page.applySocdPower(toggle.checked);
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
    if ("socdSelect" in button.dataset) return page.selectSocdRule(slot);
    const task = "socdRead" in button.dataset ? page.readSocdSlot : page.deleteSocd;
    return page.runButtonFeedback(button, () => task(slot), page.renderSocdSummary);
  }

  bindAll(studio, [
    [toggle, "change", switchPower],
    [dom.socdList, "click", pressSlot],
    [dom.newSocdButton, "click", page.startNewSocdRule],
    [dom.socdKey1, "change", page.editSocdRule],
    [dom.socdKey2, "change", page.editSocdRule],
    [
      dom.applySocdButton,
      "click",
      () => page.runButtonFeedback(dom.applySocdButton, page.applySocd, page.renderSocdSummary),
    ],
  ]);
}
