import type { Studio } from "../core/page";
import { pause } from "../devices/hid/pause";

/** Milliseconds between two checks whether the page is ready. */
const INTERVAL = 50;

const CONTROLS = "button, label, select, input:is([type=range], [type=color], [type=checkbox])";

/**
 * Lets edits wait while the keyboard is being read or a profile is being written to it. The page shows the profile's
 * settings at the end, which would replace the edit.
 */
export function holdEdits({ state, dom, page }: Studio): void {
  const { remapPalette, triggerPalette, lightingPalette, axisBars } = dom;
  const places = [remapPalette, triggerPalette, lightingPalette, axisBars];
  const held: (() => void)[] = [];
  let isRepeating = false;

  const isBusy = () => state.connected && (state.profileBusy || page.readIn.settingsAreMixed());
  const isEdit = (target: EventTarget | null): target is HTMLElement =>
    target instanceof HTMLElement &&
    target.closest(CONTROLS) !== null &&
    (target.closest(".panel:not(.mechanical-panel)") !== null ||
      places.some((place) => place.contains(target)));

  async function repeatAll(): Promise<void> {
    while (isBusy()) await pause(INTERVAL);
    isRepeating = true;
    for (const repeat of held.splice(0)) repeat();
    isRepeating = false;
  }

  function hold(event: Event): void {
    const { target, type } = event;
    if (isRepeating || !isEdit(target) || !(held.length > 0 || isBusy())) return;
    event.stopImmediatePropagation();
    event.preventDefault();
    if (held.length === 0) void repeatAll();
    if (type === "click") held.push(() => target.click());
    else {
      const { value, type: kind } = target as HTMLInputElement;
      held.push(() => {
        // Pages can't choose a file. The field still has the user's.
        if (kind !== "file") Object.assign(target, { value });
        target.dispatchEvent(new Event(type, { bubbles: true }));
      });
    }
  }

  for (const type of ["click", "input", "change"])
    document.body.addEventListener(type, hold, { capture: true });
}
