import type { StudioState } from "../../core/state";
import {
  FIRMWARE_STAGES,
  type FirmwarePhase,
  type FirmwareSession,
  type FirmwareStage,
  type FirmwareUpdateState,
  type NewFirmwareSession,
} from "../../core/state/firmware";
import { errorMessage } from "../../core/texts";
import {
  formatFirmwareVersion,
  normalizeFirmwareModel,
  verifyFirmwareImage,
} from "../../devices/he-keyboard/firmware-manifest";
import { isFirmwareAppDevice, isFirmwareBootloaderDevice } from "../../devices/he-keyboard/firmware-updater";
import { deviceTexts } from "../../devices/he-keyboard/sdk-types";
import type { FirmwareContext } from "./context";
import { firmwareErrorDiagnostic } from "./error-diagnostic";
import { createFirmwareSessionStore } from "./firmware-session-store";
import { PHASES } from "./phases";
import { createWakeLock } from "./wake-lock";

export interface FirmwareRuntime {
  /** Changes the update's state and draws what has changed. */
  setFirmwareRuntime(patch?: Partial<FirmwareUpdateState>): void;
  /** Ends a step with an error. The dialog shows its text, and `title` is for the console. */
  showFirmwareFailure(title: string, error: unknown, words?: { phase?: FirmwarePhase; text?: string }): void;
  /** Ends an update that has succeeded. `message` is for the dialog, `detail` for the log. */
  showFirmwareOutcome(message: string, detail: string): void;
  firmwareUpdateBusy(): boolean;
  /** Returns true if the session is active. Without an argument, checks this page's session. */
  firmwareSessionIsActive(session?: FirmwareSession | null): boolean;
  /** Returns true for a bootloader, or a keyboard of the session's model. */
  firmwareSessionIsFor(device: HIDDevice | null | undefined): boolean;
  /**
   * Returns true if the update needs this device for itself. If the user closed its dialog before the end, it only
   * needs its own keyboard, and the user can use any other.
   */
  firmwareUpdateClaims(device?: HIDDevice | null): boolean;
  firmwareStageNeedsBootloader(stage: FirmwareStage): boolean;
  firmwareStageNeedsApp(stage: FirmwareStage): boolean;
  activeFirmwareAppDevice(): HIDDevice | null;
  firmwareAppModel(data?: StudioState["deviceData"]): string;
  installedFirmwareVersion(data?: StudioState["deviceData"]): string;
  /**
   * Returns the saved update, if it can still be continued: its image may have been replaced by a newer one. If it
   * can't, and its keyboard runs normally without it, deletes it.
   */
  savedFirmwareSession(): Promise<FirmwareSession | null>;
  /**
   * Returns the saved update even if it can't be continued, because it may contain the only copy of the keyboard's
   * settings.
   */
  storedFirmwareSession(): Promise<FirmwareSession | null>;
  /** Stores a session. Like the next two, changes the stored one first, then the page's, or neither if that fails. */
  persistFirmwareSession(session: NewFirmwareSession): Promise<FirmwareSession>;
  updateFirmwareSession(patch: Partial<FirmwareSession>): Promise<FirmwareSession>;
  clearFirmwareSession(): Promise<void>;
  /** Keeps the computer awake. Never throws. */
  acquireFirmwareWakeLock(): Promise<void>;
  releaseFirmwareWakeLock(): Promise<void>;
  /** Closes the dialog, unless a step is running. */
  closeFirmwareOverlay(): void;
}

/** The model's command in the keyboard's SDK. */
const MODEL_INFO = 4;
const VERSION_INFO = 5;

