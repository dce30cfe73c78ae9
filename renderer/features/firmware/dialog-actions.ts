import type { FirmwareSession } from "../../core/state/firmware";
import { errorMessage } from "../../core/texts";
import type { FirmwareContext } from "./context";
import { discardQuestion, replaceQuestion, unrestoredSettings } from "./discard";
import type { PrimaryAction, SecondaryAction } from "./phases";
import { OTHER_TAB } from "./preparation";

type Action = () => unknown;

export interface DialogActions {
  readonly primary: Readonly<Record<PrimaryAction, Action>>;
  readonly secondary: Readonly<Record<SecondaryAction, Action>>;
  /** Discards the update after asking the user. The keyboard stays as it is, and any other can be used. */
  discard(): Promise<void>;
}

/** Creates the actions of the dialog's two main buttons. */
export function createDialogActions({ state, page, parts }: FirmwareContext): DialogActions {
  const hasRead = () => page.core.hasDevice() && Boolean(state.deviceData);

  /**
   * Deletes the saved session. All tabs share it, so another tab may be using it: then it stays, and the dialog says
   * why.
   */
  async function dropSession(): Promise<boolean> {
    let error = OTHER_TAB;
    try {
      if (await page.connection.acquireHidTabLock("firmware")) {
        await parts.clearFirmwareSession();
        return true;
      }
    } catch (failure) {
      error = errorMessage(failure);
    }
    parts.setFirmwareRuntime({ phase: "error", busy: false, error });
    return false;
  }

  /** Starts a recovery. The saved update stays until the recovery replaces it and takes over its settings. */
  function newRecovery(): void {
    const { session } = state.firmwareUpdate;
    const name = page.identity.layoutDisplayName(session?.selectedLayout);
    if (session && !window.confirm(replaceQuestion(session, name))) return;
    parts.chooseFirmwareRecoveryModel();
  }

  function mayDiscard(session: FirmwareSession): boolean {
    const waitsFor = parts.firmwareStageNeedsApp(session.stage) ? "app" : "bootloader";
    return window.confirm(discardQuestion({ waitsFor, hasKeyboard: page.core.hasDevice(), session }));
  }

  async function prepareRecovery(): Promise<void> {
    try {
      await parts.prepareRecoveryFirmwareUpdate();
    } catch (error) {
      void parts.releaseFirmwareWakeLock();
      parts.showFirmwareFailure("Firmware recovery preparation failed", error);
    }
  }

  async function retryPreparation(): Promise<void> {
    const { mode, validationMode, identity } = state.firmwareUpdate;
    if (mode === "recovery") return parts.openFirmwareRecoveryDialog();
    if (!hasRead()) {
      await parts.connectFirmwareApp();
      if (!hasRead()) return;
    }
    // When plugged in again, the keyboard counts as the model whose firmware it runs.
    const named = identity?.status === "model-migration" ? identity.target?.layout : "";
    if (named && named !== state.connectedPhysicalLayout) await parts.openAsFirmwareBoard(named);
    // The user has to confirm these updates each time, on the dialog's first page.
    if (validationMode || identity?.status === "model-migration") await parts.openFirmwareUpdateDialog();
    else await parts.beginNormalFirmwareUpdate();
  }

  return {
    primary: {
      "prepare-update": () => parts.beginNormalFirmwareUpdate(),
      "prepare-recovery": prepareRecovery,
      "connect-bootloader": () => parts.connectFirmwareBootloader(),
      "retry-enter-bootloader": () => parts.retryFirmwareBootloaderEntry(),
      "connect-app": () => parts.connectFirmwareApp(),
      "new-recovery": newRecovery,
      "retry-preparation": retryPreparation,
      "retry-update-dialog": () => parts.openFirmwareUpdateDialog(),
      "retry-controller": () => parts.retryFirmwareControllerSetup(),
      "linux-setup": () => page.linuxSetup.openLinuxSetup(),
      "retry-profile-restore": () => parts.retryFirmwareProfileRestore(),
      close: () => parts.closeFirmwareOverlay(),
    },
    async discard() {
      const { session } = state.firmwareUpdate;
      if (!session || parts.firmwareUpdateBusy() || !mayDiscard(session)) return;
      if (!(await dropSession())) return;
      parts.closeFirmwareOverlay();
      page.core.log(
        "Firmware update discarded",
        "If the keyboard is still in update mode, unplug it, then plug it in again. If it doesn't start, choose Recover firmware.",
      );
      // Without a keyboard, its page is useless.
      if (!state.connected && !(await page.connection.autoConnectApprovedDevice()))
        await page.navigation.syncAppRoute();
    },

    secondary: {
      "discard-profile-restore": () => parts.discardFirmwareProfileRestore(),
      "new-recovery": newRecovery,

      async "restart-normal-update"() {
        if (!hasRead()) {
          return parts.setFirmwareRuntime({
            phase: "awaiting-bootloader",
            busy: false,
            message: "Reconnect and read the normal keyboard before restarting the validated update flow.",
          });
        }
        const { session } = state.firmwareUpdate;
        if (session && unrestoredSettings(session).length > 0 && !mayDiscard(session)) return;
        if (await dropSession()) await parts.openFirmwareUpdateDialog();
      },
    },
  };
}
