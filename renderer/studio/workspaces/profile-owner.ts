import { PERIPHERAL_KEYBOARD, peripheralTypeForModel } from "../../registry";
import type { Studio } from "../core/page";

/**
 * The profile menu, and whatever saves a profile, belongs to one device at a time: the one on screen. Handing it
 * over keeps the settings of the device that is left, in memory.
 */
export function createProfileOwner({ state, page }: Studio) {
  const { deviceLibrary } = state;

  return {
    /** The person comes from the page of a mouse or headset. */
    isPeripheral: () => peripheralTypeForModel(deviceLibrary.profileModelKey) !== PERIPHERAL_KEYBOARD,

    /** `save` false when the model was only switched, or was saved already. Gives back what undoes it. */
    handOver(modelKey: string, save: boolean): () => void {
      const { profileModelKey } = deviceLibrary;
      if (save) page.profiles?.saveActiveProfile({ persist: false });
      const { activeProfileId } = state;
      deviceLibrary.profileModelKey = modelKey;
      return () => {
        // The person has gone on to another device.
        if (deviceLibrary.profileModelKey !== modelKey) return;
        deviceLibrary.profileModelKey = profileModelKey;
        state.activeProfileId = activeProfileId;
      };
    },
  };
}
