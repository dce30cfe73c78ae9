/*
 * Runs the calibration of all keys and shows its progress. Starting it hands the keyboard a
 * callback, whose reports replace `state.calibration`, and each change is rendered from that state
 * to the texts, buttons, key caps and viewer. The state is marked active before the start is sent
 * and stays active until a stop is confirmed or the start fails.
 */
import type { Studio } from "../../core/page";
import { emptyCalibrationState } from "../../core/state/he-settings";
import { setText } from "../../core/texts";
import { calibrationAfter, calibrationTargetIndexes } from "../../devices/he-keyboard/calibration-progress";
import type { CalibrationEvent } from "../../devices/he-keyboard/sdk-types";
import { sensorReader } from "../live/sensors";

export interface Calibration {
  startCalibration(): Promise<void>;
  stopCalibration(): Promise<void>;
  renderCalibrationStatus(): void;
}

export function createCalibration(studio: Studio): Calibration {
  const { state, dom, page } = studio;
  // Worked out at each use, so the total follows the layout that is loaded at the time.
  const targets = () => calibrationTargetIndexes(state.layout?.keys ?? []);

  function setActive(active: boolean): void {
    // Starts from an empty state both ways, so progress of an earlier run is never carried over.
    state.calibration = emptyCalibrationState(active);
    renderCalibrationStatus();
  }

  function follow(event: CalibrationEvent): void {
    // Reports may still arrive after the end.
    if (!state.calibration.active) return;
    const progress = calibrationAfter(event, state.calibration, targets(), sensorReader(studio));
    state.calibration = { active: true, ...progress };
    renderCalibrationStatus();
  }

  function renderCalibrationStatus(): void {
    const { active, completed, completedIndexes } = state.calibration;
    const total = targets().size;
    // A layout without calibratable keys would otherwise divide by zero. With 20 of 80 keys
    // completed this is 25.
    const percent = total > 0 ? (completed / total) * 100 : 0;
    const idle = state.deviceInfo?.isCalibrated === false ? "Needs calibration" : "Ready";

    setText(dom.calibrationStatus, active ? `Calibrating · ${Math.round(percent)}%` : idle);
    setText(
      dom.calibrationDescription,
      active
        ? "Press every key fully. Completed keys stay orange until you stop calibration."
        : "Start calibration, then press every key fully once.",
    );
    setText(dom.calibrationCount, total > 0 ? `${completed} of ${total} keys` : "No calibratable keys");
    dom.calibrationProgress.style.setProperty("--calibration-progress", `${percent}%`);
    dom.calibrationProgress.ariaValueNow = String(Math.round(percent));
    dom.startCalibrationButton.disabled = active;
    dom.stopCalibrationButton.disabled = !active;
    document.body.classList.toggle("is-calibrating", active);

    for (const [index, cap] of state.keyButtonCache) {
      // `active` is part of the condition so that the marks go away as soon as calibration ends.
      cap.classList.toggle("is-calibrated", active && completedIndexes.has(index));
    }
    state.riloViewer?.setCalibrationKeys(active ? completedIndexes : []);
  }

  return {
    renderCalibrationStatus,

    async startCalibration() {
      // Comes before the write, because `follow` ignores reports while calibration is inactive and
      // the first ones may arrive before the answer.
      setActive(true);
      if (await page.core.writeHardware("Calibration start", (manager) => manager.startAllKey(follow)))
        return;
      setActive(false);
      // The calibration may have started, with only the answer lost.
      if (page.core.hasDevice())
        await page.core.writeHardware("Calibration stop", (manager) => manager.stopAllKey());
    },

    async stopCalibration() {
      // If the stop isn't confirmed, the page stays in calibration, which keeps the stop button
      // enabled for another try.
      if (!(await page.core.writeHardware("Calibration stop", (manager) => manager.stopAllKey()))) return;
      setActive(false);
      // The keyboard's information is from before the calibration, so read it again.
      const info = await page.core.writeHardware("Device info", (manager) => manager.initInfo());
      if (info) page.gameLock.updateGameLockActivationFromInfo(info);
      // `setActive` has already rendered the idle text, but from the old information. Without this
      // second call "Needs calibration" could stay on display.
      renderCalibrationStatus();
    },
  };
}
