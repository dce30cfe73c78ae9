/*
 * Takes a firmware update or a recovery from the first check to a stored session that holds the
 * image and the settings to put back; the flashing itself isn't done here. An update checks the
 * connected keyboard, downloads the image, backs up, collects the settings and then saves. A
 * recovery can't ask the keyboard, so it takes the model from the user and the settings from an
 * earlier stored session. Both share the download, the common session fields and `save`, and both
 * first look for an unfinished update, because saving would replace it. Failures are thrown as
 * errors whose texts are meant for the user.
 */
import type { FirmwareSession, FirmwareUpdateState, NewFirmwareSession } from "../../core/state/firmware";
import {
  type FirmwareIdentity,
  type FirmwareTarget,
  firmwareUpdateIsActionable,
  type VerifiedImage,
  verifyFirmwareImage,
} from "../../devices/he-keyboard/firmware-manifest";
import { pause } from "../../devices/hid/pause";
import { cleanupHoldsKeys } from "../../he-workspace/cleanup/holds-keys";
import type { FirmwareContext } from "./context";
import { FIRMWARE_POST_FLASH_POLICY } from "./firmware-post-flash";
import { KEYBOARD_LEFT, takeHardwareBackup } from "./hardware-backup";
import { readKeyColors } from "./key-colors";
import { settingsSettle } from "./settled";

export interface FirmwarePreparation {
  /**
   * Rejects if the target has no hash or the download fails, so a caller that gets a value has an
   * image that went through `verifyFirmwareImage`.
   */
  fetchVerifiedFirmware(target: FirmwareTarget): Promise<VerifiedImage>;
  /** Returns why an update can't start now, or an empty text if it can. */
  firmwarePreflightError(): string;
  /**
   * Prepares an update. Until this has saved a session, the keyboard is unchanged and a failure leaves nothing to clean
   * up. Returns null if another update isn't finished. The dialog then shows that one.
   */
  prepareNormalFirmwareUpdate(): Promise<FirmwareSession | null>;
  /** Prepares a recovery for the model that the user has chosen, because a bootloader doesn't know its board. */
  prepareRecoveryFirmwareUpdate(): Promise<void>;
}

/**
 * Covers the whole transfer, headers and body, because the abort signal also stops a body that is
 * still being read.
 */
const DOWNLOAD_WITHIN_MS = 60_000;
/** Time for the last reports to arrive after the live stream has stopped. */
const AFTER_STREAM_MS = 120;

/**
 * Stored as `backupError` in an update session that has no backup blob. It is a note, not a reason
 * to stop.
 */
const PORTABLE_BACKUP_NOTE =
  "Full hardware export is unavailable on this keyboard's factory firmware; the portable Studio profile was saved instead.";
export const OTHER_TAB =
  "Another Orvanta Studio tab owns the keyboard. Close the other tab, then continue here.";

/**
 * Used when the profile still lacks the keyboard's values after a read, and when the on-board
 * actions or key colors are missing. Both happen before the session is saved.
 */
const UNREAD =
  "Studio couldn't read some of this keyboard's settings, and the update would erase them. Unplug the keyboard, plug it in again, then retry the update. No firmware was written.";

const UNSETTLED =
  "Studio is still reading or changing this keyboard's settings. No firmware was written. Wait until it has finished, then retry the update.";

/**
 * Clears the error and progress of an earlier attempt. The caller adds its own message.
 */
const PREPARING: Partial<FirmwareUpdateState> = {
  phase: "preparing",
  busy: true,
  error: "",
  progress: 0,
};

/**
 * Keeps no state of its own between calls. What has to last is in `state`, in the runtime that
 * `parts` updates, or in the saved session.
 */
