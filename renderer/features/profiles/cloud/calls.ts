import type { SupabaseClient } from "@supabase/supabase-js";
import type { ProfileRecord } from "../../../core/state/profiles";
import { profileIsDefault, profileLayout, profilePeripheralType } from "../records";
import { cloudRowKey, profileCloudPayload } from "../signatures";
import { withTimeout } from "../with-timeout";
import { type CloudProfileRow, cloudRowForProfile } from "./rows";

export const CLOUD_PROFILES_TABLE = "device_profiles";
/** Columns that are needed to plan a sync. */
const CLOUD_PROFILE_META_COLUMNS =
  "client_profile_id, peripheral_type, model_key, name, avatar_path, schema_version, revision, updated_at, deleted_at";
const CLOUD_PROFILE_COLUMNS = `${CLOUD_PROFILE_META_COLUMNS}, payload`;
/**
 * More than an account can have, so that rows missing from an incomplete list are never treated as deleted.
 */
const CLOUD_PROFILE_METADATA_LIMIT = 600;
const MAX_CLOUD_PAYLOAD_BYTES = 256 * 1024;

/**
 * Requests to the account server. Each throws the server's reason, or an error if the server doesn't answer.
 */
export interface CloudCalls {
  /** Returns all rows without their settings, including deleted ones. */
  fetchCloudProfileMetadata(client: SupabaseClient): Promise<CloudProfileRow[]>;
  /** Returns the complete rows by key, except those that were deleted in the meantime. */
  fetchCloudProfilePayloads(
    rows: readonly CloudProfileRow[],
    client: SupabaseClient,
  ): Promise<Map<string, CloudProfileRow>>;
  cloudProfileTooLarge(profile: ProfileRecord): boolean;
  /** Replaces a certain revision, or creates a row. Returns null if another computer has changed it first. */
  writeCloudProfile(
    profile: ProfileRecord,
    userId: string,
    options: { expectedRevision?: number; client: SupabaseClient },
  ): Promise<CloudProfileRow | null>;
  /** Marks the profile as deleted, so that other computers delete it too. */
  markCloudProfileDeleted(profile: ProfileRecord, userId: string, client: SupabaseClient): Promise<void>;
  noteCloudProfileApplied(profile: ProfileRecord, userId: string, client: SupabaseClient): Promise<void>;
}

interface Answer {
  data: unknown;
  error: { message: string; code?: string } | null;
}

/** Number of ids in one request. They are part of the address, whose length is limited. */
const PAYLOAD_BATCH = 50;
const IDENTITY_EXISTS = "23505";

interface CloudRequest {
  retry(enabled: boolean): this;
  abortSignal(signal: AbortSignal): PromiseLike<Answer>;
}

/**
 * Sends the request once. After a time-out it is aborted, so that it can't reach the server later, for
 * example after a deletion.
 */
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
  if (!Array.isArray(data)) throw new Error("The account server sent an unexpected reply. Try again later.");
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
      // Rows that are missing from an incomplete list would count as deleted or never uploaded.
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
