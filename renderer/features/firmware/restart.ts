import type { FirmwareSession } from "../../core/state/firmware";
import { errorMessage } from "../../core/texts";
import { FirmwareProtocolError } from "../../devices/he-keyboard/firmware-error";
import { normalizeFirmwareModel } from "../../devices/he-keyboard/firmware-manifest";
import {
  enterFirmwareBootloader,
  handshakeFirmwareApp,
  queryFirmwareProductInfo,
} from "../../devices/he-keyboard/firmware-updater";
import { followDevice, openHidDevice } from "../../devices/hid/hid-device";
import { pause } from "../../devices/hid/pause";
import type { FirmwareContext } from "./context";
import { TWO_KEYBOARDS } from "./keyboards";
import { currentSettings } from "./preparation";
import { isUncertain, mayHaveRestarted, type RestartFacts, restartAdvice } from "./restart-failure";

export interface FirmwareRestart {
  /** Prepares the update and restarts the keyboard into its bootloader. Reports every failure itself. */
  beginNormalFirmwareUpdate(): Promise<void>;
  /**
   * Restarts the keyboard for a session that was prepared before. If it doesn't restart, the dialog shows why and this
   * returns false.
   */
  retryFirmwareBootloaderEntry(): Promise<boolean>;
  handshakeFirmwareAppWithRetry(device: HIDDevice): Promise<void>;
}

const HANDSHAKE_ATTEMPTS = 3;
const HANDSHAKE_RETRY_MS = 350;
/** Pause between the last message of the SDK or the page and the next request. */
const SETTLE_MS = 80;
/** Time within which the keyboard disconnects after the command. */
const LEAVES_WITHIN_MS = 5000;

const UPDATE_MISSING =
  "The saved firmware update is missing. Close this dialog, then start the update again.";
const CHOOSE_DEVICE = "Select Unknown Device (2E3C:2F00) to continue with this keyboard in update mode.";

