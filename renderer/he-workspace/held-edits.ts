import type { Studio } from "../core/page";
import type { KeyLayer } from "../devices/he-keyboard/sdk-types";
import { pause } from "../devices/hid/pause";
import { familyForModel, isMechanicalFamily } from "../registry";

/** Milliseconds between two checks whether the page is ready. */
const INTERVAL = 50;

const CONTROLS = "button, label, select, input:is([type=range], [type=color], [type=checkbox])";

/** Controls that work at once, because they change no settings themselves. */
const WORK_AT_ONCE = [
  // A choice in a list is a change of its select element.
  ".enhanced-select",
  // The update's dialog waits by itself.
  ".firmware-card",
  ".remap-layers",
  "#triggerSelectAllButton",
  "#triggerDeselectButton",
  "[data-lighting-action=close]",
  "[data-trigger-action=close]",
].join();

/** A Hall-effect keyboard's layer, or the number of a mechanical one's. */
type Layer = KeyLayer | number;

export interface HeldEdits {
  /** Repeats the edits that have waited, unless the keyboard still isn't ready for them. */
  repeatHeldEdits(): Promise<void>;
  /** Forgets the edits that are waiting. Call this if the profile that they were made for isn't used. */
  forgetHeldEdits(): void;
}

interface Edit {
  readonly model: string;
  /** The section, the layers and the selected keys that the user saw. */
  readonly tab: string;
  readonly layer: Layer;
  readonly colorLayer: 0 | 1;
  readonly keys: readonly number[];
  readonly repeat: () => void;
}

/**
 * Lets edits wait while the keyboard is being read or a profile is being written to it. The page shows the profile's
 * settings at the end, which would replace the edit. If the keyboard is unplugged, its profile gets the edits.
 */
