/*
 * Runs the landing page's widgets in a real browser, with the real markup and styles, because
 * focus, scrolling and hover depend on layout. Each test gets a fresh copy of the gate, calls the
 * init function it needs and then acts through user events. The assertions read the resulting DOM
 * state rather than the widgets' internals.
 */
import studioPage from "virtual:studio-page";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import "../../styles.css";
import { showLowerSections } from "../start-up/lower-sections";
import {
  initCompatibleProductsCarousel,
  initFeatureAccordion,
  initLandingHeaderMenus,
} from "./landing-widgets";

/**
 * Parsed once and never shown itself: importing a deep copy keeps one test's changes, such as
 * removed cards, out of the next.
 */
const parts = new DOMParser().parseFromString(studioPage, "text/html");

beforeEach(async () => {
  await page.viewport(1440, 900);
  document.body.className = "is-gate-visible";
  document.body.replaceChildren(document.importNode(parts.querySelector("#connectGate") as Element, true));
  // Awaited so that the init functions run only after this step has finished with the markup.
  await showLowerSections();
});

afterEach(() => document.body.replaceChildren());

describe("feature showcase", () => {
  const cards = () => [...document.querySelectorAll<HTMLElement>(".feature-card")];
  // Gives the first expanded card, or -1 when none is expanded.
  const open = () => cards().findIndex((card) => card.ariaExpanded === "true");

  // The seven cards form a ring: right from 6 leads to 0, and up from 0 leads to 6. The row with
  // "x" shows that focus alone opens nothing, as card 0 stays open while card 2 has the focus.
  test.each([
    { from: 3, key: "{ArrowRight}", opens: 4, focused: 4 },
    { from: 6, key: "{ArrowRight}", opens: 0, focused: 0 },
    { from: 0, key: "{ArrowUp}", opens: 6, focused: 6 },
    { from: 2, key: "{Enter}", opens: 2, focused: 2 },
    { from: 2, key: " ", opens: 2, focused: 2 },
    { from: 2, key: "x", opens: 0, focused: 2 },
  ])("$key on card $from opens card $opens", async ({ from, key, opens, focused }) => {
    initFeatureAccordion();
    expect(open()).toBe(0);
    cards()[from]?.focus();
    const gate = document.querySelector("#connectGate") as HTMLElement;
    // Arrow keys and Space normally scroll, so an unchanged position shows that the widget
    // suppressed that.
    const scrolled = gate.scrollTop;
    await userEvent.keyboard(key);
    expect(open()).toBe(opens);
    expect(document.activeElement).toBe(cards()[focused]);
    expect(gate.scrollTop).toBe(scrolled);
    expect(document.querySelectorAll(".is-feature-active")).toHaveLength(1);
  });

  test("hovering opens a card in wide windows only", async () => {
    initFeatureAccordion();
    await userEvent.hover(cards()[2] as HTMLElement);
    expect(open()).toBe(2);
    // At 700 pixels the hover must leave card 2 open, while a click still switches to card 4.
    await page.viewport(700, 900);
    await userEvent.hover(cards()[4] as HTMLElement);
    expect(open()).toBe(2);
    await userEvent.click(cards()[4] as HTMLElement);
    expect(open()).toBe(4);
  });

  test("a card is identified by its title or its position", () => {
    // Without its heading the second card falls back to its position, counted from 1.
    cards()[1]?.querySelector("h3")?.remove();
    initFeatureAccordion();
    expect(cards()[0]?.ariaLabel).toBe("Tune every press. — open preview");
    expect(cards()[1]?.ariaLabel).toBe("Feature 2 — open preview");
  });
});

test("one header menu is open at a time; Escape closes only that menu", async () => {
  const add = (name: string) => {
    const menu = document.createElement("details");
    menu.className = "landing-menu-dropdown";
    menu.innerHTML = `<summary>${name}</summary><button type="button">Entry</button>`;
    document.querySelector(".gate-header")?.append(menu);
    return menu;
  };
  const [first, second] = [add("First"), add("Second")];
  initLandingHeaderMenus();
  const studioEscape = vi.fn();
  // Records whether a key press gets as far as the document, where Studio's own Escape handling
  // listens.
  document.addEventListener("keydown", studioEscape);

  await userEvent.click(first.querySelector("summary") as HTMLElement);
  await userEvent.click(second.querySelector("summary") as HTMLElement);
  // Waits, because a details element reports its toggling asynchronously.
  await vi.waitFor(() => expect([first.open, second.open]).toEqual([false, true]));
  await userEvent.click(second.querySelector("button") as HTMLElement);
  expect(second.open).toBe(true);

  await userEvent.keyboard("{Escape}");
  expect(second.open).toBe(false);
  expect(document.activeElement).toBe(second.querySelector("summary"));
  // The Escape that closes a menu must stop there; the next one finds no open menu and passes
  // through.
  expect(studioEscape).not.toHaveBeenCalled();
  await userEvent.keyboard("{Escape}");
  expect(studioEscape).toHaveBeenCalledOnce();

  first.open = true;
  await userEvent.click(document.querySelector(".gate-eyebrow") as HTMLElement);
  expect(first.open).toBe(false);
  document.removeEventListener("keydown", studioEscape);
});

test("the carousel follows the hero, turns by one card and stops at both ends", async () => {
  initCompatibleProductsCarousel();
  const track = document.querySelector(".compatible-products-grid") as HTMLElement;
  const [previous, next] = ["prev", "next"].map(
    (name) => document.querySelector(`[data-compatible-${name}]`) as HTMLButtonElement,
  ) as [HTMLButtonElement, HTMLButtonElement];
  const disabled = () => [previous.disabled, next.disabled];
  // Finds the first card that starts at or after the left edge of the visible part. The 2 pixels
  // absorb rounding in the scroll position.
  const leftCard = () =>
    [...track.children].findIndex(
      (card) => (card as HTMLElement).offsetLeft >= track.scrollLeft + track.offsetLeft - 2,
    );

  expect(document.querySelector(".gate-hero + .compatible-products")).not.toBeNull();
  // The buttons follow the scroll position, which settles over time, so each state is polled
  // instead of read once.
  await vi.waitFor(() => expect(disabled()).toEqual([true, false]));

  await userEvent.click(next);
  await vi.waitFor(() => expect([leftCard(), ...disabled()]).toEqual([1, false, false]));

  track.scrollTo({ left: track.scrollWidth, behavior: "instant" });
  await vi.waitFor(() => expect(disabled()).toEqual([false, true]));

  // Two cards leave nothing to scroll, so both ends are reached at once. The narrower viewport
  // causes a resize after the removal.
  while (track.children.length > 2) track.lastElementChild?.remove();
  await page.viewport(1400, 900);
  await vi.waitFor(() => expect(disabled()).toEqual([true, true]));
});
