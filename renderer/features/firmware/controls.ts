/*
 * Connects the buttons, the model list and the backdrop of the firmware update to the functions in
 * `parts`. It keeps no state of its own: the handlers pass the event on, and the parts decide from
 * the shared state what happens. The update notice and the gamepad button share a handler that
 * first brings a keyboard page on screen.
 */
import { bindAll, onBackdrop } from "../../core/bind";
import type { FirmwareContext } from "./context";

/** Binds the update notice, the update's card and its dialog. */
export function bindFirmware(context: FirmwareContext): void {
  const { state, dom, page, parts } = context;

  // The user has to confirm the new model again.
  const chooseModel = () => {
    // A change made by code fires no "change" event, so the toggle's own handler doesn't run and
    // the overlay has to be rendered here.
    dom.firmwareModelConfirmationToggle.checked = false;
    parts.renderFirmwareOverlay();
  };

  // The notice also appears on the pages of other devices.
  const openPanel = async () => {
    // An update that has already begun continues in its dialog, whichever page is open.
    if (state.firmwareUpdate.session) return parts.openFirmwareUpdateDialog();
    // The panel may open only once the keyboard page is there, hence the wait.
    if (!context.isKeyboardPageOpen()) await page.workspaces.openHeKeyboardWorkspace(state.layoutName);
    parts.openFirmwarePanelFromNotice();
  };

  // The arrow functions look up their part at the time of the click, not while binding.
  bindAll(context, [
    [dom.gateFirmwareRecoveryButton, "click", () => parts.openFirmwareRecoveryDialog()],
    [dom.firmwareUpdateButton, "click", () => parts.openFirmwareUpdateDialog()],
    [dom.firmwareBoardButton, "click", () => parts.nameOtherFirmwareBoard()],
    [dom.firmwareAvailableNoticeUpdateButton, "click", openPanel],
    [dom.gamepadFirmwareUpdateButton, "click", openPanel],
    [dom.firmwareAvailableNoticeCloseButton, "click", () => parts.dismissFirmwareAvailableNotice()],
    [dom.firmwareUpdatePrimaryButton, "click", () => parts.handleFirmwarePrimaryAction()],
    [dom.firmwareUpdateSecondaryButton, "click", () => parts.handleFirmwareSecondaryAction()],
    [dom.firmwareUpdateRecoveryButton, "click", () => parts.connectFirmwareBootloader(false)],
    [dom.firmwareUpdateDownloadBackupButton, "click", () => parts.downloadFirmwareBackup()],
    [dom.firmwareUpdateDiscardButton, "click", () => parts.discardFirmwareUpdate()],
    [dom.firmwareDownloadProfileButton, "click", () => page.profiles?.downloadFirmwareProfileBackup()],
    [dom.firmwareModelConfirmationToggle, "change", () => parts.renderFirmwareOverlay()],
    [dom.firmwareRecoveryModel, "change", chooseModel],
    [dom.firmwareUpdateCloseButton, "click", () => parts.closeFirmwareOverlay()],
    onBackdrop(dom.firmwareUpdateOverlay, () => parts.closeFirmwareOverlay()),
  ]);
}
