import { Briefcase, Car, CloudCheck, Copy, Crosshair, Keyboard, Pencil, Swords, Trash2 } from "lucide-static";
import type { Studio } from "./studio";

const PROFILES = {
  "Default profile": Keyboard,
  Ranked: Crosshair,
  Arena: Swords,
  Work: Briefcase,
  Racing: Car,
};
const ACTIVE = "Ranked";

/** Fills the empty profile menu, and shows nothing else. */
export async function composeProfiles({ page }: Studio): Promise<void> {
  const rows = Object.entries(PROFILES).map(
    ([name, picture], place) => `<div class="profile-row${name === ACTIVE ? " is-active" : ""}">
  <span class="profile-sync" data-state="synced">${icon(CloudCheck)}</span>
  <span class="profile-avatar">${icon(picture)}</span>
  <span class="profile-row-name">${name}</span>
  ${place ? [Pencil, Copy, Trash2].map((action) => `<span class="icon-button">${icon(action)}</span>`).join("") : ""}
</div>`,
  );
  await page.evaluate((markup) => {
    const menu = document.querySelector<HTMLElement>("#profileSelectMenu");
    const studio = document.querySelector<HTMLElement>(".app-shell");
    if (!menu || !studio) throw new Error("The page has no profile menu.");
    menu.innerHTML = markup;
    menu.parentElement?.classList.add("is-open");
    // Alone on the card, which has no depth to float over
    Object.assign(studio.style, { visibility: "hidden" });
    Object.assign(menu.style, { visibility: "visible", boxShadow: "none" });
  }, rows.join(""));
}

function icon(drawing: string): string {
  return drawing.replace('class="', 'class="icon ');
}
