import { bindAll } from "../../core/bind";
import type { FirmwareController } from "../../core/controllers";
import type { Studio } from "../../core/page";
import type { FirmwareSession } from "../../core/state/firmware";
import { isOvCordaIdentity } from "../../devices/headset/identity";
import { pause } from "../../devices/hid/pause";
import { deviceDiscoveryDisabled } from "../discovery/discovery-disabled";
import { isIllumiConfigDevice, isRProReceiver, mouseModelForHidDevice } from "../identity/config-interfaces";

/**
 * Delay for hidden tabs. Every tab is notified of a device but only one can open it, so the visible tab goes
 * first.
 */
const HIDDEN_TAB_WAITS_MS = 1000;

/**
 * Handles approved devices that were plugged in or came back in another USB mode, and mice that continue on their
 * receiver after their cable was unplugged.
 */
export function bindHidConnect(studio: Studio): void {
  const arrived = async ({ device }: Pick<HIDConnectionEvent, "device">) => {
    if (document.hidden) {
      await pause(HIDDEN_TAB_WAITS_MS);
      if (!(await navigator.hid.getDevices()).includes(device)) return;
    }
    await deviceArrived(studio, device);
  };
  const left = async ({ device }: HIDConnectionEvent) => {
    const other = otherMouseInterface(device, await navigator.hid.getDevices());
    if (other) await arrived({ device: other });
  };
  bindAll(studio, [
    [navigator.hid, "connect", arrived],
    [navigator.hid, "disconnect", left],
  ]);
}

/** Returns another device through which an unplugged mouse may be reached. */
function otherMouseInterface(unplugged: HIDDevice, approved: readonly HIDDevice[]): HIDDevice | undefined {
  const model = mouseModelForHidDevice(unplugged);
  if (!model) return undefined;
  return approved.find((device) => device !== unplugged && mouseModelForHidDevice(device) === model);
}

export function deviceArrived({ state, page }: Studio, device: HIDDevice): unknown {
  if (page.gamepad?.activeGamepadTransition()) return page.gamepad.scheduleGamepadReconnect();
  const { firmware } = page;
  const { session } = state.firmwareUpdate;
  // Don't interrupt a user who is using another keyboard.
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

/**
 * Continues a firmware update when its keyboard comes back, as its bootloader or as a keyboard. Ignores other
 * devices.
 */
function returnedForUpdate(
  firmware: FirmwareController,
  session: FirmwareSession,
  device: HIDDevice,
): unknown {
  const bootloader = firmware.isFirmwareBootloaderDevice(device);
  const keyboard = firmware.isFirmwareAppDevice(device) && isIllumiConfigDevice(device);
  if (firmware.firmwareStageNeedsBootloader(session.stage)) {
    if (bootloader) return firmware.connectFirmwareBootloader(true);
    // A recovery starts from the bootloader, so a running keyboard is a different one.
    return keyboard && session.mode !== "recovery"
      ? firmware.resumeFirmwareAppFromConnectEvent(device)
      : undefined;
  }
  if (!firmware.firmwareStageNeedsApp(session.stage)) return undefined;
  if (bootloader) return firmware.resumeFirmwareFromBootloader(device);
  return keyboard ? firmware.resumeFirmwareAppFromConnectEvent(device) : undefined;
}
