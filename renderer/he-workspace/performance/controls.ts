/*
 * Connects the performance section's sliders and buttons to the actions that the caller passes in,
 * and ends a running calibration when the page goes away. It keeps no state of its own.
 */
import { bindAll } from "../../core/bind";
import type { Studio } from "../../core/page";
import type { Calibration } from "./calibration";
import type { Deadband } from "./deadband";
import type { SwitchTypes } from "./switch-type";

export function bindPerformance(studio: Studio, actions: Calibration & Deadband & SwitchTypes): void {
  const { state, dom, page } = studio;
  // `applyDeadband` is wrapped so that it gets no argument. Its optional parameter takes
  // precedence over the sliders, so anything passed on by the event handling would be taken for
  // deadband values.
  bindAll(studio, [
    [dom.deadbandTop, "input", () => actions.touchDeadband("deadbandTop")],
    [dom.deadbandBottom, "input", () => actions.touchDeadband("deadbandBottom")],
    [dom.readDeviceButton, "click", () => page.readIn.readDevice()],
    [dom.applyDeadbandButton, "click", () => actions.applyDeadband()],
    [dom.readDeadbandButton, "click", actions.readDeadband],
    [dom.resetDeadbandButton, "click", actions.resetDeadband],
    [dom.applyAxisButton, "click", actions.applyAxisToSelected],
    [dom.readAxisButton, "click", actions.readAxisData],
    [dom.startCalibrationButton, "click", actions.startCalibration],
    [dom.stopCalibrationButton, "click", actions.stopCalibration],
    // Otherwise the keyboard would go on calibrating without the page.
    [window, "pagehide", () => state.calibration.active && actions.stopCalibration()],
  ]);
}
