/*
 * Installs the equalizer's Windows driver and follows the result until the equalizer can be used
 * or Windows must restart. A click on the panel's button either starts an installation or only
 * checks again, depending on the reason the last read gave. The installer runs through
 * `parts.withEqualizer`, so no other driver operation overlaps it, and a fresh read afterwards
 * decides the outcome. Progress lives in `state.equalizer`, from which `renderEqualizer` draws the
 * texts and the button.
 */
import type { DriverInstallation } from "../../core/desktop-bridge";
import { errorMessage } from "../../core/texts";
import type { HeadsetContext } from "./context";
import { driverCanRepair } from "./driver-view";
import type { EqualizerPanelState } from "./state";

export interface DriverInstall {
  installEqualizerDriver(): Promise<boolean>;
  /** Checks, after the headset has reconnected, whether the driver works now. */
  completeEqualizerActivation(): Promise<boolean>;
}

const RESTART = { restartRequired: true, awaitingActivation: false, installStatus: "Restart Windows" };

/** What the page shows after an installation that installed nothing. */
const NOT_INSTALLED: Readonly<Record<string, Partial<EqualizerPanelState>>> = {
  cancelled: { installStatus: "Not installed" },
  "unsupported-architecture": { reason: "unsupported-architecture", installStatus: "Unavailable" },
  "unsupported-platform": { reason: "unsupported-platform", installStatus: "Unavailable" },
  "unsupported-windows-version": { reason: "windows-update-required", installStatus: "" },
};

/** Installs the Windows driver that runs the equalizer. */
export function createDriverInstall({ dom, ports, state, desktop, parts }: HeadsetContext): DriverInstall {
  const panel = state.equalizer;
  const installer = desktop.headsetDriver;

  // The order matters: Windows audio is refreshed first, so the read that follows judges the
  // current device.
  async function readAfresh(options?: { announce: boolean }): Promise<boolean> {
    await parts.refreshWindowsAudio();
    return parts.readEqualizer(options);
  }

  function askForRestart(): void {
    Object.assign(panel, RESTART);
    parts.renderEqualizer();
  }

  /** Activates a new driver. It works at once or after a restart. Plugging the dongle in again doesn't help. */
  async function activate({ restartRequired = false }: DriverInstallation): Promise<boolean> {
    // Set before the read, because a successful read clears these three fields again. They stay
    // only if the equalizer isn't ready, and then `askForRestart` replaces them.
    Object.assign(panel, {
      restartRequired,
      awaitingActivation: !restartRequired,
      installStatus: restartRequired ? "Restart Windows" : "Activating…",
    });
    const isReady = await readAfresh();
    if (isReady) parts.setActionMessage("OV Corda equalizer is ready");
    else askForRestart();
    return isReady;
  }

  async function installEqualizerDriver(): Promise<boolean> {
    if (!installer || !parts.connected() || !driverCanRepair(panel.reason) || panel.busy) return false;
    const cleared = { installStatus: "", awaitingActivation: false, restartRequired: false, error: "" };
    // `installing` takes precedence over `busy` in the driver's texts, so the page says
    // "Installing…" instead of "Checking…".
    Object.assign(panel, cleared, { installing: true });
    const answer = await parts.withEqualizer(async () => {
      try {
        const answer = await installer.install();
        // A status outside the table, such as "installed", gives undefined here, which
        // `Object.assign` ignores.
        Object.assign(panel, NOT_INSTALLED[answer.status]);
        return answer;
      } catch (error) {
        panel.error = errorMessage(error);
        panel.installStatus = "Install failed";
        parts.setActionMessage(panel.error);
        ports.log("OV Corda driver not installed", panel.error);
        return null;
      } finally {
        panel.installing = false;
      }
    });
    // `answer` is null after an error. The panel already has its texts in both cases.
    if (!answer || NOT_INSTALLED[answer.status]) return false;
    // A dry run has put no driver in place, so there is nothing to activate: "installed" with
    // `dryRun` ends as "Package verified" and counts as success.
    if (!answer.dryRun && answer.status !== "verified") return activate(answer);
    panel.installStatus = "Package verified";
    parts.renderEqualizer();
    return true;
  }

  async function completeEqualizerActivation(): Promise<boolean> {
    if (!desktop.headsetEqualizer || panel.busy) return false;
    const isReady = await readAfresh({ announce: true });
    // Other reasons, such as "endpoint-unplugged", keep their own advice, since a restart wouldn't
    // bring back a missing dongle.
    if (!isReady && panel.reason === "driver-required") askForRestart();
    return isReady;
  }

  const button = dom.ovCordaEqInstallButton;
  button.addEventListener("click", async () => {
    // Must agree with `driverButton`, which labels the button by the same conditions. Otherwise
    // "Check again" could start an installation.
    const canInstall = installer && parts.connected() && driverCanRepair(panel.reason);
    await (canInstall && !panel.awaitingActivation
      ? installEqualizerDriver()
      : completeEqualizerActivation());
    // The button is hidden or disabled during the installation, and loses the focus.
    if (document.activeElement !== document.body) return;
    (parts.equalizerIsReady() ? dom.ovCordaEqEnabled : button).focus();
  });

  return { installEqualizerDriver, completeEqualizerActivation };
}
