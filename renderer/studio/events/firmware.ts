/*
 * Connects the controls of the firmware update to the controller, which does the work and decides
 * what a button means at the current stage. The controller is a parameter of its own because
 * page.firmware may be absent, so it has to exist before this is called. The two handlers with
 * logic of their own make sure that a changed model is confirmed anew and that a notice leads to
 * the right place.
 */
import { bindAll, onBackdrop } from "../core/bind";
import type { FirmwareController } from "../core/controllers";
import type { Studio } from "../core/page";
import { keyboardPageIsOpen } from "../navigation/surfaces";

/** Binds the update notice, the update's card and its dialog. */
export function bindFirmware(studio: Studio, firmware: FirmwareController): void {
  const { state, dom, page } = studio;

  // The user has to confirm the new model again.
  const chooseModel = () => {
    // Cleared before the overlay is drawn, so that the drawing already sees the missing
    // confirmation.
    dom.firmwareModelConfirmationToggle.checked = false;
    firmware.renderFirmwareOverlay();
  };

  // The notice also appears on the pages of other devices.
  const openPanel = async () => {
    // An update that is under way goes straight back to its dialog, without changing the page
    // behind it.
    if (state.firmwareUpdate.session) return firmware.openFirmwareUpdateDialog();
    // Awaited, because the panel belongs to the keyboard's page and has to be opened after that
    // page is.
    if (!keyboardPageIsOpen(state)) await page.workspaces.openHeKeyboardWorkspace(state.layoutName);
    firmware.openFirmwarePanelFromNotice();
  };

  bindAll(studio, [
    [dom.gateFirmwareRecoveryButton, "click", () => firmware.openFirmwareRecoveryDialog()],
    [dom.firmwareUpdateButton, "click", () => firmware.openFirmwareUpdateDialog()],
    [dom.firmwareBoardButton, "click", () => firmware.nameOtherFirmwareBoard()],
    [dom.firmwareAvailableNoticeUpdateButton, "click", openPanel],
    [dom.gamepadFirmwareUpdateButton, "click", openPanel],
    [dom.firmwareAvailableNoticeCloseButton, "click", () => firmware.dismissFirmwareAvailableNotice()],
    [dom.firmwareUpdatePrimaryButton, "click", () => firmware.handleFirmwarePrimaryAction()],
    [dom.firmwareUpdateSecondaryButton, "click", () => firmware.handleFirmwareSecondaryAction()],
    [dom.firmwareUpdateRecoveryButton, "click", () => firmware.connectFirmwareBootloader(false)],
    [dom.firmwareUpdateDownloadBackupButton, "click", () => firmware.downloadFirmwareBackup()],
    [dom.firmwareUpdateDiscardButton, "click", () => firmware.discardFirmwareUpdate()],
    [dom.firmwareDownloadProfileButton, "click", () => page.profiles?.downloadFirmwareProfileBackup()],
    [dom.firmwareModelConfirmationToggle, "change", () => firmware.renderFirmwareOverlay()],
    [dom.firmwareRecoveryModel, "change", chooseModel],
    [dom.firmwareUpdateCloseButton, "click", () => firmware.closeFirmwareOverlay()],
    onBackdrop(dom.firmwareUpdateOverlay, () => firmware.closeFirmwareOverlay()),
  ]);
}
