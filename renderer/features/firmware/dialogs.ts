/*
 * Decides which step the firmware dialog shows, and passes that step to the shared
 * `firmwareUpdate` state through `setFirmwareRuntime`. A saved session takes precedence over a new
 * update, and a running one is left alone. Without either, the update path reopens a closed
 * keyboard, identifies it, and ends in the "confirm" phase or in a refusal with its reason. The
 * recovery path ends in "recovery-select", where lookups in the background add a suggested model
 * and the settings that can be restored. As the state can change during a wait, the model lookup
 * checks the phase again before it applies its result.
 */
import type { FirmwarePhase, FirmwareSession, FirmwareUpdateState } from "../../core/state/firmware";
import { errorMessage } from "../../core/texts";
import {
  type FirmwareIdentity,
  firmwareUpdateIsActionable,
} from "../../devices/he-keyboard/firmware-manifest";
import {
  isFirmwareAppDevice,
  isFirmwareBootloaderDevice,
  queryFirmwareProductInfo,
} from "../../devices/he-keyboard/firmware-updater";
import type { FirmwareContext } from "./context";
import { reopenKeyboard } from "./keyboard-handle";
import { LINUX_BLOCKS } from "./phases";

export interface FirmwareDialogs {
  /** Returns the dialog's step in which a saved session continues. */
  firmwareResumePhase(session: FirmwareSession): FirmwarePhase;
  /** Returns false if there is nothing to install. The dialog then says why. */
  openFirmwareUpdateDialog(): Promise<boolean>;
  /**
   * Shows the saved update instead, if there is one, and changes nothing while an update is busy.
   */
  openFirmwareRecoveryDialog(): void;
  /** Asks for the keyboard's model, even if an update is saved. The recovery then replaces that update. */
  chooseFirmwareRecoveryModel(): void;
  /** If the user is choosing a model for a recovery, and a keyboard was connected or disconnected, asks again. */
  recheckFirmwareRecoveryModel(): void;
  /** Returns false if none of the devices is a bootloader. */
  openFirmwareRecoveryForSelectedBootloader(devices: readonly HIDDevice[]): boolean;
}

/**
 * The log gets both texts, the dialog only `reason`.
 */
interface Refusal {
  readonly title: string;
  readonly reason: string;
}

/**
 * The values from which a new update and a new recovery both start. Callers spread it first, so
 * that their own fields win. `session` and `bootloaderDevice` aren't in it, so they aren't reset
 * through it.
 */
const FRESH: Partial<FirmwareUpdateState> = {
  busy: false,
  progress: 0,
  packetIndex: 0,
  totalPackets: 0,
  message: "",
  error: "",
  bootloaderModel: "",
  profileDownloaded: false,
};

/**
 * The log title for refusals that have nothing to do with the firmware's version.
 */
const BLOCKED = "Firmware update screen blocked";

/**
 * A status without an entry here leads to no refusal. "withheld" also serves targets that have no
 * `sha256`, whatever their status.
 */
const VERSION_REFUSALS: Partial<Record<FirmwareIdentity["versionStatus"], Refusal>> = {
  newer: {
    title: "Firmware downgrade blocked",
    reason: "The connected keyboard is newer than this bundled release, so the downgrade remains blocked.",
  },
  current: {
    title: "Firmware up to date",
    reason: "The connected keyboard already reports the latest production firmware.",
  },
  withheld: {
    title: "Firmware update withheld",
    reason: "This firmware image is not offered as an ordinary update for the connected keyboard.",
  },
};

