import type { ProfileRecord } from "../../../renderer/core/state/profiles";
import {
  profileCloudSignatureDigest,
  storedCloudSignatureDigest,
} from "../../../renderer/features/profiles/signatures";
import type { Family } from "../families/family";

/** A profile on a computer or in an account. */
export interface ProfileCopy {
  id: string;
  name: string;
  model: string;
  /** Id of the user that it belongs to, or "" for a Default profile on a computer. */
  owner: string;
  /** True if it only waits for its device's settings. */
  isPlaceholder: boolean;
  /** True if the device was reset and then unplugged before it was read. */
  isReset: boolean;
  /** The account and its revision that it is based on. */
  basis: string;
  /** What it was based on since the last look. */
  formerBases?: readonly string[];
  /** True if another window has synced it since. The user's window may still have the former settings. */
  isOtherWindows?: boolean;
  /** True if the account doesn't have all of it. */
  isUnsent: boolean;
  /** Includes the name. */
  settings: Record<string, unknown>;
  /** Everything that it stores, by member. */
  members: Record<string, string>;
}

/** Members that aren't part of the settings. They may differ between computers. */
const OWN = ["exportedAt", "needsDeviceSeed", "discardFactoryCustomLightingSeed", "seededFromDevice"];

/** Returns the same text for equal values, whatever the order of their members. */
function stableText(value: unknown): string {
  return JSON.stringify(value, (_name, part) =>
    part && typeof part === "object" && !Array.isArray(part)
      ? Object.fromEntries(Object.entries(part).sort(([one], [other]) => (one < other ? -1 : 1)))
      : part,
  );
}

export const basisOf = ({ cloudOwnerId = "", cloudRevision = 0 }: ProfileRecord) =>
  `${cloudOwnerId} ${cloudRevision}`;

export function copyOf(profile: ProfileRecord, family: Family): ProfileCopy {
  const { id, name, data, ownerId = "" } = profile;
  const members = Object.entries(data).filter(([member]) => !OWN.includes(member));
  const settings = Object.entries(family.settings(data.layout)).filter(([, { ofDevice }]) => !ofDevice);
  const isPlaceholder = Boolean(data.needsDeviceSeed);
  return {
    id,
    name,
    model: data.layout,
    owner: ownerId,
    isPlaceholder,
    isReset: isPlaceholder && Boolean(data.discardFactoryCustomLightingSeed),
    basis: basisOf(profile),
    isUnsent: storedCloudSignatureDigest(profile) !== profileCloudSignatureDigest(profile),
    settings: isPlaceholder
      ? {}
      : { name, ...Object.fromEntries(settings.map(([name, { stored }]) => [name, stored(data) ?? null])) },
    members: Object.fromEntries(members.map(([member, value]) => [member, stableText(value)])),
  };
}

/** A row in the account server's table of profiles. */
export interface ProfileRow {
  user_id: string;
  client_profile_id: string;
  model_key: string;
  name: string;
  revision: number;
  deleted_at: string | null;
  payload: object;
}

export const recordOf = (row: ProfileRow): ProfileRecord => ({
  id: row.client_profile_id,
  name: row.name,
  ownerId: row.user_id,
  cloudOwnerId: row.user_id,
  cloudRevision: row.revision,
  data: { ...row.payload, layout: row.model_key },
});
