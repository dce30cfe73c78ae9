import type { Studio } from "../../core/page";
import { setText } from "../../core/texts";
import { followArrows } from "../keymap/arrow-focus";
import type { TriggerDraft } from "./draft";
import { showKeyState, showMeter } from "./meter";
import { triggerReadings } from "./readings";
import { hasSeparateThreshold, showTriggerControls, type TriggerControls } from "./show-controls";

/** An index without a key. It has no depth, and the default settings. */
const NO_KEY = -1;

/** Label next to settings that the keyboard doesn't have yet. */
export const NOT_APPLIED = "Not applied";

export interface TriggerView {
  /** Call this after an edit, a write or a change of the selection. */
  show(): void;
  /** Call this after keys have moved. */
  showDepth(): void;
}

/** Creates the trigger panel: a tall ruler with the selected keys' depth, and their settings. */
export function createTriggerPanel({ state, dom, page }: Studio, draft: TriggerDraft): TriggerView {
  const controls: TriggerControls = {
    presets: dom.triggerPresetGroup,
    modes: dom.triggerModeGroup,
    settleModes: followArrows(dom.triggerModeGroup),
    travel: dom.triggerTravel,
    distance: dom.triggerReset,
  };

  function subject(): { label: string; name: string } {
    const [first, ...others] = draft.keys();
    if (!first)
      return { label: state.connected ? "No key selected" : "Live switch view", name: "Board preview" };
    const name = others.length === 0 ? first.name || first.code : `${others.length + 1} selected`;
    if (draft.isPending()) return { label: NOT_APPLIED, name };
    return { label: others.length === 0 ? "Selected key" : "Multiple keys", name };
  }

  /** Returns the deepest of the selected keys, or of all keys if none is selected. */
  function deepest(): number {
    const selected = draft.keys().map(({ index }) => index);
    const watched = selected.length > 0 ? selected : [...state.liveDepths.keys()];
    return watched.reduce(
      (best, index) => (page.live.depthForKey(index) > page.live.depthForKey(best) ? index : best),
      watched[0] ?? NO_KEY,
    );
  }

  function showDepth(): void {
    const index = deepest();
    const depth = page.live.depthForKey(index);
    const points = page.trigger.triggerThresholds(index);
    showMeter(dom.triggerVisual, depth, points);
    // The unit has its own element.
    const figures = dom.liveDepthValue.firstChild;
    if (figures) figures.nodeValue = `${page.trigger.triggerMmText(depth)} `;
    const isPreview = !state.connected && draft.keys().length === 0;
    showKeyState(dom.triggerStateLabel, isPreview ? "preview" : page.live.keyState(index));
  }

  return {
    showDepth,

    show() {
      const staged = draft.staged();
      const hasSelection = draft.keys().length > 0;
      const classes = {
        "has-trigger-selection": hasSelection,
        "has-mixed-trigger-settings": staged.mixed.size > 0,
        "has-separate-rt-threshold": hasSeparateThreshold(staged),
        "is-pending": draft.isPending(),
      };
      for (const [name, on] of Object.entries(classes)) dom.triggerVisual.classList.toggle(name, on);
      for (const details of dom.triggerVisual.querySelectorAll(".trigger-stats, .trigger-status")) {
        details.ariaHidden = String(!hasSelection);
      }

      const { label, name } = subject();
      const { actuation, rapid, line } = triggerReadings(staged, page.trigger.triggerMmText);
      setText(dom.triggerSelectedLabel, label);
      setText(dom.triggerKeyName, name);
      setText(dom.triggerTravelValue, actuation);
      setText(dom.triggerResetValue, rapid);
      setText(dom.triggerWindowValue, line);
      showTriggerControls(page, controls, staged, hasSelection);
      dom.applyTriggerButton.classList.toggle("is-primary", draft.isPending());
      showDepth();
    },
  };
}
