import { isRecord, readStored, writeStored } from "../../core/stored";
import type { MouseSettings } from "../../devices/mouse/mouse-settings";
import type { MouseContext } from "./context";

/**
 * Keeps track of the profile that the mouse has, and of the onboard slot that this profile belongs to. Some mice have
 * several slots, and a button on the mouse switches between them. Written to another slot, the profile would replace
 * settings that may not be saved anywhere else.
 */
export interface ProfileSlot {
  /**
   * Returns the mouse to the profile's slot, because it may have reconnected in another one. Returns false if that
   * fails.
   */
  returnToProfileSlot(): Promise<boolean>;
  /**
   * Call this before another profile is written, and the returned function afterwards. If the cable is pulled in between,
   * the mouse has some of both, and its DPI stage may be either one's.
   */
  leaveProfile(): () => void;
  /** Notes that the mouse has the active profile now, in its current slot. */
  keepProfileSlot(): void;
  /** Moves the active profile to the slot that the user has chosen on the mouse, as if it was chosen on the page. */
  followSlot(): void;
  /**
   * Forgets the profile's slot, because the mouse was disconnected or replaced. Its settings may no longer match the
   * profile.
   */
  forgetProfile(): void;
  /**
   * Returns true if the user has chosen another DPI stage on the mouse since this profile was on it. If the profile has
   * another stage, but the mouse doesn't, the profile was changed on another computer.
   */
  choseDpiStage(profileId: string): boolean;
}

const SLOT_STORAGE_PREFIX = "ov-mouse-slot:";
const PROFILE_STORAGE_PREFIX = "ov-mouse-profile:";

export function createProfileSlot({ state, ports, product, session, parts }: MouseContext): ProfileSlot {
  let holdsProfile = false;
  let isSettled = false;
  const storageKey = () => SLOT_STORAGE_PREFIX + product().spec.modelKey;
  const profileKey = () => PROFILE_STORAGE_PREFIX + product().spec.modelKey;
  const currentSlot = () => parts.heldSettings()?.hardwareProfile ?? null;

  /**
   * Remembers which profile the mouse has, and that profile's DPI stage. If the user has chosen a stage on the page that
   * the mouse doesn't have yet, this is the mouse's.
   */
  function noteProfile(): void {
    if (!isSettled) return;
    const { id, data } = ports.activeProfile(product().spec.modelKey) ?? {};
    const held = parts.heldSettings();
    const isWaiting = held && held.currentDpiStage !== state.settings.currentDpiStage;
    const { currentDpiStage } = (isWaiting ? held : (data?.tormakMouse ?? {})) as Partial<MouseSettings>;
    writeStored(profileKey(), { id, currentDpiStage });
  }
  // A closed page isn't notified when the mouse is disconnected.
  window.addEventListener("pagehide", noteProfile);

  function keepProfileSlot(): void {
    // Writing a profile also counts as successful if the mouse was unplugged meanwhile.
    if (!session().connected) return;
    const slot = currentSlot();
    isSettled = true;
    holdsProfile = slot !== null;
    if (slot !== null && readStored(storageKey()) !== slot) writeStored(storageKey(), slot);
    noteProfile();
  }

  return {
    keepProfileSlot,

    leaveProfile() {
      isSettled = false;
      writeStored(profileKey(), {});
      return () => {
        isSettled = true;
      };
    },

    async returnToProfileSlot() {
      await parts.writesSettled();
      const slot = readStored(storageKey());
      if (typeof slot !== "number" || currentSlot() === null || currentSlot() === slot) return true;
      await parts.mutate("Hardware profile", () => session().setProfile(slot), { save: false });
      return currentSlot() === slot;
    },

    followSlot() {
      if (!holdsProfile) return;
      ports.saveActiveProfile();
      keepProfileSlot();
    },

    forgetProfile() {
      noteProfile();
      isSettled = false;
      holdsProfile = false;
    },

    choseDpiStage(profileId) {
      const noted = readStored(profileKey());
      if (!isRecord(noted) || noted.id !== profileId) return false;
      return noted.currentDpiStage !== parts.heldSettings()?.currentDpiStage;
    },
  };
}