export function holdEdits(studio: Studio): HeldEdits {
  const { state, dom, page } = studio;
  const places = [
    ...[dom.remapPalette, dom.triggerPalette, dom.lightingPalette, dom.axisBars],
    ...[dom.mechanicalRemapPalette, dom.mechanicalLightingPalette],
  ];
  const held: Edit[] = [];
  /** The layer of key colors that the user has chosen since edits wait. */
  let chosenLayer: 0 | 1 | null = null;
  let isRepeating = false;
  let repeating: Promise<void> | null = null;

  const isBusy = () => state.profileBusy || page.readIn.settingsAreMixed();
  const isEdit = (target: EventTarget | null): target is HTMLElement =>
    target instanceof HTMLElement &&
    target.closest(CONTROLS) !== null &&
    target.closest(WORK_AT_ONCE) === null &&
    (target.closest(".panel") !== null || places.some((place) => place.contains(target)));

  /** Returns the controller of a mechanical keyboard. After a pulled cable, the user is on another page. */
  const mechanical = () =>
    isMechanicalFamily(familyForModel(state.layoutName)) ? page.mechanical : undefined;
  const selectedKeys = () => [...(mechanical()?.selectedIndexes() ?? state.selected)];
  const shownLayer = (): Layer => mechanical()?.shownLayer() ?? state.layer;
  function show(layer: Layer): void {
    if (layer === shownLayer()) return;
    if (typeof layer === "number") mechanical()?.showLayer(layer);
    else page.selection.setLayer(layer);
  }
  function select(keys: readonly number[]): void {
    const workspace = mechanical();
    if (workspace) workspace.setSelection(keys);
    else page.selection.setGestureSelection(keys);
  }

  /** Repeats edits in the section where the user made them, and then shows the page as it was. */
  function repeatAll(edits: readonly Edit[]): void {
    const last = edits.at(-1);
    if (!last) return;
    const { activeTab, selectedElsewhere } = state;
    const [selected, shown] = [selectedKeys(), shownLayer()];
    // Otherwise an edit may have closed its palette, which clears the selection.
    const hasGoneOn = last.tab !== activeTab || last.keys.join() !== selected.join();
    isRepeating = true;
    for (const { tab, layer, keys, repeat } of edits) {
      const isShown = tab === state.activeTab && keys.join() === selectedKeys().join();
      state.activeTab = tab;
      show(layer);
      if (!isShown) select(keys);
      repeat();
    }
    isRepeating = false;
    state.activeTab = activeTab;
    show(shown);
    if (hasGoneOn) select(selected);
    state.selectedElsewhere = selectedElsewhere;
  }

  /** Returns false if a keyboard of another model has replaced the one that the edit was made for. */
  const isForThisModel = ({ model }: Edit) => model === state.layoutName;

  async function repeatInOrder(): Promise<void> {
    while (held.length > 0 && !isBusy()) {
      const [first] = held;
      const layer = first?.colorLayer ?? 0;
      const others = held.findIndex(({ colorLayer }) => colorLayer !== layer);
      const edits = held.slice(0, others < 0 ? held.length : others);
      const colorsKeys = !mechanical() && edits.filter(isForThisModel).some(({ tab }) => tab === "lighting");
      if (colorsKeys && layer !== state.customLightLayer) await page.lighting.chooseLightingLayer(layer);
      // The keyboard may have got another profile meanwhile.
      if (isBusy() || held[0] !== first) continue;
      held.splice(0, edits.length);
      repeatAll(edits.filter(isForThisModel));
    }
  }

  function repeatHeldEdits(): Promise<void> {
    repeating ??= repeatInOrder().finally(() => {
      repeating = null;
    });
    return repeating;
  }

  async function repeatSoon(): Promise<void> {
    do {
      await pause(INTERVAL);
      await repeatHeldEdits();
    } while (held.length > 0);
  }

  function hold(event: Event): void {
    const { target } = event;
    if (isRepeating || !isEdit(target) || !(held.length > 0 || (state.connected && isBusy()))) return;
    event.stopImmediatePropagation();
    event.preventDefault();
    if (held.length === 0) {
      chosenLayer = null;
      void repeatSoon();
    }
    const { lightLayer } = target.closest("button")?.dataset ?? {};
    if (lightLayer) chosenLayer = lightLayer === "1" ? 1 : 0;
    held.push({
      model: state.layoutName,
      tab: state.activeTab,
      layer: shownLayer(),
      colorLayer: chosenLayer ?? state.customLightLayer,
      keys: selectedKeys(),
      repeat: repeatLater(target, event),
    });
  }

  for (const type of ["click", "input", "change"])
    document.body.addEventListener(type, hold, { capture: true });
  // A click elsewhere closes lists and clears the selection. The user may have opened or selected something since.
  document.body.addEventListener("click", (event) => {
    if (isRepeating) event.stopPropagation();
  });

  return {
    repeatHeldEdits,
    forgetHeldEdits() {
      held.length = 0;
    },
  };
}

/** Returns a function that repeats what the user has done. */
function repeatLater(target: HTMLElement, event: Event): () => void {
  const { type } = event;
  if (type === "click") {
    const path = event.composedPath().filter((part) => part instanceof Element);
    const toggle = switchOf(target);
    // A click on the switch itself has already turned it.
    const wanted = toggle === target ? toggle.checked : !toggle?.checked;
    return () => {
      if (toggle?.checked !== wanted) clickAgain(target, path);
    };
  }
  const { value, type: kind } = target as HTMLInputElement;
  return () => {
    // Pages can't choose a file. The field still has the user's.
    if (kind !== "file") Object.assign(target, { value });
    target.dispatchEvent(new Event(type, { bubbles: true }));
  };
}

/** Returns the switch that a click on the element turns. */
function switchOf(target: HTMLElement): HTMLInputElement | null {
  const control = target instanceof HTMLInputElement ? target : target.closest("label")?.control;
  return control instanceof HTMLInputElement && control.type === "checkbox" ? control : null;
}

/**
 * Clicks a button again. `path` leads from there to the page. If a list has replaced its buttons since, this puts the old
 * one back for the click, because lists handle the clicks of their buttons.
 */
function clickAgain(target: HTMLElement, path: readonly Element[]): void {
  const place = path.findIndex(({ isConnected }) => isConnected);
  const replaced = path[place - 1];
  if (replaced) path[place]?.append(replaced);
  target.click();
  replaced?.remove();
}
