import type { AudioEndpoint } from "../../core/desktop-bridge";
import { isRecord } from "../../core/stored";
import { hasAllBands, normalizedBands } from "./equalizer-presets";
import type { HeadsetSkin } from "./state";

/** The headset's settings in a profile. Null settings were never read, and are never written. */
export interface HeadsetProfile {
  schemaVersion: 1;
  skin: HeadsetSkin;
  features: { surround: boolean | null; aiNoiseReduction: boolean | null };
  output: EndpointProfile | null;
  input: EndpointProfile | null;
  equalizer: { enabled: boolean; bands: number[] } | null;
}

export interface EndpointProfile {
  enabled: boolean;
  /** Volume in percent. */
  volume: number;
}

/** A setting that the user has changed, or a group of them. */
export interface ProfileChange {
  /** The setting's place in the profile. */
  readonly part: ProfilePart;
  readonly value: unknown;
}

type ProfilePart =
  | "skin"
  | `features.${keyof HeadsetProfile["features"]}`
  | "input"
  | `${"output" | "input"}.${keyof EndpointProfile}`
  | "equalizer"
  | "equalizer.enabled"
  | `equalizer.bands.${number}`;

type Stored = Readonly<Record<string, unknown>>;

export function neutralHeadsetProfile(): HeadsetProfile {
  return normalizedHeadsetProfile({});
}

/** Returns a complete record from stored data, which may be old or come from elsewhere. */
export function normalizedHeadsetProfile(value: unknown): HeadsetProfile {
  const { skin, features, output, input, equalizer } = isRecord(value) ? value : ({} as Stored);
  const { surround, aiNoiseReduction } = isRecord(features) ? features : ({} as Stored);
  return {
    schemaVersion: 1,
    skin: skin === "white" ? "white" : "black",
    features: { surround: flag(surround), aiNoiseReduction: flag(aiNoiseReduction) },
    output: normalizedEndpoint(output),
    input: normalizedEndpoint(input),
    equalizer:
      isRecord(equalizer) && hasAllBands(equalizer.bands)
        ? { enabled: Boolean(equalizer.enabled), bands: normalizedBands(equalizer.bands) }
        : null,
  };
}

/** Returns an endpoint's settings in Windows as a profile has them. */
export function endpointProfile(endpoint: AudioEndpoint | null): EndpointProfile | null {
  return endpoint && { enabled: !endpoint.muted, volume: endpoint.volume };
}

/** Returns the profile with the changes, the latest one last. */
export function withChanges(profile: HeadsetProfile, changes: readonly ProfileChange[]): HeadsetProfile {
  const changed = structuredClone(profile);
  for (const { part, value } of changes) setPart(changed, part.split("."), value);
  return changed;
}

function setPart(group: unknown, [name = "", ...path]: readonly string[], value: unknown): void {
  // If the profile has none of the group's settings yet, it gets all of them when the page is saved.
  if (!group) return;
  if (path.length === 0) Object.assign(group, { [name]: structuredClone(value) });
  else setPart((group as Stored)[name], path, value);
}

function flag(value: unknown): boolean | null {
  return typeof value === "boolean" ? value : null;
}

/** Returns null if no volume was chosen. Windows then keeps its own, because any other could be painfully loud. */
function normalizedEndpoint(value: unknown): EndpointProfile | null {
  if (!isRecord(value) || typeof value.volume !== "number" || !Number.isFinite(value.volume)) return null;
  return { enabled: value.enabled !== false, volume: Math.min(100, Math.max(0, value.volume)) };
}