export function createFirmwareRestart(context: FirmwareContext): FirmwareRestart {
  const { state, page, parts } = context;
  /** True during a restart, so that no second one begins if the keyboard reconnects. */
  let isRestarting = false;
  let preparedKeyboard: HIDDevice | null = null;
  const say = (message: string) => parts.setFirmwareRuntime({ message });
  const isConnected = (device: HIDDevice) => state.connected && state.manager?.hidDevice === device;

  async function handshakeFirmwareAppWithRetry(device: HIDDevice): Promise<void> {
    for (let attempt = 1; ; attempt += 1) {
      try {
        return await handshakeFirmwareApp(device);
      } catch (error) {
        if (attempt === HANDSHAKE_ATTEMPTS) throw error;
        const next = `attempt ${attempt + 1} of ${HANDSHAKE_ATTEMPTS}`;
        say(`The keyboard has not answered yet. Retrying the protected handshake (${next})…`);
        // The browser may have closed it already.
        await device.close().catch(() => {});
        await pause(HANDSHAKE_RETRY_MS);
        await openHidDevice(device).catch(() => {
          throw error;
        });
      }
    }
  }

  /** Throws if the device isn't the keyboard that was prepared. Only that one's bootloader may get the image. */
  async function checkModel(device: HIDDevice, { appModelBefore }: FirmwareSession): Promise<void> {
    const info = await queryFirmwareProductInfo(device);
    state.firmwareProtocolIdentity = parts.firmwareProtocolIdentityFromProductInfo(info);
    const expected = normalizeFirmwareModel(appModelBefore);
    const model = normalizeFirmwareModel(info.bModel);
    if (expected && expected !== model) {
      // The update's own keyboard isn't running, so the next attempt needs its bootloader.
      await parts.ignoreRunningKeyboards();
      throw new FirmwareProtocolError(
        "firmware-app-identity-changed",
        `The firmware APP identity changed from ${expected} to ${model}. Disconnect other OV keyboards and retry with the original device.`,
      );
    }
    await parts.updateFirmwareSession({ appProtocolModelBefore: model, lastError: "" });
  }

  /**
   * Resolves when the keyboard has restarted or is about to: its bootloader is connected, or the keyboard has
   * disconnected.
   */
  async function enterBootloader(device: HIDDevice): Promise<void> {
    const departure = awaitDeparture(device);
    try {
      await enterFirmwareBootloader(device);
    } catch (error) {
      if (!isUncertain(codeOf(error))) departure.cancel();
      throw Object.assign(error as Error, { hasLeft: await departure.hasLeft });
    }
    say("Bootloader restart acknowledged. Verifying the USB mode change…");
    if (await departure.hasLeft) return;
    const bootloaders = await parts.approvedFirmwareBootloaders();
    if (bootloaders.length === 0 && (await parts.connectedFirmwareAppDevice())) {
      throw new FirmwareProtocolError(
        "bootloader-transition-not-detected",
        "The keyboard acknowledged the command but stayed in normal APP mode. The bootloader chooser would be empty, so the update was stopped before writing firmware.",
      );
    }
  }

  /** Restarts the keyboard. The page needn't be connected to it. */
  async function restart(session: FirmwareSession, device: HIDDevice | null): Promise<void> {
    parts.setFirmwareRuntime({
      phase: "switching",
      busy: true,
      error: "",
      message: "Stopping live HID traffic and reserving the firmware interface…",
    });
    if (!device) {
      throw new FirmwareProtocolError(
        "firmware-app-unavailable",
        "Reconnect the normal OV keyboard before restarting it into the protected bootloader.",
      );
    }
    await parts.updateFirmwareSession({ stage: "prepared", lastError: "" });
    await parts.ignoreRunningKeyboards(device);
    await page.live.stopLiveTriggerTest();
    page.live.clearLiveDepths();
    const requests = async () => {
      await pause(SETTLE_MS);
      say("Opening the protected APP firmware session…");
      await handshakeFirmwareAppWithRetry(device);
      await pause(SETTLE_MS);
      say("Verifying the APP identity before the protected restart…");
      await checkModel(device, session);
      say("Completing the protected APP handshake and restart…");
      await enterBootloader(device);
    };
    // Any report counts as an answer here, so nothing else may send requests to the keyboard.
    if (isConnected(device)) await page.keymap.inDeviceTurn(requests);
    else {
      await requests().catch(async (error) => {
        // Other programs and the next connection need it.
        await device.close().catch(() => {});
        throw error;
      });
    }

    // The bootloader may already be connected and in use.
    if (state.firmwareUpdate.bootloaderConnecting) return;
    await parts.updateFirmwareSession({ stage: "awaiting-bootloader", lastError: "" });
    if (isConnected(device)) page.connection.handleHeKeyboardDisconnect();
    awaitBootloader("Waiting for the bootloader USB device.");
  }

  function awaitBootloader(message: string): void {
    if (state.firmwareUpdate.bootloaderConnecting) return;
    parts.setFirmwareRuntime({ phase: "awaiting-bootloader", busy: false, error: "", message });
    parts.scheduleFirmwareBootloaderReconnect();
  }

  async function presentDevices(): Promise<RestartFacts["present"]> {
    const { session } = state.firmwareUpdate;
    try {
      const bootloaders = await parts.approvedFirmwareBootloaders();
      const keyboards = session ? await parts.returnedFirmwareApps(session) : [];
      return { bootloader: bootloaders.length > 0, keyboard: keyboards.length > 0 };
    } catch {
      return null;
    }
  }

  /** Updates the page's session, even if it can't be saved. The stored one then stays as it was. */
  async function note(patch: Partial<FirmwareSession>): Promise<void> {
    if (state.firmwareUpdate.session) await parts.updateFirmwareSession(patch).catch(() => {});
  }

  async function reportFailure(error: unknown): Promise<void> {
    const text = errorMessage(error);
    const code = codeOf(error);
    const hasLeft = Boolean((error as { hasLeft?: boolean } | null)?.hasLeft);
    const facts = { code, hasLeft, present: isUncertain(code) ? await presentDevices() : null };
    if (state.firmwareUpdate.bootloaderConnecting) return;

    if (mayHaveRestarted(facts)) {
      await note({ stage: "awaiting-bootloader", lastError: "" });
      awaitBootloader(CHOOSE_DEVICE);
      console.warn("Bootloader reply ended with the APP USB connection", text);
      const next = "Select Unknown Device (2E3C:2F00) in the device chooser to continue.";
      page.core.log("Keyboard entered update mode", next);
      return;
    }
    const advice = restartAdvice(facts, text);
    await note({ stage: "prepared", lastError: advice });
    void parts.releaseFirmwareWakeLock();
    parts.showFirmwareFailure("Protected bootloader did not start", error, {
      phase: "bootloader-entry-error",
      text: advice,
    });
    page.core.log("Firmware update not started", advice);
    void page.live.syncLiveTriggerTest();
  }

  async function restartOrReport(task: () => Promise<void>): Promise<boolean> {
    isRestarting = true;
    try {
      await task();
      return true;
    } catch (error) {
      await reportFailure(error);
      return false;
    } finally {
      isRestarting = false;
    }
  }

  /**
   * Returns the keyboard to restart, which may have been plugged in again, or null if there is none. Doesn't connect it,
   * because that would write the profile to it, and it may be another keyboard.
   */
  async function keyboardToRestart(session: FirmwareSession): Promise<HIDDevice | null> {
    // It may be connecting right now.
    await page.connection.keyboardConnectionsSettled();
    const connected = await parts.connectedFirmwareAppDevice();
    if (connected) return connected;
    const [device = null, ...others] = await parts.returnedFirmwareApps(session);
    if (others.length > 0) throw new FirmwareProtocolError("several-keyboards", TWO_KEYBOARDS);
    return device;
  }

  return {
    handshakeFirmwareAppWithRetry,

    async beginNormalFirmwareUpdate() {
      let session: FirmwareSession | null;
      try {
        session = await parts.prepareNormalFirmwareUpdate();
        if (!session) return;
        preparedKeyboard = state.manager?.hidDevice ?? null;
      } catch (error) {
        void parts.releaseFirmwareWakeLock();
        parts.showFirmwareFailure("Firmware update preparation failed", error);
        page.core.log("Firmware update preparation failed", errorMessage(error));
        void page.live.syncLiveTriggerTest();
        return;
      }
      const prepared = session;
      await restartOrReport(async () => restart(prepared, await parts.connectedFirmwareAppDevice()));
    },

    async retryFirmwareBootloaderEntry() {
      if (isRestarting || parts.firmwareUpdateBusy()) return false;
      parts.setFirmwareRuntime({
        phase: "switching",
        busy: true,
        error: "",
        message: "Looking for the keyboard…",
        // Images are always sent from the start.
        progress: 0,
        totalPackets: 0,
      });
      let isWaiting = false;
      const done = await restartOrReport(async () => {
        const { firmwareUpdate } = state;
        firmwareUpdate.session ??= await parts.savedFirmwareSession();
        if (!firmwareUpdate.session) throw new FirmwareProtocolError("session-missing", UPDATE_MISSING);
        const device = await keyboardToRestart(firmwareUpdate.session);
        isWaiting = !device;
        if (isWaiting) return;
        void parts.acquireFirmwareWakeLock();
        // The user may have changed settings since. A keyboard that reconnected may be another one, or not fully read.
        const isRead =
          device === preparedKeyboard &&
          page.readIn.readSettings().complete &&
          !page.readIn.settingsAreMixed() &&
          !state.profileBusy;
        const session = await parts.updateFirmwareSession(isRead ? await currentSettings(context) : {});
        await restart(session, device);
      });
      if (!isWaiting) return done;
      // The keyboard may be in its bootloader already.
      parts.setFirmwareRuntime({
        phase: "awaiting-bootloader",
        busy: false,
        error: "",
        message: CHOOSE_DEVICE,
      });
      return parts.connectFirmwareBootloader(false);
    },
  };
}

function codeOf(error: unknown): string {
  return String((error as { code?: unknown } | null)?.code ?? "");
}

/** Starts watching at once, because the keyboard may disconnect before its answer arrives. */
function awaitDeparture(device: HIDDevice): { hasLeft: Promise<boolean>; cancel(): void } {
  let settle: (hasLeft: boolean) => void = () => {};
  const hasLeft = new Promise<boolean>((resolve) => {
    settle = resolve;
  });
  const timer = setTimeout(settle, LEAVES_WITHIN_MS, false);
  const letGo = followDevice(navigator.hid, device, { removed: () => settle(true) });
  void hasLeft.then(() => {
    clearTimeout(timer);
    letGo();
  });
  return { hasLeft, cancel: () => settle(false) };
}
