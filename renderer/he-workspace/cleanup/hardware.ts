import type { CleanupHardware } from "../../cleanup-mode";
import type { CleanupIdentity } from "../../cleanup-recovery";
import type { HeSdkManager, KeyLayer } from "../../devices/he-keyboard/sdk-types";
import type { Studio } from "../../studio/core/page";
import { readCleanupLayer, writeCleanupLayer } from "../keymap/layer-io";

/** The open keyboard as Clean up mode has it. All of this belongs into a turn on the keyboard. */
export function cleanupHardwareAdapter(studio: Studio): CleanupHardware {
  const { state, page } = studio;

  function getIdentity(): CleanupIdentity {
    const device = state.manager?.hidDevice;
    return {
      layout: state.layoutName,
      vendorId: device?.vendorId ?? 0,
      productId: device?.productId ?? 0,
      productName: device?.productName ?? "",
    };
  }

  const manager = () => state.manager as HeSdkManager;
  const readLayer = async (layer: KeyLayer) => (await readCleanupLayer(studio, manager(), layer)).recKeys;

  return {
    isReady: page.hasDevice,
    getIdentity,
    readLayer,
    writeLayer: (layer, entries) => writeCleanupLayer(studio, manager(), layer, entries),
    async capture() {
      const identity = getIdentity();
      return { identity, layers: { default: await readLayer("default"), fn: await readLayer("fn") } };
    },
  };
}
