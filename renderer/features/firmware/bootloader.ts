import type { FirmwareSession } from "../../core/state/firmware";
import { errorMessage } from "../../core/texts";
import { FirmwareProtocolError } from "../../devices/he-keyboard/firmware-error";
import { isFirmwareBootloaderDevice } from "../../devices/he-keyboard/firmware-updater";
import { openHidDevice } from "../../devices/hid/hid-device";
import { BOOTLOADER_FILTER } from "../../registry/usb-identities";
import type { FirmwareContext } from "./context";
import { NEVER_STARTS, neverStarts } from "./image-repeats";
import { TWO_KEYBOARDS } from "./keyboards";
import { LINUX_BLOCKS, PHASES } from "./phases";
import { OTHER_TAB } from "./preparation";
import { createFirmwareTransfer } from "./transfer";

export interface FirmwareBootloader {
  /** Looks for the bootloader repeatedly, for a limited time. */
  scheduleFirmwareBootloaderReconnect(): void;
  /**
   * Connects the bootloader and sends the image. Without `auto`, the user may choose the device. Returns true if the
   * image was sent. Otherwise, the dialog shows why.
   */
  connectFirmwareBootloader(auto?: boolean): Promise<boolean>;
}

const TWO_BOOTLOADERS = "Two keyboards are in update mode. Unplug the one that isn't being updated.";

const NOT_SELECTED =
  "No update device was selected. If the list was empty, the keyboard may still be restarting — wait a few seconds, then choose Unknown Device (2E3C:2F00) again. If it never appears, use the S + C + G recovery steps below.";
const RUNS_AGAIN =
  "No update device was selected. If your keyboard works again, press Discard update. Otherwise, use the S + C + G recovery steps below.";
const OTHER_CONNECTED =
  "A keyboard is connected and works. If it is the one to recover, press Discard update. Otherwise, unplug it, then press Choose recovery device.";
const LOCKED =
  "The keyboard is ready for the update, but Studio can't open it. Close other keyboard software and Studio windows. Then the update continues.";
const START_OVER =
  "The keyboard is still in update mode. Press Reconnect bootloader to start the transfer over.";
const CONNECTION_LOST =
  "The connection to the keyboard was lost before its firmware was complete. Plug the keyboard in again. It is still in update mode, and Studio will start the transfer over.";

