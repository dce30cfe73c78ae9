/*
 * Wires the Linux set-up dialog to its buttons and backdrop, and lets its retry button close the
 * dialog and connect again.
 */
import { bindAll, onBackdrop } from "../../core/bind";
import type { Studio } from "../../core/page";

export function bindLinuxSetup(studio: Studio): void {
  const { state, dom, page } = studio;
  const { linuxSetup } = page;
  const retry = () => {
    linuxSetup.closeLinuxSetup({ restoreFocus: false });
    const { session, phase } = state.firmwareUpdate;
    // An empty phase or a missing session gives a falsy value, so retry opens an ordinary
    // connection; only a stage that needs the bootloader goes to the firmware connection.
    const awaitsBootloader =
      phase !== "" && session && page.firmware?.firmwareStageNeedsBootloader(session.stage);
    return awaitsBootloader
      ? page.firmware?.connectFirmwareBootloader(false)
      : page.connection.connectDevice(false);
  };
  bindAll(studio, [
    [dom.linuxSetupButton, "click", linuxSetup.openLinuxSetup],
    [dom.closeLinuxSetupButton, "click", () => linuxSetup.closeLinuxSetup()],
    [dom.copyLinuxSetupButton, "click", linuxSetup.copyLinuxSetupCommand],
    [dom.retryLinuxConnectionButton, "click", retry],
    onBackdrop(dom.linuxSetupOverlay, linuxSetup.closeLinuxSetup),
  ]);
}
