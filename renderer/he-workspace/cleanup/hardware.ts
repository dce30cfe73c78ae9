import type { Studio } from "../../core/page";
import type { CleanupIdentity } from "../../core/state/view";
import { isVo61Layout } from "../../devices/he-keyboard/layout-detection";
import type { HeSdkManager, KeyLayer } from "../../devices/he-keyboard/sdk-types";
import { readCleanupLayer, writeCleanupLayer } from "../keymap/layer-io";
import type { CleanupHardware } from "./cleanup-mode";

/** Returns Clean up mode's access to the open keyboard. Call its functions inside a turn on the keyboard. */
export function cleanupHardwareAdapter(studio: Studio): CleanupHardware {
  const { state, page } = studio;
  const manager = () => state.manager as HeSdkManager;
  const readLayer = async (layer: KeyLayer) => (await readCleanupLayer(studio, manager(), layer)).recKeys;

  /**
   * Finds out which 61-size board is connected, since these boards look the same on USB. Keys may be restored before
   * anything else is read, so this reads where the firmware stores them. Then it assumes that the board is still the
   * model that it was when its keys were paused.
   */
  async function identifyBoard({ layout = "", firmwareModel }: CleanupIdentity): Promise<void> {
    if (!isVo61Layout(state.layoutName)) return;
    if (!page.identity.connectedFirmwareAddressModel()) {
      state.deviceData = await manager().initData();
      const device = state.manager?.hidDevice;
      if (device) await page.identity.applyDetectedDeviceLayout(device, "Device data");
    }
    const isTwin = isVo61Layout(layout) && layout !== state.layoutName;
    if (!isTwin || firmwareModel !== page.identity.connectedFirmwareAddressModel()) return;
    state.connectedPhysicalLayout = layout;
    await page.readIn.setLayout(layout);
  }

  async function getIdentity(saved: CleanupIdentity = {}): Promise<CleanupIdentity> {
    await identifyBoard(saved);
    const device = state.manager?.hidDevice;
    return {
      layout: state.layoutName,
      firmwareModel: page.identity.connectedFirmwareAddressModel(),
      vendorId: device?.vendorId ?? 0,
      productId: device?.productId ?? 0,
      productName: device?.productName ?? "",
    };
  }

  return {
    isReady: page.core.hasDevice,
    getIdentity,
    readLayer,
    writeLayer: (layer, entries) => writeCleanupLayer(studio, manager(), layer, entries),
    async capture() {
      const identity = await getIdentity();
      return { identity, layers: { default: await readLayer("default"), fn: await readLayer("fn") } };
    },
  };
}
