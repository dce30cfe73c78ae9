import type { Studio } from "../../core/page";
import { setText } from "../../core/texts";
import { nextTask } from "../../devices/hid/next-task";

export interface ConnectionStatus {
  /** Redraws everything that shows whether a keyboard is connected. Call it whenever that changes. */
  updateConnectionStatus(): void;
  renderDeviceSummary(): void;
}

export function createConnectionStatus({ state, dom, page }: Studio): ConnectionStatus {
  function renderDeviceSummary(): void {
    setText(dom.deviceSummaryName, page.identity.deviceDisplayName());
    page.gamepad?.renderGamepadControls();
    page.firmware?.renderFirmwarePanel();
  }

  return {
    renderDeviceSummary,

    updateConnectionStatus() {
      const { connected } = state;
      // A preview has no keyboard, but its settings can be tried.
      const preview = Boolean(state.manager?.isPreview);
      const { classList } = document.body;
      classList.toggle("is-connected", connected);
      classList.toggle("is-disconnected", !connected && !preview);
      dom.statusDot.classList.toggle("is-connected", connected);
      if (preview) {
        setText(dom.connectButton, "Preview");
        setText(dom.deviceName, `${page.identity.layoutDisplayName()} · Local preview`);
      } else {
        setText(dom.connectButton, connected ? "Connected" : "Connect");
        setText(dom.deviceName, connected ? page.identity.deviceDisplayName() : "No device connected");
      }
      page.navigation.syncLayoutSelect();
      renderDeviceSummary();
      page.firmware?.recheckFirmwareRecoveryModel();
      page.cleanup?.syncCleanupMode();
      // Draw the thirty cards later, because that takes as long as a request to the keyboard.
      void nextTask().then(() => page.hub.renderDeviceHub());
    },
  };
}
