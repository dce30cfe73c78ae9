import { isFirmwareBootloaderDevice } from "../../devices/he-keyboard/firmware-updater";
import type { FirmwareContext } from "./context";

/** After the last packet the keyboard restarts, and comes back by itself or with the person's help. */
export interface FirmwareAppReturn {
  /** Without `auto` the person chooses the keyboard. False too while another connection of it is being made. */
  connectFirmwareApp(auto?: boolean, preferredDevice?: HIDDevice | null): Promise<boolean>;
  resumeFirmwareAppFromConnectEvent(device: HIDDevice): Promise<boolean>;
  /** It still waits for an image, and gets the whole one again. True when that was sent. */
  resumeFirmwareFromBootloader(device?: HIDDevice | null): Promise<boolean>;
  /** Looks for it a few times, in place of any other search. */
  scheduleFirmwareAppReconnect(): void;
}

const PROBE_DELAY = 1400;
const MAX_PROBES = 12;

export function createFirmwareAppReturn({ state, page, parts }: FirmwareContext): FirmwareAppReturn {
  /** Other keyboards on the desk, which must not be taken for the one that returns. */
  let bystanders: Promise<readonly HIDDevice[]> = Promise.resolve([]);
  /** In this search. A keyboard that was the wrong one stays that. */
  const tried = new Set<HIDDevice>();

  const awaitsApp = () => {
    const { session } = state.firmwareUpdate;
    return session !== null && parts.firmwareStageNeedsApp(session.stage);
  };

  async function connectFirmwareApp(
    auto = false,
    preferredDevice: HIDDevice | null = null,
  ): Promise<boolean> {
    const { firmwareUpdate } = state;
    if (firmwareUpdate.appConnecting) return false;
    firmwareUpdate.appConnecting = true;
    try {
      // Both 61-size boards look alike on USB, and the session knows which one it is.
      return await page.connection.connectDevice(
        auto,
        preferredDevice,
        firmwareUpdate.session?.selectedLayout,
      );
    } finally {
      firmwareUpdate.appConnecting = false;
    }
  }

  async function resumeFirmwareFromBootloader(device: HIDDevice | null = null): Promise<boolean> {
    // With the keyboard connected, this is another one.
    if (!parts.firmwareSessionIsActive() || page.core.hasDevice()) return false;
    try {
      await parts.updateFirmwareSession({
        stage: "transfer-error",
        lastError:
          "The keyboard is still in bootloader mode. The verified image will be sent again from packet 0.",
      });
      parts.setFirmwareRuntime({
        bootloaderDevice: device && isFirmwareBootloaderDevice(device) ? device : null,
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

  /** True when there is nothing more to look for. */
  async function probe(): Promise<boolean> {
    const others = [...(await bystanders), ...tried];
    const keyboard = (await parts.approvedFirmwareApps()).find((device) => !others.includes(device));
    if (keyboard) tried.add(keyboard);
    if (keyboard && (await connectFirmwareApp(true, keyboard))) return true;
    const [bootloader, ...more] = await parts.approvedFirmwareBootloaders();
    if (!keyboard && bootloader && more.length === 0) await resumeFirmwareFromBootloader(bootloader);
    return !awaitsApp();
  }

  async function runProbe(): Promise<void> {
    const { firmwareUpdate } = state;
    firmwareUpdate.reconnectTimer = null;
    if (!awaitsApp() || state.connected) return;
    // Whatever goes wrong, the person can still choose the keyboard.
    const isOver = await probe().catch(() => false);
    if (isOver || state.connected || firmwareUpdate.reconnectTimer) return;
    firmwareUpdate.reconnectAttempts += 1;
    const isLast = firmwareUpdate.reconnectAttempts >= MAX_PROBES;
    // Who reads why a keyboard wasn't the right one isn't disturbed.
    const isRead = firmwareUpdate.phase === "error";
    if (!isRead && (isLast || firmwareUpdate.reconnectAttempts === 1)) {
      parts.setFirmwareRuntime({
        phase: "awaiting-app",
        busy: false,
        message: isLast
          ? "Approve the normal keyboard to verify the installed firmware and rebuild controller state."
          : "The updated keyboard is ready. Approve its normal configuration interface if Orvanta Studio asks for permission.",
      });
    }
    if (!isLast) firmwareUpdate.reconnectTimer = setTimeout(runProbe, PROBE_DELAY);
  }

  function startProbes(): void {
    const { firmwareUpdate } = state;
    parts.clearFirmwareReconnectTimer();
    firmwareUpdate.reconnectAttempts = 0;
    tried.clear();
    firmwareUpdate.reconnectTimer = setTimeout(runProbe, PROBE_DELAY);
  }

  return {
    connectFirmwareApp,
    resumeFirmwareFromBootloader,

    scheduleFirmwareAppReconnect() {
      // The keyboard has just left the bus.
      if (state.firmwareUpdate.phase === "rebooting") {
        bystanders = parts.approvedFirmwareApps().catch(() => []);
      }
      startProbes();
    },

    async resumeFirmwareAppFromConnectEvent(device) {
      // Before the transfer only the keyboard itself can be restarted for it.
      if (!awaitsApp() && !parts.firmwareSessionIsFor(device)) return false;
      parts.clearFirmwareReconnectTimer();
      const connected = await connectFirmwareApp(true, device);
      if (!connected && parts.firmwareSessionIsActive() && !state.connected) startProbes();
      return connected;
    },
  };
}
