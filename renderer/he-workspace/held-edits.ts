import type { Studio } from "../core/page";
import { pause } from "../devices/hid/pause";
import { mechanical } from "./view/viewer";

/** Milliseconds between two checks whether the page is ready. */
const INTERVAL = 50;

const CONTROLS = "button, label, select, input:is([type=range], [type=color], [type=checkbox])";

/**
 * Lets edits wait while the keyboard is being read or a profile is being written to it. The page shows the profile's
 * settings at the end, which would replace the edit.
 */
export function holdEdits(studio: Studio): void {
  const { state, dom, page } = studio;
  const places = [
    ...[dom.remapPalette, dom.triggerPalette, dom.lightingPalette, dom.axisBars],
    ...[dom.mechanicalRemapPalette, dom.mechanicalLightingPalette],
  ];
  /** Edits, with the keys that were selected at that time. */
  const held: { keys: number[]; repeat: () => void }[] = [];
  let isRepeating = false;

  const isBusy = () => state.connected && (state.profileBusy || page.readIn.settingsAreMixed());
  const isEdit = (target: EventTarget | null): target is HTMLElement =>
    target instanceof HTMLElement &&
    target.closest(CONTROLS) !== null &&
    // Users can open a list at any time. Their choice is a change of its select element.
    target.closest(".enhanced-select") === null &&
    (target.closest(".panel") !== null || places.some((place) => place.contains(target)));

  const selectedKeys = () => [...(mechanical(studio)?.selectedIndexes() ?? state.selected)];
  function select(keys: readonly number[]): void {
    if (keys.join() === selectedKeys().join()) return;
    const workspace = mechanical(studio);
    if (workspace) workspace.setSelection(keys);
    else page.selection.setGestureSelection(keys);
  }

  async function repeatAll(): Promise<void> {
    while (isBusy()) await pause(INTERVAL);
    const selected = selectedKeys();
    // Otherwise an edit may have closed its palette, which clears the selection.
    const hasSelectedOthers = held.at(-1)?.keys.join() !== selected.join();
    isRepeating = true;
    for (const { keys, repeat } of held.splice(0)) {
      select(keys);
      repeat();
    }
    isRepeating = false;
    if (hasSelectedOthers) select(selected);
  }

  function hold(event: Event): void {
    const { target, type } = event;
    if (isRepeating || !isEdit(target) || !(held.length > 0 || isBusy())) return;
    event.stopImmediatePropagation();
    event.preventDefault();
    if (held.length === 0) void repeatAll();
    held.push({ keys: selectedKeys(), repeat: repeatLater(target, type) });
  }

  for (const type of ["click", "input", "change"])
    document.body.addEventListener(type, hold, { capture: true });
}

/** Returns a function that repeats what the user has done. */
function repeatLater(target: HTMLElement, type: string): () => void {
  if (type === "click") return () => target.click();
  const { value, type: kind } = target as HTMLInputElement;
  return () => {
    // Pages can't choose a file. The field still has the user's.
    if (kind !== "file") Object.assign(target, { value });
    target.dispatchEvent(new Event(type, { bubbles: true }));
  };
}
