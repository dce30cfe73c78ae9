/*
 * Connects the buttons, sliders and travel meter of the trigger panel and its palette to the
 * trigger actions. Presets, modes, sliders and the meter just stage values; the apply and reset
 * actions are separate. The handlers keep no values themselves: the panel's two sliders hold
 * travel and distance, and input from the palette is copied to them before the readout is updated.
 */
import { bindAll } from "../../core/bind";
import type { Studio } from "../../core/page";
import { isSecondClick } from "../../ui/second-click";
import type { TriggerField } from "./settings";
import type { TriggerWrites } from "./writes";

export interface TriggerActions extends TriggerWrites {
  /** Stages Dual RT with an actuation point and a distance. */
  applyTriggerPreset(travelMm: number, distanceMm: number): void;
  /** Stages an actuation point, in steps. */
  setActuation(steps: number): void;
  setTriggerModeDraft(mode: number): void;
  updateTriggerReadout(...fields: readonly TriggerField[]): void;
}

/** Binds the trigger panel, and the tuner next to a single key, which has the same controls. */
export function bindTrigger(studio: Studio, trigger: TriggerActions): void {
  const { dom, page } = studio;
  const { triggerPalette: palette, triggerVisual } = dom;

  // Looked up by a button's `data-trigger-action`; an unknown or missing name does nothing. The
  // functions are passed without their object, so they must not rely on `this`.
  const actions: Readonly<Record<string, () => unknown>> = {
    apply: trigger.applyTrigger,
    reset: trigger.resetSelectedTrigger,
    close: () => page.selection.closeKeyPalette(),
  };

  function choose({ target }: MouseEvent): unknown {
    const button = target instanceof Element && target.closest("button");
    if (!button) return;
    const { travelMm, resetMm, triggerMode, triggerAction = "" } = button.dataset;
    if (travelMm) return trigger.applyTriggerPreset(Number(travelMm), Number(resetMm));
    // The dataset holds strings, so mode "0" counts as set and isn't skipped.
    if (triggerMode) return trigger.setTriggerModeDraft(Number(triggerMode));
    return actions[triggerAction]?.();
  }

  function slideInPalette({ target }: Event): void {
    if (!(target instanceof HTMLInputElement)) return;
    const isTravel = target.matches(".trigger-pop-travel");
    // Any palette slider without the travel class counts as the distance.
    page.ranges.setRangeValue(isTravel ? dom.triggerTravel : dom.triggerReset, Number(target.value));
    trigger.updateTriggerReadout(isTravel ? "travel" : "interval1");
  }

  const meterAt = ({ target }: Event) =>
    target instanceof Element ? target.closest(".trigger-meter") : null;

  function pressMeter(event: PointerEvent): void {
    const meter = meterAt(event);
    if (!meter || event.button !== 0 || !triggerVisual.classList.contains("has-trigger-selection")) return;
    // Keeps the drag going when the pointer leaves the meter. The capture is also the sign that a
    // drag is under way, so it must come before the call below, which sets the value at the press
    // itself.
    meter.setPointerCapture(event.pointerId);
    moveOnMeter(event);
  }

  /** Sets the actuation point to the pointer's place on the meter. The top is the full travel. */
  function moveOnMeter(event: PointerEvent): void {
    const meter = meterAt(event);
    // Without a capture the pointer is only passing over the meter, and nothing may change.
    if (!meter?.hasPointerCapture(event.pointerId)) return;
    const { bottom, height } = meter.getBoundingClientRect();
    // Screen coordinates grow downwards, so the distance is measured from the bottom. With the
    // bottom at 300, a height of 200, the pointer at 250 and a full travel of 400 steps, this
    // gives 50 / 200 * 400 = 100.
    trigger.setActuation(Math.round(((bottom - event.clientY) / height) * page.trigger.getTravelMax()));
  }

  function resetAll(event: MouseEvent): unknown {
    if (isSecondClick(dom.resetAllTriggerButton, "Reset all keys?", event)) return trigger.resetAllTriggers();
  }

  bindAll(studio, [
    [dom.triggerPresetGroup, "click", choose],
    [dom.triggerModeGroup, "click", choose],
    [palette, "click", choose],
    [palette, "input", slideInPalette],
    [dom.triggerTravel, "input", () => trigger.updateTriggerReadout("travel")],
    [dom.triggerReset, "input", () => trigger.updateTriggerReadout("interval1")],
    [triggerVisual, "pointerdown", pressMeter],
    [triggerVisual, "pointermove", moveOnMeter],
    [dom.applyTriggerButton, "click", trigger.applyTrigger],
    [dom.resetTriggerButton, "click", trigger.resetSelectedTrigger],
    [dom.resetAllTriggerButton, "click", resetAll],
  ]);
}
