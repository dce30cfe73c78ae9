/*
 * Lays out one keyboard in a real browser with its letter keys remapped to long-named actions, and
 * checks in the trigger section that no visible legend line overlaps the trigger points or the dot
 * of a remapped key. The test fills the page's state, opens the section, waits for the layout and
 * then measures boxes on the screen. The style sheets are imported because the positions depend on
 * them.
 */
import "../../styles.css";
import "../../styles-keyboards.css";
import { expect, test } from "vitest";
import { page as browser } from "vitest/browser";
import library from "../../public/data/keys.json";
import rawLayout from "../../public/data/layouts/DT61USQMHMHEPLRGB.json";
import { DT61_PL_LAYOUT } from "../../registry";
import { openTestPage } from "../../studio/test/page";
import { normalizeLayout } from "../keys/layout";
import { remapKeyByCode } from "../keys/library";

const LONG = [
  "BrowserFavorites",
  "MouseLeft",
  "BrowserRefresh",
  "LaunchApplication2",
  "MouseScrollUp",
  "Desktop",
];

interface Box {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/**
 * Boxes must share more than one pixel both across and down, so edges that touch or are rounded
 * don't count. Spans of 0 to 10 and 9 to 20 share just 1 and don't meet.
 */
const meet = (one: Box, other: Box) =>
  Math.min(one.right, other.right) - Math.max(one.left, other.left) > 1 &&
  Math.min(one.bottom, other.bottom) - Math.max(one.top, other.top) > 1;

/** Returns the lines of a legend that are visible in its box. */
function visibleLines(label: Element): Box[] {
  const range = document.createRange();
  range.selectNodeContents(label);
  const { bottom } = label.getBoundingClientRect();
  // A range gives one rectangle per line of text, even for lines that the label cuts off, so those
  // starting at its lower edge are dropped. A line is also taller than its letters: one that
  // starts at 50 and is 10 high counts as 52 to 58.
  return [...range.getClientRects()]
    .filter((line) => line.top < bottom - 2)
    .map(({ left, right, top, height }) => ({
      left,
      right,
      top: top + height * 0.2,
      bottom: top + height * 0.8,
    }));
}

test.each([
  [1240, 820],
  [1440, 900],
  [1920, 1080],
])("at %i x %i long legends leave room for the dot and the trigger points", async (width, height) => {
  await browser.viewport(width, height);
  const { state, page } = openTestPage({
    trigger: { triggerPointValues: () => ({ actuation: "2.25", rapid: "0.55" }) },
  });
  document.body.classList.add("is-studio-open");
  document.body.dataset.deviceFamily = "he-keyboard";
  Object.assign(state, { layoutName: DT61_PL_LAYOUT, fixedGroups: library.keysConfig });
  state.layout = normalizeLayout(rawLayout, DT61_PL_LAYOUT);
  const letters = state.layout.keys.filter(({ code }) => /^Key[A-Z]$/.test(code));
  for (const [place, { index }] of letters.entries()) {
    // The six names repeat, so the seventh letter key gets the first name again.
    const action = remapKeyByCode(state, LONG[place % LONG.length] ?? "");
    if (action) state.keyMaps.default.set(index, { ...action });
  }
  page.navigation.setTab("trigger");
  await document.fonts.ready;
  // Loaded fonts don't yet mean a finished layout. Work that waits for the next animation frame
  // has to run before anything is measured.
  await new Promise((resolve) => setTimeout(resolve, 100));

  const spoiled = letters.flatMap(({ index }) => {
    const cap = state.keyButtonCache.get(index) as HTMLElement;
    const label = cap.querySelector(".keycap-label") as Element;
    const points = cap.querySelector(".keycap-trigger-points")?.getBoundingClientRect() as Box;
    const { right, top, width } = cap.getBoundingClientRect();
    // A pseudo-element can't be asked for its rectangle, so the dot's box is built from its
    // computed style and the cap's corner.
    const style = getComputedStyle(cap, "::before");
    // Computed lengths ignore the canvas's scale, but the measured rectangles include it. If a cap
    // 40 wide appears 60 wide, "6px" becomes 9.
    const pixels = (length: string) => Number.parseFloat(length) * (width / cap.offsetWidth);
    const dot = {
      left: right - pixels(style.right) - pixels(style.width),
      right: right - pixels(style.right),
      top: top + pixels(style.top),
      bottom: top + pixels(style.top) + pixels(style.height),
    };
    const lines = visibleLines(label);
    // Collects the legend's text instead of a count, so a failure names the words that don't fit.
    return lines.some((line) => meet(line, points) || meet(line, dot)) ? [label.textContent] : [];
  });
  expect(spoiled).toEqual([]);
});