export function createFirmwareRuntime({ state, page, manifest, parts }: FirmwareContext): FirmwareRuntime {
  const update = state.firmwareUpdate;
  const store = createFirmwareSessionStore();
  const wakeLock = createWakeLock();

  const isBusy = () => update.busy || (update.phase !== "" && PHASES[update.phase].busy === true);

  function isFor(device: HIDDevice | null | undefined): boolean {
    if (!device || !update.session) return false;
    return (
      isFirmwareBootloaderDevice(device) ||
      page.identity.studioConfigDeviceMatchesModel(device, update.session.selectedLayout)
    );
  }

  /**
   * Returns true if the keyboard runs normally and nothing was ever sent to it. A user who then closes the dialog
   * doesn't want to try again, and a saved session would keep Studio from using other keyboards.
   */
  const isGivenUp = () => update.phase === "bootloader-entry-error" && !update.session?.bootloaderModel;

  /**
   * Returns why the update can't be continued, or an empty text if it can. Once the keyboard has the image, the stored
   * copy isn't needed.
   */
  async function refusal(session: FirmwareSession): Promise<string> {
    const target = manifest.firmwareTargetOfSaved(session);
    if (!target) return "Saved recovery target is no longer supported.";
    if (FIRMWARE_STAGES[session.stage] === "app") return "";
    return verifyFirmwareImage(session.firmwareBytes, target).then(() => "", errorMessage);
  }

  async function savedFirmwareSession(): Promise<FirmwareSession | null> {
    const session = await store.read();
    const reason = session && (await refusal(session));
    if (!session || !reason) return session;
    page.core.log("Firmware recovery session failed", reason);
    const [bootloaders, keyboards] = await Promise.all([
      parts.approvedFirmwareBootloaders(),
      parts.approvedFirmwareApps(),
    ]);
    const runs = keyboards.some((device) =>
      page.identity.studioConfigDeviceMatchesModel(device, session.selectedLayout),
    );
    // Another window may be running it.
    if (runs && bootloaders.length === 0 && (await page.connection.acquireHidTabLock("firmware"))) {
      await store.clear().finally(() => page.connection.releaseHidTabLock("firmware"));
      page.core.log("Saved firmware update deleted", "The keyboard runs normally without it.");
    }
    return null;
  }

  async function dropSession(): Promise<void> {
    try {
      await parts.clearFirmwareSession();
    } catch (error) {
      page.core.log("Firmware session not cleared", errorMessage(error));
    }
  }

  function hold(session: FirmwareSession): FirmwareSession {
    update.session = session;
    parts.renderFirmwarePanel();
    return session;
  }

  return {
    setFirmwareRuntime(patch = {}) {
      Object.assign(update, patch.error === "" && { diagnostic: "" }, patch);
      document.body.classList.toggle("is-firmware-updating", isBusy());
      parts.renderFirmwarePanel();
      parts.renderFirmwareOverlay();
    },

    showFirmwareFailure(title, error, { phase = "error", text = errorMessage(error) } = {}) {
      const diagnostic = firmwareErrorDiagnostic(error);
      parts.setFirmwareRuntime({ phase, busy: false, error: text, diagnostic, message: "" });
      console.error(title, error);
    },

    showFirmwareOutcome(message, detail) {
      parts.clearFirmwareReconnectTimer();
      void wakeLock.release();
      page.gamepad?.setGamepadOverlayPhase("");
      const packetIndex = update.totalPackets;
      parts.setFirmwareRuntime({
        phase: "done",
        busy: false,
        progress: 100,
        packetIndex,
        error: "",
        message,
      });
      page.core.log("Firmware update complete", detail);
    },

    firmwareUpdateBusy: isBusy,
    firmwareSessionIsActive: (session = update.session) => session !== null,
    firmwareSessionIsFor: isFor,
    firmwareUpdateClaims: (device) =>
      update.session !== null && (update.phase !== "" || isBusy() || isFor(device)),
    firmwareStageNeedsBootloader: (stage) => FIRMWARE_STAGES[stage] === "bootloader",
    firmwareStageNeedsApp: (stage) => FIRMWARE_STAGES[stage] === "app",

    activeFirmwareAppDevice() {
      const device = state.manager?.hidDevice;
      return device?.opened && isFirmwareAppDevice(device) ? device : null;
    },

    firmwareAppModel: (data = state.deviceData) =>
      normalizeFirmwareModel(state.firmwareProtocolIdentity?.bModel || deviceTexts(data)[MODEL_INFO]),

    installedFirmwareVersion: (data = state.deviceData) =>
      formatFirmwareVersion(state.firmwareProtocolIdentity?.version || deviceTexts(data)[VERSION_INFO]),

    savedFirmwareSession,
    storedFirmwareSession: store.read,
    persistFirmwareSession: async (session) => hold(await store.write(session)),
    updateFirmwareSession: async (patch) => hold(await store.update(patch)),

    async clearFirmwareSession() {
      await store.clear();
      update.session = null;
      update.bootloaderDevice = null;
      page.connection.releaseHidTabLock("firmware");
      parts.renderFirmwarePanel();
    },

    acquireFirmwareWakeLock: wakeLock.acquire,
    releaseFirmwareWakeLock: wakeLock.release,

    closeFirmwareOverlay() {
      if (isBusy()) return;
      const { session } = update;
      const settled = isGivenUp() ? dropSession() : Promise.resolve();
      parts.clearFirmwareReconnectTimer();
      update.phase = "";
      parts.renderFirmwareOverlay();
      parts.renderFirmwarePanel();
      void wakeLock.release();
      // Another keyboard may be waiting to connect.
      if (session && !state.connected) void settled.then(() => page.connection.autoConnectApprovedDevice());
    },
  };
}
