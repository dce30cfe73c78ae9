import { openHidDevice } from "../../devices/hid/hid-device";
import { pause } from "../../devices/hid/pause";
import type { FirmwareContext } from "./context";

/** Opens the connected keyboard's device again, so that the SDK can continue with it. Returns whether it is open. */
export async function reopenKeyboard(
  { state, page }: Pick<FirmwareContext, "state" | "page">,
  { closedFor = 0 } = {},
): Promise<boolean> {
  const { manager } = state;
  const device = manager?.hidDevice;
  if (!device || !state.connected) return false;
  if (closedFor > 0) {
    // The browser may have closed it already.
    await device.close().catch(() => {});
    await pause(closedFor);
    if (!state.connected || state.manager?.hidDevice !== device) return false;
  }
  await openHidDevice(device);
  page.core.syncSdkDeviceIdentity();
  manager.setLayout(page.core.makeSdkLayout());
  return page.core.hasDevice();
}
