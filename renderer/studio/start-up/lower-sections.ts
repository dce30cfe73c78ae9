import { pageDrawn } from "../../ui/page-drawn";

/**
 * Shows what is below the hero, each section in a frame of its own. They take the browser as long as the hero does, so
 * the first picture doesn't wait for them.
 */
export async function showLowerSections(): Promise<void> {
  for (const section of document.querySelectorAll<HTMLElement>(".connect-gate > [hidden]")) {
    section.hidden = false;
    await pageDrawn();
  }
}
