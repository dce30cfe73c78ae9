import { isOvCordaIdentity } from "../../devices/headset/identity";
import { pause } from "../../devices/hid/pause";
import { bindAll } from "../core/bind";
import type { FirmwareController } from "../core/controllers";
import type { Studio } from "../core/page";
import type { FirmwareSession } from "../core/state/firmware";
import { deviceDiscoveryDisabled } from "../discovery/discovery-disabled";
import { isIllumiConfigDevice, isRProReceiver, mouseModelForHidDevice } from "../identity/config-interfaces";

/** Every open tab hears of a device, and only one can have it: the one in front, where the person is. */
const HIDDEN_TAB_WAITS_MS = 1000;

/** An approved device was plugged in, or came back after a restart in another USB mode. */
export function bindHidConnect(studio: Studio): void {
  const arrived = async ({ device }: HIDConnectionEvent) => {
    if (document.hidden) {
      await pause(HIDDEN_TAB_WAITS_MS);
      if (!(await navigator.hid.getDevices()).includes(device)) return;
    }
    await deviceArrived(studio, device);
  };
  bindAll(studio, [[navigator.hid, "connect", arrived]]);
}

export function deviceArrived({ state, page }: Studio, device: HIDDevice): unknown {
  if (page.gamepad?.activeGamepadTransition()) return page.gamepad.scheduleGamepadReconnect();
  const { firmware } = page;
  const { session } = state.firmwareUpdate;
  // Whoever uses another keyboard meanwhile isn't disturbed.
  const isAside = state.connected && !firmware?.firmwareUpdateClaims();
  if (session && !isAside && firmware?.firmwareUpdateClaims(device)) {
    return returnedForUpdate(firmware, session, device);
  }

  if (page.identity.isStudioConfigDevice(device) || isRProReceiver(device)) {
    return state.connected ? undefined : page.connection.autoConnectApprovedDevice(device);
  }
  if (isOvCordaIdentity(device)) page.hub.renderDeviceHub();
  if (deviceDiscoveryDisabled(page)) return undefined;
  if (isOvCordaIdentity(device)) return page.discovery.connectOvCordaInBackground();
  const mouse = mouseModelForHidDevice(device);
  return mouse ? page.discovery.connectMouseInBackground(mouse) : undefined;
}

/** During a firmware update the keyboard comes back as its bootloader and as itself; nothing else counts then. */
function returnedForUpdate(
  firmware: FirmwareController,
  session: FirmwareSession,
  device: HIDDevice,
): unknown {
  const bootloader = firmware.isFirmwareBootloaderDevice(device);
  const keyboard = firmware.isFirmwareAppDevice(device) && isIllumiConfigDevice(device);
  if (firmware.firmwareStageNeedsBootloader(session.stage)) {
    if (bootloader) return firmware.connectFirmwareBootloader(true);
    // A recovery starts from the bootloader, so a keyboard that runs is another one.
    return keyboard && session.mode !== "recovery"
      ? firmware.resumeFirmwareAppFromConnectEvent(device)
      : undefined;
  }
  if (!firmware.firmwareStageNeedsApp(session.stage)) return undefined;
  if (bootloader) return firmware.resumeFirmwareFromBootloader(device);
  return keyboard ? firmware.resumeFirmwareAppFromConnectEvent(device) : undefined;
}
