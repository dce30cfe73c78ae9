import type { ProfileDriver, SyncOptions } from "../../core/controllers";
import type { AudioEndpoint, AudioFlow, AudioTarget } from "../../core/desktop-bridge";
import type { ProfileData } from "../../core/state/profiles";
import { isRecord } from "../../core/stored";
import { OV_CORDA_FEATURES } from "../../devices/headset/features";
import { OV_CORDA_MODEL_KEY } from "../../registry";
import type { ProfilePart } from "./changes";
import type { HeadsetContext } from "./context";
import { sameBands } from "./equalizer-presets";
import {
  type EndpointProfile,
  type HeadsetProfile,
  neutralHeadsetProfile,
  normalizedHeadsetProfile,
} from "./profile";
import { profilePart } from "./volume-writes";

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
      const { profile, closing, equalizer } = state;
      const feature = (id: number) => (closing ? parts.chosenFeature(id) : undefined) ?? featureSetting(id);
      const endpoint = (flow: AudioFlow) => {
        const found = closing ? parts.chosenEndpoint(flow) : parts.audioEndpoint(flow);
        // The headset may have been unplugged since the user's last change.
        const isUnsaved = parts.isReadyToSave(profilePart(flow));
        return endpointProfile(found ?? (isUnsaved ? parts.lastEndpoint(flow) : null));
      };
      const { enabled, bands } = closing ? parts.chosenEqualizer() : equalizer;
      return {
        ...profile,
        skin: state.skin,
        features: {
          surround: feature(surround.id) ?? profile.features.surround,
          aiNoiseReduction: feature(aiNoiseReduction.id) ?? profile.features.aiNoiseReduction,
        },
        // Volume changes made in Windows or on the headset don't change the profile.
        output: (parts.isReadyToSave("output") && endpoint("render")) || profile.output || endpoint("render"),
        input: endpoint("capture") ?? profile.input,
        equalizer: equalizer.isRead ? { enabled, bands: [...bands] } : profile.equalizer,
      };
    },
  };
}

/**
 * Returns whether the user has changed a part since the profile began to load, or just before. Such changes are kept,
 * whatever the profile contains.
 */
type IsChanged = (part: ProfilePart) => boolean;

/** Saves the headset's settings in profiles, and restores them on the dongle, in Windows and in its driver. */
export function createProfileDriver(context: HeadsetContext): ProfileDriver {
  const { ports, state, desktop, parts } = context;

  async function syncFeatures({ features }: HeadsetProfile, isChanged: IsChanged): Promise<void> {
    const wanted = [
      [surround, "surround"],
      [aiNoiseReduction, "aiNoiseReduction"],
    ] as const;
    for (const [{ id, label }, name] of wanted) {
      const enabled = features[name];
      if (enabled === null || parts.featureSetting(id) === null || isChanged(name)) continue;
      if (!(await parts.setFeatureEnabled(id, enabled))) {
        throw new Error(`${label} did not pass device readback.`);
      }
    }
  }

  async function syncAudio(profile: HeadsetProfile, isChanged: IsChanged, isChosen: boolean): Promise<void> {
    // Users change the volume outside of Studio all day. A profile that loads without being chosen must not make it
    // louder.
    const output = isChanged("output") || !isChosen ? null : profile.output;
    const input = isChanged("input") ? null : profile.input;
    if (!desktop.headsetAudio || (!output && !input)) return;
    const found = await parts.applyWindowsAudio({
      ...(output && { output: audioTarget(output) }),
      ...(input && { input: audioTarget(input) }),
    });
    const checks = [
      ["render", output, found.output, "output"],
      ["capture", input, found.input, "input"],
    ] as const;
    for (const [flow, wanted, endpoint, part] of checks) {
      if (!wanted || !endpoint || holds(endpoint, wanted) || isChanged(part)) continue;
      throw new Error(`${flow} audio settings did not verify.`);
    }
  }

  async function syncEqualizer({ equalizer: wanted }: HeadsetProfile, isChanged: IsChanged): Promise<void> {
    const bridge = desktop.headsetEqualizer;
    if (!bridge || !wanted) return;
    const { equalizer } = state;
    const isHeld = () =>
      equalizer.isRead && equalizer.enabled === wanted.enabled && sameBands(equalizer.bands, wanted.bands);
    await parts.withEqualizer(async () => {
      parts.applyEqualizerState(await bridge.getState());
      if (!parts.equalizerIsReady() || isHeld() || isChanged("equalizer")) return;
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
    state.profile = normalizedHeadsetProfile(ovCorda);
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
    const isChangedSince = parts.watchChanges();
    const isChanged = (part: ProfilePart) => isChangedSince(part) || parts.isUnsaved(part);
    // If one part fails, still restore the others. Otherwise, the next save would lose their settings.
    const failures: unknown[] = [];
    for (const sync of [syncFeatures, syncAudio, syncEqualizer]) {
      await sync(profile, isChanged, isChosen).catch((error) => failures.push(error));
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

function endpointProfile(endpoint: AudioEndpoint | null): EndpointProfile | null {
  return endpoint && { enabled: !endpoint.muted, volume: endpoint.volume };
}

function audioTarget({ enabled, volume }: EndpointProfile): AudioTarget {
  return { volume, muted: !enabled };
}

function holds(endpoint: AudioEndpoint, { enabled, volume }: EndpointProfile): boolean {
  return Math.round(endpoint.volume) === Math.round(volume) && endpoint.muted !== enabled;
}
