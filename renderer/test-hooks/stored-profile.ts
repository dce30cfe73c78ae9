import type { ProfileRecord } from "../core/state/profiles";
import { listOf, member, readStored } from "../core/stored";
import type { TestHooksContext } from "../studio/wiring/test-hooks";

type StoredRecord = ProfileRecord & { cloudSignature?: string };

/**
 * Returns a profile from the browser's storage, as another window would find it. Without an id, returns the
 * active profile.
 */
export function storedProfile(
  { state, LOCAL_PROFILE_STORAGE_KEY }: TestHooksContext,
  id?: string,
): StoredRecord | undefined {
  const store = readStored(LOCAL_PROFILE_STORAGE_KEY);
  const wanted =
    id ?? member(store, "activeProfileIds", state.layoutName) ?? member(store, "activeProfileId");
  return (listOf(member(store, "profiles")) as StoredRecord[]).find((profile) => profile.id === wanted);
}
