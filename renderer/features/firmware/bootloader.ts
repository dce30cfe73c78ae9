import { isFirmwareAppDevice, isFirmwareBootloaderDevice } from "../../devices/he-keyboard/firmware-updater";
import { openHidDevice } from "../../devices/hid/hid-device";
import { BOOTLOADER_FILTER } from "../../registry/usb-identities";
import type { FirmwareSession } from "../../studio/core/state/firmware";
import { errorMessage } from "../../studio/core/texts";
import type { FirmwareContext } from "./context";
import { OTHER_TAB } from "./preparation";
import { createFirmwareTransfer } from "./transfer";

export interface FirmwareBootloader {
  /** Those that the page may use and that are plugged in. */
  approvedFirmwareBootloaders(): Promise<HIDDevice[]>;
  approvedFirmwareApps(): Promise<HIDDevice[]>;
  /** This keyboard is about to restart. Those beside it aren't taken for it afterwards. */
  followFirmwareApp(device: HIDDevice): Promise<void>;
  /** The keyboard of the session, as it was before its update; null as long as it isn't there. */
  unchangedFirmwareApp(session: FirmwareSession): Promise<HIDDevice | null>;
  /** Looks for the bootloader from time to time, for a while. */
  scheduleFirmwareBootloaderReconnect(): void;
  /** Without `auto` the person may choose the device. True when the image was sent; else the person was told. */
  connectFirmwareBootloader(auto?: boolean): Promise<boolean>;
}

const PROBE_MS = 1400;
const PROBES = 12;

const CONNECTION_LOST =
  "The connection to the keyboard was lost before its firmware was complete. Reconnect the keyboard: it waits in update mode, and Studio sends the whole firmware again.";

