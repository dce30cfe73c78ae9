import { pageDrawn } from "../../ui/page-drawn";
import { holdEarlyClicks } from "./early-clicks";
import { showLowerSections } from "./lower-sections";

/** The page's large script. */
interface StudioScript {
  openStudio(buttonsWork: () => void): Promise<void>;
}

/**
 * Loads and runs the page's large script once the browser has drawn the page. Clicks until then aren't lost. This file
 * imports little, so that it runs as soon as the user sees the buttons.
 */
export async function loadStudio(load: () => Promise<StudioScript>): Promise<void> {
  const letClicksThrough = holdEarlyClicks();
  await pageDrawn();
  void showLowerSections();
  try {
    const { openStudio } = await load();
    await openStudio(letClicksThrough);
  } catch (error) {
    reportError(error);
    document.body.dataset.gatePhase = "error";
    const status = document.getElementById("gateStatus");
    if (status) status.textContent = "Orvanta Studio didn't load completely. Reload the page.";
  }
}
