/** A container that is scrolled this close to its end, or overflows by no more, hides nothing. */
const EDGE_TOLERANCE = 2;
const TRACKED_CONTAINERS = ".panel, .key-groups, .activity-log, .dialog-body";

const tracked = new Set<Element>();
const laidOut = new Set<Element>();
let frameRequested = false;
let observers: { size: ResizeObserver; content: MutationObserver } | undefined;

/** Fades the bottom edge of every matching scroll container while more content lies below it. */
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
    // While the studio is hidden, its panels change without calling for a frame.
    content: new MutationObserver(() => {
      if (laidOut.size > 0) refreshScrollFade();
    }),
  };
  observers.size.observe(element);
  observers.content.observe(element, {
    childList: true,
    subtree: true,
    attributes: true,
    // Not "style": gauges change theirs at every frame, and measuring costs a layout.
    attributeFilter: ["open", "hidden", "class"],
  });
  refreshScrollFade();
}

/** However many events call for it, one frame measures everything once. */
export function refreshScrollFade(): void {
  if (frameRequested) return;
  frameRequested = true;
  requestAnimationFrame(() => {
    frameRequested = false;
    const faded = [...tracked].filter(hasMoreBelow);
    // `toggle` leaves an unchanged class alone; writing it again would wake the observer at every frame.
    for (const element of tracked) element.classList.toggle("is-scroll-faded", faded.includes(element));
  });
}

function hasMoreBelow({ scrollHeight, clientHeight, scrollTop }: Element): boolean {
  const distance = scrollHeight - clientHeight;
  return distance > EDGE_TOLERANCE && scrollTop < distance - EDGE_TOLERANCE;
}
