import type { ProfileRecord } from "../../core/state/profiles";
import { peripheralTypeForModel } from "../../registry";
import { normalizedProfileAvatarPreset, PROFILE_AVATAR_PRESET_PAYLOAD_KEY } from "./game-icons";

/** The content of a profile's row in the cloud. */
export interface CloudProfileContent {
  peripheral_type?: string;
  model_key?: string;
  client_profile_id?: string;
  name?: string | null;
  avatar_path?: string | null;
  schema_version?: number | null;
  payload?: object | null;
}

/** A profile of an older version, which may have the whole text of the last sync instead of its checksum. */
type StoredBaseline = Pick<ProfileRecord, "cloudSignatureDigest"> & { cloudSignature?: unknown };

interface SignatureRecord {
  peripheralType: string;
  modelKey: string;
  clientProfileId: string;
  name: string;
  avatarPath: string;
  avatarPreset: string;
  schemaVersion: number;
  payload: object;
}

export const CLOUD_SIGNATURE_DIGEST_PATTERN = /^d1:[0-9a-f]{28}:[0-9a-z]+$/;

/**
 * Members of a profile's data that aren't part of its payload: they stay on this computer or are stored next
 * to it.
 */
const LOCAL_MEMBERS = [
  "gamepadMode",
  "exportedAt",
  "needsDeviceSeed",
  "discardFactoryCustomLightingSeed",
  "seededFromDevice",
  PROFILE_AVATAR_PRESET_PAYLOAD_KEY,
];

const text = (value: unknown): string => String(value ?? "");

/**
 * Returns a copy of a JSON value. Members of objects are sorted by name, and those without a value are
 * removed.
 */
export function canonicalProfileValue(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(canonicalProfileValue);
  if (value === null || typeof value !== "object") return value;
  const members = Object.entries(value).filter(([, member]) => member !== undefined);
  members.sort(([left], [right]) => (left < right ? -1 : 1));
  return Object.fromEntries(members.map(([name, member]) => [name, canonicalProfileValue(member)]));
}

/** Returns the same text for the same settings, in whatever order they were stored. */
export function stableProfileJson(value: unknown): string {
  return JSON.stringify(canonicalProfileValue(value));
}

export function profileCloudPayload(data: object | null | undefined): Record<string, unknown> {
  const payload: Record<string, unknown> = { ...data };
  for (const member of LOCAL_MEMBERS) delete payload[member];
  return payload;
}

/** Returns the key that identifies a profile on all devices and computers of its account. */
export function cloudProfileKeyOf(identity: {
  peripheralType?: unknown;
  modelKey?: unknown;
  clientProfileId?: unknown;
}): string {
  return [identity.peripheralType, identity.modelKey, identity.clientProfileId].map(text).join("\u0000");
}

export function cloudProfileKey(profile: ProfileRecord): string {
  const modelKey = text(profile.data?.layout);
  return cloudProfileKeyOf({
    peripheralType: peripheralTypeForModel(modelKey),
    modelKey,
    clientProfileId: profile.id,
  });
}

export function cloudRowKey(row: CloudProfileContent): string {
  return cloudProfileKeyOf({
    peripheralType: row.peripheral_type,
    modelKey: row.model_key,
    clientProfileId: row.client_profile_id,
  });
}

export function computeProfileCloudSignature(profile: ProfileRecord): string {
  const modelKey = text(profile.data?.layout);
  const payload = profileCloudPayload(profile.data);
  return signatureOf({
    peripheralType: peripheralTypeForModel(modelKey),
    modelKey,
    clientProfileId: text(profile.id),
    name: profile.id === `default:${modelKey}` ? "Default profile" : text(profile.name),
    avatarPath: text(profile.avatarPath),
    avatarPreset: normalizedProfileAvatarPreset(profile.avatarPreset),
    schemaVersion: Number(payload.version) || 2,
    payload,
  });
}

