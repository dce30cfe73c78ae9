import type { SyncOptions } from "../../../core/controllers";
import type { ProfileData, ProfileRecord } from "../../../core/state/profiles";
import { isRecord } from "../../../core/stored";
import { errorMessage } from "../../../core/texts";
import { cleanupHoldsKeys, KEYS_ARE_HELD } from "../../../he-workspace/cleanup/holds-keys";
import { familyForModel, PERIPHERAL_KEYBOARD } from "../../../registry";
import type { ProfileContext } from "../context";
import { profileDriverForModel } from "../drivers";
import { profileSettingsAgree } from "../effective-settings";
import { HE_MEMBERS, HE_PARTS, type HePart, membersOfPart } from "../he-profile";
import { withOwnRecords } from "../keyboard-profile";
import { screensOf } from "../page-owner";
import { cloneProfileValue, profileLayout, profileSettingsSignature, touchProfile } from "../records";
import type { SavedLighting } from "./lighting";
import { inTravelSteps } from "./travel-steps";
import { createVerifiedHardware, partSignatures, type VerifiedHardware } from "./verified";

export { keyMapEntriesWithoutGamepad, profileFieldIsAuthoritative } from "./saved-fields";

/** Writes a profile to the connected device, and verifies that the device has it. */
export interface ProfileHardware extends VerifiedHardware {
  /**
   * Returns true if the device has the whole profile, or if there is no device. Otherwise the log shows what
   * failed, and the device has the rest.
   */
  syncProfileToHardware(
    profile: Pick<ProfileRecord, "name" | "data">,
    options?: Partial<SyncOptions>,
  ): Promise<boolean>;
  /** Returns true while the connected keyboard has only a part of a profile, because it refused or lost the rest. */
  keyboardIsUnsettled(): boolean;
  /** Writes one part of a profile, like the next functions. Returns false if the profile doesn't have it. */
  writeProfileKeyMapSnapshot(data: ProfileData): Promise<boolean>;
  writeProfileTriggerSnapshot(data: ProfileData): Promise<boolean>;
  writeProfileKeyAxisSnapshot(data: ProfileData): Promise<boolean>;
  writeProfileWinLockSnapshot(data: ProfileData): Promise<boolean>;
  /** Writes the polling rate. Profiles change it only after a firmware update. */
  writeProfilePollRateSnapshot(data: ProfileData): Promise<boolean>;
  /**
   * Shows the lighting and writes it to the keyboard. Throws an error that names what the keyboard doesn't
   * have afterwards.
   */
  writeProfileLightingSnapshot(data: ProfileData): Promise<SavedLighting>;
  /**
   * Returns the settings with the user's choice of full color, because keyboards report a value that depends
   * on the effect.
   */
  firmwareDerivedFieldsRestored(verified: ProfileData, saved: ProfileData): ProfileData;
  /**
   * Updates the profile to what was read from the keyboard after a successful write. Returns true if the
   * profile has changed.
   */
  upgradeProfileAfterVerifiedSync(
    profile: ProfileRecord | null,
    synced: boolean,
    appliedSettings?: string,
  ): boolean;
}

const PARTS = Object.entries(HE_PARTS) as [part: HePart, label: string][];

const WRITTEN_GROUPS = PARTS.flatMap(([part]) =>
  membersOfPart(part).flatMap((member) => HE_MEMBERS[member].readWith ?? []),
);

/** Loads the code that writes settings. It isn't needed if the keyboard already has them. */
const loadWriters = () => import("./writers");

