/**
 * Selects keys by clicking, by painting over them and by drawing a frame around them. The selection itself
 * belongs to the caller, which gets sets of key indexes.
 */

export interface Rectangle {
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

export type DragMode = "paint" | "marquee";

export interface DragDetails {
  /** The last key that the pointer reached. */
  readonly anchorIndex: number | null;
  readonly mode: DragMode;
}

export interface KeySelectionGestureOptions {
  /** Element that receives the pointer events. */
  readonly surface: HTMLElement;
  /** Element for the frame and for the classes of a running drag. The default is the surface. */
  readonly overlayHost?: HTMLElement;
  /** Returns the key under the pointer. Null, "" and anything that isn't a finite number mean no key. */
  readonly keyIndexFromEvent: (event: MouseEvent) => unknown;
  /** Returns the positions of the keys that a frame can select, in pixels of the window. */
  readonly getKeyBounds: () => ReadonlyMap<number, Rectangle>;
  /** Returns the selection that an additive drag extends. */
  readonly getSelected: () => Iterable<number>;
  readonly isAdditiveSelection?: (event: MouseEvent) => boolean;
  readonly onSelectionPreview: (indices: Set<number>, details: DragDetails) => void;
  readonly onSelectionCommit: (
    indices: Set<number>,
    details: DragDetails & { readonly cancelled: boolean },
  ) => void;
  readonly onKeyPress?: (index: number, event: PointerEvent) => void;
  readonly onKeyClick: (index: number, event: MouseEvent) => void;
  readonly onEmptyClick: (event: MouseEvent) => void;
  /** Distance in pixels that the pointer may move during a click. */
  readonly dragThreshold?: number;
}

export interface KeySelectionGesture {
  /** Ends a running drag without reporting anything. */
  cancel(): void;
  destroy(): void;
}

interface Drag {
  readonly pointerId: number;
  readonly startX: number;
  readonly startY: number;
  readonly startIndex: number | null;
  readonly mode: DragMode;
  readonly base: ReadonlySet<number>;
  /** The selection before the drag. */
  readonly before: ReadonlySet<number>;
  readonly painted: Set<number>;
  /** Measured once, because keys don't move during a drag. */
  readonly bounds: ReadonlyMap<number, Rectangle>;
  moved: boolean;
  reported: Set<number> | null;
  anchorIndex: number | null;
}

const DEFAULT_DRAG_THRESHOLD = 5;
/** Time in which a click is ignored, because the browser sends one after a drag. */
const CLICK_AFTER_DRAG_MS = 500;

export function createKeySelectionGesture(options: KeySelectionGestureOptions): KeySelectionGesture {
  const { surface, overlayHost = surface, dragThreshold = DEFAULT_DRAG_THRESHOLD } = options;
  if (!surface || !overlayHost) throw new Error("A selection surface and overlay host are required.");
  const isAdditive = options.isAdditiveSelection ?? hasSelectionModifier;

  const frame = document.createElement("div");
  frame.className = "ov-drag-region";
  frame.ariaHidden = "true";
  frame.hidden = true;
  overlayHost.append(frame);

  const listeners = new AbortController();
  let drag: Drag | null = null;
  let afterDrag: ReturnType<typeof setTimeout> | undefined;
  /** True while the button is still held after Escape has canceled the drag. */
  let isCalledOff = false;

  function keyIndex(event: MouseEvent): number | null {
    const value = options.keyIndexFromEvent(event);
    const index = value === null || value === undefined || value === "" ? Number.NaN : Number(value);
    return Number.isFinite(index) ? index : null;
  }

  function showMode(mode: DragMode | null): void {
    surface.classList.toggle("ov-drag-active", mode !== null);
    overlayHost.classList.toggle("ov-drag-active", mode !== null);
    overlayHost.classList.toggle("ov-drag-paint-active", mode === "paint");
    overlayHost.classList.toggle("ov-drag-box-active", mode === "marquee");
    frame.hidden = mode !== "marquee";
  }

  function placeFrame({ left, top, right, bottom }: Rectangle): void {
    const host = overlayHost.getBoundingClientRect();
    const place = {
      left: left - host.left - overlayHost.clientLeft,
      top: top - host.top - overlayHost.clientTop,
      width: right - left,
      height: bottom - top,
    };
    for (const [side, pixels] of Object.entries(place)) frame.style.setProperty(side, `${pixels}px`);
  }

  function press(event: PointerEvent): void {
    if (event.button !== 0 || !event.isPrimary || !hasPosition(event)) return;
    endDrag();
    isCalledOff = false;
    const startIndex = keyIndex(event);
    const mode = startIndex === null ? "marquee" : "paint";
    if (startIndex !== null) options.onKeyPress?.(startIndex, event);
    drag = {
      pointerId: event.pointerId,
      startX: event.clientX,
      startY: event.clientY,
      startIndex,
      mode,
      base: new Set(isAdditive(event) ? options.getSelected() : []),
      before: new Set(options.getSelected()),
      painted: new Set(startIndex === null ? [] : [startIndex]),
      bounds: mode === "marquee" ? options.getKeyBounds() : new Map(),
      moved: false,
      reported: null,
      anchorIndex: startIndex,
    };
  }

  function move(event: PointerEvent): void {
    if (!drag || event.pointerId !== drag.pointerId || !hasPosition(event)) return;
    if (!drag.moved) {
      // The button was released outside the surface.
      if (event.type === "pointermove" && event.buttons === 0) {
        endDrag();
        return;
      }
      const distance = Math.hypot(event.clientX - drag.startX, event.clientY - drag.startY);
      if (distance < dragThreshold) return;
      drag.moved = true;
      // Don't capture the pointer earlier, or the key wouldn't get its click.
      surface.setPointerCapture(event.pointerId);
      showMode(drag.mode);
    }
    event.preventDefault();
    const indices = drag.mode === "paint" ? paint(drag, event) : catchInFrame(drag, event);
    if (drag.reported && sameMembers(drag.reported, indices)) return;
    drag.reported = indices;
    options.onSelectionPreview(new Set(indices), { anchorIndex: drag.anchorIndex, mode: drag.mode });
  }

  function paint(drag: Drag, event: PointerEvent): Set<number> {
    const index = keyIndex(event);
    if (index !== null) drag.painted.add(index);
    drag.anchorIndex = index ?? drag.startIndex;
    return new Set([...drag.base, ...drag.painted]);
  }

  function catchInFrame(drag: Drag, event: PointerEvent): Set<number> {
    const area = selectionRect(drag.startX, drag.startY, event.clientX, event.clientY);
    placeFrame(area);
    const caught = indexesInsideSelection(drag.bounds, area);
    drag.anchorIndex = [...caught].at(-1) ?? null;
    return new Set([...drag.base, ...caught]);
  }

  function release(event: PointerEvent): void {
    move(event);
    finish(event, false);
  }

  function finish(event: PointerEvent, cancelled: boolean): void {
    if (!drag || event.pointerId !== drag.pointerId) return;
    const { moved, mode, base, reported, anchorIndex } = drag;
    endDrag();
    // If nothing moved, it is a click, and its event is still to come.
    if (!moved) return;
    const indices = new Set(reported ?? base);
    options.onSelectionCommit(indices, {
      anchorIndex: anchorIndex ?? [...indices].at(-1) ?? null,
      mode,
      cancelled,
    });
    // Use a timer instead of comparing times: the click arrives before any timer, even if the page was
    // blocked in between.
    clearTimeout(afterDrag);
    afterDrag = setTimeout(() => {
      afterDrag = undefined;
    }, CLICK_AFTER_DRAG_MS);
  }

  /** Restores the selection that existed before the drag. */
  function callOff(event: KeyboardEvent): void {
    if (event.key !== "Escape" || !drag?.moved) return;
    // Otherwise Escape would also clear the selection.
    event.stopImmediatePropagation();
    event.preventDefault();
    const { mode, before } = drag;
    endDrag();
    isCalledOff = true;
    const details = { anchorIndex: [...before].at(-1) ?? null, mode, cancelled: true };
    options.onSelectionCommit(new Set(before), details);
  }

  function endDrag(): void {
    if (!drag) return;
    const { pointerId } = drag;
    drag = null;
    showMode(null);
    if (surface.hasPointerCapture(pointerId)) surface.releasePointerCapture(pointerId);
  }

  function click(event: MouseEvent): void {
    const swallow = afterDrag !== undefined || isCalledOff;
    clearTimeout(afterDrag);
    afterDrag = undefined;
    isCalledOff = false;
    if (swallow) {
      event.preventDefault();
      event.stopPropagation();
      return;
    }
    const index = keyIndex(event);
    if (index === null) options.onEmptyClick(event);
    else options.onKeyClick(index, event);
  }

  const { signal } = listeners;
  surface.addEventListener("pointerdown", press, { signal });
  surface.addEventListener("pointermove", move, { signal });
  surface.addEventListener("pointerup", release, { signal });
  surface.addEventListener("pointercancel", (event) => finish(event, true), { signal });
  surface.addEventListener("click", click, { signal });
  window.addEventListener("keydown", callOff, { signal, capture: true });

  return Object.freeze({
    cancel: endDrag,
    destroy() {
      endDrag();
      listeners.abort();
      frame.remove();
    },
  });
}

export function selectionRect(startX: number, startY: number, endX: number, endY: number): Rectangle {
  return {
    left: Math.min(startX, endX),
    right: Math.max(startX, endX),
    top: Math.min(startY, endY),
    bottom: Math.max(startY, endY),
  };
}

/** Returns true if the rectangles overlap or touch. */
export function rectanglesIntersect(one: Rectangle, other: Rectangle): boolean {
  return (
    one.left <= other.right && one.right >= other.left && one.top <= other.bottom && one.bottom >= other.top
  );
}

export function indexesInsideSelection(bounds: ReadonlyMap<number, Rectangle>, area: Rectangle): Set<number> {
  return new Set([...bounds].filter(([, key]) => rectanglesIntersect(key, area)).map(([index]) => index));
}

/** Returns the positions of the key elements in a surface, by their `data-index`. */
export function elementKeyBounds(
  surface: ParentNode,
  selector = ".keycap:not(:disabled)",
): Map<number, DOMRect> {
  const bounds = new Map<number, DOMRect>();
  for (const element of surface.querySelectorAll<HTMLElement>(selector)) {
    const index = Number.parseInt(element.dataset.index ?? "", 10);
    if (Number.isFinite(index)) bounds.set(index, element.getBoundingClientRect());
  }
  return bounds;
}

export function hasSelectionModifier({
  shiftKey,
  metaKey,
  ctrlKey,
}: Pick<MouseEvent, "shiftKey" | "metaKey" | "ctrlKey">): boolean {
  return shiftKey || metaKey || ctrlKey;
}

function hasPosition({ clientX, clientY }: MouseEvent): boolean {
  return Number.isFinite(clientX) && Number.isFinite(clientY);
}

function sameMembers(one: ReadonlySet<number>, other: ReadonlySet<number>): boolean {
  return one.size === other.size && [...one].every((index) => other.has(index));
}
