import { calibrationTargetIndexes } from "../../devices/he-keyboard/calibration-progress";
import { bindAll } from "../core/bind";
import type { Studio } from "../core/page";

/** Who has gone there wants to type. */
const TEXT_FIELD =
  "textarea, input:not([type]), input:is([type=text], [type=search], [type=email], [type=password])";

export function bindPerformance(studio: Studio): void {
  const { state, dom, page } = studio;

  bindAll(studio, [
    [dom.readDeviceButton, "click", page.readIn.readDevice],
    [dom.applyDeadbandButton, "click", page.performance.applyDeadband],
    [dom.readDeadbandButton, "click", page.performance.readDeadband],
    [dom.resetDeadbandButton, "click", page.performance.resetDeadband],
    [dom.resetAllTriggerButton, "click", page.trigger.resetAllTriggers],
    [dom.applyAxisButton, "click", page.performance.applyAxisToSelected],
    [dom.readAxisButton, "click", page.performance.readAxisData],
    [dom.startCalibrationButton, "click", page.performance.startCalibration],
    [dom.stopCalibrationButton, "click", page.performance.stopCalibration],
  ]);

  /**
   * Each key has to be pressed, and none of them may do what it usually does: Tab and Space would press Stop. That is
   * what they are for once all keys are done, for who has no mouse.
   */
  const swallow = (event: Event) => {
    const { calibration, activeTab, deviceLibrary, layout } = state;
    const isOnScreen = activeTab === "performance" && deviceLibrary.view === "studio";
    const isDone = calibration.completed >= calibrationTargetIndexes(layout?.keys ?? []).size;
    if (!calibration.active || isDone || !isOnScreen || document.activeElement?.matches(TEXT_FIELD)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  for (const name of ["keydown", "keyup"]) window.addEventListener(name, swallow, { capture: true });
}
