import type { FirmwareSession } from "../../core/state/firmware";
import { prepareFirmwareTransferImage, RECORD_BYTES } from "../../devices/he-keyboard/firmware-image";
import {
  type FirmwareTarget,
  normalizeFirmwareModel,
  resolveFirmwareBootloaderIdentity,
  verifyFirmwareImage,
} from "../../devices/he-keyboard/firmware-manifest";
import {
  queryFirmwareProductInfo,
  type TransferProgress,
  transferFirmwareImage,
} from "../../devices/he-keyboard/firmware-updater";
import type { FirmwareContext } from "./context";

/** Interval at which the packet count is redrawn while the percentage stays the same. */
const REDRAW_MS = 80;

export function createFirmwareTransfer({ state, manifest, parts }: FirmwareContext) {
  let drawnAt = 0;

  function showProgress({ phase, percent, ...counts }: TransferProgress): void {
    const { firmwareUpdate } = state;
    const now = performance.now();
    const isDue =
      phase !== "transferring" || percent !== firmwareUpdate.progress || now - drawnAt > REDRAW_MS;
    Object.assign(firmwareUpdate, {
      ...counts,
      phase: phase === "finalizing" ? "rebooting" : "flashing",
      progress: percent,
      message:
        phase === "restarting"
          ? "The bootloader returned ACK 2. Restarting safely from packet 0…"
          : "Every packet is being acknowledged by the bootloader.",
    });
    if (!isDue) return;
    drawnAt = now;
    // The update's card shows none of this.
    parts.renderFirmwareOverlay();
  }

  /** Returns the bootloader's model. Throws if it belongs to another keyboard than the prepared one. */
  async function bootloaderModel(device: HIDDevice, session: FirmwareSession): Promise<string> {
    const { bModel } = await queryFirmwareProductInfo(device);
    const { accepted, expected, actual } = resolveFirmwareBootloaderIdentity(session.appModelBefore, bModel);
    state.firmwareUpdate.bootloaderModel = actual;
    // After an image was sent, the new firmware may have started, and the keyboard reports a new name.
    const runsTarget = session.bootloaderModel && actual === normalizeFirmwareModel(session.targetBModel);
    if (accepted || runsTarget) return actual;
    parts.refuseFirmwareBootloader(device);
    throw new Error(
      `Bootloader identity changed from ${expected} to ${actual}. Disconnect other OV keyboards and use the saved recovery session with the original device.`,
    );
  }

  /** Asks the user if the keyboard reports a model that the image isn't for. Asks only once. */
  function isWanted(
    model: string,
    { layout, displayName }: FirmwareTarget,
    session: FirmwareSession,
  ): boolean {
    const facts = { layout, appModel: model, currentVersion: "" };
    const { status, reportedTarget } = manifest.resolveFirmwareIdentity(facts);
    if (status !== "model-conflict" || session.bootloaderModel === model) return true;
    return window.confirm(
      `This keyboard identifies itself as ${reportedTarget?.displayName}. Install the firmware for ${displayName} anyway?`,
    );
  }

  /**
   * Sends the session's image to an open bootloader, then waits for the keyboard. Returns false if the user chooses
   * another model instead.
   */
  return async function sendFirmware(device: HIDDevice, session: FirmwareSession): Promise<boolean> {
    const target = manifest.firmwareTargetOfSaved(session);
    if (!target) throw new Error("The saved firmware target is unsupported.");
    const { bytes } = await verifyFirmwareImage(session.firmwareBytes, target);
    const image = prepareFirmwareTransferImage(bytes);
    parts.setFirmwareRuntime({
      phase: "querying",
      busy: true,
      error: "",
      message: "",
      progress: 0,
      packetIndex: 0,
      totalPackets: Math.ceil(image.length / RECORD_BYTES),
      attempt: 1,
    });
    const model = await bootloaderModel(device, session);
    if (!isWanted(model, target, session)) {
      parts.chooseFirmwareRecoveryModel();
      return false;
    }
    await parts.updateFirmwareSession({ stage: "flashing", bootloaderModel: model, lastError: "" });
    parts.setFirmwareRuntime({ phase: "flashing", busy: true });
    await transferFirmwareImage(device, image, {
      onProgress: showProgress,
      // From the last packet on, the keyboard may start its new firmware at any moment.
      onBeforeFinalize: async () => {
        // This keyboard is still in its bootloader.
        await parts.ignoreRunningKeyboards();
        await parts.updateFirmwareSession({ stage: "awaiting-app", lastError: "" });
      },
    });
    parts.setFirmwareRuntime({
      phase: "rebooting",
      busy: true,
      progress: 100,
      message: "Final packet sent. Waiting for the normal keyboard APP…",
    });
    parts.scheduleFirmwareAppReconnect();
    return true;
  };
}