export function createFirmwareDialogs(context: FirmwareContext): FirmwareDialogs {
  const { state, dom, page, manifest, parts } = context;

  // The stage decides first, the connected device second. For example, an update that still needs
  // the bootloader gives "bootloader-entry-error" while the keyboard runs normally, and
  // "awaiting-bootloader" once it doesn't.
  function firmwareResumePhase({ stage, mode }: FirmwareSession): FirmwarePhase {
    if (parts.firmwareStageNeedsApp(stage)) {
      return stage === "controller-error" || stage === "restore-error" ? stage : "awaiting-app";
    }
    // A recovery may begin with a keyboard that runs normally, so only other sessions count this
    // as a failed restart. A session without a mode counts as an update, as in `showSession`.
    return mode !== "recovery" && parts.activeFirmwareAppDevice()
      ? "bootloader-entry-error"
      : "awaiting-bootloader";
  }

  function showSession(session: FirmwareSession): void {
    const phase = firmwareResumePhase(session);
    // Closing the dialog ended the search.
    if (!page.core.hasDevice()) {
      // The stage determines which form of the keyboard to look for: the normal one or its
      // bootloader.
      if (parts.firmwareStageNeedsApp(session.stage)) parts.scheduleFirmwareAppReconnect();
      else parts.scheduleFirmwareBootloaderReconnect();
    }
    // `busy` isn't set here, because `showsSession` gets this far only if no update is busy.
    parts.setFirmwareRuntime({
      diagnostic: "",
      message: "",
      mode: session.mode || "update",
      phase,
      validationMode: Boolean(session.factoryValidation),
      error:
        phase === "bootloader-entry-error"
          ? "The keyboard is still connected in normal APP mode, so opening a bootloader-only chooser would be empty. Retry the protected restart first."
          : session.lastError,
    });
  }

  /**
   * Shows the current session, if there is one. Returns true if it did, or if a session is running and must not be
   * disturbed.
   */
  function showsSession(): boolean {
    const { session } = state.firmwareUpdate;
    // This comes before the test for a session, because work can be under way before one is saved.
    // The result is then true although the dialog's state hasn't changed.
    if (parts.firmwareUpdateBusy()) return true;
    if (!session) return false;
    showSession(session);
    return true;
  }

  /** Returns null if the connected keyboard can take its image. */
  function refusal(identity: FirmwareIdentity, isTest: boolean): Refusal | null {
    // The order matters: a closed connection or unread data would also spoil the identity check
    // below, and the user would get the wrong reason.
    if (!page.core.hasDevice()) {
      return {
        title: BLOCKED,
        reason:
          "The live keyboard connection closed before the update screen opened. No firmware was written. Keep the normal keyboard connected and try again.",
      };
    }
    if (!state.deviceData) {
      return {
        title: BLOCKED,
        reason:
          "Studio has not finished reading the connected keyboard. No firmware was written. Read the keyboard again, then retry the update.",
      };
    }
    const { target, versionStatus } = identity;
    // An identity can name a target and still not fit the keyboard that is connected now, so both
    // are checked.
    if (!target || !parts.firmwareIdentityMatchesConnectedTarget(identity)) {
      return {
        title: BLOCKED,
        reason:
          "Studio could not reverify the exact keyboard model for this update. No firmware was written. Reconnect the normal keyboard, let Studio finish reading it, then try again.",
      };
    }
    // A test skips the version rules only. The three checks above apply to it as well.
    if (isTest || firmwareUpdateIsActionable(identity)) return null;
    // A target without `sha256` is looked up as "withheld" even if its status is "current", so the
    // user isn't told that the firmware is up to date.
    const refused = VERSION_REFUSALS[target.sha256 ? versionStatus : "withheld"] ?? null;
    // The target's own reason replaces the general one, but the title stays.
    return refused && { ...refused, reason: target.withheldReason ?? refused.reason };
  }

  // Returns the literal `false`, so that `openFirmwareUpdateDialog` can show the refusal and
  // return its result in one statement.
  function refuse({ title, reason }: Refusal): false {
    parts.setFirmwareRuntime({
      mode: "update",
      phase: "availability-error",
      busy: false,
      error: reason,
      message: "",
    });
    page.core.log(title, reason);
    return false;
  }

  /** Opens the keyboard's device again if it has closed, but Studio still treats the keyboard as connected. */
  async function reopenClosedKeyboard(): Promise<void> {
    const device = state.manager?.hidDevice;
    // Does nothing if the device is open, if no keyboard counts as connected, or if the device
    // isn't running its normal firmware.
    if (page.core.hasDevice() || !state.connected || !device || !isFirmwareAppDevice(device)) return;
    // `busy` stays true when this function ends. The caller clears it, through `refuse` or through
    // `FRESH`.
    parts.setFirmwareRuntime({
      mode: "update",
      phase: "checking-availability",
      busy: true,
      message: "Reopening the normal keyboard connection…",
      error: "",
    });
    await reopenKeyboard(context);
    page.gate.updateConnectionStatus();
  }

  // Finds the target by the model code that a bootloader reports, or returns undefined if the
  // manifest doesn't know it.
  const targetOfProgram = (model = "") => manifest.targets.find(({ bModel }) => bModel === model);

  /** Preselects the model that a keyboard in its bootloader reports. */
  async function suggestModel(): Promise<void> {
    const select = dom.firmwareRecoveryModel;
    try {
      const [device, ...others] = await parts.approvedFirmwareBootloaders();
      // With two bootloaders, it would be unclear which one the user means, so nothing is
      // suggested. The lock comes last, so it isn't requested when there is nothing to query.
      if (!device || others.length > 0 || !(await page.connection.acquireHidTabLock("firmware"))) return;
      const { bModel } = await queryFirmwareProductInfo(device);
      const target = targetOfProgram(bModel);
      // During the waits above, the user may have left this step or picked a model. That choice
      // must not be overwritten.
      if (!target || state.firmwareUpdate.phase !== "recovery-select" || select.value) return;
      select.value = target.id;
      page.selects.refresh(select);
      parts.setFirmwareRuntime({ bootloaderModel: bModel });
    } catch (error) {
      // A failure is only logged, as the user can still choose the model by hand.
      const reason = context.needsLinuxSetup(error) ? LINUX_BLOCKS : errorMessage(error);
      page.core.log("Keyboard model not recognized", reason);
    } finally {
      page.connection.releaseHidTabLock("firmware");
    }
  }

  /** Finds out what a recovery can restore. The page may not have loaded the saved update. */
  async function findSavedSettings(): Promise<void> {
    // If the saved update can't be loaded, the recovery goes on as if there were none.
    const saved = await parts.storedFirmwareSession().catch(() => null);
    // `chooseFirmwareRecoveryModel` sets null, which stands until this lookup ends. Afterwards the
    // field holds the saved layout if there are on-board actions to restore, otherwise an empty
    // string.
    parts.setFirmwareRuntime({ restorableModel: saved?.onBoardActions ? saved.selectedLayout : "" });
  }

  function chooseFirmwareRecoveryModel(): void {
    // A search started for a saved session must not go on while the user chooses a model.
    parts.clearFirmwareReconnectTimer();
    const connected = parts.verifiedConnectedFirmwareTarget();
    const isOpen = page.core.hasDevice();
    const select = dom.firmwareRecoveryModel;
    const named = targetOfProgram(state.firmwareUpdate.session?.bootloaderModel);
    // The connected keyboard takes precedence over the model that the saved update's bootloader
    // reported.
    select.value = (connected ?? named)?.id ?? "";
    // While a keyboard is open, the model can't be chosen by hand. If that keyboard isn't
    // identified, the list has no connected model to lock to, and the title tells the user to
    // disconnect it.
    select.disabled = isOpen;
    select.title = "Select the exact model printed on the keyboard.";
    if (isOpen) {
      select.title = connected
        ? `Locked to the connected ${connected.displayName}.`
        : "Recovery is blocked until this unidentified APP device is disconnected and bootloader mode is entered.";
    }
    page.selects.refresh(select);
    // An earlier confirmation was for another model.
    dom.firmwareModelConfirmationToggle.checked = false;
    parts.setFirmwareRuntime({
      ...FRESH,
      identity: null,
      mode: "recovery",
      phase: "recovery-select",
      validationMode: false,
      restorableModel: null,
    });
    // Neither lookup is awaited, so the dialog doesn't wait for storage or a device. Both handle
    // their own errors.
    void findSavedSettings();
    if (!select.value) void suggestModel();
  }

  function openFirmwareRecoveryDialog(): void {
    if (!showsSession()) chooseFirmwareRecoveryModel();
  }

  return {
    firmwareResumePhase,
    openFirmwareRecoveryDialog,
    chooseFirmwareRecoveryModel,

    recheckFirmwareRecoveryModel() {
      if (state.firmwareUpdate.phase !== "recovery-select") return;
      const { value, disabled } = dom.firmwareRecoveryModel;
      const isOpen = page.core.hasDevice();
      const connected = parts.verifiedConnectedFirmwareTarget()?.id ?? "";
      // With an open keyboard, the list must be locked and show that keyboard's model. If the list
      // was opened without one and a keyboard then connects, `disabled` is false but `isOpen` is
      // true, so the choice starts again. Without an open keyboard, an unlocked list keeps the
      // user's selection.
      const isCurrent = disabled === isOpen && (!isOpen || value === connected);
      if (!isCurrent) chooseFirmwareRecoveryModel();
    },

    async openFirmwareUpdateDialog() {
      const { session } = state.firmwareUpdate;
      // The user has connected another keyboard since, and Studio can use only one at a time.
      if (session && state.connected && !parts.firmwareSessionIsFor(state.manager?.hidDevice)) {
        // This has to come before `showsSession`, which searches for the session's keyboard only
        // if no device is open.
        await page.connection.disconnectCurrentKeyboard();
        // That keyboard reconnects when the dialog closes, but not while an earlier connection is still ending.
        await page.connection.keyboardConnectionsSettled();
      }
      if (showsSession()) return true;
      try {
        await reopenClosedKeyboard();
      } catch (error) {
        const reason = `The normal keyboard connection could not be reopened: ${errorMessage(error)} No firmware was written.`;
        return refuse({ title: BLOCKED, reason });
      }
      // The identity is read after the reopening, so that it describes the connection that
      // `refusal` then checks.
      const identity = parts.firmwareIdentityForConnectedDevice();
      const isTest = page.modes.localFirmwareValidationIsEnabled(identity);
      const refused = refusal(identity, isTest);
      if (refused) return refuse(refused);
      dom.firmwareModelConfirmationToggle.checked = false;
      // The identity is stored with the phase, so later steps such as `retryPreparation` can read
      // it from the state.
      parts.setFirmwareRuntime({
        ...FRESH,
        identity,
        mode: "update",
        phase: "confirm",
        validationMode: isTest,
      });
      return true;
    },

    // True means that the selection has been dealt with, even if the result is an error on the
    // gate. Devices that aren't bootloaders are ignored, so one bootloader among them still counts
    // as a clear choice.
    openFirmwareRecoveryForSelectedBootloader(devices) {
      const bootloaders = devices.filter(isFirmwareBootloaderDevice);
      const [device] = bootloaders;
      if (!device) return false;
      if (bootloaders.length > 1) {
        page.gate.setGateState("error", "Disconnect other OV keyboards, then select one recovery device");
        page.core.log("Multiple recovery devices selected", page.identity.describeDevices(bootloaders));
        return true;
      }
      // If no target has a `sha256`, there is no image to recover with, so the user learns how to
      // start the keyboard normally instead.
      if (!manifest.targets.some(({ sha256 }) => sha256)) {
        const advice = "Unplug the keyboard, then plug it in again without holding a key.";
        page.gate.setGateState("error", `This keyboard is in recovery mode. ${advice}`);
        page.core.log("Recovery not available", `${manifest.targets[0]?.withheldReason} ${advice}`);
        return true;
      }
      // Stored before the dialog opens, so it is kept even if a saved session is shown instead of
      // the model list.
      state.firmwareUpdate.bootloaderDevice = device;
      openFirmwareRecoveryDialog();
      // The message below belongs to the model choice only. It is set after the opening, because
      // `FRESH` empties `message`.
      if (state.firmwareUpdate.phase !== "recovery-select") return true;
      parts.setFirmwareRuntime({
        message: "Keyboard recovery mode detected. Confirm the physical model to reinstall its firmware.",
      });
      page.core.log(
        "Recovery device detected",
        "Unknown Device (2E3C:2F00) is ready for model-safe recovery.",
      );
      return true;
    },
  };
}
