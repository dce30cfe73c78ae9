import type { Studio } from "../../core/page";
import { layoutIndexForLiveAddress } from "../../devices/he-keyboard/key-addresses";

/**
 * Returns a function that finds the key of a sensor, as the connected firmware is wired. It returns null for sensors
 * without a key in the layout.
 */
export function sensorReader({ state, page }: Studio): (slot: number) => number | null {
  const { layoutName } = state;
  const firmware = page.identity.connectedFirmwareAddressModel();
  const keys = new Set(state.layout?.keys.map(({ index }) => index));
  return (slot) => {
    const index = layoutIndexForLiveAddress(layoutName, slot, firmware);
    return index !== null && keys.has(index) ? index : null;
  };
}
