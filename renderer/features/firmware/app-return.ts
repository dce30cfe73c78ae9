import type { FirmwareContext } from "./context";
import { NEVER_STARTS, neverStarts } from "./image-repeats";
import { TWO_KEYBOARDS } from "./keyboards";

/** Reconnects the keyboard when it restarts after the last packet, by itself or with the user's help. */
export interface FirmwareAppReturn {
  /**
   * Connects the keyboard. Without `auto`, the user chooses it. Returns false if that fails, or if another attempt is
   * running.
   */
  connectFirmwareApp(auto?: boolean, preferredDevice?: HIDDevice | null): Promise<boolean>;
  /** Handles a keyboard that was plugged in. Returns false if the update isn't waiting for one. */
  resumeFirmwareAppFromConnectEvent(device: HIDDevice): Promise<boolean>;
  /**
   * Sends the whole image again to a keyboard that is still in its bootloader, but only once automatically. Returns
   * true if the image was sent.
   */
  resumeFirmwareFromBootloader(device?: HIDDevice | null): Promise<boolean>;
  /** Looks for the keyboard a few times. Replaces any other search. */
  scheduleFirmwareAppReconnect(): void;
}

export function createFirmwareAppReturn({ state, page, parts }: FirmwareContext): FirmwareAppReturn {
  const update = state.firmwareUpdate;
  /** Keyboards that couldn't be connected, or were the wrong ones. */
  let tried = new WeakSet<HIDDevice>();

  const awaitsApp = () => update.session !== null && parts.firmwareStageNeedsApp(update.session.stage);
  /** Returns true if no search is needed. A change of the USB mode finds its keyboard by itself. */
  const isFound = () => !awaitsApp() || state.connected || Boolean(page.gamepad?.activeGamepadTransition());

  async function connectFirmwareApp(
    auto = false,
    preferredDevice: HIDDevice | null = null,
  ): Promise<boolean> {
    if (update.appConnecting) return false;
    update.appConnecting = true;
    try {
      // Both 61-size boards look alike on USB, but the session knows which one this is.
      return await page.connection.connectDevice(auto, preferredDevice, update.session?.selectedLayout);
    } finally {
      update.appConnecting = false;
    }
  }

  async function resumeFirmwareFromBootloader(device: HIDDevice | null = null): Promise<boolean> {
    // If a keyboard is connected already, this is another one.
    if (!update.session || update.bootloaderConnecting || page.core.hasDevice()) return false;
    try {
      const failedStarts = (update.session.failedStarts ?? 0) + 1;
      const lastError = neverStarts({ failedStarts })
        ? NEVER_STARTS
        : "The keyboard is still in bootloader mode. The verified image will be sent again from packet 0.";
      await parts.updateFirmwareSession({ stage: "transfer-error", failedStarts, lastError });
      parts.setFirmwareRuntime({
        phase: "awaiting-bootloader",
        busy: false,
        error: "",
        message: "Bootloader recovery will restart the complete verified transfer.",
      });
      return await parts.connectFirmwareBootloader(device !== null);
    } catch (error) {
      parts.showFirmwareFailure("Firmware recovery resume failed", error);
      return false;
    }
  }

  const show = (message: string, error = "") =>
    parts.setFirmwareRuntime({ phase: "awaiting-app", busy: false, message, error });

  /** Returns true if there is nothing more to look for. */
  async function look(): Promise<boolean> {
    if (!update.session || isFound()) return true;
    if (update.appConnecting) return false;
    const returned = await parts.returnedFirmwareApps(update.session);
    const [keyboard, ...more] = returned.filter((device) => !tried.has(device));
    if (more.length > 0) {
      // Only the user knows which keyboard it is, so keep searching without a time limit.
      update.reconnectAttempts = 0;
      show("", TWO_KEYBOARDS);
      return false;
    }
    if (keyboard) {
      tried.add(keyboard);
      if (await connectFirmwareApp(true, keyboard)) return true;
    } else {
      const [bootloader, ...others] = await parts.approvedFirmwareBootloaders();
      if (bootloader && others.length === 0) await resumeFirmwareFromBootloader(bootloader);
    }
    if (isFound()) return true;
    // The reason why a keyboard was the wrong one must stay on screen.
    if (update.reconnectAttempts === 0 && update.phase !== "error") {
      show(
        "The updated keyboard is ready. Approve its normal configuration interface if Orvanta Studio asks for permission.",
      );
    }
    return false;
  }

  function search(): void {
    parts.searchFirmwareKeyboard(look, () => {
      if (update.phase === "error") return;
      show("Approve the normal keyboard to verify the installed firmware and rebuild controller state.");
    });
  }

  return {
    connectFirmwareApp,
    resumeFirmwareFromBootloader,

    async resumeFirmwareAppFromConnectEvent(device) {
      // During a transfer, this is another keyboard. Before it, only the update's own keyboard can be restarted.
      if (update.bootloaderConnecting || update.phase === "recovery-select") return false;
      if (!awaitsApp() && !parts.firmwareSessionIsFor(device)) return false;
      // Another keyboard may be plugged in while the awaited one restarts. The search gives both time to appear.
      if (awaitsApp()) search();
      else parts.scheduleFirmwareBootloaderReconnect();
      return true;
    },

    scheduleFirmwareAppReconnect() {
      tried = new WeakSet();
      search();
    },
  };
}