export function createFirmwareBootloader(context: FirmwareContext): FirmwareBootloader {
  const { state, dom, page, parts } = context;
  const sendFirmware = createFirmwareTransfer(context);
  let bystanders: readonly HIDDevice[] = [];

  const approved = async (passes: (device: HIDDevice) => boolean) =>
    ((await navigator.hid?.getDevices()) ?? []).filter(passes);
  const approvedFirmwareBootloaders = () => approved(isFirmwareBootloaderDevice);
  const approvedFirmwareApps = () =>
    approved((device) => isFirmwareAppDevice(device) && page.identity.isStudioConfigDevice(device));

  async function unchangedFirmwareApp({ productIdBefore }: FirmwareSession): Promise<HIDDevice | null> {
    const isIt = (device: HIDDevice) =>
      !bystanders.includes(device) && (!productIdBefore || device.productId === productIdBefore);
    return (await approvedFirmwareApps()).find(isIt) ?? null;
  }

  function wait(message: string): false {
    // The count of packets would stand in the message's place.
    parts.setFirmwareRuntime({
      phase: "awaiting-bootloader",
      busy: false,
      error: "",
      message,
      totalPackets: 0,
    });
    return false;
  }

  /** A chooser would be empty as long as the keyboard runs. */
  async function refuseChooser({ mode }: FirmwareSession): Promise<false> {
    if (mode === "recovery") {
      const advice =
        "The normal OV keyboard is still connected, so the chooser has no bootloader to list. Disconnect USB, hold S + C + G, reconnect while holding all three keys, and try again only after normal APP mode disappears.";
      await parts.updateFirmwareSession({ lastError: advice });
      page.core.log("Bootloader not active", advice);
      return wait(advice);
    }
    await parts.updateFirmwareSession({
      stage: "prepared",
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
    return false;
  }

  async function chooseBootloader(): Promise<HIDDevice> {
    if (!navigator.hid) throw new Error("WebHID is unavailable in this app.");
    dom.firmwareUpdatePrimaryButton.classList.remove("is-chooser-action");
    // The desktop app has a chooser of its own.
    if (!window.ovDesktop) page.gate.showFirmwareHidChooserBeacon();
    const chosen = await navigator.hid
      .requestDevice({ filters: [BOOTLOADER_FILTER] })
      .finally(() => page.gate.settleFirmwareHidChooserBeacon());
    const [device, ...others] = chosen.filter(isFirmwareBootloaderDevice);
    if (!device || others.length > 0) {
      throw new Error("Select exactly one OV firmware bootloader. Disconnect any other OV keyboards.");
    }
    return device;
  }

  /** Null: there is none to choose, or nobody to ask; the person was told. */
  async function findBootloader(session: FirmwareSession, auto: boolean): Promise<HIDDevice | null> {
    const bootloaders = await approvedFirmwareBootloaders();
    const { bootloaderDevice } = state.firmwareUpdate;
    // One that was plugged in again is another device.
    const known = bootloaders.find((device) => device === bootloaderDevice);
    const [device, ...others] = bootloaders;
    if (known) return known;
    if (device && others.length === 0) return device;
    if (auto) {
      wait("Press Approve bootloader and select the OV bootloader.");
      return null;
    }
    if (!device && (await unchangedFirmwareApp(session))) {
      await refuseChooser(session);
      return null;
    }
    return chooseBootloader();
  }

  /** Null when there is nothing to send, or nowhere to send it; the person was told. */
  async function openBootloader(
    auto: boolean,
  ): Promise<{ device: HIDDevice; session: FirmwareSession } | null> {
    try {
      const { firmwareUpdate } = state;
      const session = firmwareUpdate.session ?? (await parts.savedFirmwareSession());
      if (!session) {
        parts.openFirmwareRecoveryDialog();
        return null;
      }
      firmwareUpdate.session = session;
      const device = await findBootloader(session, auto);
      if (!device) return null;
      parts.clearFirmwareReconnectTimer();
      await openHidDevice(device);
      firmwareUpdate.bootloaderDevice = device;
      return { device, session };
    } catch (error) {
      wait(
        "No update device was selected. If the list was empty, the keyboard may still be restarting — wait a few seconds, then choose Unknown Device (2E3C:2F00) again. If it never appears, use the S + C + G recovery steps below.",
      );
      page.core.log("Bootloader not selected", errorMessage(error));
      return null;
    }
  }

  async function reportFailure(error: unknown, device: HIDDevice): Promise<void> {
    const text = device.opened ? errorMessage(error) : CONNECTION_LOST;
    // What was saved before stays valid when this can't be.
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
    const opened = await openBootloader(auto);
    if (!opened) return false;
    void parts.acquireFirmwareWakeLock();
    try {
      await sendFirmware(opened.device, opened.session);
      return true;
    } catch (error) {
      await reportFailure(error, opened.device);
      return false;
    }
  }

  async function connectFirmwareBootloader(auto = false): Promise<boolean> {
    const { firmwareUpdate } = state;
    const { busy, phase, bootloaderConnecting } = firmwareUpdate;
    if (bootloaderConnecting || (busy && phase !== "awaiting-bootloader")) return false;
    firmwareUpdate.bootloaderConnecting = true;
    try {
      return await connect(auto);
    } finally {
      firmwareUpdate.bootloaderConnecting = false;
      // Kept as long as a session is active.
      page.connection.releaseHidTabLock("firmware");
    }
  }

  /** The session waits for its bootloader, and nothing is being done about it. */
  function isAwaited(): boolean {
    const { session, bootloaderConnecting } = state.firmwareUpdate;
    return (
      session !== null &&
      parts.firmwareStageNeedsBootloader(session.stage) &&
      !parts.firmwareUpdateBusy() &&
      !bootloaderConnecting
    );
  }

  /** Either the bootloader, or the keyboard as it was: it didn't restart, or was plugged in again. */
  async function found(): Promise<boolean> {
    const { firmwareUpdate } = state;
    const [device, ...others] = await approvedFirmwareBootloaders();
    if (device && others.length === 0) {
      firmwareUpdate.bootloaderDevice = device;
      if (await connectFirmwareBootloader(true)) return true;
    }
    const { session } = firmwareUpdate;
    if (!session || session.mode === "recovery" || !isAwaited()) return false;
    const keyboard = await unchangedFirmwareApp(session);
    return keyboard ? parts.connectFirmwareApp(true, keyboard) : false;
  }

  async function probe(): Promise<void> {
    const { firmwareUpdate } = state;
    firmwareUpdate.reconnectTimer = null;
    if (!isAwaited()) return;
    // The dialog's buttons stay.
    const isFound = await found().catch(() => false);
    // Meanwhile another series may have begun; and who reads why a transfer failed isn't disturbed by the next one.
    const isOver = firmwareUpdate.reconnectTimer !== null || firmwareUpdate.phase === "error";
    if (isFound || isOver || !isAwaited()) return;
    firmwareUpdate.reconnectAttempts += 1;
    if (firmwareUpdate.reconnectAttempts < PROBES) armProbe();
    else if (firmwareUpdate.phase === "awaiting-bootloader") {
      wait("Approve the bootloader, or use S + C + G while reconnecting USB.");
    }
  }

  function armProbe(): void {
    state.firmwareUpdate.reconnectTimer = setTimeout(probe, PROBE_MS);
  }

  return {
    approvedFirmwareBootloaders,
    approvedFirmwareApps,
    unchangedFirmwareApp,
    connectFirmwareBootloader,

    async followFirmwareApp(device) {
      const keyboards = await approvedFirmwareApps().catch(() => []);
      bystanders = keyboards.filter((other) => other !== device);
    },

    scheduleFirmwareBootloaderReconnect() {
      parts.clearFirmwareReconnectTimer();
      state.firmwareUpdate.reconnectAttempts = 0;
      armProbe();
    },
  };
}
