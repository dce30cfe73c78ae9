/*
 * Resets the keyboard to factory settings and rebuilds the Default profile from what it then
 * holds. The user's reset and the one after a firmware update share `reset`, which sends the
 * command, turns Default into a placeholder, reads the keyboard with growing delays and stores the
 * result. If the command fails, Default doesn't become a placeholder; if only the reading fails,
 * the placeholder stays. The user's path logs a refusal and returns false, while the firmware path
 * throws.
 */
import type { ProfileRecord } from "../../../core/state/profiles";
import { errorMessage, setText } from "../../../core/texts";
import { type HeSdkManager, isHeSdkManager } from "../../../devices/he-keyboard/sdk-types";
import { pause } from "../../../devices/hid/pause";
import { showProfileActionConfirmation } from "../confirmation";
import type { ProfileContext } from "../context";
import { profileDriverForModel } from "../drivers";
import type { FactoryReset, ResetOutcome } from "../factory-reset";
import { settingsAreMixed } from "../page-owner";
import {
  cloneProfileValue,
  createProfileId,
  defaultProfileId,
  profileDataWithoutGamepadMode,
  touchProfile,
} from "../records";
import { noteShownProfile } from "../shown-profile";

/** Milliseconds before each attempt to read the keyboard again. */
const READ_DELAYS: readonly number[] = [350, 800, 1500];
const SECOND_TRY_MS = 100;

/** Text about the reset. It names what can't be restored, because no profile contains it. */
const RESETS =
  "This resets the keyboard and Default profile, and erases the keyboard's macros, combos and advanced keys.";

