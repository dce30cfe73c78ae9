import { neighbourKey } from "../canvas/neighbour-key";

/**
 * Lets the Tab key stop only once at the buttons of an element, and the arrow keys move between them. Call the returned
 * function after drawing the buttons again. The Tab key then stops at the marked button, or else at the first.
 */
export function followArrows(container: HTMLElement): () => void {
  const buttons = () => [...container.querySelectorAll("button")];

  function setTabStop(stop: Element | undefined): void {
    for (const button of buttons()) button.tabIndex = button === stop ? 0 : -1;
  }

  container.addEventListener("focusin", ({ target }) => setTabStop(target as Element));
  container.addEventListener("keydown", (event) => {
    const places = buttons().map((button) => ({ button, ...boxOf(button) }));
    const from = places.find(({ button }) => button === event.target);
    const next = from && neighbourKey(places, from, event.key);
    if (!next) return;
    event.preventDefault();
    next.button.focus();
  });

  return () => {
    const all = buttons();
    setTabStop(all.find((button) => button.matches(":focus, .is-active")) ?? all[0]);
  };
}

function boxOf(button: HTMLElement) {
  const { x, y, width, height } = button.getBoundingClientRect();
  return { x, y, width, height };
}
