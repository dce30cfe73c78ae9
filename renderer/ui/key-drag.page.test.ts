/*
 * Sends simulated pointer events to a bare element and checks which callbacks the gesture calls.
 * Key indexes come from the horizontal position alone, ten pixels to a key, so 25 is key 2.
 */
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { createKeySelectionGesture } from "./key-drag";

afterEach(() => {
  vi.useRealTimers();
});

test("the click after a drag selects nothing, even if the page was blocked in between", () => {
  // Only the performance clock is faked. Advancing it makes time pass without running the real
  // timer that ends the wait for the click.
  vi.useFakeTimers({ toFake: ["performance"] });
  const surface = document.createElement("div");
  // The browser can't capture a simulated pointer.
  surface.setPointerCapture = () => {};
  const onSelectionCommit = vi.fn();
  const onKeyClick = vi.fn();
  createKeySelectionGesture({
    surface,
    keyIndexFromEvent: ({ clientX }) => Math.floor(clientX / 10),
    getKeyBounds: () => new Map(),
    getSelected: () => [],
    onSelectionPreview: () => {},
    onSelectionCommit,
    onKeyClick,
    onEmptyClick: () => {},
  });
  const send = (type: string, clientX: number) =>
    surface.dispatchEvent(new PointerEvent(type, { clientX, isPrimary: true, buttons: 1 }));

  send("pointerdown", 5);
  // Each move is longer than the default threshold of 5 pixels, so the first one already starts
  // the drag.
  for (const x of [15, 25]) send("pointermove", x);
  send("pointerup", 25);
  vi.advanceTimersByTime(2000);
  send("click", 25);
  expect(onSelectionCommit).toHaveBeenCalledExactlyOnceWith(new Set([0, 1, 2]), expect.anything());
  expect(onKeyClick).not.toHaveBeenCalled();
  // The ignored click has ended the wait, so this one counts.
  send("click", 25);
  expect(onKeyClick).toHaveBeenCalledOnce();
});

test("Escape cancels a drag, and releasing the button then selects nothing", () => {
  const surface = document.createElement("div");
  surface.setPointerCapture = () => {};
  // Plays the caller's selection: previews and commits replace it, so Escape has to bring back key
  // 7.
  let selected = new Set([7]);
  const choose = vi.fn();
  const hearsEscape = vi.fn();
  const gesture = createKeySelectionGesture({
    surface,
    keyIndexFromEvent: ({ clientX }) => Math.floor(clientX / 10),
    getKeyBounds: () => new Map(),
    getSelected: () => selected,
    onSelectionPreview: (indices) => {
      selected = indices;
    },
    onSelectionCommit: (indices) => {
      selected = indices;
    },
    onKeyClick: choose,
    onEmptyClick: choose,
  });
  // Added after the gesture's own listener on the same window, so it stays silent when the gesture
  // stops the event.
  window.addEventListener("keydown", hearsEscape);
  onTestFinished(() => {
    gesture.destroy();
    window.removeEventListener("keydown", hearsEscape);
  });
  const send = (type: string, clientX: number) =>
    surface.dispatchEvent(new PointerEvent(type, { clientX, isPrimary: true, buttons: 1 }));
  const pressEscape = () =>
    document.body.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true }));

  send("pointerdown", 5);
  send("pointermove", 15);
  expect(selected).toEqual(new Set([0, 1]));
  pressEscape();
  // The drag is already over, so the move and release do nothing, and the click is swallowed once.
  for (const type of ["pointermove", "pointerup", "click"]) send(type, 25);
  expect([selected, choose.mock.calls, hearsEscape.mock.calls]).toEqual([new Set([7]), [], []]);
  // With no drag running, Escape reaches the other listeners.
  pressEscape();
  expect(hearsEscape).toHaveBeenCalledOnce();
});
