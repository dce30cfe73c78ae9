import type { Studio } from "../../core/page";
import { PERIPHERAL_KEYBOARD, peripheralTypeForModel } from "../../registry";

/**
 * Decides whose profiles are in use. The profile menu and all saving belong to one device at a time, the one on screen.
 */
export function createProfileOwner({ state, page }: Studio) {
  const { deviceLibrary } = state;

  return {
    /** Returns true if the profiles in use are those of a mouse or headset. */
    isPeripheral: () => peripheralTypeForModel(deviceLibrary.profileModelKey) !== PERIPHERAL_KEYBOARD,

    /**
     * Switches to another model's profiles. `save` keeps the current settings. Returns a function that undoes
     * the switch.
     */
    handOver(modelKey: string, save: boolean): () => void {
      const { profileModelKey } = deviceLibrary;
      if (save) page.profiles?.saveActiveProfile({ persist: false });
      const { activeProfileId } = state;
      deviceLibrary.profileModelKey = modelKey;
      return () => {
        // The user has opened another device's page.
        if (deviceLibrary.profileModelKey !== modelKey) return;
        deviceLibrary.profileModelKey = profileModelKey;
        state.activeProfileId = activeProfileId;
      };
    },

    /** Shows the model's active profile in the menu. It may take seconds until the device is connected and read. */
    showActive(modelKey: string): void {
      if (state.auth.localProfilesReady)
        void page.profiles?.activateProfileForLayout(modelKey, { apply: false, isRead: false });
    },
  };
}
