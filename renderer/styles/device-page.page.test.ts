/*
 * Measures device pages in a browser, with the app's markup and stylesheets but without its
 * scripts. Each test begins with a new copy of the page, sets the window size, and then calls
 * `open` to show one workspace before it measures anything.
 */
import "../styles.css";
import "../styles-device-pages.css";
import html from "virtual:studio-page";
import { beforeEach, expect, test } from "vitest";
import { page } from "vitest/browser";

beforeEach(() => {
  // Scripts inserted through `innerHTML` don't run, so the markup stays as it is until a test
  // changes it.
  document.body.innerHTML = new DOMParser().parseFromString(html, "text/html").body.innerHTML;
  document.body.className = "is-studio-open";
});

/** Shows a device page and one of its panels, with the parts that only some devices have. */
function open(workspace: string, panel: string): HTMLElement {
  for (const region of document.querySelectorAll<HTMLElement>(".app-shell > :not(.rail), #deviceHub > *")) {
    region.hidden = region.id !== "deviceHub" && region.id !== workspace;
  }
  const shown = document.querySelector(`#${workspace} ${panel}`) as HTMLElement;
  shown.classList.add("is-visible");
  for (const part of [shown, ...shown.querySelectorAll<HTMLElement>("[hidden]")]) part.hidden = false;
  return shown;
}

test.each([
  [390, 800],
  [720, 450],
  [960, 640],
])("at %i x %i nothing covers the control with the keyboard's focus", async (width, height) => {
  await page.viewport(width, height);
  const panel = open("tormakMouseWorkspace", '[data-mouse-panel="buttons"]');
  const all = [...panel.querySelectorAll<HTMLButtonElement>("button, input, select")];
  const controls = all.filter((control) => control.checkVisibility());
  expect(controls).not.toHaveLength(0);
  // The filter also prepares each control: it is enabled, scrolled into view and then probed at
  // its centre. An icon inside a button counts as the button, while a point outside the window
  // finds no element and counts as covered.
  const covered = controls.filter((control) => {
    control.disabled = false;
    control.scrollIntoView({ block: "nearest" });
    const { x, y, width, height } = control.getBoundingClientRect();
    return !control.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  });
  expect(covered.map((control) => control.id)).toEqual([]);
});

test("in a narrow window, the header doesn't grow if the panel is short", async () => {
  await page.viewport(390, 1600);
  open("ovCordaWorkspace", ".device-panel");
  const header = document.querySelector("#ovCordaWorkspace > header") as HTMLElement;
  const stretched = header.offsetHeight;
  expect(stretched).not.toBe(0);
  // At its natural height, the header must measure the same as before; any difference is spare
  // height that the layout gave to it.
  header.style.height = "max-content";
  expect(stretched).toBe(header.offsetHeight);
});
