/*
 * Routes clicks, slider moves and drags on the meter to page.trigger. The preset group, the mode
 * group and the palette share one click handler, which tells buttons apart by their data
 * attributes. The palette's sliders write into the panel's sliders first, and the readout is
 * updated after that.
 */
import { bindAll } from "../core/bind";
import type { Studio } from "../core/page";

/** The trigger panel, and the tuner beside a single key, which repeats its controls. */
export function bindTrigger(studio: Studio): void {
  const { dom, page } = studio;
  const { triggerPalette: palette, triggerVisual } = dom;

  const actions: Readonly<Record<string, () => unknown>> = {
    apply: page.trigger.applyTrigger,
    reset: page.trigger.resetSelectedTrigger,
    close: page.selection.closeKeyPalette,
  };

  function choose({ target }: MouseEvent): unknown {
    const button = target instanceof Element && target.closest("button");
    if (!button) return;
    // Data attributes are strings, so a mode of "0" still counts as set. A button without an
    // action gives "", which matches no entry and does nothing.
    const { travelMm, resetMm, triggerMode, triggerAction = "" } = button.dataset;
    if (travelMm) return page.trigger.applyTriggerPreset(Number(travelMm), Number(resetMm));
    if (triggerMode) return page.trigger.setTriggerModeDraft(Number(triggerMode));
    return actions[triggerAction]?.();
  }

  function slideInPalette({ target }: Event): void {
    if (!(target instanceof HTMLInputElement)) return;
    const isTravel = target.matches(".trigger-pop-travel");
    page.ranges.setRangeValue(isTravel ? dom.triggerTravel : dom.triggerReset, Number(target.value));
    page.trigger.updateTriggerReadout(isTravel ? "travel" : "interval1");
  }

  const meterAt = ({ target }: Event) =>
    target instanceof Element ? target.closest(".trigger-meter") : null;

  function pressMeter(event: PointerEvent): void {
    const meter = meterAt(event);
    // Only the main button starts a drag, and only while a trigger selection is marked on the
    // visual.
    if (!meter || event.button !== 0 || !triggerVisual.classList.contains("has-trigger-selection")) return;
    meter.setPointerCapture(event.pointerId);
    // The press itself sets a value, so a click without movement works too.
    moveOnMeter(event);
  }

  /** The top of the meter is the full travel. */
  function moveOnMeter(event: PointerEvent): void {
    const meter = meterAt(event);
    // Holding the capture is what marks a drag: plain hovering stops here, while a captured
    // pointer keeps reporting to the meter outside its edges.
    if (!meter?.hasPointerCapture(event.pointerId)) return;
    const { bottom, height } = meter.getBoundingClientRect();
    // With a bottom of 500, a height of 200 and a maximum of 400, a pointer at 350 gives 150 / 200
    // × 400 = 300.
    page.trigger.setActuation(Math.round(((bottom - event.clientY) / height) * page.trigger.getTravelMax()));
  }

  bindAll(studio, [
    [dom.triggerPresetGroup, "click", choose],
    [dom.triggerModeGroup, "click", choose],
    [palette, "click", choose],
    [palette, "input", slideInPalette],
    [dom.triggerTravel, "input", () => page.trigger.updateTriggerReadout("travel")],
    [dom.triggerReset, "input", () => page.trigger.updateTriggerReadout("interval1")],
    [triggerVisual, "pointerdown", pressMeter],
    [triggerVisual, "pointermove", moveOnMeter],
    [dom.applyTriggerButton, "click", page.trigger.applyTrigger],
    [dom.resetTriggerButton, "click", page.trigger.resetSelectedTrigger],
  ]);
}
