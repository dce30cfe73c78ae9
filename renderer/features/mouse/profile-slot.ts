import { readStored, writeStored } from "../../core/stored";
import type { MouseContext } from "./context";

/**
 * Keeps track of the onboard slot that the active profile belongs to. Some mice have several, and a button on the mouse
 * switches between them. Written to another slot, the profile would replace settings that may not be saved anywhere
 * else.
 */
export interface ProfileSlot {
  /**
   * Returns the mouse to the profile's slot, because it may have reconnected in another one. Returns false if that
   * fails.
   */
  returnToProfileSlot(): Promise<boolean>;
  /** Notes that the mouse has the active profile now, in its current slot. */
  keepProfileSlot(): void;
  /** Moves the active profile to the slot that the user has chosen on the mouse, as if it was chosen on the page. */
  followSlot(): void;
  /**
   * Forgets the profile's slot, because the mouse was disconnected or replaced. Its settings may no longer match the
   * profile.
   */
  forgetProfile(): void;
}

const SLOT_STORAGE_PREFIX = "ov-mouse-slot:";

export function createProfileSlot({ ports, product, session, parts }: MouseContext): ProfileSlot {
  let holdsProfile = false;
  const storageKey = () => SLOT_STORAGE_PREFIX + product().spec.modelKey;
  const currentSlot = () => parts.heldSettings()?.hardwareProfile ?? null;

  function keepProfileSlot(): void {
    const slot = currentSlot();
    holdsProfile = slot !== null;
    if (slot !== null && readStored(storageKey()) !== slot) writeStored(storageKey(), slot);
  }

  return {
    keepProfileSlot,

    async returnToProfileSlot() {
      await parts.writesSettled();
      const slot = readStored(storageKey());
      if (typeof slot !== "number" || currentSlot() === null || currentSlot() === slot) return true;
      await parts.mutate("Hardware profile", () => session().setProfile(slot), { save: false });
      return currentSlot() === slot;
    },

    followSlot() {
      if (!holdsProfile) return;
      ports.saveActiveProfile(product().spec.modelKey);
      keepProfileSlot();
    },

    forgetProfile() {
      holdsProfile = false;
    },
  };
}
