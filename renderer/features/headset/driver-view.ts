/*
 * Turns the equalizer panel's state into the status, help and button label shown while the
 * equalizer can't be used. Three functions choose one text each from the same state and facts, and
 * the first condition that matches wins, so the order of their checks is the priority. Nothing
 * here changes the state. `driverCanRepair` is also the condition for starting an installation.
 */
import { endpointHelp } from "./endpoint-help";
import type { EqualizerPanelState } from "./state";

/** The texts about the driver while the equalizer is unavailable. */
export interface DriverView {
  readonly status: string;
  readonly help: string;
  /** The button's label. Empty if there is nothing to press. */
  readonly button: string;
}

export interface DriverFacts {
  /** False in a browser. */
  readonly hasEqualizer: boolean;
  readonly hasInstaller: boolean;
  /** The dongle is connected. */
  readonly isConnected: boolean;
}

/**
 * Reasons without an entry, such as "endpoint-unavailable", are shown as "Unavailable".
 */
const STATUS: Readonly<Record<string, string>> = {
  "windows-update-required": "Windows update required",
  "driver-required": "Not installed",
  "endpoint-disabled": "Audio device disabled",
  "endpoint-disconnected": "USB dongle disconnected",
  "endpoint-unplugged": "USB dongle disconnected",
  "endpoint-missing": "Audio device missing",
  "unsupported-architecture": "Unsupported processor",
  "driver-read-only": "EQ access unavailable",
};

const HELP: Readonly<Record<string, string>> = {
  "unsupported-architecture":
    "The supplied OV Corda effects driver requires x64 Windows. Basic USB audio can still work on other processors.",
  "driver-read-only":
    "Windows is not allowing EQ changes. Repair the OV Corda audio driver, restart Windows, then check again.",
};

/**
 * "endpoint-unplugged" and "endpoint-disabled" are left out: their advice is to reconnect or
 * enable the device, and then to check again.
 */
const REPAIRABLE = ["driver-required", "driver-read-only", "endpoint-missing", "endpoint-unavailable"];

export function driverCanRepair(reason: string): boolean {
  return REPAIRABLE.includes(reason);
}

export function driverView(panel: EqualizerPanelState, facts: DriverFacts): DriverView {
  return {
    status: driverStatus(panel, facts),
    help: driverHelp(panel, facts),
    button: driverButton(panel, facts),
  };
}

function driverStatus(panel: EqualizerPanelState, { hasEqualizer }: DriverFacts): string {
  if (panel.installing) return "Installing…";
  // An empty `installStatus` falls through. That is how an installation refused with
  // "windows-update-required" gets its status from `STATUS`.
  if (panel.installStatus) return panel.installStatus;
  if (panel.busy) return "Checking…";
  if (panel.error) return "Unavailable";
  if (!hasEqualizer) return "Windows app only";
  return STATUS[panel.reason] ?? "Unavailable";
}

function driverHelp(panel: EqualizerPanelState, { hasEqualizer }: DriverFacts): string {
  const { reason } = panel;
  if (panel.installing) return "Approve the verified C-Media installer in the Windows security prompt.";
  // Comes before the restart and activation advice, because neither helps on a Windows version
  // that is too old.
  if (reason === "windows-update-required") {
    return "EQ requires Windows 10 version 1809 or newer. Install current Windows updates, restart Windows, and try again.";
  }
  if (panel.restartRequired) {
    return "Restart Windows, reopen Studio, and return to Equalizer. Restarting only the app is not enough.";
  }
  if (panel.awaitingActivation) {
    return "Unplug the OV Corda USB dongle (not the headset), wait 5 seconds, reconnect it, then choose Check again. Studio will also retry automatically.";
  }
  // `panel.error` comes before the "driver-required" text below, so a failed installation shows
  // its cause instead of the invitation to install. Advice for an endpoint or from `HELP` still
  // wins over the error.
  const help = endpointHelp(reason) || HELP[reason] || panel.error;
  if (help) return help;
  if (reason === "driver-required") {
    return "Installs the verified C-Media audio driver. Windows will show one security prompt.";
  }
  return hasEqualizer
    ? "Windows audio effects are unavailable for this endpoint."
    : "Open this page in the Orvanta Studio Windows app.";
}

function driverButton(panel: EqualizerPanelState, facts: DriverFacts): string {
  const { reason, awaitingActivation } = panel;
  if (panel.installing) return "Installing…";
  if (panel.busy) return "";
  // While a new driver awaits activation, this is skipped and the button offers a check. After
  // `restartRequired` alone, the driver can be installed again.
  if (facts.hasInstaller && facts.isConnected && driverCanRepair(reason) && !awaitingActivation) {
    return reason === "driver-required" ? "Install driver" : "Repair driver";
  }
  // Checking needs no connected dongle, unlike installing, since a missing device is what the user
  // wants to check.
  const canCheck = facts.hasEqualizer && (reason.startsWith("endpoint-") || awaitingActivation);
  return canCheck ? "Check again" : "";
}
