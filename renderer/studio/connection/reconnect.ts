/*
 * Connects keyboards that the browser has already approved, without asking the user. Automatic
 * attempts share one `running` promise, so a caller that arrives during an attempt joins it or
 * waits for it. An attempt picks a device, checks again that nothing stands in its way, and hands
 * it to `connectDevice`. The receiver timer goes through the same path, so it can't compete with
 * an attempt that is under way.
 */
import type { Studio } from "../../core/page";
import { errorMessage } from "../../core/texts";
import { familyForModel } from "../../registry";
import { isRProReceiver } from "../identity/config-interfaces";
import { createDeviceChoice } from "./choose-device";

const RECEIVER_POLL_MS = 3000;

export interface Reconnection {
  /** Connects an approved keyboard without a chooser. Only one attempt runs at a time. */
  autoConnectApprovedDevice(
    preferredDevice?: HIDDevice | null,
    physicalLayout?: string,
    requiredModel?: string,
  ): Promise<boolean>;
  /** Resolves when no keyboard is being connected. It doesn't wait for an open chooser. */
  earlierConnectionsSettled(): Promise<void>;
  /** Polls the receiver, because it stays plugged in while its keyboard connects and disconnects. */
  startRProReceiverReconnectMonitoring(): void;
}

export function createReconnection(studio: Studio): Reconnection {
  const { state, page } = studio;
  const choice = createDeviceChoice(studio);
  let running: Promise<boolean> | null = null;
  let receiverTimer: ReturnType<typeof setInterval> | null = null;

  // Both processes schedule their own reconnect, so automatic attempts leave the keyboard to them.
  const awaitsReturn = () =>
    Boolean(page.gamepad?.activeGamepadTransition() || page.firmware?.firmwareUpdateClaims());

  function isSkipped(): boolean {
    const testPage =
      page.modes.hasLocalRilo3dTestUnlock() && familyForModel(state.layoutName) !== "r-pro-keyboard";
    return (
      state.connected ||
      page.connection.keyboardConnectionsInFlight() > 0 ||
      !navigator.hid ||
      testPage ||
      awaitsReturn()
    );
  }

  async function connectApproved(
    preferredDevice: HIDDevice | null,
    physicalLayout: string,
    requiredModel: string,
  ): Promise<boolean> {
    let device: HIDDevice | null;
    try {
      const is = (modelKey: string) => (candidate: HIDDevice) =>
        page.identity.studioConfigDeviceMatchesModel(candidate, modelKey);
      const fits = requiredModel ? is(requiredModel) : page.identity.isStudioConfigDevice;
      // A preferred device that doesn't fit is no error: the approved devices are searched
      // instead. One that fits bypasses the filter for postponed updates.
      if (preferredDevice && fits(preferredDevice)) device = preferredDevice;
      else {
        const approved = await choice.approvedDevices();
        // Skip a keyboard whose update the user has postponed.
        const free = requiredModel
          ? approved
          : approved.filter((candidate) => !page.firmware?.firmwareUpdateClaims(candidate));
        // At the start, prefer the keyboard that was used last. It may be present only through its receiver.
        const wanted = requiredModel || page.discovery.deviceDiscovery.keyboardEntry?.modelKey;
        // With a required model, a miss gives null, never another keyboard. Without one, a miss on
        // the last used model falls back to `pickConfigDevice`.
        device =
          (wanted && free.find(is(wanted))) || (requiredModel ? null : page.identity.pickConfigDevice(free));
      }
    } catch (error) {
      page.core.log("Automatic reconnect paused", errorMessage(error));
      return false;
    }
    // The search may have waited, and another connection may have begun or finished by now. The
    // result then tells whether a keyboard is connected, not whether this attempt connected it.
    if (!device || isSkipped()) return state.connected;
    page.core.log("Approved keyboard found", page.identity.describeDevices([device]));
    return page.connection.connectDevice(true, device, physicalLayout, requiredModel);
  }

  async function earlierConnectionsSettled(): Promise<void> {
    // Checked again after both waits, because another attempt may have started meanwhile.
    while (running || page.connection.keyboardConnectionsInFlight() > 0) {
      if (document.body.dataset.gatePulse === "active") return;
      await running;
      await page.connection.keyboardConnectionsSettled();
    }
  }

  async function autoConnectApprovedDevice(
    preferredDevice: HIDDevice | null = null,
    physicalLayout = "",
    requiredModel = "",
  ): Promise<boolean> {
    if (page.modes.rProPreviewEnabled()) return false;
    // Don't skip a keyboard that was just plugged in because another connection, perhaps its own, is ending.
    while (preferredDevice && (running || page.connection.keyboardConnectionsInFlight() > 0)) {
      await running;
      await page.connection.keyboardConnectionsSettled();
    }
    if (running) return running;
    if (isSkipped()) return state.connected;
    // Nothing is awaited between the checks above and this assignment, so two callers can't both
    // start an attempt. `finally` clears it after a failure too, or later calls would keep getting
    // the old result.
    running = connectApproved(preferredDevice, physicalLayout, requiredModel).finally(() => {
      running = null;
    });
    return running;
  }

  async function pollReceivers(): Promise<void> {
    if (document.hidden || isSkipped()) return;
    try {
      const approved = await navigator.hid.getDevices();
      // The receiver only triggers the attempt; the device is chosen among all approved ones.
      if (approved.some(isRProReceiver)) await autoConnectApprovedDevice();
    } catch (error) {
      page.core.log("Receiver reconnect", errorMessage(error));
    }
  }

  return {
    autoConnectApprovedDevice,
    earlierConnectionsSettled,

    startRProReceiverReconnectMonitoring() {
      if (receiverTimer) return;
      let asking = false;
      // A connection may outlast the interval: if one takes 7 seconds, the ticks at 3 and 6
      // seconds do nothing. `pollReceivers` logs connection errors itself, so `asking` is reset
      // after them.
      receiverTimer = setInterval(async () => {
        if (asking) return;
        asking = true;
        await pollReceivers();
        asking = false;
      }, RECEIVER_POLL_MS);
    },
  };
}
