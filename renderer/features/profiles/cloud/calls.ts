import type { SupabaseClient } from "@supabase/supabase-js";
import type { ProfileRecord } from "../../../studio/core/state/profiles";
import { profileIsDefault, profileLayout, profilePeripheralType } from "../records";
import { cloudRowKey, profileCloudPayload } from "../signatures";
import { withTimeout } from "../with-timeout";
import { type CloudProfileRow, cloudRowForProfile } from "./rows";

export const CLOUD_PROFILES_TABLE = "device_profiles";
/** Enough to plan a sync. */
const CLOUD_PROFILE_META_COLUMNS =
  "client_profile_id, peripheral_type, model_key, name, avatar_path, schema_version, revision, updated_at, deleted_at";
const CLOUD_PROFILE_COLUMNS = `${CLOUD_PROFILE_META_COLUMNS}, payload`;
/** Above what an account can hold, so that a listing that was cut off is never taken for deletions. */
const CLOUD_PROFILE_METADATA_LIMIT = 600;
const MAX_CLOUD_PAYLOAD_BYTES = 256 * 1024;

/** One request to the account's server each. They fail with the server's reason, or when it doesn't answer. */
export interface CloudCalls {
  /** Of all rows, deleted ones too, without their settings. */
  fetchCloudProfileMetadata(client: SupabaseClient): Promise<CloudProfileRow[]>;
  /** The whole rows by their key. Those that were deleted meanwhile are missing. */
  fetchCloudProfilePayloads(
    rows: readonly CloudProfileRow[],
    client: SupabaseClient,
  ): Promise<Map<string, CloudProfileRow>>;
  cloudProfileTooLarge(profile: ProfileRecord): boolean;
  /** Replaces one revision, or creates. Null when another computer was first. */
  writeCloudProfile(
    profile: ProfileRecord,
    userId: string,
    options: { expectedRevision?: number; client: SupabaseClient },
  ): Promise<CloudProfileRow | null>;
  /** The other computers delete it too. */
  markCloudProfileDeleted(profile: ProfileRecord, userId: string, client: SupabaseClient): Promise<void>;
  noteCloudProfileApplied(profile: ProfileRecord, userId: string, client: SupabaseClient): Promise<void>;
}

interface Answer {
  data: unknown;
  error: { message: string; code?: string } | null;
}

/** The ids travel in the address, which can't be of any length. */
const PAYLOAD_BATCH = 50;
const IDENTITY_EXISTS = "23505";

interface CloudRequest {
  retry(enabled: boolean): this;
  abortSignal(signal: AbortSignal): PromiseLike<Answer>;
}

/** Asks once. What is given up must not reach the server later, after a deletion. */
function answerOf(request: CloudRequest): Promise<Answer> {
  const sending = new AbortController();
  return withTimeout(request.retry(false).abortSignal(sending.signal), () => sending.abort());
}

async function dataOf(request: CloudRequest): Promise<unknown> {
  const { data, error } = await answerOf(request);
  if (error) throw new Error(error.message);
  return data;
}

async function rowsOf(request: CloudRequest): Promise<CloudProfileRow[]> {
  const data = await dataOf(request);
  if (!Array.isArray(data)) throw new Error("Your account's server gave an answer that can't be read.");
  return data;
}

export function createCloudCalls(): CloudCalls {
  const identityOf = (profile: ProfileRecord, userId: string) => ({
    user_id: userId,
    peripheral_type: profilePeripheralType(profile),
    model_key: profileLayout(profile),
    client_profile_id: profile.id,
  });

  const update = (client: SupabaseClient, change: object, where: Record<string, string | number>) =>
    client.from(CLOUD_PROFILES_TABLE).update(change).match(where);

  function cloudProfileTooLarge({ data }: ProfileRecord): boolean {
    const bytes = new TextEncoder().encode(JSON.stringify(profileCloudPayload(data))).length;
    return bytes > MAX_CLOUD_PAYLOAD_BYTES;
  }

  return {
    cloudProfileTooLarge,

    async fetchCloudProfileMetadata(client) {
      const listing = await rowsOf(
        client
          .from(CLOUD_PROFILES_TABLE)
          .select(CLOUD_PROFILE_META_COLUMNS)
          .order("updated_at", { ascending: true })
          .limit(CLOUD_PROFILE_METADATA_LIMIT),
      );
      // What a cut listing lacks would pass for deleted or never uploaded.
      if (listing.length >= CLOUD_PROFILE_METADATA_LIMIT) {
        throw new Error("The account has more cloud profile records than a sync can safely read.");
      }
      return listing;
    },

    async fetchCloudProfilePayloads(wanted, client) {
      const ids = [...new Set(wanted.map((row) => row.client_profile_id).filter(Boolean))];
      const found = new Map<string, CloudProfileRow>();
      for (let start = 0; start < ids.length; start += PAYLOAD_BATCH) {
        const batch = await rowsOf(
          client
            .from(CLOUD_PROFILES_TABLE)
            .select(CLOUD_PROFILE_COLUMNS)
            .in("client_profile_id", ids.slice(start, start + PAYLOAD_BATCH))
            .is("deleted_at", null),
        );
        for (const row of batch) found.set(cloudRowKey(row), row);
      }
      return found;
    },

    async writeCloudProfile(profile, userId, { expectedRevision = 0, client }) {
      if (cloudProfileTooLarge(profile))
        throw new Error(`${profile.name} is too large to sync to the cloud.`);
      const row = cloudRowForProfile(profile, userId);
      const { name, avatar_path, schema_version, payload, deleted_at } = row;
      const request = expectedRevision
        ? update(
            client,
            { name, avatar_path, schema_version, payload, deleted_at },
            { ...identityOf(profile, userId), revision: expectedRevision },
          )
        : client.from(CLOUD_PROFILES_TABLE).insert(row);
      const { data, error } = await answerOf(request.select(CLOUD_PROFILE_COLUMNS));
      if (error?.code === IDENTITY_EXISTS && !expectedRevision) return null;
      if (error) throw new Error(error.message);
      if (!profileIsDefault(profile)) profile.ownerId = userId;
      profile.cloudOwnerId = userId;
      return (data as CloudProfileRow[] | null)?.[0] ?? null;
    },

    async markCloudProfileDeleted(profile, userId, client) {
      const change = { deleted_at: new Date().toISOString(), avatar_path: null };
      await dataOf(update(client, change, identityOf(profile, userId)));
    },

    async noteCloudProfileApplied(profile, userId, client) {
      const change = { last_applied_at: new Date().toISOString() };
      await dataOf(update(client, change, identityOf(profile, userId)));
    },
  };
}