export function createFirmwarePreparation(context: FirmwareContext): FirmwarePreparation {
  const { state, dom, page, manifest, parts } = context;

  async function fetchVerifiedFirmware(target: FirmwareTarget): Promise<VerifiedImage> {
    // Without a hash there is nothing to verify against, so such a target isn't even downloaded.
    if (!target.sha256) throw new Error(target.withheldReason);
    const { status, type, bytes } = await download(target.file);
    // `fetch` doesn't reject on an HTTP error, so a 404 gets this far and ends as "Firmware
    // download failed (404)."
    if (status < 200 || status > 299) throw new Error(`Firmware download failed (${status}).`);
    // A server may answer an unknown path with a web page and status 200. This names that cause
    // before the verification sees the bytes. `type` is already in lower case.
    if (type.includes("text/html")) throw new Error("Firmware URL returned HTML instead of the BIN file.");
    return verifyFirmwareImage(bytes, target);
  }

  // The first reason found wins. This looks only at the state of the page; whether the firmware
  // fits the keyboard is decided in `refusal`.
  function firmwarePreflightError(): string {
    if (!page.core.hasDevice()) return "Connect the keyboard before starting the update.";
    if (cleanupHoldsKeys(state)) {
      return "Restore and exit Clean up mode before updating firmware.";
    }
    if (state.gamepadBusy || page.gamepad?.activeGamepadTransition()) {
      return "Finish the current controller-mode transition before updating firmware.";
    }
    if (parts.firmwareSessionIsActive()) return "A firmware recovery session is already active.";
    return "";
  }

  // Returns why this firmware may not go on this keyboard, or an empty text. For example, a test
  // with an installed version that is already current passes the second and third checks and then
  // only needs the confirmation.
  function refusal(identity: FirmwareIdentity, isTest: boolean): string {
    const { target, status, versionStatus } = identity;
    const isOffered = firmwareUpdateIsActionable(identity);
    if (!target || !parts.firmwareIdentityMatchesConnectedTarget(identity)) {
      return "The connected APP B-model does not exactly match the locked firmware target.";
    }
    if (!isOffered && !isTest) {
      return "The connected firmware already matches the bundled target or is not eligible for this update.";
    }
    // Only tests get this far without an offered update, so this keeps even a test from
    // downgrading a newer firmware.
    if (!isOffered && versionStatus === "newer") {
      return "Downgrading a newer installed firmware is blocked. Use manual recovery only when the keyboard cannot run normally.";
    }
    // An ordinary update for the same model needs no confirmation. A test or a change of model
    // does, because the user has to look at the physical keyboard.
    const needsConfirmation = isTest || status === "model-migration";
    return needsConfirmation && !dom.firmwareModelConfirmationToggle.checked
      ? `Confirm the physical ${target.displayName} before starting the update.`
      : "";
  }

  /** Reads the settings that are only on the keyboard and in no profile. The update erases them. */
  async function readUnsavedSettings(): Promise<void> {
    // A function, because the flag has to be looked up again after the read. If there is no
    // current profile, it counts as saved and nothing is read.
    const isSaved = () => !page.profiles?.currentProfile()?.data.needsDeviceSeed;
    if (isSaved()) return;
    parts.setFirmwareRuntime({ message: "Reading the keyboard's settings…" });
    await page.readIn.readDevice();
    // A read that ends without an error isn't enough: the flag must be gone too.
    if (isSaved()) return;
    throw new Error(UNREAD);
  }

  /** Saves the settings that Studio knows, and returns a backup of the keyboard's memory if one is needed. */
  async function backUp({ displayName, preUpdateBackup }: FirmwareTarget): Promise<Blob | null> {
    // A full backup is the default: a target has to ask for "portable-profile" to go without one.
    const needsHardwareBackup = preUpdateBackup !== "portable-profile";
    const show = (message: string) => parts.setFirmwareRuntime({ message });
    show(
      needsHardwareBackup
        ? "Pausing live input before saving the recovery backup…"
        : `Pausing live input and saving the ${displayName} profile…`,
    );
    await page.live.stopLiveTriggerTest();
    page.live.clearLiveDepths();
    if (!needsHardwareBackup) {
      page.profiles?.saveActiveProfile();
      page.core.log(
        `${displayName} portable profile saved`,
        "The update will restore compatible settings individually after the new firmware is verified.",
      );
      show(`${displayName} profile saved. Preparing the protected updater…`);
      return null;
    }
    await pause(AFTER_STREAM_MS);
    show("Saving a complete recovery-only hardware backup…");
    // Saved before the backup, so that the profile is kept even if reading the hardware fails.
    page.profiles?.saveActiveProfile();
    return takeHardwareBackup(context);
  }

  /**
   * Saves the session and returns it as stored, with its image verified again. After a failure, the `former` session is
   * still saved, or none, and the keyboard is unchanged.
   */
  async function save(
    session: NewFirmwareSession,
    target: FirmwareTarget,
    former: FirmwareSession | null = null,
  ): Promise<FirmwareSession> {
    try {
      const stored = await parts.persistFirmwareSession(session);
      // Checks the bytes that came back from storage, not those in memory, because the stored ones
      // are returned for the update.
      await verifyFirmwareImage(stored.firmwareBytes, target);
      return stored;
    } catch (error) {
      // An error while undoing is dropped, so that the caller sees the one that caused it.
      await (former ? parts.persistFirmwareSession(former) : parts.clearFirmwareSession()).catch(() => {});
      throw error;
    }
  }

  /** Shows an update that another window has left unfinished. Returns false if there is none. */
  async function showsSavedUpdate(): Promise<boolean> {
    // If this page already has a session, storage isn't asked and the answer is false.
    const saved = state.firmwareUpdate.session ? null : await parts.savedFirmwareSession();
    if (!saved) return false;
    parts.setFirmwareRuntime({ session: saved, phase: "", busy: false });
    await parts.openFirmwareUpdateDialog();
    return true;
  }

  /**
   * Returns settings from an earlier update. A keyboard in its bootloader can't be read, but that update may have saved
   * them.
   */
  async function savedSettings(target: FirmwareTarget): Promise<Partial<NewFirmwareSession>> {
    const former = await parts.storedFirmwareSession();
    // Settings for another layout wouldn't fit the chosen model. A missing session also ends here,
    // because its layout is undefined.
    if (former?.selectedLayout !== target.layout) return {};
    const { localProfileId, localProfileName, localProfileSnapshot, onBoardActions, keyColors } = former;
    // A session without `appProtocolModelBefore` falls back to its `appModelBefore`.
    const { gamepadModeBefore, appModelBefore, appProtocolModelBefore = appModelBefore } = former;
    return {
      localProfileId,
      localProfileName,
      localProfileSnapshot,
      onBoardActions,
      keyColors,
      gamepadModeBefore,
      appProtocolModelBefore,
    };
  }

  async function prepareRecovery(): Promise<void> {
    const target = manifest.firmwareTargetById(dom.firmwareRecoveryModel.value);
    if (!target) throw new Error("Select a supported physical keyboard model.");
    const connected = parts.verifiedConnectedFirmwareTarget();
    // With no device at all, recovery may go on, because a keyboard in its bootloader isn't
    // connected as a normal one. A connected but unidentified keyboard is refused, since the
    // user's choice can't be compared with it.
    if (page.core.hasDevice() && !connected) {
      throw new Error(
        "Recovery is blocked while the connected APP model is unidentified. Enter S + C + G bootloader mode first.",
      );
    }
    if (connected && connected.id !== target.id) {
      throw new Error(`Recovery is locked to the connected ${connected.displayName}.`);
    }
    await parts.applyVerifiedFirmwareSessionLayout({ targetId: target.id }, "Recovery confirmation");
    const message = "Downloading and verifying the selected recovery firmware…";
    parts.setFirmwareRuntime({ ...PREPARING, message });
    // Not awaited: the preparation goes on whether or not the lock is granted.
    void parts.acquireFirmwareWakeLock();
    const image = await fetchVerifiedFirmware(target);
    // The order matters. Saved settings come last, so an earlier profile snapshot replaces the
    // null from `RECOVERY`, while `appModelBefore` stays as `RECOVERY` sets it because
    // `savedSettings` doesn't return it.
    const session = { ...newSession(target, image), ...RECOVERY, ...(await savedSettings(target)) };
    // The stored session is read before `save` overwrites it, so that it can be put back.
    await save(session, target, await parts.storedFirmwareSession());
    parts.setFirmwareRuntime({
      phase: "awaiting-bootloader",
      busy: false,
      message: "Select the protected bootloader to begin recovery.",
    });
    parts.scheduleFirmwareBootloaderReconnect();
  }

  return {
    fetchVerifiedFirmware,
    firmwarePreflightError,

    async prepareNormalFirmwareUpdate() {
      const notNow = firmwarePreflightError();
      if (notNow) throw new Error(notNow);
      const identity = parts.firmwareIdentityForConnectedDevice();
      const isTest = page.modes.localFirmwareValidationIsEnabled(identity);
      const refused = refusal(identity, isTest);
      const { target } = identity;
      // `refusal` already returns a text if there is no target. The second test only tells the
      // compiler so.
      if (refused || !target) throw new Error(refused);

      // Another keyboard may be plugged in before everything is saved, and this image would be wrong for it.
      const device = state.manager?.hidDevice;
      // Collected before the first await, so these facts describe the same keyboard as `identity`.
      const facts = {
        appModelBefore: parts.firmwareAppModel(),
        versionBefore: parts.installedFirmwareVersion(),
        productIdBefore: device?.productId ?? 0,
        gamepadModeBefore: page.gamepad?.gamepadModeFromDevice() || state.gamepadMode,
      };
      // Compares the device object and not the model, so a second keyboard of the same model is
      // refused too.
      const checkKeyboard = () => {
        if (!page.core.hasDevice() || state.manager?.hidDevice !== device) throw new Error(KEYBOARD_LEFT);
      };

      parts.setFirmwareRuntime({ ...PREPARING, message: "Finishing your last changes…" });
      if (!(await settingsSettle(context))) throw new Error(UNSETTLED);
      checkKeyboard();
      parts.setFirmwareRuntime({ message: "Downloading and verifying the official firmware…" });
      // Has to come before `save`, which would replace the other window's session.
      if (await showsSavedUpdate()) return null;
      void parts.acquireFirmwareWakeLock();
      const image = await fetchVerifiedFirmware(target);
      checkKeyboard();
      // Has to come before `backUp`, which saves the active profile and would otherwise save it
      // without the keyboard's values.
      await readUnsavedSettings();
      checkKeyboard();
      const backupBlob = await backUp(target);
      checkKeyboard();
      const settings = await currentSettings(context);
      checkKeyboard();
      // Only a failed read stops the update. A keyboard without macros gives an empty list, which
      // is truthy and passes.
      if (!settings.onBoardActions || !settings.keyColors) throw new Error(UNREAD);

      const session: NewFirmwareSession = {
        ...newSession(target, image),
        ...facts,
        mode: "update",
        stage: "prepared",
        identityStatus: identity.status === "model-migration" ? "model-migration" : "exact",
        factoryValidation: isTest,
        backupBlob,
        backupError: backupBlob ? "" : PORTABLE_BACKUP_NOTE,
        ...settings,
      };
      return save(session, target);
    },

    async prepareRecoveryFirmwareUpdate() {
      if (!dom.firmwareModelConfirmationToggle.checked) {
        throw new Error("Confirm the physical keyboard model before preparing recovery firmware.");
      }
      // All tabs share the one saved session, and another tab may be using it.
      if (!(await page.connection.acquireHidTabLock("firmware"))) throw new Error(OTHER_TAB);
      // Entered only once the lock is held, so a refused lock is never released here.
      try {
        if (!(await showsSavedUpdate())) await prepareRecovery();
      } finally {
        // Keep the lock as long as a session is active.
        page.connection.releaseHidTabLock("firmware");
      }
    },
  };
}

