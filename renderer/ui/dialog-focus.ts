const TAB_STOPS = "a[href], button, input, select, textarea, [tabindex]";

/**
 * Keeps the focus in an open modal dialog, and in whatever has opened above it, when the user presses Tab.
 */
export function holdFocusInDialogs(): void {
  document.addEventListener("keydown", (event) => {
    if (event.key !== "Tab") return;
    const layers = openLayers();
    if (layers.length === 0) return;
    const stops = layers.flatMap(tabStops);
    const [first, last] = event.shiftKey ? [stops.at(-1), stops[0]] : [stops[0], stops.at(-1)];
    const focused = document.activeElement;
    if (focused !== last && layers.some((layer) => layer.contains(focused))) return;
    event.preventDefault();
    first?.focus();
  });
}

export function dialogIsOpen(): boolean {
  return openLayers().length > 0;
}

/** Returns the top modal dialog and the popovers above it. Later elements are above earlier ones. */
function openLayers(): Element[] {
  const open = [...document.querySelectorAll(".modal-overlay:not([hidden])")];
  const top = open.findLastIndex((overlay) => overlay.querySelector('[aria-modal="true"]'));
  return top < 0 ? [] : open.slice(top);
}

function tabStops(layer: Element): HTMLElement[] {
  return [...layer.querySelectorAll<HTMLElement>(TAB_STOPS)].filter(
    (element) => element.tabIndex >= 0 && !element.matches(":disabled") && element.checkVisibility(),
  );
}
