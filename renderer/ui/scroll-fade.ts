/** Tolerance in pixels: a container that is this close to its end, or overflows by no more, hides nothing. */
const EDGE_TOLERANCE = 2;
const TRACKED_CONTAINERS = ".panel, .key-groups, .activity-log, .dialog-body";

const tracked = new Set<Element>();
const laidOut = new Set<Element>();
let frameRequested = false;
let observers: { size: ResizeObserver; content: MutationObserver } | undefined;

/** Fades the bottom edge of every matching scroll container while there is more content below. */
export function initScrollFade(selector = TRACKED_CONTAINERS, root: ParentNode = document): void {
  for (const element of root.querySelectorAll(selector)) trackScrollFade(element);
  window.addEventListener("resize", refreshScrollFade, { passive: true });
  refreshScrollFade();
}

export function trackScrollFade(element: Element | null): void {
  if (!element || tracked.has(element)) return;
  tracked.add(element);
  element.classList.add("scroll-fade");
  element.addEventListener("scroll", refreshScrollFade, { passive: true });
  observers ??= {
    size: new ResizeObserver((entries) => {
      for (const { target, contentRect } of entries) {
        if (contentRect.height > 0) laidOut.add(target);
        else laidOut.delete(target);
      }
      refreshScrollFade();
    }),
    // While Studio is hidden, changes in its panels don't have to be measured.
    content: new MutationObserver(() => {
      if (laidOut.size > 0) refreshScrollFade();
    }),
  };
  observers.size.observe(element);
  observers.content.observe(element, {
    childList: true,
    subtree: true,
    attributes: true,
    // Don't observe "style": gauges change theirs at every frame, and measuring forces a layout.
    attributeFilter: ["open", "hidden", "class"],
  });
  refreshScrollFade();
}

/** Measures all containers with the next frame, once for any number of calls. */
export function refreshScrollFade(): void {
  if (frameRequested) return;
  frameRequested = true;
  requestAnimationFrame(() => {
    frameRequested = false;
    const faded = [...tracked].filter(hasMoreBelow);
    // `toggle` doesn't write an unchanged class, which would trigger the observer at every frame.
    for (const element of tracked) element.classList.toggle("is-scroll-faded", faded.includes(element));
  });
}

function hasMoreBelow({ scrollHeight, clientHeight, scrollTop }: Element): boolean {
  const distance = scrollHeight - clientHeight;
  return distance > EDGE_TOLERANCE && scrollTop < distance - EDGE_TOLERANCE;
}
