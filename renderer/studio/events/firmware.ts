import type { FirmwareController } from "../core/controllers";
import type { Studio } from "../core/page";
import { bindAll, onBackdrop } from "./bind";

/** The notice of an update, the update's card and its dialog. */
export function bindFirmware(studio: Studio, firmware: FirmwareController): void {
  const { dom, page } = studio;

  // Another model has to be confirmed anew.
  const chooseModel = () => {
    dom.firmwareModelConfirmationToggle.checked = false;
    firmware.renderFirmwareOverlay();
  };

  bindAll(studio, [
    [dom.gateFirmwareRecoveryButton, "click", () => firmware.openFirmwareRecoveryDialog()],
    [dom.firmwareUpdateButton, "click", () => firmware.openFirmwareUpdateDialog()],
    [dom.firmwareAvailableNoticeUpdateButton, "click", () => firmware.openFirmwarePanelFromNotice()],
    [dom.firmwareAvailableNoticeCloseButton, "click", () => firmware.dismissFirmwareAvailableNotice()],
    [dom.firmwareUpdatePrimaryButton, "click", () => firmware.handleFirmwarePrimaryAction()],
    [dom.firmwareUpdateSecondaryButton, "click", () => firmware.handleFirmwareSecondaryAction()],
    [dom.firmwareUpdateRecoveryButton, "click", () => page.reconnectFirmwareRecoveryDevice()],
    [dom.firmwareUpdateDownloadBackupButton, "click", () => firmware.downloadFirmwareBackup()],
    [dom.firmwareDownloadProfileButton, "click", () => page.profiles?.downloadFirmwareProfileBackup()],
    [dom.firmwareModelConfirmationToggle, "change", () => firmware.renderFirmwareOverlay()],
    [dom.firmwareRecoveryModel, "change", chooseModel],
    [dom.firmwareUpdateCloseButton, "click", () => firmware.closeFirmwareOverlay()],
    onBackdrop(dom.firmwareUpdateOverlay, () => firmware.closeFirmwareOverlay()),
  ]);
}
