import { $, $$ } from "../../core/dom";

/** The widgets of the landing page. Each is set up once and does nothing if the page lacks its elements. */

const HOVER_OPENS = "(min-width: 721px)";
const STEPS: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 };
/** Tolerance in pixels: scroll positions can be off by a fraction when a card has snapped. */
const SNAP_TOLERANCE = 2;

/** Keeps one feature card open at a time. */
export function initFeatureAccordion(): void {
  const cards = $$(".feature-card");

  const activate = (card: HTMLElement, focus = false): void => {
    for (const other of cards) {
      other.classList.toggle("is-feature-active", other === card);
      other.setAttribute("aria-expanded", String(other === card));
    }
    if (focus) card.focus({ preventScroll: true });
  };

  for (const [place, card] of cards.entries()) {
    const title = $("h3", card)?.textContent?.trim() || `Feature ${place + 1}`;
    card.tabIndex = 0;
    card.setAttribute("role", "button");
    card.setAttribute("aria-label", `${title} — open preview`);
    card.addEventListener("pointerenter", () => {
      if (matchMedia(HOVER_OPENS).matches) activate(card);
    });
    card.addEventListener("click", () => activate(card));
    card.addEventListener("keydown", (event) => {
      const step = STEPS[event.key];
      if (step === undefined && event.key !== "Enter" && event.key !== " ") return;
      event.preventDefault();
      const next = cards.at((place + (step ?? 0)) % cards.length);
      if (next) activate(next, step !== undefined);
    });
  }

  const first = cards.find((card) => card.classList.contains("is-feature-active")) ?? cards[0];
  if (first) activate(first);
}

/** Keeps at most one drop-down of the header open. Escape and a click next to it close it. */
export function initLandingHeaderMenus(): void {
  const menus = $$<HTMLDetailsElement>("details.landing-menu-dropdown");
  if (menus.length === 0) return;

  for (const menu of menus) {
    menu.addEventListener("toggle", () => {
      if (!menu.open) return;
      for (const other of menus) if (other !== menu) other.open = false;
    });
  }
  document.addEventListener("click", (event) => {
    if (menus.some((menu) => event.composedPath().includes(menu))) return;
    for (const menu of menus) menu.open = false;
  });
  document.addEventListener("keydown", (event) => {
    const open = menus.filter((menu) => menu.open);
    if (event.key !== "Escape" || open.length === 0) return;
    event.stopImmediatePropagation();
    for (const menu of open) {
      menu.open = false;
      $("summary", menu)?.focus();
    }
  });
}

/** Lets two buttons scroll the row of the shop's keyboards by one card. */
export function initCompatibleProductsCarousel(): void {
  const section = $(".compatible-products");
  const track = section && $(".compatible-products-grid", section);
  const previous = section && $<HTMLButtonElement>("[data-compatible-prev]", section);
  const next = section && $<HTMLButtonElement>("[data-compatible-next]", section);
  if (!section || !track || !previous || !next) return;

  const turn = (direction: number): void => {
    const card = $(".compatible-product-card", track);
    const gap = Number.parseFloat(getComputedStyle(track).columnGap) || 0;
    // Don't use the bounding box: on very wide windows the page is zoomed, and the box is in window pixels.
    const step = card ? card.offsetWidth + gap : track.clientWidth;
    track.scrollBy({ left: direction * step, behavior: "smooth" });
  };
  const syncButtons = (): void => {
    const maximum = Math.max(0, track.scrollWidth - track.clientWidth);
    previous.disabled = track.scrollLeft <= SNAP_TOLERANCE;
    next.disabled = track.scrollLeft >= maximum - SNAP_TOLERANCE;
  };

  previous.addEventListener("click", () => turn(-1));
  next.addEventListener("click", () => turn(1));
  track.addEventListener("scroll", syncButtons, { passive: true });
  // This also runs when the section is shown, and after every resize of the window.
  new ResizeObserver(syncButtons).observe(track);
}
