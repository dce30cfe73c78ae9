import type { FirmwareContext } from "./context";
import { NEVER_STARTS, neverStarts } from "./image-repeats";
import { TWO_KEYBOARDS } from "./keyboards";

/** After the last packet the keyboard restarts, and comes back by itself or with the user's help. */
export interface FirmwareAppReturn {
  /** Without `auto` the user chooses the keyboard. False too while another connection of it is being made. */
  connectFirmwareApp(auto?: boolean, preferredDevice?: HIDDevice | null): Promise<boolean>;
  /** A keyboard was plugged in. False when the update doesn't wait for one. */
  resumeFirmwareAppFromConnectEvent(device: HIDDevice): Promise<boolean>;
  /** It still waits for an image, and gets the whole one again, but only once by itself. True when that was sent. */
  resumeFirmwareFromBootloader(device?: HIDDevice | null): Promise<boolean>;
  /** Looks for it a few times, in place of any other search. */
  scheduleFirmwareAppReconnect(): void;
}

export function createFirmwareAppReturn({ state, page, parts }: FirmwareContext): FirmwareAppReturn {
  const update = state.firmwareUpdate;
  /** Keyboards that couldn't be connected, or were the wrong ones. */
  let tried = new WeakSet<HIDDevice>();

  const awaitsApp = () => update.session !== null && parts.firmwareStageNeedsApp(update.session.stage);

  async function connectFirmwareApp(
    auto = false,
    preferredDevice: HIDDevice | null = null,
  ): Promise<boolean> {
    if (update.appConnecting) return false;
    update.appConnecting = true;
    try {
      // Both 61-size boards look alike on USB, and the session knows which one it is.
      return await page.connection.connectDevice(auto, preferredDevice, update.session?.selectedLayout);
    } finally {
      update.appConnecting = false;
    }
  }

  async function resumeFirmwareFromBootloader(device: HIDDevice | null = null): Promise<boolean> {
    // With the keyboard connected, this is another one.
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

  /** True when there is nothing more to look for. */
  async function look(): Promise<boolean> {
    if (!update.session || !awaitsApp() || state.connected) return true;
    if (update.appConnecting) return false;
    const returned = await parts.returnedFirmwareApps(update.session);
    const [keyboard, ...more] = returned.filter((device) => !tried.has(device));
    if (more.length > 0) {
      // Only the user knows which one it is, and has all the time for it.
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
    if (!awaitsApp() || state.connected) return true;
    // Why a keyboard wasn't the right one must stay on screen.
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
      // During a transfer it is another keyboard, and before it only the update's own can be restarted.
      if (update.bootloaderConnecting || update.phase === "recovery-select") return false;
      if (!awaitsApp() && !parts.firmwareSessionIsFor(device)) return false;
      // Another keyboard may be plugged in while the awaited one restarts: the search gives both the time to appear.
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
