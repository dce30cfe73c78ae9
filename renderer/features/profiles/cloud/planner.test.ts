/*
 * Checks the planner's decisions without a server or profile store, since it works on plain
 * descriptors. Each case in the table pairs at most one profile with one row, and the same plan is
 * then checked for its action, its payload keys and its summary. The last test uses several rows
 * to check which of them are selected for download.
 */
import { expect, test } from "vitest";
import {
  cloudProfilePayloadTargets,
  type LocalSyncDescriptor,
  planCloudProfileSync,
  type RemoteSyncDescriptor,
  summarizeCloudProfilePlan,
} from "./planner";

/**
 * Matches `row` in key and revision, with equal signatures, so the pair gives "confirm". Each case
 * then changes only what it is about.
 */
const settled: LocalSyncDescriptor = {
  key: "a",
  revision: 7,
  knownSignature: "agreed",
  currentSignature: "agreed",
  ownsCloudRow: true,
  syncable: true,
  pullable: true,
};
const edited = { ...settled, currentSignature: "edited" };
const placeholder = { ...settled, syncable: false };
const row: RemoteSyncDescriptor = { key: "a", revision: 7, deleted: false };
/**
 * The deletion has its own revision, so an upload over it must name 8, not the 7 known here.
 */
const deleted = { ...row, revision: 8, deleted: true };

// The last two columns are the expected action and revision. Without an action the plan is empty,
// and the 0 isn't checked. A revision of 1.5 counts as 0, which never matches, not even a
// profile's own 0.
test.each<[string, LocalSyncDescriptor | null, RemoteSyncDescriptor | null, string | null, number]>([
  ["nothing has changed", settled, row, "confirm", 7],
  ["edited here", edited, row, "upload", 7],
  ["never uploaded", settled, null, "upload", 0],
  ["edited elsewhere", settled, { ...row, revision: 8 }, "resolve", 8],
  ["its row belongs to another account's copy", { ...settled, ownsCloudRow: false }, row, "resolve", 7],
  ["the revision is a text", settled, { ...row, revision: "7" }, "confirm", 7],
  ["the row has no real revision", { ...settled, revision: 0 }, { ...row, revision: 1.5 }, "resolve", 0],
  ["deleted elsewhere", settled, deleted, "remove", 8],
  ["edited here, deleted elsewhere", edited, deleted, "upload", 8],
  ["never synced, deleted elsewhere", { ...edited, knownSignature: "" }, deleted, "remove", 8],
  ["a placeholder takes the account's profile", placeholder, row, "resolve", 7],
  ["a placeholder is never uploaded", placeholder, null, null, 0],
  ["a placeholder outlives a deletion", placeholder, deleted, null, 0],
  [
    "a placeholder hides its row even if it can't be replaced",
    { ...placeholder, pullable: false },
    row,
    null,
    0,
  ],
  ["created elsewhere", null, row, "create", 7],
  ["created and deleted elsewhere", null, deleted, null, 0],
])("%s", (_name, profile, remote, action, revision) => {
  const plan = planCloudProfileSync({ local: profile ? [profile] : [], remote: remote ? [remote] : [] });
  expect(plan.actions).toEqual(action ? [{ key: "a", action, revision }] : []);
  expect(plan.payloadKeys).toEqual(action === "resolve" || action === "create" ? ["a"] : []);
  expect(summarizeCloudProfilePlan(plan)).toEqual(action ? { [action]: 1 } : {});
});

test("only the rows whose content is needed are downloaded", () => {
  const remote = [row, { ...row, key: "b" }, { ...row, key: "c" }];
  // "a" is confirmed, while "b" and "c" are unknown here and need their content.
  const plan = planCloudProfileSync({ local: [settled], remote });
  // "b" is needed but not listed, so only "c" remains.
  const rows = [{ id: "c" }, { id: "a" }];
  expect(cloudProfilePayloadTargets(plan, rows, ({ id }) => id)).toEqual([rows[0]]);
  // The cast gets past the type check to reach the check at run time.
  expect(() => cloudProfilePayloadTargets(plan, rows, undefined as never)).toThrow("requires a key function");
});
