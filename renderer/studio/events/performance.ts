import { calibrationTargetIndexes } from "../../devices/he-keyboard/calibration-progress";
import type { Studio } from "../core/page";
import { bindAll } from "./bind";

/** Who has gone there wants to type. */
const TEXT_FIELD =
  "textarea, input:not([type]), input:is([type=text], [type=search], [type=email], [type=password])";

export function bindPerformance(studio: Studio): void {
  const { state, dom, page } = studio;

  bindAll(studio, [
    [dom.readDeviceButton, "click", page.readDevice],
    [dom.applyDeadbandButton, "click", page.applyDeadband],
    [dom.readDeadbandButton, "click", page.readDeadband],
    [dom.resetDeadbandButton, "click", page.resetDeadband],
    [dom.resetAllTriggerButton, "click", page.resetAllTriggers],
    [dom.applyAxisButton, "click", page.applyAxisToSelected],
    [dom.readAxisButton, "click", page.readAxisData],
    [dom.startCalibrationButton, "click", page.startCalibration],
    [dom.stopCalibrationButton, "click", page.stopCalibration],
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
