/*
 * Checks how a profile is compared with its row in the cloud: through a signature of its content,
 * and a short digest of it that is kept as the baseline. The two builders below describe the same
 * profile from both sides, so each case only states what differs.
 */
import { expect, test } from "vitest";
import type { ProfileRecord } from "../../core/state/profiles";
import {
  cloudRowMatchesProfile,
  cloudRowSignature,
  cloudSignatureDigest,
  profileCloudSignature,
  profileCloudSignatureDigest,
  rememberCloudBaseline,
  stableProfileJson,
  storedCloudSignatureDigest,
} from "./signatures";

const profile = (patch: Partial<ProfileRecord> = {}, data: object = {}): ProfileRecord => ({
  id: "profile-1",
  name: "Night",
  data: { layout: "VE75VIRADU", version: 2, ...data },
  ...patch,
});

/**
 * The payload lists its members in another order than the profile's data, so the matching cases
 * cover that too.
 */
const row = (patch: object = {}, payload: object = {}) => ({
  peripheral_type: "keyboard",
  model_key: "VE75VIRADU",
  client_profile_id: "profile-1",
  name: "Night",
  avatar_path: null,
  schema_version: 2,
  payload: { version: 2, layout: "VE75VIRADU", ...payload },
  ...patch,
});

test("a digest is the same on every computer", () => {
  // The expected value is written out, because a changed calculation would no longer match digests
  // that are already stored.
  expect(cloudSignatureDigest("abc")).toBe("d1:110670909284e71edb9e8ed3da22:3");
  expect(cloudSignatureDigest("")).toBe("");
});

test("the order in which members were stored doesn't matter", () => {
  // Number-like keys come first in numeric order, so 2 precedes 10. Undefined members are dropped,
  // but null is kept, and objects inside arrays are sorted too.
  const value = { b: [{ d: 1, c: null }], a: undefined, 10: 1, 2: "x" };
  expect(stableProfileJson(value)).toBe('{"2":"x","10":1,"b":[{"c":null,"d":1}]}');
});

test("members that stay on this computer aren't part of the signature", () => {
  const local = {
    exportedAt: "now",
    needsDeviceSeed: true,
    discardFactoryCustomLightingSeed: true,
    seededFromDevice: true,
    gamepadMode: "xbox",
  };
  expect(profileCloudSignature(profile({}, local))).toBe(profileCloudSignature(profile()));
});

// An icon that isn't known leaves the signature unchanged, so a row without one still matches. The
// row's own version counts before the payload's: 3 against 2 differs, and the payload's is used
// only if the row has none.
test.each([
  ["the same content", row(), profile(), true],
  ["another setting", row({}, { pollRate: 3 }), profile(), false],
  [
    "a game icon, which travels in the payload",
    row({}, { _ov_profile_avatar_preset: "dota-2" }),
    profile({ avatarPreset: "dota-2" }),
    true,
  ],
  ["an unknown icon", row(), profile({ avatarPreset: "chess" }), true],
  [
    "a Default profile under another name",
    row({ client_profile_id: "default:VE75VIRADU", name: "Default profile" }),
    profile({ id: "default:VE75VIRADU" }),
    true,
  ],
  [
    "a row without a version",
    row({ schema_version: undefined }, { version: 3 }),
    profile({}, { version: 3 }),
    true,
  ],
  ["a row whose version differs from its payload's", row({ schema_version: 3 }), profile(), false],
])("a row is compared with a profile: %s", (_case, cloudRow, record, same) => {
  expect(cloudRowMatchesProfile(cloudRow, record)).toBe(same);
});

test("an edit in place gives a new signature and a new digest", () => {
  const record = profile({}, { keyMaps: { fn: [] as number[] } });
  const [signature, digest] = [profileCloudSignature(record), profileCloudSignatureDigest(record)];
  // The record and its data remain the same objects, so a result remembered by identity alone
  // would be outdated here.
  (record.data.keyMaps as { fn: number[] }).fn.push(1);
  expect(profileCloudSignature(record)).not.toBe(signature);
  expect(profileCloudSignatureDigest(record)).not.toBe(digest);
});

test("a profile of an older version keeps its baseline until a new one is stored", () => {
  const digest = cloudSignatureDigest("new");
  const record: Parameters<typeof rememberCloudBaseline>[0] = {
    cloudSignature: "old",
    cloudSignatureDigest: digest,
  };
  // The full signature wins over the digest beside it, which belongs to "new".
  expect(storedCloudSignatureDigest(record)).toBe(cloudSignatureDigest("old"));
  rememberCloudBaseline(record, cloudRowSignature(row()));
  expect(record).toEqual({ cloudSignatureDigest: cloudSignatureDigest(cloudRowSignature(row())) });
  // A digest with an extra character is malformed and counts as no baseline.
  expect(storedCloudSignatureDigest({ cloudSignatureDigest: `${digest}!` })).toBe("");
});
