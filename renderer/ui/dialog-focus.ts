const TAB_STOPS = "a[href], button, input, select, textarea, [tabindex]";

/** While a modal dialog is open, Tab stays in it and in what opened above it. */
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

/** The modal dialog on top and the popovers above it; later ones in the page lie above earlier ones. */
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
