import type { Studio } from "../../core/page";
import { calibrationTargetIndexes } from "../../devices/he-keyboard/calibration-progress";

/** Text fields. Keys pressed in them are never swallowed. */
const TEXT_FIELD =
  "textarea, input:not([type]), input:is([type=text], [type=search], [type=email], [type=password])";

/**
 * Keeps keys from doing what they usually do while the user presses each one to calibrate it. Otherwise Tab
 * and Space would press Stop. Once all keys are done, they work again, for users without a mouse.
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
