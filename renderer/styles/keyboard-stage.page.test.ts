/*
 * Measures the keyboard page at window sizes from 400 to 2560 pixels wide, to keep the board, the
 * panels and the palettes from overlapping or leaving the window. The app's scripts don't run
 * here, so `openStudio` and `openTab` set the classes and data attributes themselves, and `box`
 * reads the resulting positions. The window size and the `html` element outlive a test, while
 * `openStudio` replaces the content of the body.
 */
import "../styles.css";
import "../styles-keyboards.css";
import html from "virtual:studio-page";
import { expect, test } from "vitest";
import { page } from "vitest/browser";

const TABS = ["trigger", "keymap", "lighting", "socd", "performance", "gamepad"];

function openStudio(): void {
  document.body.innerHTML = new DOMParser().parseFromString(html, "text/html").body.innerHTML;
  document.body.className = "is-studio-open";
  document.body.dataset.deviceFamily = "he-keyboard";
}

function openTab(tab: string): void {
  document.body.dataset.activeTab = tab;
  for (const panel of document.querySelectorAll<HTMLElement>(".panel")) {
    panel.classList.toggle("is-visible", panel.dataset.panel === tab);
  }
}

function box(selector: string): DOMRect {
  return (document.querySelector(selector) as Element).getBoundingClientRect();
}

test.each([
  [1100, 700],
  [1440, 900],
  [2560, 1440],
])("at %i x %i the board keeps its place and the main actions stay visible", async (width, height) => {
  await page.viewport(width, height);
  openStudio();
  const board = box("#keyboardCanvas");
  const strip = box(".analog-strip");
  // With 0 digits, the widths may differ by less than half a pixel.
  expect(board.width).toBeCloseTo(strip.width, 0);

  for (const tab of TABS) {
    openTab(tab);
    expect(box("#keyboardCanvas"), tab).toEqual(board);
    const actions = document.querySelector(".panel.is-visible .panel-actions");
    if (!actions) continue;
    const long = document.createElement("div");
    // A spacer taller than the window would push the actions out of view if they simply followed
    // the panel's content.
    long.style.height = "2000px";
    actions.before(long);
    expect(actions.getBoundingClientRect().bottom, tab).toBeLessThanOrEqual(height);
  }

  const palette = document.querySelector("#remapPalette") as HTMLElement;
  palette.hidden = false;
  expect(box("#remapPalette").top).toBeGreaterThan(board.bottom);
  expect(box("#remapPalette").bottom).toBeLessThan(strip.top);
});

test.each([
  [960, 600],
  [960, 700],
  [1099, 640],
  [1240, 600],
  [1440, 900],
])("at %i x %i the key tuner fits under the keys", async (width, height) => {
  await page.viewport(width, height);
  openStudio();
  openTab("trigger");
  (document.querySelector("#triggerPalette") as HTMLElement).hidden = false;
  // The tuner may use only the space between the board's lower edge and that of its wrapper.
  const room = box(".keyboard-wrap").bottom - box("#keyboardCanvas").bottom;
  expect(box("#triggerPalette").height).toBeLessThan(room);
});

test.each([
  [1100, 700],
  [1240, 820],
  [1400, 900],
  [1440, 900],
])("at %i x %i the longest texts about a key fit next to its meter", async (width, height) => {
  await page.viewport(width, height);
  openStudio();
  const status = document.querySelector(".trigger-status") as HTMLElement;
  for (const text of ["Single threshold", "RT line 2.88 mm"]) {
    status.children[0]?.replaceChildren(text);
    // `scrollWidth` exceeds `clientWidth` as soon as the text is too wide.
    expect(status.scrollWidth, text).toBeLessThanOrEqual(status.clientWidth);
  }
});

test.each([
  [960, 900],
  [768, 1024],
  [400, 800],
])("at %i x %i all keys, the account and the panel can be reached", async (width, height) => {
  await page.viewport(width, height);
  openStudio();
  openTab("keymap");
  const panel = box(".inspector");
  for (const selector of ["#keyboardCanvas", ".topbar .account-pill", "#clearSelectionButton"]) {
    const { left, right, top, bottom } = box(selector);
    expect([left >= 0, right <= width, top >= 0, bottom <= height], selector).toEqual(Array(4).fill(true));
    // The panel may sit beside the control or below it, so one of the two conditions is enough.
    expect(right <= panel.left || bottom <= panel.top, selector).toBe(true);
  }
  expect(panel.right).toBeLessThanOrEqual(width);
  await page.viewport(1440, 900);
});

test("the page itself doesn't scroll under the desktop window's title bar", async () => {
  await page.viewport(1440, 900);
  openStudio();
  document.documentElement.classList.add("is-desktop-app");
  expect(box(".app-shell .rail").top).toBe(40);
  // With a document exactly as tall as the window, there is nothing to scroll.
  expect(document.scrollingElement?.scrollHeight).toBe(900);
  // The class is on the root element, which `openStudio` doesn't replace, so it would otherwise
  // carry over to later tests.
  document.documentElement.classList.remove("is-desktop-app");
});
