const ROW = ".profile-row";
const FIRST_CONTROL = ":is(.profile-row-name, .icon-button):enabled";

/**
 * Replaces elements with newly drawn ones. Elements that look the same are kept, together with the focus and
 * a press in progress. A name that is being edited is kept too, with the typed text.
 */
export function redraw(container: HTMLElement, drawn: readonly HTMLElement[]): void {
  const focused = document.activeElement;
  const held = focused !== container && container.contains(focused);
  const row = held ? focused?.closest(ROW) : null;
  update(container, drawn);
  if (!held || container.contains(document.activeElement)) return;
  const place = row?.isConnected ? row : container;
  place.querySelector<HTMLElement>(FIRST_CONTROL)?.focus({ preventScroll: true });
}

function update(container: Element, drawn: readonly Element[]): void {
  const before = [...container.children];
  const shown = drawn.map((element) => {
    const index = before.findIndex((known) => keyOf(known) === keyOf(element) && canStay(known, element));
    return before.splice(index, index < 0 ? 0 : 1)[0] ?? element;
  });
  for (const gone of before) gone.remove();
  shown.forEach((element, index) => {
    const there = container.children[index] ?? null;
    if (there !== element) container.insertBefore(element, there);
  });
}

const keyOf = (element: Element) => (element as HTMLElement).dataset.profileId;

/** Returns true if the element can stay. A changed row only gets the parts that differ. */
function canStay(known: Element, drawn: Element): boolean {
  if (known.isEqualNode(drawn) || (known.matches(".profile-rename") && drawn.matches(".profile-rename")))
    return true;
  if (!known.matches(ROW) || !drawn.matches(ROW)) return false;
  known.className = drawn.className;
  update(known, [...drawn.children]);
  return true;
}
