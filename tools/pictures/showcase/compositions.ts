import { Briefcase, Car, CloudCheck, Copy, Crosshair, Keyboard, Pencil, Swords, Trash2 } from "lucide-static";
import type { Studio } from "./studio";

const PROMPT =
  "steady reach, trigger press foam release travel; layer quiet spring magnet sensor clean, keycap rapid";
const TYPED = PROMPT.indexOf("layer");
const MISTYPED = [PROMPT.indexOf("h,"), PROMPT.indexOf("ase")];

/** Fills the empty page of the typing test: two errors, in the middle of a press. */
export async function composeTypingTest({ page }: Studio): Promise<void> {
  const looks = [...PROMPT].map((letter, place) => {
    if (place >= TYPED) return [letter, place === TYPED ? "is-current" : ""];
    return [letter, MISTYPED.includes(place) ? "is-wrong" : "is-correct"];
  });
  await page.evaluate((letters) => {
    const spans = letters.map(([letter = "", look]) => {
      const span = document.createElement("span");
      span.className = `typing-char ${look}`;
      span.textContent = letter;
      return span;
    });
    const test = document.querySelector<HTMLElement>("#typingWrap");
    test?.querySelector("#typingText")?.replaceChildren(...spans);
    test?.querySelector<HTMLElement>("#typingInput")?.focus();
    test?.style.setProperty("--typing-pressure", "64%");
  }, looks);
}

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
