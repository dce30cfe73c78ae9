import { readStored, writeStored } from "../../studio/core/stored";
import type { MouseContext } from "./context";

/**
 * Some mice hold several onboard slots, and a button of the mouse changes between them. The active profile belongs to
 * one: written to another, it would replace settings that may be nowhere else.
 */
export interface ProfileSlot {
  /** The mouse may have come back in another slot. False when it can't be brought back to the profile's. */
  returnToProfileSlot(): Promise<boolean>;
  /** The mouse holds the active profile now, in the slot that it is in. */
  keepProfileSlot(): void;
  /** The person has changed the slot on the mouse: the active profile goes along, as when the page changes it. */
  followSlot(): void;
  /** Another mouse, or none: what it holds isn't known to be the profile. */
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
