import type { ProfileDriver, SyncOptions } from "../../core/controllers";
import type { AudioEndpoint, AudioTarget } from "../../core/desktop-bridge";
import type { ProfileData } from "../../core/state/profiles";
import { isRecord } from "../../core/stored";
import { OV_CORDA_FEATURES } from "../../devices/headset/features";
import { OV_CORDA_MODEL_KEY } from "../../registry";
import type { HeadsetContext } from "./context";
import { sameBands } from "./equalizer-presets";
import {
  type EndpointProfile,
  endpointProfile,
  type HeadsetProfile,
  neutralHeadsetProfile,
  normalizedHeadsetProfile,
  type ProfileChange,
  withChanges,
} from "./profile";

const { surround, aiNoiseReduction } = OV_CORDA_FEATURES;

export interface CurrentProfile {
  /** Returns the settings that were read. The others come from the profile. */
  currentProfile(): HeadsetProfile;
  /**
   * Returns whether a feature is on, or null if the dongle is disconnected or didn't report it. Older values may belong
   * to another profile.
   */
  featureSetting(id: number): boolean | null;
}

export function createCurrentProfile({ state, parts }: HeadsetContext): CurrentProfile {
  function featureSetting(id: number): boolean | null {
    const enabled = parts.connected() ? parts.featureState(id)?.[0] : null;
    return enabled === 0 || enabled === 1 ? enabled === 1 : null;
  }

  return {
    featureSetting,

    currentProfile() {
      const { profile, skin, equalizer, windowsAudio } = state;
      const { isRead, enabled, bands } = equalizer;
      return parts.withChangesToSave({
        ...profile,
        skin,
        features: {
          surround: featureSetting(surround.id) ?? profile.features.surround,
          aiNoiseReduction: featureSetting(aiNoiseReduction.id) ?? profile.features.aiNoiseReduction,
        },
        // Volume changes made in Windows or on the headset don't change the profile.
        output: profile.output ?? endpointProfile(windowsAudio.output),
        input: endpointProfile(windowsAudio.input) ?? profile.input,
        equalizer: isRead ? { enabled, bands: [...bands] } : profile.equalizer,
      });
    },
  };
}

/**
 * Returns what the user has changed since the profile began to load, or just before. These changes are kept, whatever the
 * profile contains.
 */
type Changes = () => readonly ProfileChange[];

/** Saves the headset's settings in profiles, and restores them on the dongle, in Windows and in its driver. */
export function createProfileDriver(context: HeadsetContext): ProfileDriver {
  const { ports, state, desktop, parts } = context;

  async function syncFeatures(profile: HeadsetProfile, changes: Changes): Promise<void> {
    const wanted = [
      [surround, "surround"],
      [aiNoiseReduction, "aiNoiseReduction"],
    ] as const;
    for (const [{ id, label }, name] of wanted) {
      await parts.settled();
      // Write the user's latest changes too. They may have been made on a headset that this one has replaced.
      const enabled = withChanges(profile, changes()).features[name];
      if (enabled === null || parts.featureSetting(id) === null) continue;
      if (!(await parts.setFeatureEnabled(id, enabled))) {
        throw new Error(`${label} did not pass device readback.`);
      }
    }
  }

  async function syncAudio(profile: HeadsetProfile, changes: Changes, isChosen: boolean): Promise<void> {
    // Users change the volume outside of Studio all day. A profile that loads without being chosen must not make it
    // louder.
    const output = isChosen ? profile.output : null;
    const { input } = profile;
    if (!desktop.headsetAudio || (!output && !input)) return;
    const found = await parts.applyWindowsAudio(() => {
      const wanted = withChanges({ ...profile, output, input }, changes());
      return {
        ...(wanted.output && { output: audioTarget(wanted.output) }),
        ...(wanted.input && { input: audioTarget(wanted.input) }),
      };
    });
    const checks = [
      ["render", output, found.output, "output"],
      ["capture", input, found.input, "input"],
    ] as const;
    for (const [flow, wanted, endpoint, name] of checks) {
      const isChanged = changes().some(({ part }) => part.startsWith(name));
      if (!wanted || !endpoint || holds(endpoint, wanted) || isChanged) continue;
      throw new Error(`${flow} audio settings did not verify.`);
    }
  }

  async function syncEqualizer(profile: HeadsetProfile, changes: Changes): Promise<void> {
    const bridge = desktop.headsetEqualizer;
    if (!bridge || !profile.equalizer) return;
    const { equalizer } = state;
    await parts.withEqualizer(async () => {
      parts.applyEqualizerState(await bridge.getState());
      const { equalizer: wanted } = withChanges(profile, changes());
      const isHeld = () =>
        equalizer.isRead && equalizer.enabled === wanted?.enabled && sameBands(equalizer.bands, wanted.bands);
      if (!wanted || !parts.equalizerIsReady() || isHeld()) return;
      parts.applyEqualizerState(await bridge.setState(wanted.enabled, [...wanted.bands]));
      if (!isHeld()) throw new Error("Equalizer settings did not pass Windows driver readback.");
    });
  }

  function snapshotProfile(): ProfileData {
    state.profile = parts.currentProfile();
    return { ...profileData(state.profile), exportedAt: new Date().toISOString() };
  }

  function applyProfile({ ovCorda }: ProfileData, { silent = false }: { silent?: boolean } = {}): boolean {
    if (!isRecord(ovCorda)) return false;
    state.profile = parts.withChangesToSave(normalizedHeadsetProfile(ovCorda));
    parts.setSkin(state.profile.skin);
    parts.renderConnection();
    if (!silent) ports.log("Headset profile loaded", "OV Corda settings staged.");
    return true;
  }

  async function syncProfile(
    { data }: { data: ProfileData },
    { isChosen = true }: Partial<SyncOptions> = {},
  ): Promise<true> {
    const profile = normalizedHeadsetProfile(data.ovCorda);
    await parts.settled();
    const changesSince = parts.watchChanges();
    const changes = () => [...parts.unsavedChanges(), ...changesSince()];
    // If one part fails, still restore the others. Otherwise, the next save would lose their settings.
    const failures: unknown[] = [];
    for (const sync of [syncFeatures, syncAudio, syncEqualizer]) {
      await sync(profile, changes, isChosen).catch((error) => failures.push(error));
    }
    parts.renderConnection();
    if (failures.length > 0) throw failures[0];
    return true;
  }

  async function hydrateProfile(): Promise<boolean> {
    await parts.settled();
    const read = [parts.readCapabilities(), parts.refreshWindowsAudio(), parts.refreshEqualizer()];
    return (await Promise.all(read)).some(Boolean);
  }

  return Object.freeze({
    factoryReset: false,
    settled: parts.settled,
    snapshot: snapshotProfile,
    neutral: () => profileData(neutralHeadsetProfile()),
    apply: applyProfile,
    sync: syncProfile,
    hydrate: hydrateProfile,
    connected: () =>
      parts.connected() ||
      Boolean(parts.audioEndpoint("render") || parts.audioEndpoint("capture")) ||
      state.equalizer.supported,
  } satisfies ProfileDriver);
}

function profileData(profile: HeadsetProfile): ProfileData {
  return {
    app: "Orvanta Studio",
    version: 2,
    layout: OV_CORDA_MODEL_KEY,
    ovCorda: structuredClone(profile),
  };
}

function audioTarget({ enabled, volume }: EndpointProfile): AudioTarget {
  return { volume, muted: !enabled };
}

function holds(endpoint: AudioEndpoint, { enabled, volume }: EndpointProfile): boolean {
  return Math.round(endpoint.volume) === Math.round(volume) && endpoint.muted !== enabled;
}