/** Returns the settings to restore after the update. */
export async function currentSettings(context: FirmwareContext) {
  const { state, page, parts } = context;
  const onBoardActions = await parts.readOnBoardActions();
  // A failed color read becomes null and its field is left out, so the caller decides whether that
  // matters. An error from `readOnBoardActions` is passed on instead.
  const keyColors = await readKeyColors(context).catch(() => null);
  return {
    ...(onBoardActions && { onBoardActions }),
    ...(keyColors && { keyColors }),
    localProfileId: state.activeProfileId,
    localProfileName: page.profiles?.currentProfile()?.name ?? "",
    localProfileSnapshot: page.profiles?.snapshotProfileState() ?? null,
  };
}

async function download(file: string): Promise<{ status: number; type: string; bytes: ArrayBuffer }> {
  try {
    const response = await fetch(file, {
      cache: "no-store",
      credentials: "same-origin",
      signal: AbortSignal.timeout(DOWNLOAD_WITHIN_MS),
    });
    const type = (response.headers.get("content-type") ?? "").toLowerCase();
    // The body is read inside the `try`, so a connection that breaks halfway gives the same
    // message as one that never opened. The status is left to the caller.
    return { status: response.status, type, bytes: await response.arrayBuffer() };
  } catch (cause) {
    throw new Error(
      "The firmware could not be downloaded. Check your connection, then try again. No firmware was written.",
      { cause },
    );
  }
}

/** Returns the fields that updates and recoveries have in common. */
function newSession(target: FirmwareTarget, { bytes }: VerifiedImage) {
  // `slice()` copies the image into a buffer of exactly its length. The buffer behind `bytes`
  // itself could be larger than the image.
  return {
    targetId: target.id,
    targetBModel: target.bModel,
    targetVersion: target.version,
    targetSha256: target.sha256,
    targetSize: target.size,
    selectedLayout: target.layout,
    firmwareBytes: bytes.slice().buffer,
    postFlashPolicy: FIRMWARE_POST_FLASH_POLICY,
    restoreSettings: false,
    settingsRestored: false,
    restoredProfileFields: [],
    lastError: "",
    createdAt: Date.now(),
  };
}

/**
 * Laid over the common fields of `newSession`. The facts about the old firmware are blank, because
 * a bootloader can't report them, and there is no backup.
 */
const RECOVERY = {
  mode: "recovery",
  stage: "awaiting-bootloader",
  identityStatus: "manual-recovery",
  appModelBefore: "",
  versionBefore: "",
  productIdBefore: 0,
  backupBlob: null,
  localProfileSnapshot: null,
} as const satisfies Partial<NewFirmwareSession>;
