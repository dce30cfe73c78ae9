import { keepFocus, setButtonLoading } from "../../core/button-feedback";
import { $ } from "../../core/dom";
import type { Studio } from "../../core/page";
import { sanitizeUiText, setText } from "../../core/texts";

export type GatePhase = "idle" | "connecting" | "connected" | "error";

export interface Gate {
  /**
   * Shows the status on the gate and in the device library. Set `pulseChooser` while the user picks a device,
   * to show a ripple where the browser's chooser has opened.
   */
  setGateState(phase: GatePhase, message: string, pulseChooser?: boolean): void;
  /** Shows the welcome page and hides the rest of Studio. */
  showConnectGate(message?: string): void;
  /** Fades from the gate to the rest of Studio. */
  enterStudio(message?: string): void;
}

const PULSE_SETTLE_MS = 760;
const CROSS_FADE_MS = 520;
const REPEAT_MS = 240;

export function createGate({ dom, page }: Studio): Gate {
  const { body } = document;
  /** Status line of the device library, where connections can start and fail too. */
  const hubStatus = $("#deviceHubStatus");
  const buttons: [button: HTMLButtonElement | null, busyLabel: string][] = [
    [dom.gateConnectButton, "Connecting to keyboard"],
    [dom.gateAutoButton, "Checking devices"],
    [dom.autoConnectButton, "Checking"],
  ];
  let pulseTimer = 0;
  let entranceTimer = 0;
  let refocus = () => {};

  function setPulse(active: boolean): void {
    const before = body.dataset.gatePulse;
    clearTimeout(pulseTimer);
    if (active) {
      body.dataset.gatePulse = "active";
    } else if (before === "active" || before === "settling") {
      body.dataset.gatePulse = "settling";
      pulseTimer = window.setTimeout(() => {
        body.dataset.gatePulse = "idle";
      }, PULSE_SETTLE_MS);
    } else {
      body.dataset.gatePulse = "idle";
    }
  }

  function setGateState(phase: GatePhase, message: string, pulseChooser = false): void {
    const connecting = phase === "connecting";
    if (connecting && body.dataset.gatePhase !== "connecting") refocus = keepFocus(dom.gateConnectButton);
    body.dataset.gatePhase = phase;
    setPulse(connecting && pulseChooser);
    const text = sanitizeUiText(message);
    setText(dom.gateStatus, text);
    setText(hubStatus, phase === "connected" ? "" : text);
    // Flash the message, or a repeated error would look as if nothing had happened.
    if (phase === "error") {
      for (const status of [dom.gateStatus, hubStatus]) status?.animate({ opacity: [0.2, 1] }, REPEAT_MS);
    }
    for (const [button, label] of buttons) {
      // While the user is choosing, draw attention to the chooser, not to a spinner.
      setButtonLoading(button, connecting && !pulseChooser, label);
      if (button) button.disabled = connecting;
    }
    if (dom.connectButton) dom.connectButton.disabled = connecting;
    if (connecting) return;
    if (phase !== "connected") refocus();
    refocus = () => {};
  }

  return {
    setGateState,

    showConnectGate(message = "Ready for WebHID") {
      clearTimeout(entranceTimer);
      body.classList.add("is-gate-visible");
      body.classList.remove("is-studio-open");
      page.profiles?.syncProfileAuthPlacement();
      setGateState("idle", message);
    },

    enterStudio(message = "Keyboard connected") {
      clearTimeout(entranceTimer);
      setGateState("connected", message);
      body.classList.add("is-studio-open");
      page.view.syncKeyboardView();
      entranceTimer = window.setTimeout(() => {
        body.classList.remove("is-gate-visible");
        page.profiles?.syncProfileAuthPlacement();
        // Studio has its final size only now.
        page.view.syncKeyboardView();
      }, CROSS_FADE_MS);
    },
  };
}
