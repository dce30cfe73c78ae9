import { calibrationTargetIndexes } from "../../devices/he-keyboard/calibration-progress";
import type { Studio } from "../core/page";

/** Who has gone there wants to type. */
const TEXT_FIELD =
  "textarea, input:not([type]), input:is([type=text], [type=search], [type=email], [type=password])";

/**
 * Each key has to be pressed, and none of them may do what it usually does: Tab and Space would press Stop. That is
 * what they are for once all keys are done, for who has no mouse.
 */
export function bindCalibrationKeys({ state }: Studio): void {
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