export function cloudRowSignature(row: CloudProfileContent): string {
  const payload = profileCloudPayload(row.payload);
  return signatureOf({
    peripheralType: text(row.peripheral_type),
    modelKey: text(row.model_key),
    clientProfileId: text(row.client_profile_id),
    name: text(row.name),
    avatarPath: text(row.avatar_path),
    avatarPreset: normalizedProfileAvatarPreset(
      (row.payload as Record<string, unknown> | null | undefined)?.[PROFILE_AVATAR_PRESET_PAYLOAD_KEY],
    ),
    schemaVersion: Number(row.schema_version) || Number(payload.version) || 2,
    payload,
  });
}

const signatureOf = (record: SignatureRecord): string => stableProfileJson(record);

interface CachedSignature {
  readonly fingerprint: string;
  readonly signature: string;
  digest?: string;
}

const cachedSignatures = new WeakMap<ProfileRecord, CachedSignature>();

/** Caches the signature until the profile changes, because menus and every sync need all signatures. */
function cachedSignature(profile: ProfileRecord): CachedSignature {
  const { id, name, avatarPath, avatarPreset, data } = profile;
  const fingerprint = JSON.stringify([id, name, avatarPath, avatarPreset, data]);
  const known = cachedSignatures.get(profile);
  if (known?.fingerprint === fingerprint) return known;
  const entry: CachedSignature = { fingerprint, signature: computeProfileCloudSignature(profile) };
  cachedSignatures.set(profile, entry);
  return entry;
}

export function profileCloudSignature(profile: ProfileRecord): string {
  return cachedSignature(profile).signature;
}

export function profileCloudSignatureDigest(profile: ProfileRecord): string {
  const entry = cachedSignature(profile);
  entry.digest ??= cloudSignatureDigest(entry.signature);
  return entry.digest;
}

/** Returns a checksum that shows if something has changed. It isn't secure. */
export function cloudSignatureDigest(signature: string): string {
  if (!signature) return "";
  const hashes = [0x9e3779b9, 0x85ebca77].map((seed) =>
    signatureHash53(signature, seed).toString(16).padStart(14, "0"),
  );
  return `d1:${hashes.join("")}:${signature.length.toString(36)}`;
}

/** The public-domain hash function cyrb53. Its 53 bits fit into a number. */
export function signatureHash53(value: string, seed: number): number {
  let h1 = 0xdeadbeef ^ seed;
  let h2 = 0x41c6ce57 ^ seed;
  for (let index = 0; index < value.length; index += 1) {
    const unit = value.charCodeAt(index);
    h1 = Math.imul(h1 ^ unit, 2654435761);
    h2 = Math.imul(h2 ^ unit, 1597334677);
  }
  h1 = Math.imul(h1 ^ (h1 >>> 16), 2246822507) ^ Math.imul(h2 ^ (h2 >>> 13), 3266489909);
  h2 = Math.imul(h2 ^ (h2 >>> 16), 2246822507) ^ Math.imul(h1 ^ (h1 >>> 13), 3266489909);
  return (h2 & 2097151) * 4294967296 + (h1 >>> 0);
}

/** Returns the checksum of the profile at its last sync, or "". */
export function storedCloudSignatureDigest(profile: StoredBaseline | null | undefined): string {
  const legacy = text(profile?.cloudSignature);
  if (legacy) return cloudSignatureDigest(legacy);
  const digest = text(profile?.cloudSignatureDigest);
  return CLOUD_SIGNATURE_DIGEST_PATTERN.test(digest) ? digest : "";
}

export function rememberCloudBaseline(profile: StoredBaseline, signature: string): void {
  profile.cloudSignatureDigest = cloudSignatureDigest(signature);
  delete profile.cloudSignature;
}

export function cloudRowMatchesProfile(
  row: CloudProfileContent | null | undefined,
  profile: ProfileRecord | null | undefined,
): boolean {
  return !!row && !!profile && cloudRowSignature(row) === profileCloudSignature(profile);
}
