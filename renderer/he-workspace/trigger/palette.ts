/*
 * Fills the tuner beside a single selected key from the draft that the panel also uses. A change
 * of the selection or the settings goes through show(), which hides the tuner unless exactly one
 * key is selected, and ends with showDepth(). Key movement needs showDepth() alone. Slider limits
 * and values come from the panel's sliders, so those must be up to date before show() runs.
 */
import type { Studio } from "../../core/page";
import { setText } from "../../core/texts";
import type { LayoutKey } from "../../registry/key-records";
import { followArrows } from "../keymap/arrow-focus";
import type { TriggerDraft } from "./draft";
import { showKeyState, showMeter } from "./meter";
import { NOT_APPLIED, type TriggerView } from "./panel";
import { triggerReadings } from "./readings";
import { hasSeparateThreshold, showTriggerControls, type TriggerControls } from "./show-controls";

/** Creates the tuner next to a single selected key. It has the same controls as the panel, which holds the values. */
export function createTriggerPalette({ dom, page }: Studio, draft: TriggerDraft): TriggerView {
  const { triggerPalette: palette } = dom;
  const part = <Part extends HTMLElement>(selector: string) => palette.querySelector(selector) as Part;
  const modes = part(".trigger-pop-mode-group");
  const controls: TriggerControls = {
    presets: palette,
    modes,
    settleModes: followArrows(modes),
    travel: part(".trigger-pop-travel"),
    distance: part(".trigger-pop-reset"),
  };
  const body = part(".trigger-pop-body");
  const stateLabel = part(".key-state");
  const live = part("[data-trigger-live]");
  let shown: LayoutKey | undefined;

  /** Copies the value of the panel's slider. That doesn't interrupt a drag on this one. */
  function follow(slider: HTMLInputElement, { min, max, value }: HTMLInputElement): void {
    // The limits are set before the value, because a range input clips its value at once. With a
    // maximum of 40, a value of 150 would become 40.
    Object.assign(slider, { min, max, value });
  }

  function showDepth(): void {
    const [key] = draft.keys();
    // With several keys selected there is still a first one, but show() has hidden the tuner, so
    // nothing is drawn for it.
    if (palette.hidden || !key) return;
    const depth = page.live.depthForKey(key.index);
    const points = page.trigger.triggerThresholds(key.index);
    const state = page.live.keyState(key.index);
    showMeter(palette, depth, points);
    showKeyState(stateLabel, state);
    setText(live, `${page.trigger.triggerMmText(depth)} mm`);
    body.classList.toggle("is-actuated", state === "active");
  }

  return {
    showDepth,

    show() {
      const [first, ...others] = draft.keys();
      const key = others.length === 0 ? first : undefined;
      palette.hidden = !key;
      // The position is scheduled only when the key changes, not after each edit. Hiding the tuner
      // clears `shown`, so selecting the same key again also places it anew.
      if (key && key !== shown) page.canvas.schedulePalettePosition();
      shown = key;
      if (!key) return;

      const staged = draft.staged();
      const { actuation, rapid } = triggerReadings(staged, page.trigger.triggerMmText);
      const separate = hasSeparateThreshold(staged);
      palette.classList.toggle("has-separate-rt-threshold", separate);
      const pending = draft.isPending();
      palette.classList.toggle("is-pending", pending);
      part('[data-trigger-action="apply"]').classList.toggle("is-primary", pending);
      setText(part("[data-trigger-caption]"), pending ? NOT_APPLIED : "Magnetic switch");
      setText(part("[data-trigger-key]"), key.name || key.code);
      setText(part("[data-trigger-actuation]"), `${actuation} mm`);
      // Without a distance of its own, `rapid` is a word such as "Off" or "Fixed", which takes no
      // unit.
      setText(part("[data-trigger-release]"), separate ? `${rapid} mm` : rapid);
      // The values are copied first, because showTriggerControls updates the progress of these
      // sliders.
      follow(controls.travel, dom.triggerTravel);
      follow(controls.distance, dom.triggerReset);
      showTriggerControls(page, controls, staged, true);
      showDepth();
    },
  };
}