export function createReset(context: ProfileContext): FactoryReset {
  const { state, dom, page, profiles } = context;
  let running = false;

  // Looks for the method itself, because not every manager has it. Without a manager the result is
  // false.
  const canReset = () => typeof (state.manager as Partial<HeSdkManager> | null)?.resetKeyboard === "function";

  // Returns the first reason against a reset as the two arguments for the log, or null if nothing
  // stands in the way.
  function refusal(): [title: string, detail: string] | null {
    if (!page.core.hasDevice()) return ["Factory reset skipped", "Connect a keyboard first."];
    if (!canReset()) {
      return ["Factory reset unavailable", "This SDK build does not expose resetKeyboard."];
    }
    return running || state.profileBusy || settingsAreMixed(context)
      ? ["Factory reset paused", "Wait for the current profile operation to finish."]
      : null;
  }

  async function confirmFactoryReset(deviceName: string): Promise<boolean> {
    setText(dom.factoryResetTitle, `Factory reset ${deviceName}?`);
    setText(
      dom.factoryResetDescription,
      state.auth.user
        ? `${RESETS} Default syncs again; your other profiles stay saved.`
        : `${RESETS} Unsynced settings cannot be recovered.`,
    );
    const { factoryResetOverlay, cancelFactoryResetButton, confirmFactoryResetButton } = dom;
    return showProfileActionConfirmation(
      factoryResetOverlay,
      cancelFactoryResetButton,
      confirmFactoryResetButton,
    );
  }

  async function sendFactoryReset(label: string): Promise<boolean> {
    async function send(manager: HeSdkManager): Promise<true> {
      // Remembered before the first attempt, so that the second one can't reset a different
      // keyboard that was connected during the pause.
      const device = manager.hidDevice;
      // A second reset does no harm, and perhaps only the answer was lost.
      await manager.resetKeyboard().catch(async (error) => {
        await pause(SECOND_TRY_MS);
        if (manager.hidDevice !== device) throw error;
        await manager.resetKeyboard();
      });
      return true;
    }
    const sent = await page.core.writeHardware(label, (manager) =>
      isHeSdkManager(manager) ? page.keymap.inKeyMapTurn(send) : send(manager),
    );
    // `send` resolves to true only after the keyboard accepted a reset, so any other result counts
    // as not sent.
    return sent === true;
  }

  /** Saves the Default profile as a new profile. */
  function keepFormerDefault(): void {
    const former = state.profiles.find(
      ({ id }) => id === defaultProfileId(profiles.currentProfileModelKey()),
    );
    // A Default profile that still waits for its settings from the keyboard holds nothing worth
    // keeping.
    if (!former || profiles.profileNeedsDeviceSeed(former)) return;
    const copy = {
      id: createProfileId(),
      name: "Before firmware update",
      data: cloneProfileValue(former.data),
    };
    touchProfile(copy);
    profiles.nameDistinctly(copy);
    state.profiles.push(copy);
    page.core.log("Previous Default profile saved", copy.name);
  }

  /**
   * Makes the Default profile a placeholder. If the keyboard disconnects, its settings fill the profile when
   * it is back.
   */
  function awaitFactorySettings(): ProfileRecord {
    // The order matters for callers: this replaces the data of Default, so a copy of the old
    // settings has to be made earlier.
    const profile = profiles.ensureDefaultProfile();
    profiles.rememberActiveProfile(profile);
    noteShownProfile(state, profile);
    // The spread comes first so that the members below replace the old values. Both flags stay
    // until `reset` replaces the data with a complete snapshot.
    profile.data = {
      ...profileDataWithoutGamepadMode(profile.data),
      otherLayerColors: undefined,
      needsDeviceSeed: true,
      discardFactoryCustomLightingSeed: true,
    };
    // Controls on keys were the user's settings too.
    state.gamepadPresets = { xbox: new Map(), classical: new Map() };
    // The placeholder is stored without cloud sync. `reset` persists again without this option
    // once the real settings are there.
    profiles.persistProfiles({ syncCloud: false });
    profiles.renderProfileLists();
    return profile;
  }

  /**
   * Reads all settings. Returns false if any are missing, because the page would mix factory settings with
   * old ones.
   */
  async function readAll(): Promise<boolean> {
    const driver = profileDriverForModel(page, profiles.currentProfileModelKey());
    // A model with its own driver reports completeness itself. For the others, the reading must
    // succeed and also be complete.
    if (driver) return Boolean(await driver.hydrate());
    return (await page.readIn.hydrateFromDevice()) && page.readIn.readSettings().complete;
  }

  // Tries up to three times, after pauses of 350, 800 and 1500 ms, so the pauses add up to 2650 ms
  // at most. An incomplete reading and an error both lead to the next attempt, and only the last
  // failure is logged.
  async function hydrateAfterFactoryReset(): Promise<boolean> {
    const modelKey = profiles.currentProfileModelKey();
    let failure = "";
    for (const milliseconds of READ_DELAYS) {
      // Stops early if the keyboard is gone or another model took its place, since its settings
      // don't belong in this profile.
      if (!page.core.hasDevice() || profiles.currentProfileModelKey() !== modelKey) return false;
      await pause(milliseconds);
      try {
        // The model is compared again because it can change while the reading is awaited.
        if (await readAll()) return profiles.currentProfileModelKey() === modelKey;
        failure = "The keyboard did not return a complete factory-state read-back.";
      } catch (error) {
        failure = errorMessage(error);
      }
    }
    page.core.log("Factory reset read-back pending", failure);
    return false;
  }

  /** Resets the keyboard and reads it. Returns null if it didn't accept the command. */
  async function reset(label: string, onTaken = () => {}): Promise<ResetOutcome | null> {
    if (!(await sendFactoryReset(label))) return null;
    // Runs after the keyboard accepted the command but before Default is overwritten. This is the
    // only moment when `keepFormerDefault` can copy the old settings without leaving a copy behind
    // after a failed reset.
    onTaken();
    const profile = awaitFactorySettings();
    const hydrated = await hydrateAfterFactoryReset();
    noteShownProfile(state, profile);
    if (hydrated) {
      // Only a complete reading gets here. The snapshot replaces the whole placeholder, including
      // its flags.
      profile.data = profiles.snapshotFactoryResetProfileState();
      touchProfile(profile);
      profiles.persistProfiles();
      profiles.renderProfileLists();
    }
    return { hydrated, profile };
  }

  return {
    confirmFactoryReset,
    factoryResetIsRunning: () => running,

    async factoryResetKeyboard() {
      // Device and name are taken before the dialog opens, so that they describe the keyboard the
      // user was asked about.
      const device = state.manager?.hidDevice;
      const name = page.identity.deviceDisplayName();
      const mayReset = () => {
        const reason = refusal();
        if (reason) page.core.log(...reason);
        return !reason;
      };
      profiles.setProfileSelectOpen(false);
      // Checked again after the dialog, because the keyboard can disconnect or a profile operation
      // can start while it is open.
      if (!mayReset() || !(await confirmFactoryReset(name)) || !mayReset()) return false;
      // The second check accepts any connected keyboard, so this makes sure that it is still the
      // confirmed one.
      if (state.manager?.hidDevice !== device) {
        page.core.log("Factory reset skipped", `${name} is no longer connected.`);
        return false;
      }

      // Saves pending changes to the active profile while the page still shows the settings from
      // before the reset.
      profiles.saveActiveProfile();
      running = true;
      profiles.renderProfileLists();
      try {
        return await profiles.whileProfileBusy(async () => {
          const outcome = await reset("Factory reset");
          // Settings that arrived from the account in the meantime are older than the reset.
          profiles.clearDeferredCloudApply();
          if (outcome?.hydrated) {
            page.core.log("Factory reset complete", `${name} reset, read back and stored as Default.`);
          } else if (outcome) {
            page.core.log(
              "Factory reset re-read pending",
              "Reconnect the keyboard to finish rebuilding Default from factory state.",
            );
          }
          // True means that the keyboard accepted the reset, even if its settings could not be
          // read back yet.
          return outcome !== null;
        });
      } finally {
        // Also runs after an error. Otherwise `refusal` would block every later reset.
        running = false;
        profiles.renderProfileLists();
      }
    },

    async resetDefaultProfileAfterFirmware() {
      if (!page.core.hasDevice()) {
        throw new Error("Reconnect the updated keyboard before using factory settings.");
      }
      if (!canReset()) throw new Error("This SDK build does not expose the keyboard factory reset.");
      const name = page.identity.deviceDisplayName();
      // Default is copied to a new profile first, because no confirmation is asked for here and
      // the reset replaces its settings.
      const outcome = await reset("Post-firmware factory reset", keepFormerDefault);
      if (!outcome) throw new Error("The keyboard did not confirm the factory reset.");
      if (outcome.hydrated) {
        page.core.log(
          "Firmware factory settings active",
          `${name} and Default profile now use the new firmware defaults.`,
        );
      } else {
        page.core.log(
          "Firmware factory settings pending",
          "Reconnect or press Read Device to seed Default from the reset keyboard.",
        );
      }
      return outcome;
    },
  };
}