export function createFirmwareBootloader(context: FirmwareContext): FirmwareBootloader {
  const { state, dom, page, parts } = context;
  const sendFirmware = createFirmwareTransfer(context);

  function wait(message: string): false {
    parts.setFirmwareRuntime({ phase: "awaiting-bootloader", busy: false, error: "", message });
    return false;
  }

  /** Asks for a restart instead, because the browser's list is empty while the keyboard runs normally. */
  async function refuseChooser(): Promise<void> {
    await parts.updateFirmwareSession({
      lastError:
        "The normal keyboard is still connected. Restart it into bootloader before opening the bootloader chooser.",
    });
    parts.setFirmwareRuntime({
      phase: "bootloader-entry-error",
      busy: false,
      error:
        "The normal keyboard is still connected, so the chooser has no bootloader to list. Retry the protected restart first.",
      message: "",
    });
  }

  /** Returns what to do if the user hasn't chosen a bootloader, or couldn't. */
  async function selectionAdvice(error: unknown): Promise<string> {
    // The browser hasn't even asked.
    if (error instanceof DOMException && error.name === "SecurityError") return errorMessage(error);
    const isRecovery = state.firmwareUpdate.session?.mode === "recovery";
    const runs = isRecovery && (await parts.approvedFirmwareApps()).length > 0;
    return runs ? RUNS_AGAIN : NOT_SELECTED;
  }

  /** Shows the browser's list of bootloaders. If the user chooses none, shows what to do and returns null. */
  async function chooseBootloader(): Promise<HIDDevice | null> {
    if (!navigator.hid) throw new Error("WebHID is unavailable in this app.");
    dom.firmwareUpdatePrimaryButton.classList.remove("is-chooser-action");
    // The desktop app has its own device list.
    if (!window.ovDesktop) page.gate.showFirmwareHidChooserBeacon();
    try {
      const chosen = await navigator.hid.requestDevice({ filters: [BOOTLOADER_FILTER] });
      const [device, ...others] = chosen.filter(isFirmwareBootloaderDevice);
      if (device && others.length === 0) return device;
      throw new Error("Select exactly one OV firmware bootloader. Disconnect any other OV keyboards.");
    } catch (error) {
      wait(await selectionAdvice(error));
      page.core.log("Bootloader not selected", errorMessage(error));
      return null;
    } finally {
      page.gate.settleFirmwareHidChooserBeacon();
    }
  }

  /** Finds the bootloader, or asks the user to choose it. If there is none, shows what to do and returns null. */
  async function findBootloader(session: FirmwareSession, auto: boolean): Promise<HIDDevice | null> {
    // Studio can use only one keyboard, and needs the recovered one to finish.
    if (session.mode === "recovery" && page.core.hasDevice()) {
      wait(OTHER_CONNECTED);
      return null;
    }
    const bootloaders = await parts.approvedFirmwareBootloaders();
    // A bootloader that was plugged in again is a new device.
    const known = bootloaders.find((device) => device === state.firmwareUpdate.bootloaderDevice);
    const [device, ...others] = bootloaders;
    if (known) return known;
    if (device && others.length === 0) return device;
    if (auto) {
      wait(device ? TWO_BOOTLOADERS : "Press Approve bootloader and select the OV bootloader.");
      return null;
    }
    // During a recovery, a keyboard that runs normally is probably another one.
    const mayRun = !device && session.mode !== "recovery";
    if (mayRun && (await parts.returnedFirmwareApps(session)).length > 0) {
      await refuseChooser();
      return null;
    }
    return chooseBootloader();
  }

  /** Shows why the bootloader can't be opened. The search goes on, because that can change at any time. */
  function reportLocked(error: unknown): void {
    const { phase, error: shown } = state.firmwareUpdate;
    const text = context.needsLinuxSetup(error) ? LINUX_BLOCKS : LOCKED;
    if (phase === "error" && shown === text) return;
    parts.showFirmwareFailure("Bootloader not opened", error, { text });
    page.core.log("Update device not opened", text);
  }

  /** Opens the bootloader. If there is no image to send or no device to send it to, shows why and returns null. */
  async function openBootloader(
    auto: boolean,
  ): Promise<{ device: HIDDevice; session: FirmwareSession } | null> {
    const { firmwareUpdate } = state;
    const session = firmwareUpdate.session ?? (await parts.savedFirmwareSession());
    if (!session) {
      parts.openFirmwareRecoveryDialog();
      return null;
    }
    firmwareUpdate.session = session;
    // Choosing a model again, even the same one, starts over.
    if (neverStarts(session)) {
      parts.showFirmwareFailure(NEVER_STARTS, new Error(NEVER_STARTS));
      return null;
    }
    const device = await findBootloader(session, auto);
    if (!device) return null;
    parts.clearFirmwareReconnectTimer();
    try {
      await openHidDevice(device);
    } catch (error) {
      // The browser reports a keyboard that was just unplugged in the same way.
      if ((await navigator.hid.getDevices()).includes(device)) reportLocked(error);
      else wait("Waiting for the bootloader USB device.");
      parts.scheduleFirmwareBootloaderReconnect();
      return null;
    }
    page.linuxSetup.closeLinuxSetup({ restoreFocus: false });
    firmwareUpdate.bootloaderDevice = device;
    return { device, session };
  }

  async function reportFailure(error: unknown, device: HIDDevice): Promise<void> {
    const isLost = !device.opened;
    const advice = error instanceof FirmwareProtocolError ? ` ${START_OVER}` : "";
    const text = isLost ? CONNECTION_LOST : `${errorMessage(error)}${advice}`;
    // If this can't be saved, the last saved state is still valid.
    await parts.updateFirmwareSession({ stage: "transfer-error", lastError: text }).catch(() => {});
    parts.showFirmwareFailure("Firmware transfer stopped", error, { text });
    void parts.releaseFirmwareWakeLock();
    page.core.log("Firmware transfer stopped", text);
  }

  async function connect(auto: boolean): Promise<boolean> {
    if (!(await page.connection.acquireHidTabLock("firmware"))) {
      page.core.log("Firmware updater blocked", "Another Orvanta Studio tab owns the WebHID session.");
      return wait(OTHER_TAB);
    }
    const opened = await openBootloader(auto).catch((error: unknown) => {
      parts.showFirmwareFailure("Bootloader not connected", error);
      page.core.log("Bootloader not connected", errorMessage(error));
      return null;
    });
    if (!opened) return false;
    void parts.acquireFirmwareWakeLock();
    try {
      return await sendFirmware(opened.device, opened.session);
    } catch (error) {
      await parts.ignoreRunningKeyboards();
      await reportFailure(error, opened.device);
      return false;
    }
  }

  async function connectFirmwareBootloader(auto = false): Promise<boolean> {
    const { firmwareUpdate } = state;
    const { busy, phase, bootloaderConnecting } = firmwareUpdate;
    if (bootloaderConnecting || (busy && phase !== "awaiting-bootloader")) return false;
    // The user is choosing the model, and may choose another image.
    if (auto && phase === "recovery-select") return false;
    firmwareUpdate.bootloaderConnecting = true;
    try {
      return await connect(auto);
    } finally {
      firmwareUpdate.bootloaderConnecting = false;
      // Keep the lock as long as a session is active.
      page.connection.releaseHidTabLock("firmware");
    }
  }

  /** Returns true if the session needs its bootloader and nothing is connecting it yet. */
  function isAwaited(): boolean {
    const { session, phase, bootloaderConnecting } = state.firmwareUpdate;
    return (
      session !== null &&
      parts.firmwareStageNeedsBootloader(session.stage) &&
      !parts.firmwareUpdateBusy() &&
      !(phase && PHASES[phase].asks) &&
      !bootloaderConnecting
    );
  }

  /** Looks for the bootloader, or for the keyboard as it was: it may not have restarted, or was plugged in again. */
  async function look(): Promise<boolean> {
    const { firmwareUpdate } = state;
    const { session } = firmwareUpdate;
    if (!session || !isAwaited()) return true;
    if ((await parts.approvedFirmwareBootloaders()).length > 0) {
      // The reason for a failed transfer must stay on screen.
      return (await connectFirmwareBootloader(true)) || firmwareUpdate.phase === "error";
    }
    if (session.mode === "recovery") return false;
    const [keyboard, ...more] = await parts.returnedFirmwareApps(session);
    // Only the user knows whether this is another keyboard, so keep searching without a time limit.
    const isAsked = firmwareUpdate.phase === "bootloader-entry-error";
    if (keyboard) firmwareUpdate.reconnectAttempts = 0;
    if (more.length > 0) return wait(TWO_KEYBOARDS);
    if (keyboard && !isAsked) {
      parts.setFirmwareRuntime({ phase: "bootloader-entry-error", busy: false, error: "", message: "" });
    } else if (!keyboard && isAsked) wait("Waiting for the bootloader USB device.");
    return false;
  }

  return {
    connectFirmwareBootloader,

    scheduleFirmwareBootloaderReconnect() {
      parts.searchFirmwareKeyboard(look, () => {
        if (isAwaited() && state.firmwareUpdate.phase === "awaiting-bootloader") {
          wait("Approve the bootloader, or use S + C + G while reconnecting USB.");
        }
      });
    },
  };
}