export function createProfileHardware(context: ProfileContext): ProfileHardware {
  const { state, page, profiles } = context;
  const verified = createVerifiedHardware(context);
  let unsettled: HIDDevice | null = null;

  async function writePart(part: HePart, data: ProfileData): Promise<boolean> {
    const { WRITERS } = await loadWriters();
    return Boolean(await WRITERS[part](context, inTravelSteps(data, page)));
  }

  function firmwareDerivedFieldsRestored(found: ProfileData, saved: ProfileData): ProfileData {
    if (!isRecord(found.lighting) || !isRecord(saved.lighting)) return found;
    const { fullColor } = saved.lighting;
    return fullColor === undefined ? found : { ...found, lighting: { ...found.lighting, fullColor } };
  }

  async function syncKeyboard(name: string, saved: ProfileData, log: typeof page.core.log): Promise<boolean> {
    const started = performance.now();
    const data = inTravelSteps(saved, page);
    const device = state.manager?.hidDevice ?? null;
    unsettled = device;
    const reason = cleanupHoldsKeys(state) ? KEYS_ARE_HELD : "";
    if (reason) {
      log(`${name} sync skipped`, reason);
      return false;
    }
    const known = verified.verifiedHardwareSignatures();
    const wanted = partSignatures(data);
    const isKnown = PARTS.every(([part]) => known?.[part] === wanted[part]);
    const written: string[] = [];
    const unchanged: string[] = [];
    /** Names of the parts that failed, by reason. */
    const failed = new Map<string, string[]>();
    let mark = state.hardwareProfile;
    for (const [part, label] of PARTS) {
      if (known?.[part] === wanted[part]) {
        unchanged.push(label);
        continue;
      }
      try {
        const { WRITERS } = await loadWriters();
        if (!page.core.hasDevice() || state.manager?.hidDevice !== device) {
          throw new Error("Keyboard disconnected during profile synchronization.");
        }
        page.core.syncSdkDeviceIdentity();
        const outcome = await WRITERS[part](context, data);
        if (outcome === "unchanged") unchanged.push(label);
        else if (outcome) written.push(label);
      } catch (error) {
        const reason = errorMessage(error);
        failed.set(reason, [...(failed.get(reason) ?? []), label]);
      }
      // Writing key maps clears what the page knew about the keyboard. After this part, only an edit by the
      // user does.
      if (part === "keyMaps") mark = state.hardwareProfile;
    }

    if (failed.size === 0) unsettled = null;
    if (failed.size > 0) verified.forgetVerifiedHardwareProfile();
    else if (!isKnown && state.hardwareProfile === mark) {
      const found = firmwareDerivedFieldsRestored(profiles.snapshotProfileState(), data);
      verified.rememberVerifiedHardwareProfile(found);
    }

    const took = `${Math.round(performance.now() - started)}ms`;
    if (failed.size > 0) {
      const reasons = [...failed].map(([reason, parts]) => `${parts.join(", ")}: ${reason}`);
      log("Profile hardware sync incomplete", `${name} · ${reasons.join("; ").replaceAll(".; ", "; ")}`);
    } else if (written.length === 0) log("Profile ready", `${name} · already on the keyboard (${took})`);
    else {
      const others = unchanged.length > 0 ? ` · unchanged: ${unchanged.join(", ")}` : "";
      log("Profile hardware synchronized", `${name} · ${took} · ${written.join(", ")}${others}`);
    }
    return failed.size === 0;
  }

  return {
    ...verified,
    firmwareDerivedFieldsRestored,
    keyboardIsUnsettled: () =>
      state.settingsAfterRefusal[PERIPHERAL_KEYBOARD] !== undefined ||
      (unsettled !== null && unsettled === state.manager?.hidDevice),
    writeProfileKeyMapSnapshot: (data) => writePart("keyMaps", data),
    writeProfileTriggerSnapshot: (data) => writePart("triggers", data),
    writeProfileKeyAxisSnapshot: (data) => writePart("keyAxis", data),
    writeProfileWinLockSnapshot: (data) => writePart("winLock", data),
    writeProfilePollRateSnapshot: async (data) => (await loadWriters()).writePollRate(context, data),
    writeProfileLightingSnapshot: async (data) => (await loadWriters()).writeLighting(context, data),

    async syncProfileToHardware({ name, data }, { logResult = true, isChosen = true } = {}) {
      const log: typeof page.core.log = (title, detail) => logResult && page.core.log(title, detail);
      const modelKey = profiles.currentProfileModelKey();
      if (data.layout && data.layout !== modelKey) {
        log(`${name} sync skipped`, "The saved profile belongs to a different device.");
        return false;
      }
      const driver = profileDriverForModel(page, modelKey);
      if (driver) {
        const screens = screensOf(modelKey);
        try {
          const synced = Boolean(await driver.sync({ name, data }, { logResult, isChosen }));
          delete state.settingsAfterRefusal[screens];
          return synced;
        } catch (error) {
          const held = driver.held?.() ?? driver.snapshot();
          if (held) state.settingsAfterRefusal[screens] = cloneProfileValue(held);
          log("Profile hardware sync incomplete", `${name} · ${errorMessage(error)}`);
          return false;
        }
      }
      if (!page.core.hasDevice() || familyForModel(modelKey) !== "he-keyboard") return true;
      if (modelKey !== state.layoutName) {
        log(`${name} sync skipped`, "The saved profile belongs to a different keyboard layout.");
        return false;
      }
      // The page shows the whole profile now.
      delete state.settingsAfterRefusal[screensOf(modelKey)];
      const synced = await syncKeyboard(name, data, log);
      if (synced && isChosen) page.readIn.checkLater(...WRITTEN_GROUPS);
      return synced;
    },

    upgradeProfileAfterVerifiedSync(profile, synced, appliedSettings = "") {
      if (!profile || !synced || profile !== profiles.currentProfile()) return false;
      const isShown = profile?.id === state.shownProfileIds[screensOf(profileLayout(profile))];
      if (!isShown || !profiles.profileDeviceConnected()) return false;
      const settings = profileSettingsSignature(profile.data);
      if (appliedSettings && settings !== appliedSettings) {
        // A sync has loaded newer settings in the meantime.
        profiles.deferCloudApply(profile);
        return false;
      }
      const now = withOwnRecords(state, profiles.snapshotForProfile(profile), profile.data);
      const found = firmwareDerivedFieldsRestored(now, profile.data);
      const isComplete = Number(profile.data.version ?? 1) >= 2;
      // Boards of the same model may use different travel steps. That doesn't change any setting.
      const known = inTravelSteps(profile.data, page);
      if (isComplete && profileSettingsAgree(found, known)) return false;
      profile.data = found;
      touchProfile(profile);
      profiles.persistProfiles();
      return true;
    },
  };
}
