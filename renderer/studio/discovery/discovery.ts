/*
 * Looks once at the HID devices the browser already lets the page use, and starts connecting a
 * mouse and a headset in the background. A keyboard isn't connected here: the record shows it as
 * searched for until finishLaunchKeyboardDiscovery is called. The background connections share the
 * record's list of peripherals, adding and removing entries while the library reads it.
 */
import { setButtonLoading } from "../../core/button-feedback";
import type { Studio } from "../../core/page";
import { errorMessage, setText } from "../../core/texts";
import { isOvCordaIdentity } from "../../devices/headset/identity";
import { PERIPHERAL_KEYBOARD, peripheralTypeForFamily } from "../../registry";
import { isRProReceiver, mouseModelForHidDevice } from "../identity/config-interfaces";
import { ROOT_ROUTE } from "../navigation/routes";
import { type BackgroundConnect, createBackgroundConnect } from "./background-connect";
import type { DeviceCardEntry } from "./device-memory";
import { deviceDiscoveryDisabled } from "./discovery-disabled";

export const DEVICE_DISCOVERY_MESSAGE = "Finding your devices";

/** The devices that were plugged in at the start, for the device library. */
export interface DeviceDiscoveryRecord {
  /** True if a mouse or a headset was found. */
  readonly peripheralsFound: boolean;
  /** True while a keyboard is plugged in and waits to be connected. */
  readonly keyboardSearching: boolean;
  /**
   * Also null during a search when no remembered keyboard matches one that is plugged in.
   */
  readonly keyboardEntry: DeviceCardEntry | null;
  /** Mice and headsets that are connecting without a click. */
  readonly peripheralEntries: readonly DeviceCardEntry[];
}

export interface Discovery extends BackgroundConnect {
  readonly deviceDiscovery: DeviceDiscoveryRecord;
  /** Looks for approved devices. Runs once for each page. */
  startDeviceDiscovery(): Promise<void>;
  /** Opens the device list if only a mouse or a headset is connecting. Returns true if it did. */
  showLaunchDeviceList(): Promise<boolean>;
  /**
   * Ends the search for the keyboard. It may come before the look at the devices has ended; then
   * no search begins.
   */
  finishLaunchKeyboardDiscovery(): void;
  /** Returns true if the desktop app was started for an automated run. */
  automationSkipsAutoConnect(): boolean;
}

export function createDiscovery(studio: Studio): Discovery {
  const { state, dom, page } = studio;
  // Changed in place and never replaced: callers hold this object, and the background connections
  // hold its peripheralEntries array. A new array would no longer show what is connecting.
  const record = {
    peripheralsFound: false,
    keyboardSearching: false,
    keyboardEntry: null as DeviceCardEntry | null,
    peripheralEntries: [] as DeviceCardEntry[],
  };
  const background = createBackgroundConnect(studio, record.peripheralEntries);
  // Also marks that the look has begun. It is set before anything is awaited, so calls in quick
  // succession share one look.
  let launch: Promise<void> | null = null;
  let keyboardSettled = false;

  const automationSkipsAutoConnect = () =>
    Boolean(window.ovDesktop?.getPublicAuthConfig) &&
    new URL(location.href).searchParams.get("ov_automation_no_autoconnect") === "1";

  // True while the gate has nothing of its own to say. In another phase, such as "error", its
  // message must stay.
  const gateIsWaiting = () =>
    document.body.classList.contains("is-gate-visible") &&
    ["", "idle"].includes(document.body.dataset.gatePhase ?? "");

  async function lookAtApprovedDevices(): Promise<void> {
    let devices: HIDDevice[];
    // A failure leaves the record as it was. The look isn't repeated, because launch keeps its
    // promise.
    try {
      devices = await navigator.hid.getDevices();
    } catch (error) {
      page.core.log("Device check paused", errorMessage(error));
      return;
    }
    const remembered = page.discovery.readConnectedDeviceMemory();
    const keyboards = devices.filter(
      (device) => page.identity.isStudioConfigDevice(device) || isRProReceiver(device),
    );
    // One mouse can appear as several HID devices, so its model may come up more than once.
    const mice = [...new Set(devices.map(mouseModelForHidDevice).filter(Boolean))];
    const headset = devices.some(isOvCordaIdentity);
    record.peripheralsFound = mice.length > 0 || headset;

    // The keyboard may have been settled while getDevices was pending, and a search begun now
    // might never be ended.
    if (keyboards.length > 0 && !keyboardSettled) {
      record.keyboardSearching = true;
      record.keyboardEntry =
        remembered.find(
          (entry) =>
            peripheralTypeForFamily(entry.family) === PERIPHERAL_KEYBOARD &&
            keyboards.some((device) => page.identity.hidDeviceMatchesEntry(device, entry)),
        ) ?? null;
    }
    // The memory has the latest device first, so this is the mouse used last among those plugged
    // in.
    const knownMouse = remembered.find(
      ({ family, modelKey }) => family === "tormak-mouse" && mice.includes(modelKey),
    );
    // Not awaited, so that launch ends with the look and not with the connection. With no
    // remembered mouse, the first one found is taken, without a finish.
    if (mice[0]) void background.connectMouseInBackground(knownMouse?.modelKey ?? mice[0], knownMouse?.skin);
    if (headset) {
      const known = remembered.find(({ family }) => family === "headset");
      void background.connectOvCordaInBackground(known?.skin);
    }

    const found = record.peripheralsFound || keyboards.length > 0;
    if (found && !keyboardSettled && gateIsWaiting()) {
      setText(dom.gateStatus, DEVICE_DISCOVERY_MESSAGE);
      setButtonLoading(dom.gateConnectButton, true, DEVICE_DISCOVERY_MESSAGE);
    }
    page.hub.renderDeviceHub();
  }

  async function startDeviceDiscovery(): Promise<void> {
    if (!launch && !deviceDiscoveryDisabled(page) && navigator.hid) launch = lookAtApprovedDevices();
    await launch;
  }

  return {
    ...background,
    deviceDiscovery: record,
    automationSkipsAutoConnect,
    startDeviceDiscovery,

    async showLaunchDeviceList() {
      // Before the look has ended, the record can't tell whether a keyboard is waiting.
      await launch;
      const onlyPeripherals =
        page.hub.connectingDeviceCards().length > 0 &&
        !record.keyboardSearching &&
        !state.connected &&
        page.connection.keyboardConnectionsInFlight() === 0;
      const atGate =
        document.body.classList.contains("is-gate-visible") && page.navigation.appRoutePath() === ROOT_ROUTE;
      if (!onlyPeripherals || !atGate || !page.hub.deviceHubIsAccessible()) return false;
      return page.hub.openDeviceHub(undefined, { historyMode: "replace", promptAuth: false });
    },

    finishLaunchKeyboardDiscovery() {
      // Set even when no search is running, because the look may still be under way and reads this
      // before it starts one.
      keyboardSettled = true;
      if (!record.keyboardSearching) return;
      record.keyboardSearching = false;
      record.keyboardEntry = null;
      page.hub.renderDeviceHub();
    },
  };
}
